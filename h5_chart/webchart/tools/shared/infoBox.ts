/**
 * Paints the info box beside a trend line. It shows the price change, the time range and the angle
 * between the line's points.
 */
import { type Area, middleOf } from '../../paint/geometry'
import { setContext } from '../../paint/lineStyle'
import { _draw_round_rect, PatternTextColor } from '../../paint/primitives'
import { fillTextLine, textWidth } from '../../paint/text'
import type { Drawing, Point } from '../../state/records'
import { infoPosition } from '../../vocabulary/drawToolOptions'
import { clamp } from './bounds'
import { type PointStatistics, translate } from './statistics'

/** The icons for the price change, the time range and the angle. They are 20 px wide and high. */
export const infoIconList: readonly Path2D[] = [
  'M5 3h10M5 17h10M10 5.5v9M7.5 8 10 5.5 12.5 8M7.5 12l2.5 2.5 2.5-2.5',
  'M3 5v10M17 5v10M5.5 10h9M8 7.5 5.5 10 8 12.5M12 7.5l2.5 2.5-2.5 2.5',
  'M15.5 4 4 16h13M11 8.7a9.5 9.5 0 0 1 3 7.3',
].map((path) => new Path2D(path))

const iconSize = 20
const iconGap = 7
const padding = 12
/** Space in px between the lines of the box, and above and below them. */
const lineGap = 10

type Context = CanvasRenderingContext2D

/**
 * The values that the info box of a trend line shows, and where along the line the box is painted: `position`
 * is one of `infoPosition`.
 */
export interface InfoOptions {
  showPriceRange?: boolean
  showPercent?: boolean
  showPoints?: boolean
  showKLineRange?: boolean
  showTimeRange?: boolean
  showDistance?: boolean
  showAngle?: boolean
  position: number
}

type VisibleValues = Omit<InfoOptions, 'position'>

/** Returns the text lines of the info box, with the values that the drawing's options switch on. */
export function infoLines(options: VisibleValues, statistics: PointStatistics) {
  const [priceIcon, timeIcon, angleIcon] = infoIconList
  const lines = [
    { icon: priceIcon, text: priceInfo(options, statistics) },
    { icon: timeIcon, text: timeInfo(options, statistics) },
    { icon: angleIcon, text: options.showAngle ? `${statistics.angle}°` : '' },
  ]
  return lines.filter(({ text }) => text !== '')
}

type InfoLines = ReturnType<typeof infoLines>

function priceInfo({ showPriceRange, showPercent, showPoints }: VisibleValues, statistics: PointStatistics): string {
  let text = ''
  if (showPriceRange) text += statistics.priceDiff
  if (showPercent) text += ` (${statistics.percent})`
  if (showPoints && text) text += ', '
  if (showPoints) text += statistics.points
  return text
}

function timeInfo(options: VisibleValues, { bars, timeStr, distance }: PointStatistics): string {
  const { showKLineRange, showTimeRange, showDistance } = options
  let text = ''
  if (showKLineRange) text += translate('kLineCount', { x: bars })
  if (showTimeRange && timeStr) text += `(${timeStr})`
  if (showDistance && (showKLineRange || showTimeRange)) text += '，'
  if (showDistance) text += distance
  return text
}

/**
 * Paints the info box next to the middle or one of the points of a trend line, on the side that the line leaves free.
 */
export function drawInfoBox(ctx: Context, drawObj: Drawing<InfoOptions>, lines: InfoLines, plot: Area): void {
  setContext(ctx, { font: '12px Arial' })
  const textIndent = padding + iconSize + iconGap
  const textWidths = lines.map(({ text }) => textWidth(ctx, text))
  const width = Math.max(...textWidths) + textIndent + padding
  const rowHeight = iconSize + lineGap
  const height = lines.length * rowHeight + lineGap
  const { x, y } = infoBoxPosition(drawObj, width, height, plot)
  _draw_round_rect(ctx, { x, y, w: width, h: height, r: 4 }, { fill: '#e6f3fddd' })
  drawObj.assistEraser = [{ x, y, width, height }]

  setContext(ctx, { fillStyle: PatternTextColor, textBaseline: 'top', textAlign: 'left' })
  lines.forEach(({ icon, text }, row) => {
    const rowY = y + lineGap + row * rowHeight
    paintIcon(ctx, icon, x + padding, rowY)
    // Centres the text, which is 12 px high, beside its icon.
    fillTextLine(ctx, text, x + textIndent, rowY + 4)
  })
}

/**
 * Returns the upper left corner of the info box. The box is to the right of its anchor, above or below the line. Near
 * the border of the plot, it is moved inwards, at most to the opposite side of its anchor.
 */
function infoBoxPosition(drawObj: Drawing<InfoOptions>, width: number, height: number, plot: Area): Point {
  const [p1, p2] = drawObj.points
  const pointsByPosition: Readonly<Record<number, Point>> = { [infoPosition.LEFT]: p1, [infoPosition.RIGHT]: p2 }
  const anchor = pointsByPosition[drawObj.position] ?? middleOf(p1, p2)

  const xLeftOfAnchor = anchor.x - padding - width
  const xRightOfAnchor = anchor.x + padding
  // If the box is wider than the plot, its left edge stays in the plot, so that the sign of the price change is
  // visible.
  const xInPlot = clamp(xRightOfAnchor, plot.left, plot.right - width)
  const x = clamp(xInPlot, xLeftOfAnchor, xRightOfAnchor)

  const yAboveAnchor = anchor.y - lineGap - height
  const yBelowAnchor = anchor.y + lineGap
  const runsRight = p2.x > p1.x
  const runsDown = p2.y > p1.y
  // To the right of the anchor, a rising line leaves the space below it free, and a falling line the space above it.
  const isLineRising = runsRight !== runsDown
  const yInPlot = isLineRising ? Math.min(yBelowAnchor, plot.bottom - height) : Math.max(yAboveAnchor, plot.top)
  const y = clamp(yInPlot, yAboveAnchor, yBelowAnchor)
  return { x, y }
}

export function paintIcon(ctx: Context, icon: Path2D, x: number, y: number, colour = '#000000'): void {
  ctx.save()
  ctx.translate(x, y)
  ctx.setLineDash([])
  setContext(ctx, { strokeStyle: colour, lineWidth: 1.3 })
  ctx.stroke(icon)
  ctx.restore()
}
