/** Creates the entries of the indicator picker: the indicators that the app offers, and those on the chart. */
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
  /** The short name, such as "MA". */
  readonly indicatorsName: string
  /** The full name, in the user's language. */
  readonly label: string
  /** The name that the picker shows. */
  readonly showName: string
  /** Both names in lower case, for the search. */
  readonly searchText: string
  /** Whether the indicator is planned, but not available yet. */
  readonly isComingSoon: boolean
  /** The name of the indicator's record on the chart. Only entries for indicators on the chart have this field. */
  readonly name?: string
  /** The text in the legend, such as "MA(50, SMA)". Not set if it is the same as `showName`. */
  readonly legendTitle?: string
}

/**
 * The types from this one to `lastStrategyType` are patterns and strategies. The picker shows their full names, because
 * users don't know the short ones.
 */
const firstPatternType = 901
const lastStrategyType = 1108

function createEntry(type: number, options: IndexOptionEntry, indicatorsName: string): IndicatorMenuEntry {
  const label = t(`chart.${options.label}`)
  const showName = type >= firstPatternType && type <= lastStrategyType ? label : indicatorsName
  // Planned indicators have a `batch`, or no module that computes them.
  const isComingSoon = options.batch !== undefined || indexModules.find(type) === undefined
  const searchText = `${indicatorsName}\n${label}`.toLowerCase()
  return { type, indicatorsName, label, showName, searchText, isComingSoon }
}

/**
 * Returns the code of an entry's first letter. The picker doesn't sort by further letters, so entries with the same
 * first letter keep the order of the groups.
 */
const firstLetterCode = ({ label, indicatorsName }: IndicatorMenuEntry) => (label || indicatorsName).codePointAt(0) ?? 0

function compareEntries(a: IndicatorMenuEntry, b: IndicatorMenuEntry): number {
  if (a.isComingSoon !== b.isComingSoon) return a.isComingSoon ? 1 : -1
  return firstLetterCode(a) - firstLetterCode(b)
}

/** Returns all indicators in the order of the picker. Those that aren't available yet come last. */
export function indicatorCatalogue(): IndicatorMenuEntry[] {
  const types = new Set(indicatorMenuGroups().flatMap(({ list }) => list))
  const entries = [...types].map((type) => {
    const options = webChart_IndexOptions[type]
    return createEntry(type, options, options.aliasName ?? options.name)
  })
  return entries.sort(compareEntries)
}

export const indicatorsOfChart = (panelName: string): DrawObj[] =>
  webChart_GetAllDrawIndexFromPanel(panelName).filter(isIndexType)

/**
 * Returns entries for the indicators that the user has added to a chart. The volume at the bottom isn't included,
 * because it belongs to the bars.
 */
export const addedIndicators = (panelName: string): IndicatorMenuEntry[] =>
  indicatorsOfChart(panelName)
    .filter(({ type }) => type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM && webChart_IndexOptions[type])
    .map(createAddedEntry)

function createAddedEntry({ type, name }: DrawObj): IndicatorMenuEntry {
  const options = webChart_IndexOptions[type]
  const entry = createEntry(type, options, options.name)
  const legendTitle = indexDataMap[name]?._top_left_TextArr?.[0].text
  return { ...entry, name, legendTitle: legendTitle === entry.showName ? undefined : legendTitle }
}

/**
 * Returns the name in the parentheses of a label: "Moving Average" for "MA (Moving Average)". A label without
 * parentheses stays as it is.
 */
export const nameInParentheses = (label: string): string => label.match(/[(（]([^)）]+)[)）]/)?.[1] ?? label
