/**
 * The saved charts of whoever has the page. They come from this device (`storage.ts`), the server and the user's other devices
 * (`syncCharts.ts`), and the one on show gets among them when its user changes it (`currentChart.ts`).
 */
import { type Ref, ref, shallowRef } from 'vue'
import { isFirstStart } from '../../../chartRows'
import { eventBus } from '../../eventBus'
import { showToast } from '../../host/uiKit'
import { t } from '../../locales/translator'
import { QuoteSocket } from '../../net/QuoteSocket'
import { quotesApi } from '../../net/quotesApi'
import type { SyncRecord } from '../../records'
import type { FullType } from '../../tables/chartSettings'
import { useMainStore } from '../main'
import { nextVersion } from './changeTimes'
import { ownChartFor } from './chartSymbols'
import { loadNearCharts, mergeLists, readOlderCharts, readStoredCharts, storeCharts } from './storage'
import { useExchange } from './syncCharts'
import { servedOf } from './syncStates'

const maxSavedCharts = 100
/** ms. Some web views answer a request for their database late or never, and the chart waits for its charts when it starts. */
const patience = 1500

export function useUserCharts(fullStatus: Readonly<Ref<FullType>>) {
  /** The user whose charts these are; a guest is an empty text. */
  const chartsOf = ref<string>()
  /** Newest first. Raw records: they hold hundreds of drawings. */
  const panelList = shallowRef<SyncRecord[]>([])
  /** Settles once all charts on this device are there, or can't be read, or nobody has to wait for them. */
  let olderCharts = Promise.resolve()
  let isTold = false

  /** A chart couldn't be kept. Its user is told once, until there is room again. */
  function noteRoom(hasRoom: boolean): void {
    if (!hasRoom && !isTold) showToast(t('chart.noRoomForChart'))
    // With a full list, there is only room for changes of the charts that are there.
    isTold = !hasRoom || (isTold && panelList.value.length >= maxSavedCharts)
  }

  /** There is no room for a new chart. In full screen it may still turn out to be one with a chart that is on its way. */
  const isFull = (list: readonly SyncRecord[] = panelList.value) =>
    list.length >= maxSavedCharts && (exchange.chartSync.value !== undefined || !fullStatus.value)

  /** The saved chart with which full screen goes on: with too many, the oldest of all is taken over. */
  const savedChartFor = (symbolId?: string, list: readonly SyncRecord[] = panelList.value) =>
    ownChartFor(symbolId, list) ?? (isFull(list) ? list.at(-1) : undefined)

  function setPanelList(list: SyncRecord[]): void {
    panelList.value = list
    storeCharts(list).then((isStored) =>
      noteRoom(isStored || Boolean(useMainStore().isLogin && exchange.chartSync.value)),
    )
  }

  const exchange = useExchange({
    service: quotesApi,
    line: () => QuoteSocket.getInstance(useMainStore().orvToken),
    servedOfUser: () => servedOf(chartsOf.value ?? ''),
    hasServer: () => useMainStore().isLogin,
    charts: () => panelList.value,
    setCharts: setPanelList,
    ownFor: savedChartFor,
  })
  eventBus.on('quote_socket_opened', exchange.catchUp)

  /**
   * Brings the charts of whoever has the page now: the newest at once, and all of them mostly before it settles, for full screen
   * opens a symbol with the chart that was saved for it. From a slow phone they come later.
   */
  async function loadUserCharts(): Promise<void> {
    const { isLogin, uid } = useMainStore()
    const user = isLogin ? String(uid) : ''
    if (chartsOf.value !== user) {
      const isNewPhone = isFirstStart && chartsOf.value === undefined
      chartsOf.value = user
      exchange.changeUser()
      panelList.value = loadNearCharts(user)
      const older = addOlderCharts(user)
      olderCharts = isNewPhone ? Promise.resolve() : older
    }
    await Promise.race([olderCharts, new Promise((resolve) => setTimeout(resolve, patience))])
    // Whoever has signed in meanwhile has charts of their own.
    if (chartsOf.value !== user) await loadUserCharts()
  }

  async function addOlderCharts(user: string): Promise<void> {
    const stored = await readOlderCharts()
    if (!stored || chartsOf.value !== user) return
    setPanelList(mergeLists(panelList.value, stored))
    // A list that the server has given before has said nothing of these.
    if (exchange.chartSync.value !== undefined) exchange.learnCharts()
  }

  /** Changes a saved chart, whether it is on show or not, here and on the user's other devices. `things` names what is changed. */
  function changeChart(record: SyncRecord, changes: Partial<SyncRecord>, things: readonly string[]): SyncRecord {
    const next = nextVersion(record, changes, things)
    setPanelList(panelList.value.map((other) => (other === record ? next : other)))
    exchange.sendChanges()
    return next
  }

  return {
    chartsOf,
    panelList,
    setPanelList,
    noteRoom,
    loadUserCharts,
    isFull,
    savedChartFor,
    changeChart,
    exchange,
    /** Another page of the app, with the same user, has stored its charts. */
    readChartsAnew: () => exchange.takeStored(readStoredCharts()),
  }
}
