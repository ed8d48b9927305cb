/**
 * Paints every indicator, drawing tool and bar display small, side by side, in the light and the dark theme: a wrong one shows
 * at a glance. `npm run gallery` writes the pictures. Patterns stand in scenes of their own, all others in the stand-in's
 * market, which answers for the volumes behind profiles.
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
  dropProfile,
  type FootprintRequest,
  type RangeListRequest,
  type RangeRequest,
} from '../h5_chart/webchart/state/volumeProfiles'
import { candlePatternScenes, withAverage10 } from '../h5_chart/webchart/testing/candlePatternScenes'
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
import { pageOf } from '../standin/market/market'
import { unit } from '../standin/market/slots'
import { symbolById } from '../standin/market/symbols'
import type { Call } from '../standin/services/calls'
import { profileCalls } from '../standin/services/profiles'
import { price } from '../standin/services/values'
import '../h5_chart/webchart/index/all'
import '../h5_chart/webchart/tools/all'

const names = new Map(Object.entries(T).map(([name, code]) => [code as number, name]))
const displayNames = new Map(Object.entries(webChart_KLineType).map(([name, code]) => [code as number, name]))
/** Kinds that a saved chart may hold, and that show nothing. */
const silent: readonly number[] = [T.INDEX_CHART_DIFFUSE_TRIANGLE, T.INDEX_PROFILES_FRVP]
const columns = 6
const cell = { width: 260, height: 310 }
const titleHeight = 16
/** Of the main panel, alone and with another one below it. */
const mainHeights = [290, 200]
/** What the price axis leaves to the bars, in px. */
const plotWidth = 200

