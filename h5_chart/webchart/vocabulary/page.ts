/**
 * Functions and values on `window` that the engine uses. The page provides most of them. Read each one when it's
 * needed, not in advance, because most are added after the engine has loaded, and some may never be.
 */
interface Page {
  /** Returns the text of a key in the current language, with its placeholders filled in. */
  t?: (key: string, params?: Readonly<Record<string, unknown>>) => string
  primaryColor?: string
  /** Shows a short notice. */
  showToast?: (text: string) => void
  /** Stores a value permanently, or until the page is closed if the storage is full. */
  writeStorage?: (key: string, value: unknown) => boolean
  storedText?: (key: string) => string | null
  /** Background thread that finds the bars of events. */
  worker?: Worker
  /** Types of indicators that are allowed on tick charts, and types of drawings that are forbidden there. */
  abledIndexInTick?: readonly number[]
  disabledDrawInTick?: readonly number[]
  /**
   * Lays out the legend again after panels or price axes have changed: at once if `panel` is given,
   * otherwise after a delay.
   */
  webchart_resize_setPannelListLine?: (panel?: string | true) => void
  webChart_create_boundaryLine?: (panel?: { readonly name: string } | string | true) => void
  webchart_setTopLeftTextColor?: (panelName: string) => void
  /** Updates the values in the legend. */
  webchart_update_topLeftData?: () => void
  /** Lets a host hide the lines of Bollinger bands but keep their values in the legend. */
  webchart_hide_index_callback?: (indicator: { readonly name: string }) => unknown
  /** Time in ms to which the user has jumped. The bar at this time is then marked. */
  _current_is_kLineJump_time?: number
  /** Returns whether newer bars exist that the live chart hasn't loaded. */
  hasNewerBars?: () => boolean
  /** Updates the undo and redo buttons. */
  webchartSetUndoRedoStatus?: (status: { undo: boolean; redo: boolean }) => void
  /** Reports the index of the current snapshot and the number of snapshots. */
  webchart_setUndoRedoStatus?: (index: number, length: number) => void
  /** Reports that the user has dragged a line of an order to another price. */
  webchart_order_toEdit?: (edit: { readonly type: 'edit'; readonly params: object }) => void
  webchart_open_orderDetail?: (order: object) => void
  /** Called after the theme has changed, so that a host can apply the new theme to its own views. */
  handleSyncAllPanelData?: () => void
  /**
   * Requests the data of a market profile for up to 20 time ranges in ms: how long each price was traded and, if
   * wanted, the volumes by price. Returns both results, and never throws. Adds the controllers that abort the
   * requests to `record.tokens`.
   */
  getTPOVolDistListItem?: (
    record: { tokens?: AbortController[]; readonly key?: string },
    params: { timeRange: [number, number][]; period: number; periodNum: number; priceStep: number },
    panel: { readonly name: string },
    withVolumes: boolean,
    rowHeight: number,
  ) => Promise<PromiseSettledResult<unknown>[]>
  /** Returns the number of bars between the start of the year and a time. Times are in seconds. */
  getCountByYear?: (params: {
    startTime: number
    endTime: number
    period: number
    periodNum: number
    symbolId: string
  }) => Promise<{ count: number }>
  /** Fills `eventTimeList` for an indicator. Returns undefined while another request is pending. */
  getEventTime?: (
    params: { stockId: string },
    indicator: { readonly name: string },
    panel: { readonly name: string },
  ) => Promise<void> | undefined
}

export const page = globalThis as unknown as Page
