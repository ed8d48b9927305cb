/**
 * The loading state of the current chart (`panelData`), and the settings of its panel that screens show.
 *
 * Call `resetLoading` when the chart needs other bars. Code that awaits a response must keep the `signal` from before
 * the request: if it has been aborted, the chart needs other bars by now, and the response is stale.
 */
import { computed, reactive, ref } from 'vue'
import {
  panelPointsMap,
  type TickArray,
  webChart_GetPanelParamByName,
  webChart_getTimeStampByXInPanel,
} from '../../webchart/engine'
import { Adjustment, KLineStyle } from '../tables/chartSettings'

/** States of the contract terms of the live symbol. `stores/variety.ts` loads the terms. */
export const TermsState = {
  /** The terms are loading, and the first bars wait for them. */
  awaited: 'awaited',
  /**
   * The request failed. The chart is empty and shows an error, but tries to load bars if the user
   * chooses a period or a time.
   */
  failed: 'failed',
  /**
   * The chart works without terms, and keeps its bars if later requests for them fail. Only if the account can't have
   * the symbol, the chart becomes empty and shows this.
   */
  optional: 'optional',
  known: 'known',
} as const
export type TermsState = (typeof TermsState)[keyof typeof TermsState]

/** A time that the view shows as soon as its bars are loaded. */
export interface ViewTarget {
  /** ms */
  readonly time: number
  /** Where the time is in the view. */
  readonly position: 'middle' | 'left'
}

export interface LoadingState {
  contractTerms: TermsState
  /** Aborted when the chart needs other bars. */
  readonly signal: AbortSignal
  /**
   * Where the next newer batch begins, ms: at the end of the newest loaded bar. Until a newer batch has been loaded,
   * this is the requested time.
   */
  firstTime: number
  /**
   * Where the next older batch ends, ms: at the start of the oldest loaded bar. Until an older batch has been loaded,
   * this is the requested time.
   */
  lastTime: number
  /** Further times that requests for user-made periods need. The service returns them with each batch. */
  customFirstTime: number
  customLastTime: number
  /** Number of bars that have been loaded since the last `resetLoading`. */
  dataCount: number
  /** Start of the newest bar that has been loaded, ms. Bars from ticks don't count. */
  newestBarTime: number
  /**
   * Whether the visible bars are outdated, for example those of another symbol, because the first batch is still
   * loading. Also true while a chart without bars loads its first batch.
   */
  fLoading: boolean
  /** Whether a batch of bars is loading, or waits for the contract terms of the symbol. */
  loading: boolean
  /** Whether there are no older bars to load. */
  oldFinish: boolean
  /** Whether the chart has the newest bars, or will have them after the first batch. */
  newFinish: boolean
  /** Whether the chart only shows what the host passed with the symbol: bars, or one bar of the last price. */
  hasHostBars: boolean
  /** Whether the panel has been created. */
  init: boolean
  /** Whether the first batch has arrived since the last `resetLoading`. */
  initLoaded: boolean
  panelName?: string
  /** The time that the view must show as soon as its bars are loaded. Undefined for the newest bars. */
  viewTarget?: ViewTarget
  /** The price adjustment that was chosen for the current symbol, while the panel still has the previous symbol. */
  pendingAdjustment?: number
}

interface PanelData extends LoadingState {
  /** Settings of the engine's panel, read-only here. Call `notifyPanelChange` after changing them on the panel. */
  readonly kLineStyle: number
  readonly adjustment: number
}

/**
 * Returns the time in the middle of the view, or the pending view target if no bars have been loaded yet. Returns
 * undefined if the view shows the newest bars.
 */
export function viewTargetOf({
  panelName = '',
  dataCount,
  newFinish,
  viewTarget,
}: LoadingState): ViewTarget | undefined {
  const panel = webChart_GetPanelParamByName(panelName)
  const bars = panelPointsMap[panelName] ?? []
  if (!panel || dataCount === 0 || bars.length === 0) return viewTarget
  if (newFinish && panel.first_element_idx <= 0) return undefined
  const { s: centreTime } = webChart_getTimeStampByXInPanel((panel.width - panel.y_axis.width) / 2, panel)
  // Limits the time to that of the loaded bars, because there may be no bar in the middle of the view.
  const barTime = Math.min(Math.max(centreTime || Number.POSITIVE_INFINITY, bars[bars.length - 1].t), bars[0].t)
  // Adds 1 ms, because a batch ends before the requested time.
  return { time: barTime + 1, position: 'middle' }
}

/** The loading state after `resetLoading`, unless the caller overrides fields. */
const initialState = {
  dataCount: 0,
  newestBarTime: 0,
  fLoading: true,
  hasHostBars: false,
  oldFinish: false,
  newFinish: true,
  initLoaded: false,
}

/** A time that is later than any bar. Requests for the bars before this time return the newest ones. */
const afterAllBars = Number.POSITIVE_INFINITY
/** The range of loaded bars while there are none. The first batch ends or begins at `time`. */
const emptyRangeAt = (time: number) => ({
  firstTime: time,
  lastTime: time,
  customFirstTime: time,
  customLastTime: time,
})

/** Ticks that arrived while a batch of bars was loading. They are added to the chart after the batch. */
export const queuedTicks: TickArray[] = []

export function usePanelData() {
  /**
   * Number of changes to the panel. `currentPanel` reads this number, so that computed values update after a change:
   * the panel itself is a plain record, which Vue can't watch.
   */
  const panelRevision = ref(0)
  const currentPanel = () => (panelRevision.value >= 0 ? webChart_GetPanelParamByName(panelData.panelName) : undefined)
  const readyPanel = () => (panelData.init ? currentPanel() : undefined)

  let abortController = new AbortController()
  const panelData: PanelData = reactive({
    ...initialState,
    ...emptyRangeAt(Date.now()),
    contractTerms: TermsState.awaited,
    signal: abortController.signal,
    loading: false,
    init: false,
    kLineStyle: computed((): number => readyPanel()?.k_line_type ?? KLineStyle.CANDLESTICKS),
    adjustment: computed((): number => panelData.pendingAdjustment ?? readyPanel()?.adjustment ?? Adjustment.NONE),
  })

  return {
    panelData,
    panelRevision,
    panelName: computed(() => panelData.panelName),
    currentPanel,

    /**
     * Prepares the chart to load other bars: those of another symbol, period, time or saved chart, or of a replay.
     *
     * Aborts what is still loading. The visible time becomes the view target, unless the caller passes another one. The
     * old bars stay visible until the first batch arrives. Without `time`, the newest bars will be loaded.
     */
    resetLoading({ time = afterAllBars, ...overrides }: Partial<LoadingState> & { readonly time?: number } = {}): void {
      const viewTarget = viewTargetOf(panelData)
      abortController.abort()
      abortController = new AbortController()
      queuedTicks.length = 0
      Object.assign(panelData, initialState, emptyRangeAt(time), { viewTarget }, overrides, {
        loading: false,
        signal: abortController.signal,
      })
    },

    /**
     * Returns a copy of the loading state. Pass the copy to `resetLoading` to restore this state later. The copy lacks
     * the panel's name and settings, because the chart may have another panel by then.
     */
    copyLoadingState(): LoadingState {
      const { kLineStyle, adjustment, panelName, ...state } = panelData
      return state
    },

    /** Call after the panel has changed, so that the screens read it again. */
    notifyPanelChange(): void {
      panelRevision.value++
    },
  }
}
