/**
 * The anchored VWAP: the volume-weighted average price since one bar, with up to three pairs of bands around it. It follows from
 * the bars alone, so each paint brings it up to date; between two bars that takes one step.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXaxisIdx, getXValueByIdx, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { barsOfPanel, getFirstElementIdx, getLastElementIdx } from '../bars/barStore'
import { nextVwap, type VwapStep } from '../index/shared/vwap'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { isMouseIn, recordHits } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_DrawObjStatus, webChart_LineType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { dragAnchor, drawLineAndPoint, keepOutOfFuture, leavesForMainPanel } from './shared/barAnchors'
import { rememberBySpan } from './shared/barRanges'
import type { LineStyle } from './shared/levels'
import { fillBetween, legsOf, setPen, strokePath } from './shared/strokes'

type Context = CanvasRenderingContext2D
type BandLine = LineStyle & { readonly selected: boolean }

interface VwapOptions {
  showPriceLabel: boolean
  calcMode: 'Standard Deviation' | 'Percentage'
  /** The price of a bar that counts, as for indicators. */
  source: number
  sdMultiple: number
  bands0: boolean
  bands1: boolean
  bands2: boolean
  /** In deviations or percent. */
  bands0Multiple: number | string
  bands1Multiple: number | string
  bands2Multiple: number | string
  /** The upper and the lower line of each pair. */
  lineList: readonly (readonly [BandLine, BandLine])[]
  /** The ground between the first pair. */
  tendency: { showBg: boolean; lineColor: string }
  maxPointCount: number
  /** For the price tag. Only the newest value is kept, since the drawing is copied with every change of its style. */
  dataRemember: { data?: { res: readonly number[] } }
  /** While a finger moves it. */
  _isDraging?: boolean
}

type AnchoredVwap = Drawing<VwapOptions>

const { be_hover, be_selected, edit_ing } = webChart_DrawObjStatus
const showsDots: readonly number[] = [be_hover, be_selected, edit_ing]
const dotRadius = 3

const closedSteps = rememberBySpan((bars, { newest, oldest }, source: number) => {
  const steps: VwapStep[] = []
  for (let index = oldest; index >= newest; index--) steps.push(nextVwap(bars[index], source, steps.at(-1)))
  return steps
})

/** One for each bar, the anchor's first. None while the anchor's bar isn't loaded, or still to come in a replay. */
function stepsOf(drawing: AnchoredVwap, panel: _PanelParam): readonly VwapStep[] {
  const bars = barsOfPanel(panel)
  const { t = Number.NaN } = drawing.points[0]
  const oldest = Number(webChart_getXInPanelByTimeStamp(t, panel, true))
  if (!(oldest >= 0 && t >= bars[bars.length - 1]?.t)) return []
  const { source } = drawing
  const closed = oldest > 0 ? closedSteps(drawing, panel, { newest: 1, oldest }, source) : []
  return [...closed, nextVwap(bars[0], source, closed.at(-1))]
}

/** The price of the line that lies `multiple` band widths above the average. */
function priceAt({ calcMode, sdMultiple }: AnchoredVwap, { vwap, deviation }: VwapStep, multiple: number): number {
  return vwap + multiple * (calcMode === 'Percentage' ? vwap / 100 : deviation * sdMultiple)
}

/** The band lines that show: all upper ones, then all lower ones. */
function shownLines(drawing: AnchoredVwap): { style: BandLine; multiple: number }[] {
  const { bands0, bands1, bands2, bands0Multiple, bands1Multiple, bands2Multiple, lineList } = drawing
  const areOn = [bands0, bands1, bands2]
  const multiples = [bands0Multiple, bands1Multiple, bands2Multiple].map(Number)
  const sideOf = (side: 0 | 1, sign: number) =>
    lineList.map((pair, i) => ({ style: pair[side], multiple: sign * multiples[i], isOn: areOn[i] }))
  return [...sideOf(0, 1), ...sideOf(1, -1)].filter(({ style, isOn }) => isOn && style.selected)
}

