/**
 * Where the loading of the chart on show stands, and what the screens show of its panel. Whoever wants other bars on it calls `leadTo`,
 * and whoever has waited for something asks the signal that he had then whether the chart is still on its way there.
 */
import { computed, reactive, ref } from 'vue'
import {
  panelPointsMap,
  type TickArray,
  webChart_GetPanelParamByName,
  webChart_getTimeStampByXInPanel,
} from '../../webchart/engine'
import { Adjustment, KLineStyle } from '../tables/chartSettings'

/** What is known of the contract terms of the live symbol (`stores/variety.ts` asks for them). */
export const Terms = {
  /** The first bars wait for them. */
  awaited: 'awaited',
  /** The chart is empty, and says so. Who chooses a period or a time has its bars all the same. */
  failed: 'failed',
  /** The chart goes on without them, whatever becomes of later questions. */
  none: 'none',
  known: 'known',
} as const
export type Terms = (typeof Terms)[keyof typeof Terms]

/** A time, ms, and where in the view it stands. */
export interface Spot {
  readonly time: number
  readonly at: 'middle' | 'left'
}

export interface Loading {
  terms: Terms
  /** Aborted as soon as the chart is led elsewhere. */
  readonly signal: AbortSignal
  /** End of the newest loaded bar and start of the oldest, ms: where the next pages begin. */
  firstTime: number
  lastTime: number
  /** The same for user-made periods. */
  customFirstTime: number
  customLastTime: number
  /** Bars that have come since the chart was led here. */
  dataCount: number
  /** Start of the newest bar that a page has brought, ms. */
  newestTime: number
  /** The bars on the screen, if any, are others than those that the first page will bring. */
  fLoading: boolean
  /** A page is on its way, or waits for the terms. */
  loading: boolean
  /** The market has no older ones, or the chart has the newest. */
  oldFinish: boolean
  newFinish: boolean
  /** The bars on the screen are those that the app gave with the symbol. */
  hasSeed: boolean
  /** The panel has been created; its first page has arrived. */
  init: boolean
  initLoaded: boolean
  panelName?: string
  /** Where the trader wants to look, until its bars are there; nothing for the newest ones. */
  spot?: Spot
  /** Chosen for a symbol that the panel doesn't have yet. */
  nextAdjustment?: number
}

interface PanelData extends Loading {
  /** What the panel says. Who changes it there calls `notePanel`. */
  readonly kLineStyle: number
  readonly adjustment: number
}

/** Where the trader looks, or will once the bars are there. Whatever takes them away keeps this as the `spot`. */
export function lookedAt({ panelName = '', dataCount, newFinish, spot }: Loading): Spot | undefined {
  const panel = webChart_GetPanelParamByName(panelName)
  const bars = panelPointsMap[panelName] ?? []
  if (!panel || dataCount === 0 || bars.length === 0) return spot
  if (newFinish && panel.first_element_idx <= 0) return undefined
  const { s: time } = webChart_getTimeStampByXInPanel((panel.width - panel.y_axis.width) / 2, panel)
  // Beside the bars there may be room.
  const nearest = Math.min(Math.max(time || Number.POSITIVE_INFINITY, bars[bars.length - 1].t), bars[0].t)
  // A page ends before the time that is asked for.
  return { time: nearest + 1, at: 'middle' }
}

/** What `leadTo` begins with, where it isn't told otherwise. */
const beginning = {
  dataCount: 0,
  newestTime: 0,
  fLoading: true,
  hasSeed: false,
  oldFinish: false,
  newFinish: true,
  initLoaded: false,
}

/** The newest bars are older than this, whenever they are asked for. */
const endOfTime = Number.POSITIVE_INFINITY
const cursorAt = (time: number) => ({ firstTime: time, lastTime: time, customFirstTime: time, customLastTime: time })

/** No tick may change the bars while a page of them is on its way. */
export const heldTicks: TickArray[] = []

export function usePanelData() {
  /** Counts the changes of the panel, a plain record that nobody can watch. Whoever asks for it depends on the count. */
  const panelChanges = ref(0)
  const currentPanel = () => (panelChanges.value >= 0 ? webChart_GetPanelParamByName(panelData.panelName) : undefined)
  const openPanel = () => (panelData.init ? currentPanel() : undefined)

  let way = new AbortController()
  const panelData: PanelData = reactive({
    ...beginning,
    ...cursorAt(Date.now()),
    terms: Terms.awaited,
    signal: way.signal,
    loading: false,
    init: false,
    kLineStyle: computed((): number => openPanel()?.k_line_type ?? KLineStyle.CANDLESTICKS),
    adjustment: computed((): number => panelData.nextAdjustment ?? openPanel()?.adjustment ?? Adjustment.NONE),
  })

  return {
    panelData,
    panelChanges,
    panelName: computed(() => panelData.panelName),
    currentPanel,

    /**
     * Leads the chart to other bars: of another symbol, period or time, of a replay, of another chart. What is under way for it ends here.
     * The bars on the screen stay until the first page is there. Without a time, it goes to the newest ones.
     */
    leadTo({ time = endOfTime, ...next }: Partial<Loading> & { readonly time?: number } = {}): void {
      const spot = lookedAt(panelData)
      way.abort()
      way = new AbortController()
      heldTicks.length = 0
      Object.assign(panelData, beginning, cursorAt(time), { spot }, next, { loading: false, signal: way.signal })
    },

    /** Where the loading stands, for whoever leads the chart back here. Its panel may have got another name by then. */
    loadingNow(): Loading {
      const { kLineStyle, adjustment, panelName, ...loading } = panelData
      return loading
    },

    /** The panel has changed: the screens read it anew. */
    notePanel(): void {
      panelChanges.value++
    },
  }
}
