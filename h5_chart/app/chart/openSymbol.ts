/** Opens a symbol: from the host's "open this one" to its first bars. */
import {
  type _PanelParam,
  type ChartStock,
  decimalsIn,
  type KLinePoint,
  loadType,
  panelPointsMap,
  webChart_addPoints,
  webChart_CalcAllDrawObj,
  webChart_CalcAllIndexData,
  webChart_CreateKLineDrawObj,
  webChart_CreatePanelParam,
  webChart_DeletePanel,
  webChart_LayoutPanel,
  webChart_PanelChangePrecision,
  webChart_refresh_now,
  webChart_ShowLoading,
} from '../../webchart/engine'
import type { Stock, SyncRecord } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { Terms } from '../stores/panelData'
import { ownChartFor } from '../stores/savedCharts/chartSymbols'
import { useVarietyStore } from '../stores/variety'
import { Direction } from './historyLoader'
import { columnsToBars } from './parseBars'
import { createSavedPanel, followPanel, showForSymbol } from './showSavedChart'

/** The page's own layout has settled by then. */
const secondLayoutDelay = 300

/** As seconds this is the year 5138, as ms 1973: a larger time of a price is in ms. */
const maxSeconds = 1e11

/** Returns the time of the last price in ms. Apps, symbol lists and saved charts may give seconds; ticks and snapshots bring ms. */
function priceTime({ time, createTime }: Stock): number {
  const given = Number(time || createTime || Date.now())
  return given > maxSeconds ? given : given * 1000
}

export function useOpening() {
  const variety = useVarietyStore()
  const chart = useChartStore()
  const { panelData } = chart

  function createPanel(stock: Stock, period: string): _PanelParam {
    const saved = chart.fullStatus ? chart.savedChartFor(stock.symbolId) : undefined
    if (saved) return openSaved(saved, stock)
    const name = `panel_${stock.symbolCode}_${Date.now()}`
    panelData.panelName = name
    const cur_utc = chart.curUtc?.value
    const panel = webChart_CreatePanelParam(name, { period, cur_utc, stock: stock as ChartStock })
    webChart_CreateKLineDrawObj(panel)
    chart.noteOpened()
    return panel
  }

  /** One that has nothing to do with the symbol is taken over. */
  function openSaved(saved: SyncRecord, stock: Stock): _PanelParam {
    const panel = createSavedPanel(saved)
    chart.noteOpened(saved)
    if (ownChartFor(stock.symbolId, [saved])) showForSymbol(panel, stock)
    else variety.giveToChart()
    return panel
  }

  /** Draws what the host gave with the symbol, so that something shows before any answer. */
  function drawSeed(panel: _PanelParam, stock: Stock, kline: Stock['kline']): void {
    const precisions = [kline?.precision, stock.precision, stock.digits]
    webChart_PanelChangePrecision(
      panel.name,
      precisions.map(decimalsIn).find((decimals) => decimals !== undefined),
    )
    const bars = kline && chart.currentPeriod.name === 'H1' ? columnsToBars(kline) : []
    if (bars.length > 0) {
      webChart_addPoints(panel, bars, Direction.older)
      webChart_CalcAllIndexData(panel.name, true)
      webChart_CalcAllDrawObj(panel.name)
      return
    }
    const close = Number(stock.close)
    if (!close) return
    const time = priceTime(stock)
    const bar: KLinePoint = {
      t: time,
      te: time,
      o: close,
      h: close,
      l: close,
      c: close,
      v: Number(stock.vol) || 0,
      cha: Number(stock.change) || 0,
      char: Number(stock.changeRate) || 0,
    }
    webChart_addPoints(panel, [bar], Direction.older)
  }

  /** From the host's "open this symbol" to the first bars. */
  function createPanelParam(period = 'H1'): void {
    if (panelData.panelName) webChart_DeletePanel(panelData.panelName)
    const { kline } = variety.stock
    delete variety.stock.kline
    const stock: Stock = { ...variety.stock }
    const panel = createPanel(stock, period)
    followPanel(panel)
    drawSeed(panel, stock, kline)
    if (!panelPointsMap[panel.name]?.length) webChart_ShowLoading(panel.name, true, loadType.first)
    webChart_refresh_now(panel)
    setTimeout(() => {
      if (currentPanel() !== panel) return
      webChart_LayoutPanel(panel)
      webChart_refresh_now(panel)
    }, secondLayoutDelay)
    // The bars come with its terms.
    chart.leadTo({ terms: Terms.awaited, hasSeed: !panelData.spot && panelPointsMap[panel.name]?.length > 0 })
    variety.getVarietyData()
  }

  return { createPanelParam }
}