function paintAverage(ctx: Context, drawing: AnchoredVwap, panel: _PanelParam, steps: readonly VwapStep[]): void {
  const { lineColor, lineWidth, tendency, maxPointCount, status } = drawing
  // One bar beyond each edge, so that the lines run on there.
  const anchorIndex = steps.length - 1
  const first = Math.max(anchorIndex - getLastElementIdx(panel) - 1, 0)
  const visible = steps.slice(first, Math.max(anchorIndex - getFirstElementIdx(panel) + 2, 0))
  const placesAt = (multiple: number): Point[] =>
    visible.map((step, k) => ({
      x: getXValueByIdx(anchorIndex - first - k, panel),
      y: getYaxisValue(priceAt(drawing, step, multiple), panel),
    }))

  if (tendency.showBg) {
    const width = Number(drawing.bands0Multiple)
    fillBetween(ctx, tendency.lineColor, placesAt(width), placesAt(-width))
  }
  const average = { style: { lineColor, lineWidth, lineStyle: webChart_LineType.SOLID }, places: placesAt(0) }
  const bands = shownLines(drawing).map(({ style, multiple }) => ({ style, places: placesAt(multiple) }))
  const lines = [average, ...bands]
  for (const { style, places } of lines) strokePath(ctx, style, places)
  recordHits(
    drawing,
    lines.flatMap(({ places }) => legsOf(places)),
  )
  if (!showsDots.includes(status)) return
  const spacing = Math.ceil(panel.width / panel.wItem / maxPointCount)
  for (const line of lines) {
    // The anchor has its own handle on the average.
    const isDotted = (i: number) => i % spacing === 0 && (i > 0 || line !== average)
    const dots = line.places.filter((_, k) => isDotted(first + k))
    drawDots(ctx, line.style, dots)
  }
}

function drawDots(ctx: Context, { lineColor }: LineStyle, places: readonly Point[]): void {
  setPen(ctx, { lineColor, lineWidth: 1 })
  setContext(ctx, { fillStyle: '#ffffff' })
  ctx.beginPath()
  for (const { x, y } of places) {
    ctx.moveTo(x + dotRadius, y)
    ctx.arc(x, y, dotRadius, 0, 2 * Math.PI)
  }
  ctx.fill()
  ctx.stroke()
}

const tool: DrawTool<VwapOptions> = {
  draw(ctx, drawing, panel) {
    recordHits(drawing, [])
    drawing.dataRemember = {}
    if (leavesForMainPanel(drawing, panel)) return
    const steps = stepsOf(drawing, panel)
    if (steps.length > 0) {
      const yPrice = steps[0].vwap
      Object.assign(drawing.points[0], { yPrice, y: getYaxisValue(yPrice, panel) })
      drawing.dataRemember = { data: { res: [steps[steps.length - 1].vwap] } }
      paintAverage(ctx, drawing, panel, steps)
    }
    _draw_all_inflextion_point(ctx, drawing)
  },

  /** Only the anchor can be moved. On its way a line shows the bar; the average comes back once the finger lifts. */
  drawInEditMode(ctx, drawing, panel, xOffset, yOffset) {
    dragAnchor(drawing, panel, xOffset, yOffset)
    if (drawing._isDraging && typeof drawing.edit_status === 'number') drawLineAndPoint(ctx, drawing, panel)
    else tool.draw(ctx, drawing, panel)
  },

  drawFinish: keepOutOfFuture,

  priceTags({ points, dataRemember, showPriceLabel, lineColor }, panel) {
    const newest: number | undefined = dataRemember?.data?.res?.at(-1)
    // An anchor later than all that the time axis shows, as in a replay, has no place: the value is that of an earlier paint.
    const isPainted = Number.isFinite(points[0].x)
    if (!showPriceLabel || newest === undefined || !isPainted) return undefined
    return [{ y: getYaxisValue(newest, panel), fillColor: lineColor }]
  },

  /** The eraser takes it by the ground between the first pair of bands, too. */
  isEraserIn(x, y, drawing, panel) {
    if (isMouseIn(x, y, drawing)) return true
    if (!drawing.tendency.showBg || x <= drawing.points[0].x) return false
    const steps = stepsOf(drawing, panel)
    const step = steps[steps.length - 1 - getXaxisIdx(x, panel).idx]
    if (!step) return false
    const width = Number(drawing.bands0Multiple)
    const [top, bottom] = [width, -width].map((multiple) => getYaxisValue(priceAt(drawing, step, multiple), panel))
    return y > top && y < bottom
  },
}

drawToolModules.register([T.ANCHORED_VWAP], tool)
