/**
 * Paints all indicators, drawing tools and bar displays side by side, in the light and in the dark theme, so that
 * mistakes are easy to see. `npm run gallery` writes the pictures. Patterns are painted with the bars of their tests,
 * all others with bars from the stand-in's market. The stand-in also provides the volumes for profiles.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, expect, test, vi } from 'vitest'
import { commands } from 'vitest/browser'
import { useProfileLoaders } from '../h5_chart/app/chart/profileLoaders'
import { switchLanguage, t } from '../h5_chart/app/locales/translator'
import { quotesApi } from '../h5_chart/app/net/quotesApi'
import '../h5_chart/webchart/engine.css'
import { getXValueByIdx } from '../h5_chart/webchart/axes/viewport'
import { webChart_addSuperpositionPoints } from '../h5_chart/webchart/bars/overlaySeries'
import {
  webChart_CreateKLineEventDrawObj,
  webChart_CreateSuperpositionObj,
} from '../h5_chart/webchart/kline/seriesObjects'
import { createNewDrawingObj } from '../h5_chart/webchart/objects/drawObj'
import { drawToolModules, indexModules, kLineRenderers } from '../h5_chart/webchart/objects/kinds'
import { webChart_addKLineEventList } from '../h5_chart/webchart/objects/kLineEvents'
import { createIndicator, webChart_NewIndexType } from '../h5_chart/webchart/panels/addIndicator'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { handleChangeWebchartTheme } from '../h5_chart/webchart/panels/defaultStyle'
import { webChart_LayoutPanel } from '../h5_chart/webchart/panels/layout'
import { webChart_refresh_now } from '../h5_chart/webchart/render/frameLoop'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { _drawObjArray, engine, panelPointsMap } from '../h5_chart/webchart/state/engine'
import { webChart_registerMsgHandler } from '../h5_chart/webchart/state/messages'
import type { _PanelParam, ChartStock, DrawObj, KLinePoint } from '../h5_chart/webchart/state/records'
import { set_webchart_stock_detail_msg } from '../h5_chart/webchart/state/stockDetail'
import {
  type DeltaRequest,
  deleteProfile,
  type FootprintRequest,
  type RangeListRequest,
  type RangeRequest,
} from '../h5_chart/webchart/state/volumeProfiles'
import { candlePatternScenes, withOlderBars } from '../h5_chart/webchart/testing/candlePatternScenes'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { chartPatternBars, chartPatternScenes } from '../h5_chart/webchart/testing/chartPatternScenes'
import { clearCharts, makeBars } from '../h5_chart/webchart/testing/fixtures'
import {
  kLineEventType,
  webChart_DrawObjStatus,
  webChart_KLineType,
  webChart_msgType,
} from '../h5_chart/webchart/vocabulary/enumerations'
import { page } from '../h5_chart/webchart/vocabulary/page'
import { getDrawObjTotalPointNum } from '../h5_chart/webchart/vocabulary/toolFacts'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import {
  webchart_getkLineWidth_by_rateLevel,
  webchart_rateLevel_range,
} from '../h5_chart/webchart/vocabulary/zoomLevels'
import { getBars } from '../standin/market/market'
import { seededRandom } from '../standin/market/random'
import { unit } from '../standin/market/slots'
import { symbolById } from '../standin/market/symbols'
import type { Call } from '../standin/services/calls'
import { profileCalls } from '../standin/services/profiles'
import { toPrice } from '../standin/services/values'
import '../h5_chart/webchart/index/all'
import '../h5_chart/webchart/tools/all'

const objectTypeNames = new Map(Object.entries(T).map(([name, type]) => [type as number, name]))
const displayNames = new Map(Object.entries(webChart_KLineType).map(([name, type]) => [type as number, name]))
/** Types that saved charts may contain, but that paint nothing. */
const invisibleTypes: readonly number[] = [T.INDEX_CHART_DIFFUSE_TRIANGLE, T.INDEX_PROFILES_FRVP]
const columnCount = 6
/** Size of the picture of one object, px. */
const cell = { width: 260, height: 310 }
const titleHeight = 16
/** Height of the main panel without and with a sub-panel, px. */
const mainPanelHeights = [290, 200]
/** Width of the main panel without its price axis, px. */
const plotWidth = 200

