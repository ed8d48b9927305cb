/** Straight strokes in the style of a drawing. */
import { crispPen } from '../paint/crisp'
import { setContext, setLineStyle } from '../paint/lineStyle'
import type { DrawObj, Point } from '../state/records'

/** Level and upright lines cover whole device pixels, so that they are as sharp as the chart's own. */
export function strokeLine(ctx: CanvasRenderingContext2D, drawObj: DrawObj, from: Point, to: Point): void {
  const { lineColor, lineStyle } = drawObj
  let lineWidth = drawObj.lineWidth ?? 1
  let [{ x: x1, y: y1 }, { x: x2, y: y2 }] = [from, to]
  if (x1 === x2 || y1 === y2) {
    const pen = crispPen(ctx, lineWidth)
    lineWidth = pen.lineWidth
    if (x1 === x2) x1 = x2 = pen.at(x1)
    else y1 = y2 = pen.at(y1)
  }
  setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth })
  setLineStyle(ctx, lineStyle, lineWidth)
  ctx.beginPath()
  ctx.moveTo(x1, y1)
  ctx.lineTo(x2, y2)
  ctx.stroke()
}
