/**
 * The anchored VWAP: the volume-weighted average price since a bar that the user has chosen, with up to three pairs of
 * bands around it. It is computed with each paint. If only the newest bar has changed, this takes a single step.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXaxisIdx, getXValueByIdx, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { barsOfPanel, getFirstElementIdx, getLastElementIdx } from '../bars/barStore'
import { nextVwapStep, type VwapStep } from '../index/shared/vwap'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { isMouseIn, setHitShapes } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_DrawObjStatus, webChart_LineType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { clampToNewestBar, dragAnchor, drawLineAndPoint, moveToMainPanel } from './shared/barAnchors'
import { cacheByBarRange } from './shared/barRanges'
import type { LineStyle } from './shared/levels'
import { fillBetween, polylineSegments, setPen, strokePath } from './shared/strokes'

type Context = CanvasRenderingContext2D
type BandLine = LineStyle & { readonly selected: boolean }

interface VwapOptions {
  showPriceLabel: boolean
  calcMode: 'Standard Deviation' | 'Percentage'
  /** The code of the price that is averaged for each bar (see `priceSource.ts`). */
  source: number
  sdMultiple: number
  bands0: boolean
  bands1: boolean
  bands2: boolean
  /** The distances of the bands from the average, in percent or in units of `sdMultiple` deviations. */
  bands0Multiple: number | string
  bands1Multiple: number | string
  bands2Multiple: number | string
  /** The upper and the lower line of each pair of bands. */
  lineList: readonly (readonly [BandLine, BandLine])[]
  /** The background between the first pair of bands. */
  tendency: { showBg: boolean; lineColor: string }
  maxPointCount: number
  /**
   * The newest average, for the price tag. Earlier averages aren't stored, because they would be copied with every
   * change of the drawing's style.
   */
  dataRemember: { data?: { res: readonly number[] } }
  /** True during a drag. */
  _isDraging?: boolean
}

type AnchoredVwap = Drawing<VwapOptions>

const { be_hover, be_selected, edit_ing } = webChart_DrawObjStatus
const statusesWithDots: readonly number[] = [be_hover, be_selected, edit_ing]
const dotRadius = 3

const computeClosedBarVwaps = cacheByBarRange((bars, { newest, oldest }, source: number) => {
  const vwaps: VwapStep[] = []
  for (let index = oldest; index >= newest; index--) vwaps.push(nextVwapStep(bars[index], source, vwaps.at(-1)))
  return vwaps
})

/**
 * Returns the average and deviation at each bar, from the anchor's bar to the newest one. Empty if the anchor's bar
 * isn't loaded, or is still in the future of a replay.
 */
function computeVwaps(drawing: AnchoredVwap, panel: _PanelParam): readonly VwapStep[] {
  const bars = barsOfPanel(panel)
  const { t = Number.NaN } = drawing.points[0]
  // With `true`, returns the index of the bar instead of its x position.
  const anchorIndex = Number(webChart_getXInPanelByTimeStamp(t, panel, true))
  const isAnchorLoaded = anchorIndex >= 0 && t >= bars[bars.length - 1]?.t
  if (!isAnchorLoaded) return []

  // Ticks change only the newest bar, so the steps of all other bars are cached.
  const closedBarVwaps = computeClosedBarVwaps(drawing, panel, { newest: 1, oldest: anchorIndex }, drawing.source)
  return [...closedBarVwaps, nextVwapStep(bars[0], drawing.source, closedBarVwaps.at(-1))]
}

/** Returns the price of the line that is `bandMultiple` band widths above the average. */
function priceAt({ calcMode, sdMultiple }: AnchoredVwap, { vwap, deviation }: VwapStep, bandMultiple: number): number {
  const bandWidth = calcMode === 'Percentage' ? vwap / 100 : deviation * sdMultiple
  return vwap + bandMultiple * bandWidth
}

/** Returns the band lines that are switched on: first all upper ones, then all lower ones. */
function visibleBandLines(drawing: AnchoredVwap): { style: BandLine; multiple: number }[] {
  const { bands0, bands1, bands2, bands0Multiple, bands1Multiple, bands2Multiple, lineList } = drawing
  const pairs = [
    { isOn: bands0, multiple: Number(bands0Multiple), styles: lineList[0] },
    { isOn: bands1, multiple: Number(bands1Multiple), styles: lineList[1] },
    { isOn: bands2, multiple: Number(bands2Multiple), styles: lineList[2] },
  ]
  const visiblePairs = pairs.filter(({ isOn, styles }) => isOn && styles)
  const upperLines = visiblePairs.map(({ multiple, styles: [style] }) => ({ style, multiple }))
  const lowerLines = visiblePairs.map(({ multiple, styles: [, style] }) => ({ style, multiple: -multiple }))
  return [...upperLines, ...lowerLines].filter(({ style }) => style.selected)
}

type VwapPoint = Point & { readonly barsSinceAnchor: number }

/** Returns the visible points of the line that is `bandMultiple` band widths above the average. */
function linePoints(drawing: AnchoredVwap, panel: _PanelParam, vwaps: readonly VwapStep[], bandMultiple: number) {
  // `vwaps` begins at the anchor's bar, but bar indices count back from the newest bar.
  const anchorIndex = vwaps.length - 1
  // Includes one bar beyond each edge of the panel, so that the lines continue to the edges.
  const oldestIndex = Math.min(getLastElementIdx(panel) + 1, anchorIndex)
  const newestIndex = Math.max(getFirstElementIdx(panel) - 1, 0)
  const points: VwapPoint[] = []
  for (let barIndex = oldestIndex; barIndex >= newestIndex; barIndex--) {
    const barsSinceAnchor = anchorIndex - barIndex
    const price = priceAt(drawing, vwaps[barsSinceAnchor], bandMultiple)
    points.push({ barsSinceAnchor, x: getXValueByIdx(barIndex, panel), y: getYaxisValue(price, panel) })
  }
  return points
}

