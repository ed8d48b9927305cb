/**
 * The chart page's controller: opens a symbol, switches symbol and period, jumps to a time, and answers the engine. It
 * keeps no bars; those live in the engine, and the cursor of their pages in the chart store.
 */

import { shallowRef } from 'vue'
import {
  _h_filterDifferentValue,
  type _PanelParam,
  type ChartStock,
  type DeltaRequest,
  type DrawObj,
  decimalsIn,
  type FootprintRequest,
  findBarIndexByTime,
  HISTORY_EVENTS,
  type KLinePoint,
  loadType,
  type MsgType,
  page as pageHooks,
  panelPointsMap,
  type RangeListRequest,
  type RangeRequest,
  setToNewBtnDisplay,
  webChart_addPoints,
  webChart_CalcAllDrawObj,
  webChart_CalcAllIndexData,
  webChart_ClearPointsInPanel,
  webChart_CreateKLineDrawObj,
  webChart_CreatePanelParam,
  webChart_DeletePanel,
  webChart_GetDataAtBothEnds,
  webChart_LayoutPanel,
  webChart_msgType,
  webChart_PanelChangePrecision,
  webChart_PanelChangeStock,
  webChart_refresh_now,
  webChart_SetMainPanelXOffset,
  webChart_ShowLoading,
  webChart_ShowNoData,
  webchart_history_center,
  webchart_kLineJump_flash,
} from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { dateText } from '../format/inOrder'
import { callNative } from '../host/bridge'
import { showToast } from '../host/kit'
import { t } from '../locales/translator'
import { retryDelay } from '../net/retries'
import type { Period, Stock } from '../records'
import { readStorage } from '../storage'
import { currentPanel, useChartStore } from '../stores/chart'
import { useVarietyStore } from '../stores/variety'
import { FullType, PeriodChangeMode } from '../tables/chartSettings'
import { Direction, keepPlace, moveCursor, type useKLineLoader } from './historyLoader'
import { columnsToBars } from './pages'
import { useProfileLoaders } from './profileLoaders'
import { createSavedPanel, followPanel } from './savedCharts'

type GetStockData = ReturnType<typeof useKLineLoader>['getStockData']

const maxSavedCharts = 100
/** The page's own layout has settled by then. */
const secondLayoutDelay = 300

/** Width of the area in which bars are drawn. */
const plotWidth = ({ width, y_axis }: _PanelParam) => width - y_axis.width

