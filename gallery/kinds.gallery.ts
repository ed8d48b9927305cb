/**
 * Paints every indicator and every drawing tool small, side by side, in the light and the dark theme: a wrong one shows at a
 * glance. `npm run gallery` writes the pictures.
 */
import { beforeAll, test } from 'vitest'
import { commands } from 'vitest/browser'
import { switchLanguage, t } from '../h5_chart/app/locales/translator'
import '../h5_chart/webchart/engine.css'
import '../h5_chart/webchart/kline/candlesticks'
import { getXValueByIdx } from '../h5_chart/webchart/axes/viewport'
import { webChart_CreateKLineEventDrawObj } from '../h5_chart/webchart/kline/seriesObjects'
import { createNewDrawingObj } from '../h5_chart/webchart/objects/drawObj'
import { drawToolModules, indexModules } from '../h5_chart/webchart/objects/kinds'
import { webChart_addKLineEventList } from '../h5_chart/webchart/objects/kLineEvents'
import { createIndicator, webChart_NewIndexType } from '../h5_chart/webchart/panels/addIndicator'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { handleChangeWebchartTheme } from '../h5_chart/webchart/panels/defaultStyle'
import { webChart_refresh_now } from '../h5_chart/webchart/render/frameLoop'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { _drawObjArray, engine, panelPointsMap } from '../h5_chart/webchart/state/engine'
import type { _PanelParam, DrawObj, KLinePoint } from '../h5_chart/webchart/state/records'
import { set_webchart_stock_detail_msg } from '../h5_chart/webchart/state/stockDetail'
import { getDrawObjTotalPointNum } from '../h5_chart/webchart/state/toolFacts'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, unquietBars } from '../h5_chart/webchart/testing/fixtures'
import { kLineEventType, webChart_DrawObjStatus } from '../h5_chart/webchart/vocabulary/enumerations'
import { page } from '../h5_chart/webchart/vocabulary/page'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import '../h5_chart/webchart/index/all'
import '../h5_chart/webchart/tools/all'

/**
 * Four test cases, two registries times two themes, each compose one PNG sheet. For a code,
 * openChart fills the shared engine state with copied bars and a bar series, the add function puts
 * an object on top, the panels are redrawn before and after a short pause, and copyChart transfers
 * them to the code's cell. The charts live in module-level state (`_drawObjArray`,
 * `panelPointsMap`), so the codes are handled one after another, with clearCharts between them.
 * This map turns the tool type table around, to find the name for a title.
 */
const names = new Map(Object.entries(T).map(([name, code]) => [code as number, name]))
const columns = 6
const cell = { width: 260, height: 310 }
const titleHeight = 16
/**
 * Of the 310 px of a cell, 16 go to the title and 200 to the main panel, which leaves 94 px for
 * child panels.
 */
const chartHeight = 200

/** Where the points of a drawing stand: bars back from the newest, and px above or below the close there. */
const places: readonly (readonly [bar: number, y: number])[] = [
  [19, 30],
  [15, -40],
  [12, 20],
  [9, -25],
  [7, 25],
  [4, -20],
  [2, 30],
]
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

const symbolId = 'S'
let bars: KLinePoint[]
beforeAll(async () => {
  engine.webChart_mainPanelH = chartHeight
  startChartPage(cell.width)
  // Text on a canvas isn't repainted when its font arrives later, so the fonts must be there
  // before the first chart.
  await document.fonts.ready
  await switchLanguage('en')
  page.t = t
  set_webchart_stock_detail_msg({ [symbolId]: { symbolId, contractSize: 10, profitCurrency: 'USD' } })
  bars = unquietBars(600)
})

function openChart(): _PanelParam {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId }, period: 'H1' })
  // The bars are shared by the whole run. Copying them keeps values written to one chart's bars
  // out of the next chart.
  panelPointsMap.main = bars.map((bar) => ({ ...bar }))
  const place = { belong: 'main', draw_where: 'main', y_control: 'main' }
  _drawObjArray.push(Object.assign(createNewDrawingObj(T.KLINE, panel), place))
  webChart_refresh_now(panel)
  return panel
}