function paintLines(ctx: Context, drawing: AnchoredVwap, panel: _PanelParam, vwaps: readonly VwapStep[]): void {
  const { lineColor, lineWidth, tendency } = drawing
  const pointsOf = (bandMultiple: number) => linePoints(drawing, panel, vwaps, bandMultiple)
  if (tendency.showBg) {
    const bandMultiple = Number(drawing.bands0Multiple)
    fillBetween(ctx, tendency.lineColor, pointsOf(bandMultiple), pointsOf(-bandMultiple))
  }

  const average = { style: { lineColor, lineWidth, lineStyle: webChart_LineType.SOLID }, points: pointsOf(0) }
  const bandLines = visibleBandLines(drawing).map(({ style, multiple }) => ({ style, points: pointsOf(multiple) }))
  const lines = [average, ...bandLines]
  for (const { style, points } of lines) strokePath(ctx, style, points)
  const segments = lines.flatMap(({ points }) => polylineSegments(points))
  setHitShapes(drawing, segments)

  if (!statusesWithDots.includes(drawing.status)) return
  // The number of bars from one dot to the next, so that at most `maxPointCount` dots fit into the panel.
  const dotSpacing = Math.ceil(panel.width / panel.wItem / drawing.maxPointCount)
  // The average line has no dot at its start, because the handle of the anchor is there.
  const averageAfterAnchor = average.points.filter(({ barsSinceAnchor }) => barsSinceAnchor > 0)
  drawDots(ctx, average.style, averageAfterAnchor, dotSpacing)
  for (const { style, points } of bandLines) drawDots(ctx, style, points, dotSpacing)
}

/** Paints a dot at every `dotSpacing`-th bar of a line, counted from the anchor. */
function drawDots(ctx: Context, { lineColor }: LineStyle, points: readonly VwapPoint[], dotSpacing: number): void {
  setPen(ctx, { lineColor, lineWidth: 1 })
  setContext(ctx, { fillStyle: '#ffffff' })
  ctx.beginPath()
  for (const { barsSinceAnchor, x, y } of points) {
    if (barsSinceAnchor % dotSpacing !== 0) continue
    ctx.moveTo(x + dotRadius, y)
    ctx.arc(x, y, dotRadius, 0, 2 * Math.PI)
  }
  ctx.fill()
  ctx.stroke()
}

const tool: DrawTool<VwapOptions> = {
  draw(ctx, drawing, panel) {
    setHitShapes(drawing, [])
    drawing.dataRemember = {}
    const hasMovedToMainPanel = moveToMainPanel(drawing, panel)
    // The main panel paints the drawing in the next frame.
    if (hasMovedToMainPanel) return

    const vwaps = computeVwaps(drawing, panel)
    if (vwaps.length > 0) {
      // The handle of the anchor is at the start of the line.
      const yPrice = vwaps[0].vwap
      Object.assign(drawing.points[0], { yPrice, y: getYaxisValue(yPrice, panel) })
      // The price tag shows the newest average.
      drawing.dataRemember = { data: { res: [vwaps[vwaps.length - 1].vwap] } }
      paintLines(ctx, drawing, panel, vwaps)
    }
    _draw_all_inflextion_point(ctx, drawing)
  },

  /** Drags the anchor. During the drag, a vertical line marks the anchor's bar, and the average isn't painted. */
  drawInEditMode(ctx, drawing, panel, xOffset, yOffset) {
    // Has no effect if the user drags the line, which can't be moved. `edit_status` is "move" then.
    dragAnchor(drawing, panel, xOffset, yOffset)
    const isAnchorDragged = drawing._isDraging && drawing.edit_status !== 'move'
    if (isAnchorDragged) drawLineAndPoint(ctx, drawing, panel)
    else tool.draw(ctx, drawing, panel)
  },

  drawFinish: clampToNewestBar,

  priceTags({ points, dataRemember, showPriceLabel, lineColor }, panel) {
    const newestAverage: number | undefined = dataRemember?.data?.res?.at(-1)
    // Without a valid time, the anchor has no position. The average is then from an earlier paint, and must not be shown.
    const isPainted = Number.isFinite(points[0].x)
    if (!showPriceLabel || newestAverage === undefined || !isPainted) return undefined
    return [{ y: getYaxisValue(newestAverage, panel), fillColor: lineColor }]
  },

  /** Hit test of the eraser. Also hits the background between the two lines of the first pair of bands. */
  isEraserIn(x, y, drawing, panel) {
    if (isMouseIn(x, y, drawing)) return true
    if (!drawing.tendency.showBg || x <= drawing.points[0].x) return false
    // `vwaps` begins with the anchor's bar, and ends with the newest bar, which has the index 0.
    const vwaps = computeVwaps(drawing, panel)
    const barIndex = getXaxisIdx(x, panel).idx
    const barVwap = vwaps[vwaps.length - 1 - barIndex]
    if (!barVwap) return false

    const bandMultiple = Number(drawing.bands0Multiple)
    const top = getYaxisValue(priceAt(drawing, barVwap, bandMultiple), panel)
    const bottom = getYaxisValue(priceAt(drawing, barVwap, -bandMultiple), panel)
    return y > top && y < bottom
  },
}

drawToolModules.register([T.ANCHORED_VWAP], tool)
