/** Entries of the undo log: the types of operations, and the data that each type needs for undo and redo. */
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

/** Values of the changed fields, before and after an operation. */
export interface Difference {
  from: Record<string, unknown>
  to: Record<string, unknown>
}

/**
 * A value before and after a change, and the function that sets it. With `record` false, the function doesn't add
 * an entry to the undo log.
 */
interface SetterChange {
  fn(value: unknown, record: false): void
  from: unknown
  to: unknown
}

/** A copy of a removed object, and of the sub-panel in which it was painted. */
export interface RemovedObject {
  drawObj: DrawObj
  panelConfig?: Partial<_PanelParam>
}

export interface RemovedObjects {
  removed: RemovedObject[]
  /** What was removed: 1 for drawings, 2 for indicators, otherwise both. */
  type?: number
  noSync?: boolean
}
export const removedNames = ({ removed }: RemovedObjects): string[] => removed.map(({ drawObj }) => drawObj.name)

/**
 * Data of each operation type. The undo log exists only in memory, so entries may contain functions and live objects.
 * The code that records an entry must copy data that will change later.
 */
export interface HistoryChanges {
  /** Changed fields of a drawing, or of an indicator's `strandOption`. */
  change: Difference | undefined
  /**
   * `drawObj` is the drawing itself instead of a copy, so that redo restores its last state. `type` is the way in which
   * the drawing was finished.
   */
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
  /**
   * `from` and `to` are codes of bar displays, such as candles or a line. `footprint` contains the settings of the
   * footprint display, if the panel has any.
   */
  changeLineStyle: { from: number; to: number; footprint?: FootprintOptions }
  changePeriod: { fn(period: { name: string }, record: false): void; from: string; to: string }
  changeMainPanelOption: { fn(key: string, fromHistory: true): void; key: string }
  /** Several changes that were made together. Each is undone by the methods of its own type. */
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
    /** Names of the objects that the template has added. */
    templateObjects: readonly string[]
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

/** Changed rows of an object's `periodList` (the periods in which the object is visible), by index. */
export type PeriodListChange = Difference

export interface WebChartHistoryEntry<Kind extends HistoryKind = HistoryKind> {
  objectName: string | undefined
  type: Kind
  /** The panel in which the operation was performed. May be a sub-panel. */
  belong: string
  changes: HistoryChanges[Kind]
  periodListChange?: PeriodListChange
}

/** Arguments of undo and redo. */
interface HistoryStep<Kind extends HistoryKind> extends Omit<WebChartHistoryEntry<Kind>, 'type'> {
  mainPanel: _PanelParam
  /** The panel with the name `belong`, or undefined if it has been closed. */
  panel: _PanelParam | undefined
}

/** Undo and redo of one operation type. Neither may add entries to the undo log. */
export interface HistoryMethods<Kind extends HistoryKind> {
  undo(step: HistoryStep<Kind>): void
  redo(step: HistoryStep<Kind>): void
}

/** Creates undo and redo from one function. Its parameter `side` is `from` for undo and `to` for redo. */
export function undoAndRedo<Kind extends HistoryKind>(
  apply: (step: HistoryStep<Kind>, side: keyof Difference) => void,
): HistoryMethods<Kind> {
  return { undo: (step) => apply(step, 'from'), redo: (step) => apply(step, 'to') }
}
