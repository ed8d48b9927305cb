/**
 * What the environment and the app put on the page for the engine. Read it at the moment of use: most of it comes after
 * the engine has loaded, and some of it may never come.
 */
interface Page {
  /** The translator: the text of a catalog key in the current language, with its named placeholders filled in. */
  t?: (key: string, params?: Readonly<Record<string, unknown>>) => string
  primaryColor?: string
  /** The app's short notices. */
  showToast?: (text: string) => void
  /** Stores a value so that it outlives the end of the app, or at least lasts as long as the page. */
  writeStorage?: (key: string, value: unknown) => boolean
  storedText?: (key: string) => string | null
  /** Finds the bars of events, off the page's thread. */
  worker?: Worker
  /** Indicator codes allowed on tick charts, and drawing codes barred from them. */
  abledIndexInTick?: readonly number[]
  disabledDrawInTick?: readonly number[]
  /** The legend: places its separators anew (of one chart by name, of all with true) and takes the theme's text colour. */
  webchart_resize_setPannelListLine?: (panel?: string | true) => void
  webChart_create_boundaryLine?: (panel?: { readonly name: string } | string | true) => void
  webchart_setTopLeftTextColor?: (panelName: string) => void
  /** The legend takes over the values of the top left. */
  webchart_update_topLeftData?: () => void
  /** A host may hide an indicator's lines and keep its values. */
  webchart_hide_index_callback?: (indicator: { readonly name: string }) => unknown
  /** The time to which the user jumps, ms; the jump screen leaves it here for the mark on its bar. */
  _current_is_kLineJump_time?: number
  /** Whether the live chart lacks the market's newest bars. */
  hasNewerBars?: () => boolean
  /** The undo and redo buttons. */
  webchartSetUndoRedoStatus?: (status: { undo: boolean; redo: boolean }) => void
  /** The place among the stored snapshots, and their number. */
  webchart_setUndoRedoStatus?: (index: number, length: number) => void
  /** An order was dragged to another price, and an order was tapped twice. */
  webchart_order_toEdit?: (edit: { readonly type: 'edit'; readonly params: object }) => void
  webchart_open_orderDetail?: (order: object) => void
  /** One step of the animated stickers, on every frame. */
  webchartEmojiGifRender?: () => void
  /** Carries a new theme to other views of the page. */
  handleSyncAllPanelData?: () => void
  /**
   * What market profiles ask the services for: the times spent at each price in up to 20 ranges (ms) and, if wanted, the
   * volumes in rows of so many points. Gives both outcomes, never an error. The record gets the handles to cancel them.
   */
  getTPOVolDistListItem?: (
    record: { tokens?: AbortController[]; readonly key?: string },
    params: { timeRange: [number, number][]; period: number; periodNum: number; priceStep: number },
    panel: { readonly name: string },
    withVolumes: boolean,
    rowHeight: number,
  ) => Promise<PromiseSettledResult<unknown>[]>
  /** How many bars a year has had up to a time; times in seconds. */
  getCountByYear?: (params: {
    startTime: number
    endTime: number
    period: number
    periodNum: number
    symbolId: string
  }) => Promise<{ count: number }>
  /** Fills `eventTimeList` for an indicator. One at a time: gives nothing while another request runs. */
  getEventTime?: (
    params: { stockId: string },
    indicator: { readonly name: string },
    panel: { readonly name: string },
  ) => Promise<void> | undefined
}

export const page = globalThis as unknown as Page
