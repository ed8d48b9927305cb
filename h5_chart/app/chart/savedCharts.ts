/** The user's saved charts: where they come from at the start, how one is shown, and what another device changes in them. */
import {
  type _PanelParam,
  compatiblePeriodListWithSyncDrawing,
  page as pageHooks,
  showSavedTheme,
  webChart_CreateKLineDrawObj,
  webChart_CreatePanelParam,
  webChart_DeleteDrawIndex,
  webChart_GetPanelParamByName,
  webChart_GetPanelSyncInfo,
  webChart_InitDraw,
} from '../../webchart/engine'
import { callNative } from '../host/bridge'
import { quotesApi } from '../net/quotesApi'
import type { PushedChart, Stock, SyncRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { readableCharts } from '../stores/storedCharts'
import { isUnsent } from '../stores/unsentCharts'
import { DeleteKind } from '../tables/chartSettings'

interface ChartChanges {
  clearDataLoadNew(firstLoad: boolean): Promise<unknown> | undefined
  changeStock(stock: Partial<Stock>, noSync: boolean, withHistory: boolean): void
}

const newestFirst = (list: SyncRecord[]) => [...list].sort((a, b) => b.updateTime - a.updateTime)
const isWhole = (record: PushedChart): record is SyncRecord => Boolean(record.panelInfo && record.drawList)

/** Makes the panel of a saved chart, with all that was on it. */
export function createSavedPanel({ name, panelInfo, drawList, updateTime, share, shareId }: SyncRecord): _PanelParam {
  const { panelData, curUtc } = useChartStore()
  Object.assign(panelData, {
    panelName: name,
    needSync: true,
    updateTime,
    share: Boolean(share),
    shareId: shareId ?? '',
  })
  const panel = webChart_CreatePanelParam(name, {
    ...webChart_GetPanelSyncInfo(name, panelInfo as _PanelParam),
    cur_utc: curUtc?.value,
  })
  webChart_CreateKLineDrawObj(panel)
  webChart_InitDraw(structuredClone(drawList), name, true)
  return panel
}

/** The page's own controls follow the chart that has come, and a chart without colours of its own the page. */
export function followPanel(panel: _PanelParam): void {
  const chart = useChartStore()
  chart.currentPeriod = chart.getPeriodByName(panel.period)
  Object.assign(chart.panelData, { init: true, kLineStyle: panel.k_line_type, adjustment: panel.adjustment })
  showSavedTheme(panel)
}

export function useSavedCharts({ clearDataLoadNew, changeStock }: ChartChanges) {
  const main = useMainStore()
  const chart = useChartStore()
  const { panelData } = chart

  /** Shows on the open chart what another device made of it. */
  function applyRecord({ name, panelInfo, drawList, share, shareId, updateTime }: SyncRecord): void {
    const panel = webChart_GetPanelParamByName(name)
    if (!panel) return
    const { period, adjustment, stock, vItemFixed } = panel
    Object.assign(panelData, {
      share,
      shareId,
      updateTime,
      adjustment: panelInfo.adjustment,
      kLineStyle: panelInfo.k_line_type,
    })
    chart.currentPeriod = chart.getPeriodByName(panelInfo.period)
    // A price scale that is set by hand stays, and with it the price step of its cells.
    Object.assign(panel, webChart_GetPanelSyncInfo(name, panelInfo as typeof panel), { vItemFixed })
    showSavedTheme(panel)
    webChart_DeleteDrawIndex(name, DeleteKind.ALL, true, false, false)
    webChart_InitDraw(structuredClone(drawList), name, true)
    if (panel.stock && panel.stock.symbolId !== stock?.symbolId) {
      changeStock(panel.stock as Partial<Stock>, true, false)
      callNative('changeStock', panel.stock)
    } else if (panel.period !== period || panel.adjustment !== adjustment) {
      clearDataLoadNew(true)?.catch(() => {
        // The chart shows the picture for it.
      })
    }
    pageHooks.webChart_create_boundaryLine?.()
  }

  /** A push from another device: all charts, one that changed, or the word that one is gone. */
  function updateChart(data: PushedChart | SyncRecord[]): void {
    const list = [...chart.panelList]
    if (Array.isArray(data)) {
      const charts = readableCharts(data)
      chart.setPanelList(newestFirst(charts))
      const open = charts.find(({ name }) => name === chart.panelName)
      if (open) applyRecord(open)
      return
    }
    const place = list.findIndex(({ name }) => name === data.name)
    if (data.sync && isWhole(data)) {
      if (place < 0) list.push(data)
      else list[place] = data
    } else if (place >= 0) {
      list.splice(place, 1)
    }
    chart.setPanelList(newestFirst(list))
    if (place >= 0 && data.name === chart.panelName && isWhole(data)) applyRecord(data)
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
        if (chart.chartSync) list = readableCharts(answer.userSyncLineList)
      } catch {
        // The charts of this device serve until the server answers.
      }
    }
    const isLocal = list.length === 0
    if (isLocal) list = [...chart.panelList]
    for (const { drawList } of list) {
      for (const obj of drawList?.filter(Boolean) ?? []) compatiblePeriodListWithSyncDrawing(obj)
    }
    // A chart that was saved while the server was asked, or whose last save never arrived there, is newer than its answer.
    const servedAt = new Map(list.map(({ name, updateTime }) => [name, updateTime]))
    const isNewer = ({ name, updateTime }: SyncRecord) =>
      updateTime >= askedAt || (servedAt.has(name) ? updateTime > Number(servedAt.get(name)) : isUnsent(uid, name))
    const recent = isLocal ? [] : chart.panelList.filter(isNewer)
    const others = list.filter(({ name }) => !recent.some((record) => record.name === name))
    chart.setPanelList(newestFirst([...recent, ...others]))
    if (recent.length > 0) chart.syncUserChart()
    // The open chart began as this device knew it; another one may have gone on with it since.
    const open = others.find(({ name }) => name === chart.panelName)
    if (open && open.updateTime > (panelData.updateTime ?? 0)) applyRecord(open)
    // After a request that failed, nobody knows what the server holds: it must not be replaced then.
    if (isLocal && isAnswered) chart.syncUserChart({ overwrite: 1 })
  }

  return { updateChart, getSyncChartList }
}