/** How far above or below the close the points of a drawing stand, in heights of a bar. */
const pointHeights = [0.8, -1, 0.5, -0.6, 0.6, -0.5, 0.8]
/** What a tool needs besides its points. */
const extras: Readonly<Record<number, Partial<DrawObj>>> = {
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
/** Ether: it trades at any time. */
const symbolId = '5702'
let marketBars: KLinePoint[]

beforeAll(async () => {
  vi.useFakeTimers({ now, toFake: ['Date'] })
  setActivePinia(createPinia())
  startChartPage(cell.width)
  await document.fonts.ready
  await switchLanguage('en')
  page.t = t
  const symbol = symbolById(symbolId)!
  set_webchart_stock_detail_msg({ [symbolId]: { symbolId, contractSize: 10, profitCurrency: 'USD' } })
  const period = { unit: unit.hour, count: 1 }
  const found = pageOf(symbol, { period, direction: 'older', time: now, size: 600, now })
  marketBars = found.map(({ slot, bar, closeBefore }) => {
    const [o, h, l, c, cha] = [bar.open, bar.high, bar.low, bar.close, bar.close - closeBefore].map((points) =>
      price(symbol, points),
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
  answerForVolumes()
})

/** The app's own loaders, with the stand-in's services behind them. */
function answerForVolumes(): void {
  const clock = { now: () => now }
  for (const path of Object.keys(profileCalls)) {
    const name = path.slice(path.lastIndexOf('/') + 1)
    const answer = async (request: object) => {
      const sent = JSON.parse(JSON.stringify(request))
      return profileCalls[path]({ query: sent, body: sent, clock } as Call)
    }
    Object.assign(quotesApi, { [{ vol: 'getVolKline', volFp: 'getVolFootPrint' }[name] ?? name]: answer })
  }
  const loaders = useProfileLoaders()
  webChart_registerMsgHandler('gallery', (type, data) => {
    if (type === webChart_msgType.CALC_DRAWOBJ_ITEM) loaders.getVolDistInfo(data as RangeRequest)
    if (type === webChart_msgType.CALC_PROFILES_LIST) loaders.getVolDistList(data as RangeListRequest)
    if (type === webChart_msgType.CALC_PROFILES_DELTA) loaders.getDeltaVolDistInfo(data as DeltaRequest)
    if (type === webChart_msgType.CALC_FOOTPRINT) loaders.getVolFootPrint(data as FootprintRequest)
  })
}

/** A pattern stands in the scene of its tests; what seeks all of them, in that of the first. */
function barsFor(code: number): readonly KLinePoint[] {
  const chartScene = chartPatternScenes.find(([kind]) => T[kind] === code || code === T.INDEX_CHART_ALL_STYLE)
  if (chartScene) return chartPatternBars(chartScene[2])
  const candleScene = candlePatternScenes.find(([, type]) => type === code || code === T.INDEX_CANDLE)
  if (!candleScene) return marketBars
  const [, , , ...given] = candleScene
  const prices = withAverage10(given)
  return makeBars(prices.length).map((bar, i) => ({ ...bar, ...prices[i] }))
}

/** A chart pattern is shown whole, and so are a few ranges of a profile that begins anew with each week or several days. */
function zoomFor(code: number, bars: readonly KLinePoint[]): Partial<_PanelParam> {
  const isLong = code === T.INDEX_PROFILES_TPO || code === T.INDEX_PROFILES_AAVP
  if (!isLong && (code < T.INDEX_CHART_FLAG_RISING || code > T.INDEX_CHART_ALL_STYLE)) return {}
  const count = isLong ? 150 : bars.length
  const levels = webchart_rateLevel_range.filter(({ wItem }) => wItem * count <= plotWidth)
  return { rateLevel: levels[levels.length - 1]?.rateLevel }
}

function openChart(code: number): _PanelParam {
  const bars = barsFor(code)
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId }, period: 'H1', ...zoomFor(code, bars) })
  Object.assign(panel.trading_session, {
    ori_array: Array(7).fill([{ open: 0, close: 2400 }]),
    utc: 0,
    timezone: 'UTC',
  })
  panelPointsMap.main = bars.map((bar) => ({ ...bar }))
  return panel
}

function addBars(panel: _PanelParam): void {
  const place = { belong: 'main', draw_where: 'main', y_control: 'main' }
  _drawObjArray.push(Object.assign(createNewDrawingObj(T.KLINE, panel), place))
  webChart_refresh_now(panel)
}

function addDisplay(code: number, panel: _PanelParam): void {
  panel.k_line_type = code
  // Its figures need wide bars.
  if (code === webChart_KLineType.VOLUMEFOOT) Object.assign(panel, webchart_getkLineWidth_by_rateLevel(90))
  addBars(panel)
}

/** An event of each kind, bar by bar, and all of them at the newest. */
function addEvents(panel: _PanelParam): void {
  webChart_CreateKLineEventDrawObj(panel)
  const types = Object.values(kLineEventType).filter((type) => type >= 0)
  const times = types.flatMap((type) => [0, 3 * type + 3].map((index) => ({ type, time: marketBars[index].t })))
  webChart_addKLineEventList(panel.name, times)
}

/** The same market two days earlier, as another symbol. */
function addSecondSymbol(panel: _PanelParam): void {
  webChart_CreateSuperpositionObj(panel, { symbolId: 'other' } as ChartStock)
  const earlier = marketBars.slice(48).map(({ o, h, l, c }, i) => [marketBars[i].t, marketBars[i].te, h, o, l, c])
  webChart_addSuperpositionPoints(panel, 'other', earlier, 1)
}

function addIndicator(code: number, panel: _PanelParam): void {
  if (code === T.KLINE_EVENT) addEvents(panel)
  else if (code === T.SUPERPOSITION) addSecondSymbol(panel)
  else webChart_NewIndexType(createIndicator(code), panel, true, false)
}

function addDrawing(code: number, panel: _PanelParam): void {
  const count = getDrawObjTotalPointNum(code) || 5
  const barHeight = marketBars.slice(0, 20).reduce((sum, { h, l }) => sum + (h - l) / 20, 0)
  const points = pointHeights.slice(0, count).map((height, k) => {
    const xIdx = count === 1 ? 12 : Math.round(20 - (17 * k) / (count - 1))
    const { t, c } = marketBars[xIdx]
    return { x: getXValueByIdx(xIdx, panel), y: 0, t, xIdx, yPrice: c + height * barHeight, ing: 0 }
  })
  const status = webChart_DrawObjStatus.normal
  _drawObjArray.push({ ...createNewDrawingObj(code, panel), points, status, ...extras[code] })
}

/** Paints the chart as it stands on the page, its panels one under the other, and tells its pixels. */
function paintChart(ctx: CanvasRenderingContext2D, panel: _PanelParam, left: number, top: number): Uint8ClampedArray {
  const panels = [panel, ...panel.child]
  for (const each of panels) webChart_RedrawPanel(each)
  const height = cell.height - titleHeight
  ctx.fillStyle = panel._themeOption.backgroundColor
  ctx.fillRect(left, top, cell.width, height)
  for (const { offscreenCanvas: canvas, x, y, width, height } of panels) {
    if (canvas.width > 0) ctx.drawImage(canvas, left + x, top + y, width, height)
  }
  return ctx.getImageData(2 * left, 2 * top, 2 * cell.width, 2 * height).data
}

const kinds = [
  ['displays', kLineRenderers, addDisplay, displayNames],
  ['indicators', indexModules, addIndicator, names],
  ['drawings', drawToolModules, addDrawing, names],
] as const

test.each(kinds.flatMap((kind) => [false, true].map((isDark) => [...kind, isDark] as const)))(
  '%s',
  { timeout: 120_000 },
  async (name, registry, add, names, isDark) => {
    const codes = registry.codes().sort((a, b) => a - b)
    const picture = document.createElement('canvas')
    picture.width = columns * cell.width * 2
    picture.height = Math.ceil(codes.length / columns) * cell.height * 2
    const ctx = picture.getContext('2d', { willReadFrequently: true })!
    ctx.scale(2, 2)
    handleChangeWebchartTheme(isDark, true)
    const empty: (string | undefined)[] = []
    for (const [i, code] of codes.entries()) {
      const panel = openChart(code)
      if (add !== addDisplay) addBars(panel)
      const before = _drawObjArray.length
      add(code, panel)
      engine.webChart_mainPanelH = mainHeights[Math.min(panel.child.length, 1)]
      webChart_LayoutPanel(panel)
      const [left, top] = [(i % columns) * cell.width, Math.floor(i / columns) * cell.height]
      const paint = () => paintChart(ctx, panel, left, top + titleHeight)
      const shows = () => {
        const seen = paint()
        const added = _drawObjArray.splice(before)
        const without = paint()
        _drawObjArray.push(...added)
        paint()
        return seen.some((value, k) => value !== without[k])
      }
      paint()
      // Some load a picture or ask for volumes on the way.
      let tries = 20
      do await new Promise((done) => setTimeout(done, 60))
      while (!silent.includes(code) && !shows() && --tries > 0)
      if (tries === 0) empty.push(names.get(code))
      ctx.fillStyle = '#fbdc1b'
      ctx.fillRect(left, top, cell.width, titleHeight)
      ctx.fillStyle = '#111214'
      ctx.font = '11px sans-serif'
      ctx.fillText(`${code} ${names.get(code)}`, left + 4, top + 12)
      for (const obj of _drawObjArray) dropProfile(obj)
      clearCharts()
    }
    const file = `dist/gallery/${name}-${isDark ? 'dark' : 'light'}.png`
    await commands.writeFile(file, picture.toDataURL().split(',')[1], 'base64')
    expect(empty, 'kinds that leave the chart as it was').toEqual([])
  },
)
