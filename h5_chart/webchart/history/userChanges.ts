/**
 * What a user has done to each chart, as the names of what was added, changed or deleted: the app saves the chart then, and
 * sends just this to the user's other devices. The operation log tells most of it; what can't be undone is named here.
 */
import { chartNameOf, getwebchartCurrentStockMainPanel } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam } from '../state/records'
import { webChart_KLineType, webChart_msgType } from '../vocabulary/enumerations'
import { notNeedSyncKey } from '../vocabulary/panelFields'
import { type Difference, HISTORY_EVENTS, type HistoryChanges, type HistoryKind, type RemovedObjects } from './entries'

/** By main panel. */
const changed = new Map<string, Set<string>>()

/** How a field of the chart itself is named beside its objects. */
export const panelField = (field: keyof _PanelParam): string => `panelInfo.${field}`
export const isPanelField = (name: string): boolean => name.startsWith('panelInfo.')

/** What a saved chart tells of the view that it was last seen in. Each device has its own. */
export const viewFields = [
  'first_element_idx',
  'last_element_idx',
  'axisXY_rightBottom_cross_visibility',
  'vItemFixed',
  '_yCurTopPixel',
  '_yCurTopValue',
  '_yCurBottomPixel',
  '_yCurBottomValue',
  '_yMaxPrice',
  '_yMinPrice',
] as const

/** Whether a user of another device would miss a change of it. */
export const isUserField = (field: string): boolean => ![...notNeedSyncKey, ...viewFields].includes(field)

/** Among the names it says that more has changed, and that nobody knows what. */
export const unknownChange = ''

/** `panelName` may be that of a panel below the chart. Without names, only the screens of this device have to follow. */
export function noteChanged(panelName: string | undefined, names: readonly string[]): void {
  const chart = chartNameOf(panelName)
  if (!chart) return
  if (names.length > 0) {
    changed.set(chart, new Set([...(changed.get(chart) ?? []), ...names]))
    hasNamed = true
  }
  tellAppLater()
}

let word: ReturnType<typeof setTimeout> | undefined
let hasNamed = false
/** Whether what the user or the host does just now has been named. */
export const isNamed = (): boolean => hasNamed

/** On this word the app saves the chart. */
export function tellApp(): void {
  clearTimeout(word)
  hasNamed = false
  webChart_sendMsg(webChart_msgType.TOOL_DRAW_CUD, {})
}

/** Once the user's whole action is done, unless another chart has come by then. */
function tellAppLater(): void {
  const chart = getwebchartCurrentStockMainPanel()
  clearTimeout(word)
  word = setTimeout(() => {
    if (getwebchartCurrentStockMainPanel() === chart) tellApp()
    else hasNamed = false
  })
}

export const isChanged = (mainPanelName: string): boolean => changed.has(mainPanelName)

/** Gives them to the app, once. */
export function takeChanged(mainPanelName: string): string[] {
  const names = [...(changed.get(mainPanelName) ?? [])]
  changed.delete(mainPanelName)
  return names
}

export const removedNames = ({ removed }: RemovedObjects): string[] => removed.map(({ drawObj }) => drawObj.name)
/** The settings of the footprint come and go with it. */
const ofDisplay = (...displays: unknown[]) =>
  displays.includes(webChart_KLineType.VOLUMEFOOT) ? [panelField('_volume_foot_option')] : []

export const fieldsIn = ({ from, to }: Difference): string[] => [
  ...Object.keys(from)
    .filter(isUserField)
    .map((field) => panelField(field as keyof _PanelParam)),
  ...ofDisplay(from.k_line_type, to.k_line_type),
]

/** Of operations on more than the one object that an entry names. */
const namesIn: { readonly [Kind in HistoryKind]?: (changes: HistoryChanges[Kind]) => readonly string[] } = {
  [HISTORY_EVENTS.REMOVE_ALL]: removedNames,
  [HISTORY_EVENTS.REMOVE_OTHER_WINDOW_INDEX_TYPE]: removedNames,
  [HISTORY_EVENTS.K_LINE_OPTION_CHANGE]: fieldsIn,
  [HISTORY_EVENTS.CHANGE_THEME_SETTING]: fieldsIn,
  [HISTORY_EVENTS.CHANGE_LINE_STYLE]: ({ from, to }) => [panelField('k_line_type'), ...ofDisplay(from, to)],
  [HISTORY_EVENTS.CHANGE_PERIOD]: ({ from, to }) => (from === to ? [] : [panelField('period')]),
  [HISTORY_EVENTS.CHANGE_REINSTATEMENT_RIGHT]: () => [panelField('adjustment')],
  [HISTORY_EVENTS.CHANGE_FOOT_PRINT]: () => [panelField('_volume_foot_option')],
  [HISTORY_EVENTS.CHANGE_MAIN_PANEL_OPTION]: ({ key }) => [panelField(key as keyof _PanelParam)],
  [HISTORY_EVENTS.CHANGE_K_LINE_EVENT_TOGGLE]: () => [panelField('kLineEvent')],
  [HISTORY_EVENTS.CHANGE_IN_INDEX_MANAGE]: (changes) => changes.flatMap(({ name = [] }) => name),
  [HISTORY_EVENTS.USE_CHART_TEMP]: ({ removeAllRecord, brought, panelOptionDiff }) => [
    ...removedNames(removeAllRecord),
    ...brought,
    ...(panelOptionDiff ? fieldsIn(panelOptionDiff) : []),
  ],
}

export function namesChangedBy<Kind extends HistoryKind>(
  type: Kind,
  objectName: string | undefined,
  changes: HistoryChanges[Kind],
): readonly string[] {
  return [...(objectName ? [objectName] : []), ...(namesIn[type]?.(changes) ?? [])]
}
