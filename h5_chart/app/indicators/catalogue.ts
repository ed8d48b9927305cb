/** What the indicator picker lists: the indicators that it offers, and those on the chart. */
import {
  type DrawObj,
  type IndexOptionEntry,
  indexDataMap,
  indexModules,
  isIndexType,
  webChart_GetAllDrawIndexFromPanel,
  webChart_IndexOptions,
  webChart_ToolType,
} from '../../webchart/engine'
import { t } from '../locales/translator'
import { indicatorMenuGroups } from '../tables/indicatorMenu'

export interface IndicatorMenuEntry {
  readonly type: number
  /** Short name. */
  readonly indicatorsName: string
  /** The name in full, in the user's language. */
  readonly label: string
  readonly showName: string
  /** Both names in small letters, for the search. */
  readonly searchText: string
  /** It isn't there yet. */
  readonly isComing: boolean
  /** Of an indicator on the chart: the name of its record there. */
  readonly name?: string
  /** What the legend calls it, where that says more: "MA(50, SMA)". */
  readonly title?: string
}

/** Patterns and strategies have no short names that a trader would know. */
const firstPattern = 901
const lastStrategy = 1108

function entryOf(type: number, { label: key, batch }: IndexOptionEntry, indicatorsName: string): IndicatorMenuEntry {
  const label = t(`chart.${key}`)
  const showName = type >= firstPattern && type <= lastStrategy ? label : indicatorsName
  const isComing = batch !== undefined || !indexModules.find(type)
  return { type, indicatorsName, label, showName, searchText: `${indicatorsName}\n${label}`.toLowerCase(), isComing }
}

/** By the first letter alone: what begins alike stays in the order of the groups. */
const letterOf = ({ label, indicatorsName }: IndicatorMenuEntry) => (label || indicatorsName).codePointAt(0) ?? 0

export const indicatorCatalogue = (): IndicatorMenuEntry[] =>
  [...new Set(indicatorMenuGroups().flatMap(({ list }) => list))]
    .map((type) => {
      const record = webChart_IndexOptions[type]
      return entryOf(type, record, record.aliasName ?? record.name)
    })
    .sort((a, b) => Number(a.isComing) - Number(b.isComing) || letterOf(a) - letterOf(b))

/** All indicators of a chart. */
export const indicatorsOn = (panelName: string): DrawObj[] =>
  webChart_GetAllDrawIndexFromPanel(panelName).filter(isIndexType)

/** The volume at the foot of the chart belongs to the bars. */
export const addedIndicators = (panelName: string): IndicatorMenuEntry[] =>
  indicatorsOn(panelName)
    .filter(({ type }) => type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM && webChart_IndexOptions[type])
    .map(({ type, name }) => {
      const entry = entryOf(type, webChart_IndexOptions[type], webChart_IndexOptions[type].name)
      const title = indexDataMap[name]?._top_left_TextArr?.[0].text
      return { ...entry, name, title: title === entry.showName ? undefined : title }
    })

/** "Moving Average" of "MA (Moving Average)". */
export const nameInParentheses = (label: string): string => label.match(/[(（]([^)）]+)[)）]/)?.[1] ?? label