/** Distances between the points of a drawing and the closing prices of their bars, as multiples of a bar's height. */
const pointOffsets = [0.8, -1, 0.5, -0.6, 0.6, -0.5, 0.8]
/** Settings for drawing tools that need more than points. */
const toolSettings: Readonly<Record<number, Partial<DrawObj>>> = {
  [T.TEXT]: { value: 'It has held twice here, and the volume falls' },
  [T.ANCHORED_TEXT]: { value: 'قناة صاعدة\nvery wide 📈', showBorder: true },
  [T.CALLOUT]: { value: 'Breakout' },
  [T.COMMENT]: { value: 'Too early 🤔' },
  [T.PRICE_NOTE]: { commentchecked: true, comment: 'my target' },
  [T.SIGNPOST]: { value: 'Fed' },
  [T.LONG_POSITION]: { alwaysShowInfo: true },
  [T.SHORT_POSITION]: { alwaysShowInfo: true, showStatsMode: true },
  [T.IMAGE]: { imgUrl: new URL('../docs/chart.png', import.meta.url).href, width: 60, height: 90, ratio: 2 / 3 },
  [T.ICON]: { draw_icon_key: 'icons_symbol_and_flag_kongxinfaguangdeng', draw_icon_size: 48, rotate: 15 },
}

const now = Date.UTC(2026, 2, 18, 14, 20)
/** Symbol id of ether, which trades at any time. */
const symbolId = '5702'
let marketBars: KLinePoint[]

beforeAll(async () => {
  vi.useFakeTimers({ now, toFake: ['Date'] })
  // The candle forecast is random. With the same numbers in each run, the pictures of two runs can be compared.
  vi.spyOn(Math, 'random').mockImplementation(seededRandom(1))
  setActivePinia(createPinia())
  startChartPage(cell.width)
  await document.fonts.ready
  await switchLanguage('en')
  page.t = t
  const symbol = symbolById(symbolId)!
  set_webchart_stock_detail_msg({ [symbolId]: { symbolId, contractSize: 10, profitCurrency: 'USD' } })
  const period = { unit: unit.hour, count: 1 }
  const recentBars = getBars(symbol, { period, direction: 'older', time: now, size: 600, now })
  marketBars = recentBars.map(({ slot, bar, previousClose }) => {
    const [o, h, l, c, cha] = [bar.open, bar.high, bar.low, bar.close, bar.close - previousClose].map((priceInPoints) =>
      toPrice(symbol, priceInPoints),
    )
    return {
      t: slot.start,
      te: slot.end,
      o,
      h,
      l,
      c,
      v: bar.volume,
      to: bar.turnover,
      cha,
      char: cha / c,
      buy: c,
      sell: c,
    }
  })
  connectVolumeLoaders()
})

/** Starts the page's loaders for volumes. Their requests go directly to the functions of the stand-in. */
function connectVolumeLoaders(): void {
  const clock = { now: () => now }
  for (const path of Object.keys(profileCalls)) {
    const callName = path.slice(path.lastIndexOf('/') + 1)
    const respondLocally = async (request: object) => {
      const parameters = JSON.parse(JSON.stringify(request))
      return profileCalls[path]({ query: parameters, body: parameters, clock } as Call)
    }
    Object.assign(quotesApi, {
      [{ vol: 'getVolKline', volFp: 'getVolFootPrint' }[callName] ?? callName]: respondLocally,
    })
  }
  const loaders = useProfileLoaders()
  webChart_registerMsgHandler('gallery', (type, data) => {
    if (type === webChart_msgType.CALC_DRAWOBJ_ITEM) loaders.getVolDistInfo(data as RangeRequest)
    if (type === webChart_msgType.CALC_PROFILES_LIST) loaders.getVolDistList(data as RangeListRequest)
    if (type === webChart_msgType.CALC_PROFILES_DELTA) loaders.getDeltaVolDistInfo(data as DeltaRequest)
    if (type === webChart_msgType.CALC_FOOTPRINT) loaders.getVolFootPrint(data as FootprintRequest)
  })
}

