/**
 * Opens a symbol that the host has chosen: creates its panel, draws the first bars from what the host has passed, and
 * starts to load the others. Part of the chart controller.
 */
import {
  type _PanelParam,
  type ChartStock,
  type KLinePoint,
  loadType,
  panelPointsMap,
  parseDecimals,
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
import { priceTimeToMs } from '../format/dates'
import type { Stock, SyncRecord } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { TermsState } from '../stores/panelData'
import { findSymbolChart } from '../stores/savedCharts/chartSymbols'
import { useVarietyStore } from '../stores/variety'
import { Direction } from './historyLoader'
import { columnsToBars } from './parseBars'
import { applyPanelToPage, createSavedPanel, setPanelSymbol } from './showSavedChart'

/** Delay until the panel is laid out again, ms. The page's own layout isn't final before. */
const secondLayoutDelay = 300

export function useSymbolOpener() {
  const symbolStore = useVarietyStore()
  const chart = useChartStore()
  const { panelData } = chart

  function createPanel(stock: Stock, period: string): _PanelParam {
    const savedChart = chart.fullStatus ? chart.fullScreenChartFor(stock.symbolId) : undefined
    if (savedChart) return openSavedChart(savedChart, stock)
    const name = `panel_${stock.symbolCode}_${Date.now()}`
    panelData.panelName = name
    const cur_utc = chart.curUtc?.value
    const panel = webChart_CreatePanelParam(name, { period, cur_utc, stock: stock as ChartStock })
    webChart_CreateKLineDrawObj(panel)
    chart.setShownVersion()
    return panel
  }

  /** Opens a saved chart. If the chart has nothing to do with the symbol, it becomes a chart of this symbol. */
  function openSavedChart(savedChart: SyncRecord, stock: Stock): _PanelParam {
    const panel = createSavedPanel(savedChart)
    chart.setShownVersion(savedChart)
    if (findSymbolChart(stock.symbolId, [savedChart])) setPanelSymbol(panel, stock)
    else symbolStore.applySymbolToChart()
    return panel
  }

  /**
   * Draws the bars that the host has passed with the symbol, or else one bar of the last price, so that the chart isn't
   * empty before the first response.
   */
  function drawInitialBars(panel: _PanelParam, stock: Stock, kline: Stock['kline']): void {
    const precisions = [kline?.precision, stock.precision, stock.digits]
    webChart_PanelChangePrecision(
      panel.name,
      precisions.map(parseDecimals).find((decimals) => decimals !== undefined),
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
    const time = priceTimeToMs(Number(stock.time || stock.createTime || Date.now()))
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

  /**
   * Opens the symbol of the symbol store: replaces the panel, draws the first bars, and requests the contract terms.
   */
  function createPanelParam(period = 'H1'): void {
    if (panelData.panelName) webChart_DeletePanel(panelData.panelName)
    const { kline } = symbolStore.stock
    delete symbolStore.stock.kline
    const stock: Stock = { ...symbolStore.stock }
    const panel = createPanel(stock, period)
    applyPanelToPage(panel)
    drawInitialBars(panel, stock, kline)
    if (!panelPointsMap[panel.name]?.length) webChart_ShowLoading(panel.name, true, loadType.first)
    webChart_refresh_now(panel)
    setTimeout(() => {
      if (currentPanel() !== panel) return
      webChart_LayoutPanel(panel)
      webChart_refresh_now(panel)
    }, secondLayoutDelay)
    // Bars that the host hasn't passed are requested when the contract terms arrive.
    chart.resetLoading({
      contractTerms: TermsState.awaited,
      hasHostBars: !panelData.viewTarget && panelPointsMap[panel.name]?.length > 0,
    })
    symbolStore.getVarietyData()
  }

  return { createPanelParam }
}
