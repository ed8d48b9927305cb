/**
 * Paints lines at the current bid, ask and last price, with tags on the price axis. Below the last price, its tag shows
 * a countdown to the end of the newest bar.
 */
import { getYaxisValue } from '../axes/priceScale'
import { paintPriceTag } from '../paint/axisTags'
import { getFillColorByLineColor } from '../paint/colours'
import { crispPen } from '../paint/crispLines'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { strokeLine } from '../paint/paths'
import { textWidth } from '../paint/text'
import { engine } from '../state/engine'
import { plotHeight } from '../state/plot'
import type { _PanelParam, LineStyle } from '../state/records'
import { webChart_FrameParam } from '../state/themes'
import { twoDigits } from '../time/dates'
import { DAY, HOUR, MINUTE, SECOND } from '../time/lengths'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webchart_changePanel_yAxisWidth } from './axisWidth'
import { _set_mainPanel_some_default_options } from './styleDefaults'

type Context = CanvasRenderingContext2D

/** Paints the price lines of a main panel; other panels have none. */
export function drawNewPriceList(ctx: Context, panel: _PanelParam): void {
  if (panel.panel_type !== webChartPanelType.main) return
  _set_mainPanel_some_default_options(panel)
  // Charts that were saved by older releases lack these switches.
  panel.buyPriceLine_visibility ??= false
  panel.sellPriceLine_visibility ??= false
  panel.newPrice_visibility ??= true
  panel.kLine_finish_time_visibility ??= true

  const { c = 0, buy = 0, sell = 0 } = panel._newPrice_obj ?? {}
  if (panel.buyPriceLine_visibility && buy) drawPrice(ctx, panel, buy, panel._buyPrice_line)
  if (panel.sellPriceLine_visibility && sell) drawPrice(ctx, panel, sell, panel._sellPrice_line)
  if (c) {
    const hasCountdown = panel.kLine_finish_time_visibility && engine.webChart_ReplayMode === 0
    const finishTime = hasCountdown ? formatFinishTime(panel) : null
    // Without the line and its price, the tag still shows the countdown.
    drawPrice(ctx, panel, c, panel._closePrice_line, { isPriceVisible: panel.newPrice_visibility, finishTime })
    createFinishTimeRunner(panel, finishTime)
  }
}

function drawPrice(
  ctx: Context,
  panel: _PanelParam,
  price: number,
  lineStyle: LineStyle,
  { isPriceVisible = true, finishTime = null }: { isPriceVisible?: boolean; finishTime?: string | null } = {},
): void {
  const y = getYaxisValue(price, panel)
  if (y >= plotHeight(panel)) return
  const maxX = panel.width - panel.y_axis.width
  const styles = engine.isPriceStale ? { ...lineStyle, lineColor: webChart_FrameParam.cross_line_color } : lineStyle
  // Without a price, the tag shows only the countdown.
  const text = isPriceVisible ? price : null
  if (isPriceVisible) drawDashLine(ctx, { styles, minX: 0, maxX, y })
  drawRectText(ctx, { text, finishTime, panelParam: panel, styles, maxX, y })
}

interface PriceLine {
  styles: LineStyle
  minX: number
  /** The left edge of the price axis. */
  maxX: number
  y: number
}

/** Paints a horizontal line in the given style, but always 1 px wide. */
export function drawDashLine(ctx: Context, { styles, minX, maxX, y }: PriceLine): void {
  const pen = crispPen(ctx, 1)
  const lineY = pen.lineCentre(y)
  setContext(ctx, { strokeStyle: styles.lineColor, lineWidth: pen.lineWidth })
  setLineStyle(ctx, styles.lineStyle, 1)
  strokeLine(ctx, minX, lineY, maxX, lineY)
  ctx.setLineDash([])
}

interface PriceTag extends Omit<PriceLine, 'minX'> {
  text: number | null
  finishTime: string | null
  panelParam: _PanelParam
}

/**
 * Paints a tag on the price axis with the price, the countdown or both. The first line of the tag is at the height `y`.
 */
export function drawRectText(ctx: Context, { text: price, finishTime, panelParam, styles, maxX, y }: PriceTag): void {
  if (price === null && !finishTime) return
  const priceText = price?.toFixed(panelParam.y_axis.precision ?? 3)
  const color = panelParam._themeOption.crossTipTextColor
  const paleColor = getFillColorByLineColor(color, 80) ?? color
  const lines: { text: string; color: string }[] = []
  if (priceText) lines.push({ text: priceText, color })
  if (finishTime) lines.push({ text: finishTime, color: paleColor })
  paintPriceTag(ctx, panelParam, { y, axisLeft: maxX, lines, fill: styles.lineColor })
  // If the countdown needs a wider axis, this requests another redraw.
  if (finishTime) webchart_changePanel_yAxisWidth(panelParam, { toWidth: textWidth(ctx, finishTime) })
}

/** Returns the time in ms until the newest bar ends. Negative if the bar has ended. */
function remainingTimeOf({ x_stand_array: slots }: _PanelParam): number {
  // The first slot is that of the newest bar, and `e` is its end. `clockLag` is how many ms the phone's clock is behind
  // the market's.
  return (slots[0]?.e ?? 0) - Date.now() - engine.clockLag
}

/** Returns the time until the newest bar ends, such as "1d 1h" or "01:00:00", or null if less than a second remains. */
export function formatFinishTime(panel: _PanelParam): string | null {
  const remainingMs = remainingTimeOf(panel)
  if (remainingMs < SECOND) return null
  const days = Math.floor(remainingMs / DAY)
  const hours = Math.floor(remainingMs / HOUR) % 24
  if (days > 0) return `${days}d ${hours}h`

  const minutes = Math.floor(remainingMs / MINUTE) % 60
  const seconds = Math.floor(remainingMs / SECOND) % 60
  const minutesAndSeconds = `${twoDigits(minutes)}:${twoDigits(seconds)}`
  return hours > 0 ? `${twoDigits(hours)}:${minutesAndSeconds}` : minutesAndSeconds
}

let countdownTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Redraws the chart each time that its countdown changes. Called after each paint of the price lines, with the painted
 * countdown, or null if there is none.
 */
export function createFinishTimeRunner(panel: _PanelParam, finishTime: string | null): void {
  clearTimeout(countdownTimer)
  if (!finishTime) return
  countdownTimer = setTimeout(() => {
    const newFinishTime = formatFinishTime(panel)
    // If more than a day remains, the countdown only changes once an hour.
    if (newFinishTime !== finishTime) engine.need_refresh = true
    // Goes on even if the redraw fails.
    createFinishTimeRunner(panel, newFinishTime)
  }, remainingTimeOf(panel) % SECOND)
}
