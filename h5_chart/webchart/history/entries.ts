/** What the operation log records: the kinds of operations, and what an entry of each holds so that it can be undone. */
import type { _PanelParam, ChartStock, DrawObj } from '../state/records'
import type { FootprintOptions } from '../vocabulary/footprintOptions'

export const HISTORY_EVENTS = {
  CHANGE: 'change',
  ADD_TOOL: 'addTool',
  REMOVE_ALL: 'removeAll',
  REMOVE_OTHER_WINDOW_INDEX_TYPE: 'removeOtherWindowIndexType',
  ADD_INDEX_TYPE: 'addIndexType',
  REMOVE: 'remove',
  TO_ONLY_WINDOW: 'toOnlyWindow',
  K_LINE_OPTION_CHANGE: 'kLineOptionChange',
  HABIT_SETTING_CHANGE: 'habitSettingChange',
  CHANGE_STOCK: 'changeStock',
  CHANGE_LINE_STYLE: 'changeLineStyle',
  CHANGE_PERIOD: 'changePeriod',
  CHANGE_MAIN_PANEL_OPTION: 'changeMainPanelOption',
  CHANGE_IN_INDEX_MANAGE: 'changeInIndexManage',
  CHANGE_REINSTATEMENT_RIGHT: 'changeReinstatementRight',
  CHANGE_K_LINE_EVENT_TOGGLE: 'kLineEventToggleSel',
  CHANGE_FOOT_PRINT: 'changeFootPrint',
  CHANGE_OTHER_WINDOW_INDEX_TYPE_ORDER: 'changeOtherWindowIndexTypeOrder',
  USE_CHART_TEMP: 'useChartTemp',
  CHANGE_THEME_SETTING: 'changeThemeSetting',
} as const
export type HistoryKind = (typeof HISTORY_EVENTS)[keyof typeof HISTORY_EVENTS]

/** The fields that changed, before and after. */
export interface Difference {
  from: Record<string, unknown>
  to: Record<string, unknown>
}

/** A value before and after, and the function that sets it; it is told not to record that again. */
interface SetterChange {
  fn(value: unknown, record: false): void
  from: unknown
  to: unknown
}

/** A copy of an object that was taken away, and of the sub-panel that it stood on. */
export interface RemovedObject {
  drawObj: DrawObj
  panelConfig?: Partial<_PanelParam>
}

export interface RemovedObjects {
  removed: RemovedObject[]
  /** 1 drawings, 2 indicators, else both. */
  type?: number
  noSync?: boolean
}
export const removedNames = ({ removed }: RemovedObjects): string[] => removed.map(({ drawObj }) => drawObj.name)

/** Entries of the log's memory: they may hold functions and live objects. Recorders copy what must not change later. */
export interface HistoryChanges {
  /** A drawing's own fields, or those of an indicator's `strandOption`. */
  change: Difference | undefined
  /** The drawing itself, so that it returns as it was when it went. `type` tells how it was finished. */
  addTool: { drawObj: DrawObj; panelParam: _PanelParam; type?: number }
  removeAll: RemovedObjects
  removeOtherWindowIndexType: RemovedObjects
  addIndexType: { indexObj: DrawObj }
  remove: { drawObj: DrawObj; recode?: true }
  toOnlyWindow: undefined
  kLineOptionChange: Difference
  habitSettingChange: SetterChange
  changeStock: {
    fn(stock: Partial<ChartStock>, noSync: boolean | undefined, record: false): void
    from: Partial<ChartStock>
    to: Partial<ChartStock>
    noSync?: boolean
  }
  /** With the settings that the footprint had when it went. */
  changeLineStyle: { from: number; to: number; footprint?: FootprintOptions }
  changePeriod: { fn(period: { name: string }, record: false): void; from: string; to: string }
  changeMainPanelOption: { fn(key: string, fromHistory: true): void; key: string }
  /** Several changes made at once, each undone by the methods of its own kind. */
  changeInIndexManage: IndexManageChange[]
  changeReinstatementRight: SetterChange
  kLineEventToggleSel: { fn(value: undefined, item: unknown, fromHistory: true): void; item: unknown }
  changeFootPrint: { diff: Difference; changeRequestOption: boolean }
  changeOtherWindowIndexTypeOrder: {
    fn(panel: _PanelParam, sortType: number, position: number, fromHistory: true): void
    sortType: number
  }
  useChartTemp: {
    removeAllRecord: RemovedObjects
    /** Names of the template's own objects. */
    brought: readonly string[]
    fn(...fnData: unknown[]): void
    fnData: unknown[]
    panelOptionDiff?: Difference
  }
  changeThemeSetting: Difference
}

type IndexManageChange = { name?: string } & (
  | ({ type: typeof HISTORY_EVENTS.CHANGE } & Difference)
  | { type: typeof HISTORY_EVENTS.REMOVE; drawObj: DrawObj }
)

/** Changed entries of an object's period list, by their place. */
export type PeriodListChange = Difference

export interface WebChartHistoryEntry<Kind extends HistoryKind = HistoryKind> {
  objectName: string | undefined
  type: Kind
  /** The panel on which it happened, a sub-panel included. */
  belong: string
  changes: HistoryChanges[Kind]
  periodListChange?: PeriodListChange
}

/** What undo and redo of an entry work with. */
interface HistoryStep<Kind extends HistoryKind> extends Omit<WebChartHistoryEntry<Kind>, 'type'> {
  mainPanel: _PanelParam
  /** The panel named by `belong`, unless it has been closed since. */
  panel: _PanelParam | undefined
}

/** How a kind of operation is undone and repeated. Neither may record anything. */
export interface HistoryMethods<Kind extends HistoryKind> {
  undo(step: HistoryStep<Kind>): void
  redo(step: HistoryStep<Kind>): void
}

/** Methods of a kind that is undone and repeated in the same way, with what was there before and after. */
export function bothWays<Kind extends HistoryKind>(
  apply: (step: HistoryStep<Kind>, side: keyof Difference) => void,
): HistoryMethods<Kind> {
  return { undo: (step) => apply(step, 'from'), redo: (step) => apply(step, 'to') }
}