/** An event of each kind, bar by bar, and all of them at the newest. */
function addEvents(panel: _PanelParam): void {
  webChart_CreateKLineEventDrawObj(panel)
  const types = Object.values(kLineEventType).filter((type) => type >= 0)
  // Type 0 gets events at bars 0 and 3, type 2 at bars 0 and 9. A negative type would break this
  // spacing: -1 gives bar 0 twice.
  const times = types.flatMap((type) => [0, 3 * type + 3].map((index) => ({ type, time: bars[index].t })))
  webChart_addKLineEventList(panel.name, times)
}

async function addIndicator(code: number, panel: _PanelParam): Promise<void> {
  if (code === T.KLINE_EVENT) {
    addEvents(panel)
    return
  }
  webChart_NewIndexType(createIndicator(code), panel, true, false)
}

async function addDrawing(code: number, panel: _PanelParam): Promise<void> {
  // A tool whose point count is 0 gets five points. `places` has seven entries, the upper limit
  // for the slice.
  const count = getDrawObjTotalPointNum(code) || 5
  const points = places.slice(0, count).map(([index, y]) => {
    const { t, c } = bars[index]
    // The height is given as a price: a `y` of 30 puts the point 1.5 above the bar's `c`, and -40
    // puts it 2 below.
    return { x: getXValueByIdx(index, panel), y: 0, t, xIdx: index, yPrice: c + y / 20, ing: 0 }
  })
  const status = webChart_DrawObjStatus.normal
  // The extras are spread last, so they override the defaults of the new object. A code without
  // extras spreads undefined, which adds nothing.
  _drawObjArray.push({ ...createNewDrawingObj(code, panel), points, status, ...extras[code] })
}

/** The chart as it stands on the page, its panels one under the other. */
function copyChart(ctx: CanvasRenderingContext2D, panel: _PanelParam, left: number, top: number): void {
  ctx.fillStyle = panel._themeOption.backgroundColor
  ctx.fillRect(left, top, cell.width, cell.height - titleHeight)
  for (const { offscreenCanvas: canvas, x, y, width, height } of [panel, ...panel.child]) {
    // drawImage throws for a canvas without width, so such a panel is skipped.
    if (canvas.width > 0) ctx.drawImage(canvas, left + x, top + y, width, height)
  }
}

const kinds = [
  ['indicators', indexModules, addIndicator],
  ['drawings', drawToolModules, addDrawing],
] as const

test.each(kinds.flatMap((kind) => [false, true].map((isDark) => [...kind, isDark] as const)))(
  '%s',
  { timeout: 120_000 },
  async (name, registry, add, isDark) => {
    // Without the comparator, sort would compare the codes as text and put 10 before 9.
    const codes = registry.codes().sort((a, b) => a - b)
    const picture = document.createElement('canvas')
    picture.width = columns * cell.width * 2
    // An incomplete row still needs its full height: 13 codes take 3 rows, or 1860 pixels at
    // double resolution.
    picture.height = Math.ceil(codes.length / columns) * cell.height * 2
    const ctx = picture.getContext('2d')!
    // Must come after the size is set, because resizing a canvas resets its transformation.
    ctx.scale(2, 2)
    handleChangeWebchartTheme(isDark, true)
    for (const [i, code] of codes.entries()) {
      const panel = openChart()
      await add(code, panel)
      for (const each of [panel, ...panel.child]) webChart_RedrawPanel(each)
      // Some load a picture or compute data on the way.
      await new Promise((done) => setTimeout(done, 60))
      // The first redraw can set off loading, and this one paints what has arrived during the
      // pause.
      for (const each of [panel, ...panel.child]) webChart_RedrawPanel(each)
      // The cells fill row by row: index 8 is in column 2 of row 1, at left 520 and top 310.
      const [left, top] = [(i % columns) * cell.width, Math.floor(i / columns) * cell.height]
      copyChart(ctx, panel, left, top + titleHeight)
      ctx.fillStyle = '#fbdc1b'
      ctx.fillRect(left, top, cell.width, titleHeight)
      ctx.fillStyle = '#111214'
      ctx.font = '11px sans-serif'
      ctx.fillText(`${code} ${names.get(code)}`, left + 4, top + 12)
      // openChart pushes to the shared `_drawObjArray`, so objects left from this code would
      // appear in the next cell.
      clearCharts()
    }
    const file = `dist/gallery/${name}-${isDark ? 'dark' : 'light'}.png`
    // The data URL starts with its media type. The file needs just the base64 part after the
    // comma.
    await commands.writeFile(file, picture.toDataURL().split(',')[1], 'base64')
  },
)