/**
 * Returns the bars on which an indicator, a drawing or a bar display is shown in its picture. For a pattern, these are
 * the bars of its tests. For an indicator that finds all patterns, they are the bars of the first pattern.
 */
function barsFor(type: number): readonly KLinePoint[] {
  const chartScene = chartPatternScenes.find(
    ([patternName]) => T[patternName] === type || type === T.INDEX_CHART_ALL_STYLE,
  )
  if (chartScene) return chartPatternBars(chartScene[2])
  const candleScene = candlePatternScenes.find(([, patternType]) => patternType === type || type === T.INDEX_CANDLE)
  if (!candleScene) return marketBars
  const [, , , ...patternPrices] = candleScene
  const prices = withOlderBars(patternPrices)
  return makeBars(prices.length).map((bar, i) => ({ ...bar, ...prices[i] }))
}

/**
 * Returns a lower zoom level for chart patterns, so that the whole pattern is visible, and for profiles of a week or
 * several days, so that a few of them are visible.
 */
function zoomLevelFor(type: number, bars: readonly KLinePoint[]): Partial<_PanelParam> {
  const hasLongRanges = type === T.INDEX_PROFILES_TPO || type === T.INDEX_PROFILES_AAVP
  if (!hasLongRanges && (type < T.INDEX_CHART_FLAG_RISING || type > T.INDEX_CHART_ALL_STYLE)) return {}
  const visibleBarCount = hasLongRanges ? 150 : bars.length
  const zoomLevels = webchart_rateLevel_range.filter(({ wItem }) => wItem * visibleBarCount <= plotWidth)
  return { rateLevel: zoomLevels[zoomLevels.length - 1]?.rateLevel }
}

function openChart(type: number): _PanelParam {
  const bars = barsFor(type)
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId }, period: 'H1', ...zoomLevelFor(type, bars) })
  Object.assign(panel.trading_session, {
    ori_array: Array(7).fill([{ open: 0, close: 2400 }]),
    utc: 0,
    timezone: 'UTC',
  })
  panelPointsMap.main = bars.map((bar) => ({ ...bar }))
  return panel
}

function addBarsObject(panel: _PanelParam): void {
  const panelNames = { belong: 'main', draw_where: 'main', y_control: 'main' }
  _drawObjArray.push(Object.assign(createNewDrawingObj(T.KLINE, panel), panelNames))
  webChart_refresh_now(panel)
}

function addBarsOfType(type: number, panel: _PanelParam): void {
  panel.k_line_type = type
  // The numbers of footprints need wide bars.
  if (type === webChart_KLineType.VOLUMEFOOT) Object.assign(panel, webchart_getkLineWidth_by_rateLevel(90))
  addBarsObject(panel)
}

/** Adds event markers: one of each type at a bar of its own, and all types together at the newest bar. */
function addEvents(panel: _PanelParam): void {
  webChart_CreateKLineEventDrawObj(panel)
  const types = Object.values(kLineEventType).filter((type) => type >= 0)
  const events = types.flatMap((type) => [0, 3 * type + 3].map((barIndex) => ({ type, time: marketBars[barIndex].t })))
  webChart_addKLineEventList(panel.name, events)
}

/** Overlays a second symbol. It has the prices of the same market from two days earlier. */
function addOverlaidSymbol(panel: _PanelParam): void {
  webChart_CreateSuperpositionObj(panel, { symbolId: 'other' } as ChartStock)
  const earlierBars = marketBars.slice(48).map(({ o, h, l, c }, i) => [marketBars[i].t, marketBars[i].te, h, o, l, c])
  webChart_addSuperpositionPoints(panel, 'other', earlierBars, 1)
}

function addIndicator(type: number, panel: _PanelParam): void {
  if (type === T.KLINE_EVENT) addEvents(panel)
  else if (type === T.SUPERPOSITION) addOverlaidSymbol(panel)
  else webChart_NewIndexType(createIndicator(type), panel, true, false)
}

