/** The user's saved charts: where they come from at the start, how one is shown, and what another device changes in them. */
import { nextTick } from 'vue'
import {
  type _PanelParam,
  page as pageHooks,
  readPanelFields,
  showSavedTheme,
  webChart_CreateKLineDrawObj,
  webChart_CreatePanelParam,
  webChart_DeleteDrawIndex,
  webChart_GetPanelParamByName,
  webChart_GetPanelSyncInfo,
  webChart_InitDraw,
  webChartUnselectedAll,
  webchart_history_center,
} from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { callNative } from '../host/bridge'
import { quotesApi } from '../net/quotesApi'
import type { PushedChart, Stock, SyncRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { useReplayStore } from '../stores/replay'
import { newestFirst, readableCharts } from '../stores/storedCharts'
import { isUnsent, noteUnsent } from '../stores/unsentCharts'
import { useVarietyStore } from '../stores/variety'
import { DeleteKind } from '../tables/chartSettings'
import { unlessFailed } from './historyLoader'

interface ChartChanges {
  clearDataLoadNew(firstLoad: boolean): Promise<unknown> | undefined
  changeStock(stock: Partial<Stock>, noSync: boolean, withHistory: boolean): void
}

const isWhole = (record: PushedChart): record is SyncRecord => Boolean(record.panelInfo && record.drawList)

/** What a panel takes over from a saved chart. The record stays as it is: only a change of the user's saves the chart anew. */
function lookOf({ name, panelInfo }: SyncRecord): Partial<_PanelParam> {
  const { stock, ...look } = readPanelFields(name, { ...webChart_GetPanelSyncInfo(name, panelInfo as _PanelParam) })
  return typeof stock?.symbolId === 'string' ? { ...look, stock } : look
}

/** Makes the panel of a saved chart, with all that was on it. */
export function createSavedPanel(record: SyncRecord): _PanelParam {
  const { name, drawList, updateTime, share, shareId } = record
  const { panelData, curUtc } = useChartStore()
  Object.assign(panelData, {
    panelName: name,
    needSync: true,
    updateTime,
    share: Boolean(share),
    shareId: shareId ?? '',
  })
  const panel = webChart_CreatePanelParam(name, { ...lookOf(record), cur_utc: curUtc?.value })
  webChart_CreateKLineDrawObj(panel)
  webChart_InitDraw(structuredClone(drawList), name, true)
  return panel
}

/** The page's own controls follow the chart that has come, and a chart without colours of its own the page. */
export function followPanel(panel: _PanelParam): void {
  const chart = useChartStore()
  chart.setPeriod(panel.period)
  chart.panelData.init = true
  chart.notePanel()
  showSavedTheme(panel)
}

export function useSavedCharts({ clearDataLoadNew, changeStock }: ChartChanges) {
  const main = useMainStore()
  const chart = useChartStore()
  const variety = useVarietyStore()
  const { panelData } = chart

  /** Shows on the open chart what another device made of it. */
  function applyRecord(record: SyncRecord): void {
    const { name, drawList, share, shareId, updateTime } = record
    const panel = webChart_GetPanelParamByName(name)
    // The host may have left it.
    if (!panel || !panelData.init) return
    const { adjustment, stock, vItemFixed } = panel
    // Its bars may still be on their way.
    const { name: period } = chart.currentPeriod
    // A price scale that is set by hand stays, and with it the price step of its cells.
    Object.assign(panel, lookOf(record), { vItemFixed })
    Object.assign(panelData, { share, shareId, updateTime })
    followPanel(panel)
    // The bar of a selected drawing would change one that isn't there any more.
    webChartUnselectedAll()
    webChart_DeleteDrawIndex(name, DeleteKind.ALL, true, false, false)
    webChart_InitDraw(structuredClone(drawList), name, true)
    if (panel.stock && panel.stock.symbolId !== stock?.symbolId) {
      changeStock(panel.stock as Partial<Stock>, true, false)
      callNative('changeStock', panel.stock)
    } else if (chart.currentPeriod.name !== period || panel.adjustment !== adjustment) {
      unlessFailed(clearDataLoadNew(true))
    }
    pageHooks.webChart_create_boundaryLine?.()
  }

  /**
   * Charts of this device that are newer than a list from elsewhere, or that never arrived there. One that has arrived and is
   * missing in the list was deleted.
   */
  function newerThan(list: readonly SyncRecord[], askedAt = Number.POSITIVE_INFINITY): SyncRecord[] {
    const listedAt = new Map(list.map(({ name, updateTime }) => [name, updateTime]))
    return chart.panelList.filter(
      ({ name, updateTime }) =>
        updateTime >= askedAt ||
        (listedAt.has(name) ? updateTime > Number(listedAt.get(name)) : isUnsent(main.uid, name)),
    )
  }

  /** What the device has already gives its own records: storing a hundred charts anew holds up the page. */
  function asKnown(list: readonly SyncRecord[]): SyncRecord[] {
    const known = new Map(chart.panelList.map((record) => [record.name, record]))
    return list.map((record) => {
      const own = known.get(record.name)
      const isSame =
        own && (['updateTime', 'sync', 'share', 'shareId'] as const).every((key) => own[key] === record[key])
      return isSame ? own : record
    })
  }

  /** A push from another device: all charts, one that changed, or the word that one is gone. */
  function updateChart(data: PushedChart | SyncRecord[]): void {
    const list = [...chart.panelList]
    if (Array.isArray(data)) {
      const charts = readableCharts(data)
      // What this device knows better goes out with its next start: now it might meet the list on the way to the server.
      const newer = newerThan(charts)
      const others = charts.filter(({ name }) => !newer.some((record) => record.name === name))
      chart.setPanelList(newestFirst([...newer, ...others]))
      const open = others.find(({ name }) => name === chart.panelName)
      if (open) applyRecord(open)
      return
    }
    const place = list.findIndex(({ name }) => name === data.name)
    // A damaged record doesn't say that the chart is gone.
    if (data.sync && !isWhole(data)) return
    if (place >= 0) list.splice(place, 1)
    if (data.sync && isWhole(data)) list.push(data)
    chart.setPanelList(newestFirst(list))
    if (place >= 0 && data.name === chart.panelName && isWhole(data)) applyRecord(data)
  }

  /** The open chart began as this page knew it; another device, or another page of the app, may have gone on with it since. */
  function showNewer(): void {
    const open = chart.panelList.find(({ name }) => name === chart.panelName)
    if (open && open.updateTime > (panelData.updateTime ?? 0)) applyRecord(open)
  }

  /** Another page of the app, with the same user, has stored its charts. */
  async function readAnew(): Promise<void> {
    await chart.openUserCharts(true)
    showNewer()
  }

  /** From the server for a signed-in user who keeps charts there, else from this device. */
  async function getSyncChartList(): Promise<void> {
    const { uid, isLogin } = main
    const askedAt = Date.now()
    let list: SyncRecord[] = []
    let isAnswered = false
    if (isLogin) {
      try {
        const answer = await quotesApi.getUserSyncChart()
        if (main.uid !== uid) return
        isAnswered = true
        chart.chartSync = Boolean(answer?.enabled)
        if (chart.chartSync) list = asKnown(readableCharts(answer.userSyncLineList))
      } catch {
        // The charts of this device serve until the server answers.
        if (main.uid !== uid) return
      }
    }
    const isLocal = list.length === 0
    if (isLocal) list = [...chart.panelList]
    const recent = isLocal ? [] : newerThan(list, askedAt).map((record) => ({ ...record, sync: true }))
    const others = list.filter(({ name }) => !recent.some((record) => record.name === name))
    chart.setPanelList(newestFirst([...recent, ...others]))
    const served = isLocal ? [] : others.map(({ name }) => name)
    noteUnsent(uid, served, false)
    if (recent.length > 0) {
      for (const record of recent) chart.pushCharts(record)
      chart.sendCharts(recent).catch(() => {
        // They go out with the next start.
      })
    }
    showNewer()
    if (chart.awaitsOlderCharts) {
      await chart.olderCharts()
      if (main.uid !== uid) return
      if (hasSavedInstead()) openAnew()
      await getSyncChartList()
    } else if (isLocal && isAnswered) {
      // After a request that failed, nobody knows what the server holds: it must not be replaced then.
      chart.syncUserChart({ overwrite: 1 })
    }
  }

  /** A chart that nobody has changed gives way to the saved one with which full screen goes on. */
  const hasSavedInstead = () =>
    Boolean(chart.fullStatus) &&
    !panelData.needSync &&
    !useReplayStore().isReplay &&
    chart.panelList.some(({ panelInfo }) => panelInfo.stock?.symbolId === variety.stock.symbolId)

  /** Opens the symbol once more, with what the user who has the page now has made of it. */
  async function openAnew(): Promise<void> {
    const { panelName } = chart
    // Nothing of this chart is saved from here on.
    panelData.needSync = false
    // An open sheet takes back what it hasn't saved, while its chart is still there.
    eventBus.emit('closePopup')
    await nextTick()
    if (chart.panelName !== panelName) return
    eventBus.emit('cancelGetKLineData')
    chart.resetPanelData()
    webchart_history_center.cleanAll()
    eventBus.emit('clearIndexData')
    eventBus.emit('createChart')
  }

  /**
   * Another user has the page, or a guest. A chart that its user has changed leaves with the user; what a guest has drawn goes
   * along.
   */
  async function changeUser(): Promise<void> {
    const { chartsOf } = chart
    const older = chart.openUserCharts()
    const mustGo = main.isLogin ? hasSavedInstead() : panelData.needSync && !useReplayStore().isReplay
    if (chart.chartsOf !== chartsOf && variety.stock.symbolId && mustGo) openAnew()
    await older
    await getSyncChartList()
  }

  return { updateChart, getSyncChartList, changeUser, readAnew }
}
