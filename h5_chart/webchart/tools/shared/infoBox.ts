/** The box beside a trend line that tells of the change in price, the way in time and the angle between its points. */
import type { Area } from '../../paint/geometry'
import { setContext } from '../../paint/lineStyle'
import { _draw_round_rect, PatternTextColor } from '../../paint/primitives'
import { textWidth, writeLine } from '../../paint/text'
import type { Drawing, Point } from '../../state/records'
import { infoPosition } from '../../vocabulary/drawToolOptions'
import { type PointStatistics, translate } from './statistics'

/** Arrows between two bars, upright for prices and level for times, and an angle; 20 px each. */
export const infoIconList: readonly Path2D[] = [
  'M5 3h10M5 17h10M10 5.5v9M7.5 8 10 5.5 12.5 8M7.5 12l2.5 2.5 2.5-2.5',
  'M3 5v10M17 5v10M5.5 10h9M8 7.5 5.5 10 8 12.5M12 7.5l2.5 2.5-2.5 2.5',
  'M15.5 4 4 16h13M11 8.7a9.5 9.5 0 0 1 3 7.3',
].map((path) => new Path2D(path))

const iconSize = 20
const iconGap = 7
const inset = 12
/** Between the lines, and above and below them. */
const lineGap = 10

interface InfoLine {
  readonly icon: Path2D
  readonly text: string
}

/** What the box tells, and on which side of the line it stands. */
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

/** The texts that the drawing's switches ask for. */
export function infoLines(drawObj: Omit<InfoOptions, 'position'>, info: PointStatistics): InfoLine[] {
  const { showPriceRange, showPercent, showPoints, showKLineRange, showTimeRange, showDistance, showAngle } = drawObj
  const price = [
    showPriceRange && info.priceDiff,
    showPercent && ` (${info.percent})`,
    showPoints && `${showPriceRange || showPercent ? ', ' : ''}${info.points}`,
  ]
  const way = [
    showKLineRange && translate('kLineCount', { x: info.bars }),
    showTimeRange && info.timeStr && `(${info.timeStr})`,
    showDistance && `${showKLineRange || showTimeRange ? '，' : ''}${info.distance}`,
  ]
  const angle = [showAngle && `${info.angle}°`]
  return [price, way, angle]
    .map((parts, i) => ({ icon: infoIconList[i], text: parts.filter(Boolean).join('') }))
    .filter(({ text }) => text !== '')
}

/** Paints the box on the side of an anchor that the line leaves free. */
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
  const textStart = inset + iconSize + iconGap
  const w = Math.max(...lines.map(({ text }) => textWidth(ctx, text))) + textStart + inset
  const h = lines.length * (iconSize + lineGap) + lineGap
  const isBelow = p2.x > p1.x !== p2.y > p1.y
  // A phone's chart is hardly wider than the box: near its border the box moves back into the plot, as far as the anchor. One
  // that is wider begins at the left, with the sign of the change.
  const right = anchor.x + inset
  const [above, below] = [anchor.y - lineGap - h, anchor.y + lineGap]
  const box = {
    x: Math.min(right, Math.max(plot.right - w, anchor.x - inset - w, plot.left)),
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
    paintIcon(ctx, icon, box.x + inset, y)
    writeLine(ctx, text, box.x + textStart, y + 4)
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
