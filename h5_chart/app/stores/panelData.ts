/** Where the loading of the chart on show stands, and what the screens show of its panel. */
import { computed, reactive, ref } from 'vue'
import { panelPointsMap, webChart_GetPanelParamByName, webChart_getTimeStampByXInPanel } from '../../webchart/engine'
import { Adjustment, KLineStyle } from '../tables/chartSettings'

/** A time, ms, and where in the view it stands. */
export interface Spot {
  readonly time: number
  readonly at: 'middle' | 'left'
}

/** The name and the spot outlive a reset. */
export interface Loading {
  /** End of the newest loaded bar and start of the oldest, ms: where the next pages begin. */
  firstTime: number
  lastTime: number
  /** The same for user-made periods. */
  customFirstTime: number
  customLastTime: number
  dataCount: number
  /** Start of the newest bar that a page has brought, ms. */
  newestTime: number
  fLoading: boolean
  loading: boolean
  oldFinish: boolean
  newFinish: boolean
  /** The panel has been created; its first page has arrived. */
  init: boolean
  initLoaded: boolean
  panelName?: string
  /** Where the trader wants to look, until its bars are there; nothing for the newest ones. */
  spot?: Spot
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

function freshLoading(): Loading {
  const now = Date.now()
  return {
    firstTime: now,
    lastTime: now,
    customFirstTime: now,
    customLastTime: now,
    dataCount: 0,
    newestTime: 0,
    fLoading: true,
    loading: false,
    oldFinish: false,
    newFinish: true,
    init: false,
    initLoaded: false,
  }
}

export function usePanelData() {
  /** Counts the changes of the panel, a plain record that nobody can watch. Whoever asks for it depends on the count. */
  const panelChanges = ref(0)
  const currentPanel = () => (panelChanges.value >= 0 ? webChart_GetPanelParamByName(panelData.panelName) : undefined)
  const openPanel = () => (panelData.init ? currentPanel() : undefined)

  const panelData: PanelData = reactive({
    ...freshLoading(),
    kLineStyle: computed((): number => openPanel()?.k_line_type ?? KLineStyle.CANDLESTICKS),
    adjustment: computed((): number => openPanel()?.adjustment ?? Adjustment.NONE),
  })

  return {
    panelData,
    panelChanges,
    panelName: computed(() => panelData.panelName),
    currentPanel,

    startLoadingAnew(): void {
      Object.assign(panelData, { ...freshLoading(), spot: lookedAt(panelData) })
    },

    /** The panel has changed: the screens read it anew. */
    notePanel(): void {
      panelChanges.value++
    },
  }
}