function addDrawing(type: number, panel: _PanelParam): void {
  const pointCount = getDrawObjTotalPointNum(type) || 5
  const averageBarHeight = marketBars.slice(0, 20).reduce((sum, { h, l }) => sum + (h - l) / 20, 0)
  const points = pointOffsets.slice(0, pointCount).map((offset, pointIndex) => {
    const xIdx = pointCount === 1 ? 12 : Math.round(20 - (17 * pointIndex) / (pointCount - 1))
    const { t, c } = marketBars[xIdx]
    return { x: getXValueByIdx(xIdx, panel), y: 0, t, xIdx, yPrice: c + offset * averageBarHeight, ing: 0 }
  })
  const status = webChart_DrawObjStatus.normal
  _drawObjArray.push({ ...createNewDrawingObj(type, panel), points, status, ...toolSettings[type] })
}

/** Paints a chart with its panels one below the other, as on the page. Returns its pixels. */
function paintAndReadPixels(
  ctx: CanvasRenderingContext2D,
  panel: _PanelParam,
  left: number,
  top: number,
): Uint8ClampedArray {
  const panels = [panel, ...panel.child]
  for (const chartPanel of panels) webChart_RedrawPanel(chartPanel)
  const height = cell.height - titleHeight
  ctx.fillStyle = panel._themeOption.backgroundColor
  ctx.fillRect(left, top, cell.width, height)
  for (const { offscreenCanvas: canvas, x, y, width, height } of panels) {
    if (canvas.width > 0) ctx.drawImage(canvas, left + x, top + y, width, height)
  }
  return ctx.getImageData(2 * left, 2 * top, 2 * cell.width, 2 * height).data
}

const objectGroups = [
  ['displays', kLineRenderers, addBarsOfType, displayNames],
  ['indicators', indexModules, addIndicator, objectTypeNames],
  ['drawings', drawToolModules, addDrawing, objectTypeNames],
] as const

test.each(objectGroups.flatMap((group) => [false, true].map((isDark) => [...group, isDark] as const)))(
  'all %s are visible in their picture',
  { timeout: 120_000 },
  async (groupName, registry, addObject, typeNames, isDark) => {
    const types = registry.types().sort((a, b) => a - b)
    const picture = document.createElement('canvas')
    picture.width = columnCount * cell.width * 2
    picture.height = Math.ceil(types.length / columnCount) * cell.height * 2
    const ctx = picture.getContext('2d', { willReadFrequently: true })!
    ctx.scale(2, 2)
    handleChangeWebchartTheme(isDark, true)
    const invisibleNames: (string | undefined)[] = []
    for (const [i, type] of types.entries()) {
      const panel = openChart(type)
      if (addObject !== addBarsOfType) addBarsObject(panel)
      const objectCount = _drawObjArray.length
      addObject(type, panel)
      engine.webChart_mainPanelH = mainPanelHeights[Math.min(panel.child.length, 1)]
      webChart_LayoutPanel(panel)
      const [left, top] = [(i % columnCount) * cell.width, Math.floor(i / columnCount) * cell.height]
      const paint = () => paintAndReadPixels(ctx, panel, left, top + titleHeight)
      const isVisible = () => {
        const pixels = paint()
        const addedObjects = _drawObjArray.splice(objectCount)
        const pixelsWithoutObject = paint()
        _drawObjArray.push(...addedObjects)
        paint()
        return pixels.some((colorValue, valueIndex) => colorValue !== pixelsWithoutObject[valueIndex])
      }
      paint()
      // Waits until the object is visible, because some objects first load a picture or request volumes.
      let remainingTries = 20
      do await new Promise((resolve) => setTimeout(resolve, 60))
      while (!invisibleTypes.includes(type) && !isVisible() && --remainingTries > 0)
      if (remainingTries === 0) invisibleNames.push(typeNames.get(type))
      ctx.fillStyle = '#fbdc1b'
      ctx.fillRect(left, top, cell.width, titleHeight)
      ctx.fillStyle = '#111214'
      ctx.font = '11px sans-serif'
      ctx.fillText(`${type} ${typeNames.get(type)}`, left + 4, top + 12)
      for (const obj of _drawObjArray) deleteProfile(obj)
      clearCharts()
    }
    const path = `dist/gallery/${groupName}-${isDark ? 'dark' : 'light'}.png`
    await commands.writeFile(path, picture.toDataURL().split(',')[1], 'base64')
    expect(invisibleNames, 'types that paint nothing').toEqual([])
  },
)