export function useChartController(getStockData: GetStockData, replayReloadData: () => void) {
  const variety = useVarietyStore()
  const chart = useChartStore()
  const { panelData } = chart
  const profiles = useProfileLoaders()

  /** The drawing or indicator that is selected for editing. */
  const editData = shallowRef<Partial<DrawObj>>({})
  /** A drawing is touched, until the next tap on blank space. */
  const drawSelected = shallowRef(false)
  /** The left edge of the view when a period was left, by panel and period. */
  const periodLeftTimes = new Map<string, number>()

  const clearPanel = () => chart.panelName && webChart_ClearPointsInPanel(chart.panelName)

  /** Sets the view by what the page holds. The price axis gets its width from a redraw, so that comes first. */
  function placeView(place: (panel: _PanelParam) => number): void {
    const panel = currentPanel()
    if (!panel) return
    webChart_refresh_now(panel)
    webChart_SetMainPanelXOffset(panel, place(panel))
    // A price scale that was set by hand has been fitted to the bars before the view moved.
    for (const { y_axis } of [panel, ...panel.child]) y_axis.calc_value_finish = false
    webChart_refresh_now(panel)
  }

  /** Nobody waits for these; what went wrong shows on the chart. */
  const unlessFailed = (load: Promise<unknown> | undefined, then = () => {}): void => {
    load?.then(then, () => {})
  }

  function clearDataLoadNew(firstLoad = false) {
    moveCursor(variety.marketTime(), { newFinish: true, fLoading: firstLoad })
    return getStockData(Direction.older, (stage) => {
      if (stage === 'front') clearPanel()
      else {
        const panel = currentPanel()
        if (panel) setToNewBtnDisplay(panel)
      }
    })
  }

  /**
   * Loads the newest bars anew after a while away. What is on the screen stays until the new page is there; when none comes,
   * the trader is told, and it is tried again.
   */
  async function refreshData(failures = 0): Promise<void> {
    const panel = currentPanel()
    const { firstTime, lastTime, customFirstTime, customLastTime, oldFinish, newFinish, dataCount, newestTime } =
      panelData
    if (!panel || dataCount === 0) {
      unlessFailed(clearDataLoadNew(true))
      return
    }
    // Until the page is there, ticks mustn't join bars that end earlier.
    moveCursor(variety.marketTime(), { newFinish, fLoading: true })
    const page = getStockData(
      Direction.older,
      (stage) => {
        if (stage !== 'front') return
        clearPanel()
        panelData.newFinish = true
      },
      true,
    )
    try {
      await page
      // Whoever has moved the cursor meanwhile shows a loading sign of their own.
      if (!panelData.loading) webChart_ShowLoading(panel.name, false)
    } catch {
      const cursor = { firstTime, lastTime, customFirstTime, customLastTime, oldFinish, dataCount, newestTime }
      Object.assign(panelData, cursor)
      webChart_ShowLoading(panel.name, false)
      if (failures === 0) showToast(t('chart.loadFailed'))
      const tryAgain = () => {
        // Another symbol or period has moved the cursor.
        if (currentPanel() !== panel || panelData.newestTime !== newestTime) return
        if (panelData.loading) setTimeout(tryAgain, retryDelay(0))
        else refreshData(failures + 1)
      }
      setTimeout(tryAgain, retryDelay(failures))
    }
  }

  /** A saved chart that full screen goes on with: the oldest of this symbol, or of all when there is no room for more. */
  function savedChartFor(stock: Stock) {
    if (chart.fullStatus === FullType.NONE) return undefined
    const own = chart.panelList.filter(({ panelInfo }) => panelInfo.stock?.symbolId === stock.symbolId)
    return own.at(-1) ?? (chart.panelList.length >= maxSavedCharts ? chart.panelList.at(-1) : undefined)
  }

  function createPanel(stock: Stock): _PanelParam {
    const saved = savedChartFor(stock)
    if (!saved) {
      const name = `panel_${stock.symbolCode}_${Date.now()}`
      Object.assign(panelData, { panelName: name, updateTime: Date.now(), share: false, shareId: '' })
      const cur_utc = chart.curUtc?.value
      const panel = webChart_CreatePanelParam(name, { period: 'H1', cur_utc, stock: stock as ChartStock })
      webChart_CreateKLineDrawObj(panel)
      return panel
    }
    const panel = createSavedPanel(saved)
    if (saved.panelInfo.stock?.symbolId !== stock.symbolId) {
      webChart_PanelChangeStock(panel.name, stock as ChartStock)
      chart.syncUserChart()
    }
    return panel
  }

  /** Draws what the host gave with the symbol, so that something shows before any answer. */
  function drawSeed(panel: _PanelParam, stock: Stock, kline: Stock['kline']): boolean {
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
      return true
    }
    const close = Number(stock.close)
    if (!close) return false
    const time = Number(stock.time || stock.createTime || Date.now() / 1000) * 1000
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
    return true
  }

  /** From the host's "open this symbol" to the first bars. */
  async function createPanelParam(): Promise<void> {
    if (panelData.panelName) webChart_DeletePanel(panelData.panelName)
    const { kline } = variety.stock
    delete variety.stock.kline
    const stock: Stock = { ...variety.stock }
    const panel = createPanel(stock)
    const { name } = panel
    followPanel(panel)
    const hasSeed = drawSeed(panel, stock, kline)
    webChart_refresh_now(panel)
    const isOpen = () => currentPanel() === panel
    setTimeout(() => {
      if (!isOpen()) return
      webChart_LayoutPanel(panel)
      webChart_refresh_now(panel)
    }, secondLayoutDelay)

    try {
      await variety.getVarietyData()
    } catch {
      // The store shows the picture for it, or another symbol has been opened.
      return
    }
    if (!isOpen()) return
    // Another period may have been chosen meanwhile, and its first page be there already.
    moveCursor(variety.marketTime(), { newFinish: true, fLoading: !hasSeed })
    const page = getStockData(Direction.older, (stage) => {
      if (stage === 'front') delete panelPointsMap[name]
    })
    unlessFailed(page, () => pageHooks.webChart_create_boundaryLine?.())
  }

  function changeStock(stock: Partial<Stock>, noSync = false, withHistory = true): void {
    const { symbolId } = stock
    if (!symbolId || symbolId === variety.stock.symbolId) return
    const before = { ...variety.stock }
    const next = { ...stock }
    if (withHistory) {
      const difference = _h_filterDifferentValue(before, next)
      if (difference) {
        // The entry names the fields that differ; the way back needs the whole record of either symbol.
        const fn = (wanted: Partial<Stock>) =>
          changeStock(wanted.symbolId === before.symbolId ? before : next, noSync, false)
        const changes = { fn, ...(difference as { from: ChartStock; to: ChartStock }), noSync }
        webchart_history_center.set(chart.panelName, undefined, HISTORY_EVENTS.CHANGE_STOCK, changes)
      }
    }
    callNative('changeStock', next)
    variety.updateStock(next, { isChange: true })
    panelData.updateTime = Date.now()
    // Until the new symbol's first page is there, the bars on screen are the old one's: no page may join them.
    moveCursor(variety.marketTime(), { newFinish: true, fLoading: true })
    panelData.initLoaded = false
    const { panelName } = chart
    if (panelName) webChart_ShowLoading(panelName, true, loadType.first)
    unlessFailed(variety.getVarietyData(), () => {
      // A replay, which began meanwhile, has a panel of its own.
      if (!panelName || panelName !== chart.panelName || variety.stock.symbolId !== symbolId) return
      webChart_PanelChangeStock(panelName, { ...variety.stock } as ChartStock, !noSync)
      webChart_ShowNoData(panelName, 0)
      if (!noSync) chart.syncUserChart()
      unlessFailed(clearDataLoadNew(true))
    })
  }

  /** Shows a time in the middle of the view: the bars up to it, or the first ones after it when there are none. */
  function kLineJump(time: number): void {
    const flash = () => chart.panelName && webchart_kLineJump_flash.render(chart.panelName)
    moveCursor(time, { newFinish: false, fLoading: true })
    const upToTime = getStockData(
      Direction.older,
      (stage) => {
        if (stage === 'front') clearPanel()
        else {
          placeView((panel) => -plotWidth(panel) / 2)
          flash()
        }
      },
      true,
    )
    upToTime?.catch(() => {
      const afterTime = getStockData(Direction.newer, (stage, bars) => {
        if (stage === 'front') {
          clearPanel()
          return
        }
        placeView((panel) => {
          const newest = bars.length - plotWidth(panel) / 2 / panel.wItem
          return newest * panel.wItem - panel.wItem / 2
        })
        flash()
        const earliest = bars[bars.length - 1].t
        if (time < earliest) showToast(t('chart.earliestJump', { x: dateText(earliest, 2, chart.curUtc?.value) }))
      })
      unlessFailed(afterTime)
    })
  }

  /** The time that the view's left edge keeps after a change of period; none to show the newest bars. */
  function leftTimeFor(panel: _PanelParam, period: Pick<Period, 'name'>): number | undefined {
    const mode = chart.setting.periodChange
    const isScrolledBack = panel.first_element_idx > 0 && mode !== PeriodChangeMode.NEW_KLINE
    const left = isScrolledBack ? webChart_GetDataAtBothEnds(panel.name)?.left?.t : undefined
    if (mode !== PeriodChangeMode.LAST_KLINE) return left
    const key = (name: string) => `${panel.name}_${name}`
    if (left) periodLeftTimes.set(key(chart.currentPeriod.name), left)
    return periodLeftTimes.get(key(period.name))
  }

  function changePeriod(period: Pick<Period, 'name'>, noSync = false): void {
    const panel = currentPanel()
    if (!panel) return
    if (!noSync) chart.syncUserChart()
    const left = leftTimeFor(panel, period)
    chart.currentPeriod = chart.getPeriodByName(period.name)
    if (!left) {
      unlessFailed(clearDataLoadNew(true))
      return
    }
    moveCursor(left, { newFinish: false, fLoading: true })
    const fromLeft = getStockData(Direction.newer, (stage, bars) => {
      if (stage === 'front') clearPanel()
      else {
        const index = Math.min(findBarIndexByTime(bars, left), bars.length - 1)
        // Not quite to the edge of its slot, or the bar before it would count as the view's first.
        placeView((panel) => (index + 0.4) * panel.wItem - plotWidth(panel))
      }
    })
    unlessFailed(fromLeft)
  }

  function toggleFullScreen(fullType: number): void {
    if (fullType === FullType.NONE && !readStorage('alreadySelFull')) {
      chart.toggleChartFull(FullType.VERTICAL)
      eventBus.emit('showFullTypeSel')
    } else {
      chart.toggleChartFull(fullType || chart.setting.fullType)
    }
  }

  async function reloadData(): Promise<void> {
    if (variety.currentStock !== variety.stock) {
      replayReloadData()
      return
    }
    await variety.getSymbolData()
    const panel = currentPanel()
    // The symbol was changed, but nothing was known of it until now.
    if (panel && panel.stock?.symbolId !== variety.stock.symbolId) {
      webChart_PanelChangeStock(panel.name, { ...variety.stock } as ChartStock)
      chart.syncUserChart()
    }
    await clearDataLoadNew()
  }

  /** What the engine tells, and what it gets for an answer. Messages without a row are for others. */
  const answers: { readonly [Type in MsgType]?: (data: unknown) => unknown } = {
    [webChart_msgType.HISTORY_DATA]: () => {
      if (panelData.initLoaded) unlessFailed(getStockData(Direction.older))
    },
    [webChart_msgType.NEW_DATA]: () => {
      const newer = getStockData(Direction.newer, (stage, _bars, growth) => {
        const panel = currentPanel()
        if (stage === 'behind' && panel) keepPlace(panel, growth)
      })
      unlessFailed(newer)
    },
    [webChart_msgType.TOOL_DRAW_CUD]: () => {
      Object.assign(panelData, { needSync: true, kLineStyle: currentPanel()?.k_line_type ?? panelData.kLineStyle })
      chart.syncUserChart()
    },
    [webChart_msgType.SCROLL_TO_NEW]: () => {
      if (panelData.newFinish) return true
      unlessFailed(clearDataLoadNew())
      return undefined
    },
    [webChart_msgType.TOOL_DRAW_OBJ_SELECTED]: (obj) => {
      editData.value = obj as DrawObj
    },
    [webChart_msgType.TOUCH_DRAW_OBJ]: () => {
      drawSelected.value = true
    },
    [webChart_msgType.CLICK_BLANK_SPACE]: () => {
      editData.value = {}
      drawSelected.value = false
    },
    [webChart_msgType.TOGGLE_MOUSE_CROSS]: (isOn) => {
      chart.crossOn = Boolean(isOn)
    },
    [webChart_msgType.CHART_TOUCH_MOVE]: (isMoving) => chart.noteTouch(Boolean(isMoving)),
    [webChart_msgType.RELOAD_DATA]: () => unlessFailed(reloadData()),
    [webChart_msgType.TOGGLE_FULL_SCREEN]: (fullType) => toggleFullScreen(Number(fullType)),
    [webChart_msgType.CALC_DRAWOBJ_ITEM]: (request) => {
      profiles.getVolDistInfo(request as RangeRequest)
    },
    [webChart_msgType.CALC_PROFILES_LIST]: (request) => profiles.getVolDistList(request as RangeListRequest),
    [webChart_msgType.CALC_PROFILES_DELTA]: (request) => profiles.getDeltaVolDistInfo(request as DeltaRequest),
    [webChart_msgType.CALC_FOOTPRINT]: (request) => profiles.getVolFootPrint(request as FootprintRequest),
  }
  const onChartMsg = (type: MsgType, data?: unknown): unknown => answers[type]?.(data)

  return {
    editData,
    drawSelected,
    onChartMsg,
    createPanelParam,
    clearDataLoadNew,
    refreshData,
    reloadData,
    changeStock,
    kLineJump,
    changePeriod,
  }
}
