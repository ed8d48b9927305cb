/**
 * Paints the info box beside a trend line. It shows the price change, the time range and the angle
 * between the line's points.
 */
import type { Area } from '../../paint/geometry'
import { setContext } from '../../paint/lineStyle'
import { _draw_round_rect, PatternTextColor } from '../../paint/primitives'
import { fillTextLine, textWidth } from '../../paint/text'
import type { Drawing, Point } from '../../state/records'
import { infoPosition } from '../../vocabulary/drawToolOptions'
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

interface InfoLine {
  readonly icon: Path2D
  readonly text: string
}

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

/** Returns the text lines of the info box, with the values that the drawing's options switch on. */
export function infoLines(drawObj: Omit<InfoOptions, 'position'>, info: PointStatistics): InfoLine[] {
  const { showPriceRange, showPercent, showPoints, showKLineRange, showTimeRange, showDistance, showAngle } = drawObj
  const priceParts = [
    showPriceRange && info.priceDiff,
    showPercent && ` (${info.percent})`,
    showPoints && `${showPriceRange || showPercent ? ', ' : ''}${info.points}`,
  ]
  const timeParts = [
    showKLineRange && translate('kLineCount', { x: info.bars }),
    showTimeRange && info.timeStr && `(${info.timeStr})`,
    showDistance && `${showKLineRange || showTimeRange ? '，' : ''}${info.distance}`,
  ]
  const angleParts = [showAngle && `${info.angle}°`]
  return [priceParts, timeParts, angleParts]
    .map((parts, i) => ({ icon: infoIconList[i], text: parts.filter(Boolean).join('') }))
    .filter(({ text }) => text !== '')
}

/**
 * Paints the info box next to the middle or one of the points of a trend line, on the side that the line leaves free.
 */
export function drawInfoBox(
  ctx: CanvasRenderingContext2D,
  drawObj: Drawing<InfoOptions>,
  lines: readonly InfoLine[],
  plot: Area,
): void {
  const [p1, p2] = drawObj.points
  const middle = { x: (p1.x + p2.x) / 2, y: (p1.y + p2.y) / 2 }
  const anchors: Readonly<Record<number, Point>> = { [infoPosition.LEFT]: p1, [infoPosition.RIGHT]: p2 }
  const anchor = anchors[drawObj.position] ?? middle

  setContext(ctx, { font: '12px Arial' })
  const textStart = padding + iconSize + iconGap
  const w = Math.max(...lines.map(({ text }) => textWidth(ctx, text))) + textStart + padding
  const h = lines.length * (iconSize + lineGap) + lineGap
  const isBelow = p2.x > p1.x !== p2.y > p1.y
  // Near the border of the plot, the box is moved inwards, at most to the opposite side of the anchor. If the box is
  // wider than the plot, its left edge stays in the plot, so that the sign of the price change is visible.
  const rightOfAnchor = anchor.x + padding
  const [above, below] = [anchor.y - lineGap - h, anchor.y + lineGap]
  const box = {
    x: Math.min(rightOfAnchor, Math.max(plot.right - w, anchor.x - padding - w, plot.left)),
    y: isBelow ? Math.min(below, Math.max(plot.bottom - h, above)) : Math.max(above, Math.min(plot.top, below)),
    w,
    h,
    r: 4,
  }
  _draw_round_rect(ctx, box, { fill: '#e6f3fddd' })
  drawObj.assistEraser = [{ x: box.x, y: box.y, width: w, height: h }]

  setContext(ctx, { fillStyle: PatternTextColor, textBaseline: 'top', textAlign: 'left' })
  lines.forEach(({ icon, text }, row) => {
    const y = box.y + lineGap + row * (iconSize + lineGap)
    paintIcon(ctx, icon, box.x + padding, y)
    fillTextLine(ctx, text, box.x + textStart, y + 4)
  })
}

export function paintIcon(ctx: CanvasRenderingContext2D, icon: Path2D, x: number, y: number, colour = '#000000'): void {
  ctx.save()
  ctx.translate(x, y)
  ctx.setLineDash([])
  setContext(ctx, { strokeStyle: colour, lineWidth: 1.3 })
  ctx.stroke(icon)
  ctx.restore()
}
