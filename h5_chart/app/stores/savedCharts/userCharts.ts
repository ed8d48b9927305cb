/**
 * The saved charts of whoever has the page. They come from this device (`storage.ts`), the server and the user's other devices
 * (`exchange.ts`), and the one on show gets among them when its user changes it (`openChart.ts`).
 */
import { computed, ref, shallowRef } from 'vue'
import { eventBus } from '../../eventBus'
import { showToast } from '../../host/kit'
import { t } from '../../locales/translator'
import { QuoteSocket } from '../../net/QuoteSocket'
import { quotesApi } from '../../net/quotesApi'
import type { SyncRecord } from '../../records'
import { useMainStore } from '../main'
import { type Surroundings, useExchange } from './exchange'
import { serverVersionsOf } from './serverVersions'
import { joinLists, openCharts, readOlderCharts, readStoredCharts, type StoredCharts, storeCharts } from './storage'

export const maxSavedCharts = 100
/** ms. Some web views answer a request for their database late or never, and the chart waits for its charts when it starts. */
const patience = 1500
/** ms, after which charts that were begun go up without a word of the database. */
const longestSilence = 10_000

export function useUserCharts(open: Pick<Surroundings, 'chartIsGone' | 'isHeldBack'>) {
  /** The user whose charts these are; a guest is an empty text. */
  const chartsOf = ref<string>()
  /** Those in the database of this device are still to come, and worth waiting for. */
  const awaitsOlderCharts = ref(false)
  /** Newest first. Raw records: they hold hundreds of drawings. */
  const panelList = shallowRef<SyncRecord[]>([])
  /** Settles once all charts on this device are there, or can't be read. */
  let olderCharts = Promise.resolve()
  let isTold = false

  /** A chart couldn't be kept. Its user is told once, until there is room again. */
  function noteRoom(hasRoom: boolean): void {
    if (!hasRoom && !isTold) showToast(t('chart.noRoomForChart'))
    // With a full list, there is only room for changes of the charts that are there.
    isTold = !hasRoom || (isTold && panelList.value.length >= maxSavedCharts)
  }

  function setPanelList(list: SyncRecord[]): void {
    panelList.value = list
    storeCharts(list).then((isStored) =>
      noteRoom(isStored || Boolean(useMainStore().isLogin && exchange.chartSync.value)),
    )
  }

  const { begin, lineIsOpen, takeStored, ...exchange } = useExchange({
    service: quotesApi,
    line: () => QuoteSocket.getInstance(useMainStore().orvToken),
    versionsOfUser: () => serverVersionsOf(chartsOf.value ?? ''),
    hasServer: () => useMainStore().isLogin,
    charts: () => panelList.value,
    setCharts: setPanelList,
    ...open,
  })
  eventBus.on('quote_socket_opened', lineIsOpen)

  /** Whether all of the user's charts are known, the server's and those on this device. */
  const areChartsKnown = computed(() => exchange.chartSync.value !== undefined && !awaitsOlderCharts.value)

  /** What a guest has made joins what the user has for the same symbols. */
  function withGuests({ own, ofGuest }: StoredCharts): SyncRecord[] {
    const begun = ofGuest.map((record) => ({ begun: { symbolId: record.panelInfo.stock?.symbolId }, ...record }))
    return joinLists(own, begun)
  }

  /**
   * Brings the charts of whoever has the page now: the newest at once, and all of them mostly before it settles, for full screen
   * opens a symbol with the chart that was saved for it. From a slow phone they come later.
   */
  async function openUserCharts(): Promise<void> {
    const { isLogin, uid } = useMainStore()
    const user = isLogin ? String(uid) : ''
    if (chartsOf.value !== user) {
      chartsOf.value = user
      begin()
      panelList.value = withGuests(openCharts(user))
      olderCharts = addOlderCharts(user)
    }
    await Promise.race([olderCharts, new Promise((resolve) => setTimeout(resolve, patience))])
    // Whoever has signed in meanwhile has charts of their own.
    if (chartsOf.value !== user) await openUserCharts()
  }

  async function addOlderCharts(user: string): Promise<void> {
    awaitsOlderCharts.value = true
    setTimeout(() => {
      if (chartsOf.value !== user || !awaitsOlderCharts.value) return
      awaitsOlderCharts.value = false
      exchange.sendChanges()
    }, longestSilence)
    const stored = await readOlderCharts()
    if (!stored || chartsOf.value !== user) return
    awaitsOlderCharts.value = false
    setPanelList(joinLists(panelList.value, withGuests(stored)))
  }

  return {
    chartsOf,
    awaitsOlderCharts,
    panelList,
    setPanelList,
    noteRoom,
    openUserCharts,
    olderCharts: () => olderCharts,
    areChartsKnown,
    ...exchange,
    /** Another page of the app, with the same user, has stored its charts. */
    takeStored: () => takeStored(readStoredCharts()),
  }
}
