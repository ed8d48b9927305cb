/**
 * Paints shapes that drawings, indicators and axes share: rounded boxes, handles, labels of points and lines, arrow
 * heads and coloured images.
 */
import { getValueByY } from '../axes/priceScale'
import { webchartGetPixelRatio } from '../state/canvas'
import { engine } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, ChartObject, DrawObj, DrawPoint, Point } from '../state/records'
import { webChart_ToolType_custom_point_styles } from '../vocabulary/drawToolOptions'
import { webChart_DrawObjStatus, webChart_WaveType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { primaryColor } from '../vocabulary/primaryColor'
import { getIsElliott, isDrawType, webChart_ToolType } from '../vocabulary/toolTypes'
import { middleOf } from './geometry'
import { type HitRect, keyPointSize } from './hit'
import { setContext } from './lineStyle'
import { reportPaintedPart } from './paintedParts'
import { setPen, strokeLine } from './paths'
import { textWidth } from './text'

type Context = CanvasRenderingContext2D

/** The outline colour of handles. */
export const defaultPointColor = primaryColor
/** The default text colour for the labels of pattern drawings. */
export const PatternTextColor = '#1f2533'

interface RoundBox extends Point {
  w: number
  h: number
  r: number
}

export interface BoxPaint {
  fill?: string
  stroke?: string
  lineW?: number
}

/**
 * Paints a rounded box. Optionally, it has a drop shadow, and a small arrow above or below the
 * box, towards `arrowTarget`.
 */
export function _draw_round_rect(ctx: Context, box: RoundBox, paint: BoxPaint, shadow?: boolean, arrowTarget?: Point) {
  const { fill, stroke, lineW = 1 } = paint
  traceRoundBox(ctx, box, arrowTarget)
  if (shadow) Object.assign(ctx, { shadowColor: 'rgba(0, 0, 0, 0.2)', shadowBlur: 3, shadowOffsetY: 1 })
  if (fill) {
    setContext(ctx, { fillStyle: fill })
    ctx.fill()
  }
  if (stroke) {
    setContext(ctx, { strokeStyle: stroke, lineWidth: lineW })
    ctx.stroke()
  }
  if (shadow) Object.assign(ctx, { shadowColor: 'transparent', shadowBlur: 0, shadowOffsetY: 0 })
}

function traceRoundBox(ctx: Context, { x, y, w, h, r }: RoundBox, arrowTarget?: Point): void {
  const right = x + w
  const bottom = y + h
  ctx.beginPath()
  ctx.moveTo(x + r, y)
  if (arrowTarget && arrowTarget.y < y) {
    ctx.lineTo(arrowTarget.x - 6, y)
    ctx.lineTo(arrowTarget.x, y - 6)
    ctx.lineTo(arrowTarget.x + 6, y)
  }
  ctx.arcTo(right, y, right, y + r, r)
  ctx.arcTo(right, bottom, right - r, bottom, r)
  if (arrowTarget && arrowTarget.y >= y) {
    ctx.lineTo(arrowTarget.x + 6, bottom)
    ctx.lineTo(arrowTarget.x, bottom + 6)
    ctx.lineTo(arrowTarget.x - 6, bottom)
  }
  ctx.arcTo(x, bottom, x, bottom - r, r)
  ctx.arcTo(x, y, x + r, y, r)
  ctx.closePath()
}

/** Returns a rectangle from its centre. It is a square by default. */
export function rectAround(x: number, y: number, width: number, height = width): HitRect {
  return { x: x - width / 2, y: y - height / 2, width, height }
}

/** Converts a rectangle to the box that `_draw_round_rect` needs. */
const roundBox = ({ x, y, width, height }: HitRect, r: number): RoundBox => ({ x, y, w: width, h: height, r })

/** Paints a handle: a circle, or with `isRect` a square with rounded corners. */
export function _draw_single_inflection_point(ctx: Context, drawObj: DrawObj, x: number, y: number, isRect?: boolean) {
  const size = getHandleSize(drawObj)
  const handle = rectAround(x, y, size)
  const fill = engine.global_webchart_is_darkTheme ? '#111214' : '#ffffff'
  reportPaintedPart(handle)
  ctx.setLineDash([])
  if (isRect) {
    _draw_round_rect(ctx, roundBox(handle, 2), { fill, stroke: defaultPointColor, lineW: 2 })
    return
  }
  ctx.beginPath()
  ctx.arc(x, y, size / 2, 0, 2 * Math.PI)
  setContext(ctx, { fillStyle: fill, strokeStyle: defaultPointColor, lineWidth: 2 })
  ctx.fill()
  ctx.stroke()
}

function getHandleSize(drawObj: DrawObj): number {
  if (drawObj.lock || webChart_GetPanelParamByName(drawObj.belong)?.draw_edit_lock) return 6
  return isDrawType(drawObj) ? keyPointSize : 8
}

/**
 * Returns the points that the user has placed. Omits the last point of a drawing in progress, which
 * the next tap will place.
 */
export const placedPoints = ({ points, status }: ChartObject): DrawPoint[] =>
  status === webChart_DrawObjStatus.new_one ? points.filter(({ ing }) => ing === 1) : points

/** Paints the handles and the labels of a drawing's placed points. */
export function _draw_all_inflextion_point(ctx: Context, drawObj: DrawObj, fillBg?: boolean): void {
  placedPoints(drawObj).forEach((point, i) => {
    const hasVisibleHandle = point.ing === 1
    if (hasVisibleHandle) _draw_single_inflection_point(ctx, drawObj, point.x, point.y)
    if (drawObj.textList?.length) _draw_text(ctx, drawObj, i, fillBg)
  })
}

/** Paints the label of a point above or below the point, on the side away from the neighbouring point. */
export function _draw_text(ctx: Context, drawObj: DrawObj, pointIndex: number, fillBg?: boolean): void {
  const isWave = getIsElliott(drawObj) && drawObj.waveType !== undefined
  const label = isWave ? getWaveLabel(drawObj, pointIndex) : getPatternLabel(drawObj, pointIndex)
  if (!label?.text) return

  const { points, lineColor, fontSize = 12 } = drawObj
  setContext(ctx, { font: `${label.isBold ? 'bold ' : ''}${fontSize}px Arial` })
  // The text has a padding of 4 px on each side.
  const width = textWidth(ctx, label.text) + 8
  const height = fontSize + 8
  const { x, y } = points[pointIndex]
  // The point before this one. The first point has only the next one.
  const neighbour = points[pointIndex === 0 ? 1 : pointIndex - 1]
  const isAbove = neighbour && y < neighbour.y
  const centreY = isAbove ? y - height : y + height
  const box = rectAround(x, centreY, width, height)

  if (label.circleWidth > 0) {
    const diameter = Math.max(width, height)
    ctx.beginPath()
    ctx.arc(x, centreY, diameter / 2, 0, 2 * Math.PI)
    setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: label.circleWidth })
    ctx.stroke()
    drawObj.assistSelect.push(rectAround(x, centreY, diameter))
  } else {
    if (fillBg) _draw_round_rect(ctx, roundBox(box, 4), { fill: lineColor ?? undefined })
    drawObj.assistSelect.push(box)
  }

  setContext(ctx, { fillStyle: label.color || PatternTextColor, textAlign: 'start', textBaseline: 'top' })
  ctx.fillText(label.text, box.x + 4, box.y + 4)
}

/** Returns the label of a point of an Elliott wave. The degree of the wave (`waveType`) determines text and style. */
function getWaveLabel({ textList, lineColor: color, waveType }: DrawObj, pointIndex: number) {
  // Three degrees in a row share the same texts.
  const text: string | undefined = textList[Math.trunc(waveType / 3)]?.[pointIndex]
  if (!text) return undefined
  const isBold = waveType < webChart_WaveType.BIG
  // The wave degrees use three styles in turn: in a circle, in parentheses, and plain.
  const style = waveType % 3
  if (style === 0) return { text, color, isBold, circleWidth: waveType === webChart_WaveType.SUPER_LOOP ? 2 : 1 }
  return { text: style === 1 ? `(${text})` : text, color, isBold, circleWidth: 0 }
}

function getPatternLabel({ type, textList, textColor: color }: DrawObj, pointIndex: number) {
  const text: string | undefined = textList[pointIndex]
  if (!text) return undefined
  const isTextKey = type === webChart_ToolType.HEAD_AND_SHOULDERS_PATTERN
  const translatedText = isTextKey ? page.t?.(`chart.${text}`) : undefined
  return { text: translatedText ?? text, color, isBold: false, circleWidth: 0 }
}

interface DashedLeg {
  p1: Point
  p2: Point
  text?: string
}

/** Paints dashed lines in the current stroke colour, each with an optional label at its centre. */
export function _draw_dashed(legs: readonly DashedLeg[], ctx: Context, drawObj: DrawObj): void {
  ctx.setLineDash([5, 5])
  setContext(ctx, { lineWidth: 1 })
  for (const { p1, p2, text } of legs) {
    strokeLine(ctx, p1.x, p1.y, p2.x, p2.y)
    if (text) paintLegLabel(ctx, drawObj, text, middleOf(p1, p2))
  }
  ctx.setLineDash([])
}

function paintLegLabel(ctx: Context, drawObj: DrawObj, text: string, { x, y }: Point): void {
  const { textColor, lineColor, fontSize = 12 } = drawObj
  setContext(ctx, { font: `${fontSize}px Arial` })
  const box = rectAround(x, y, textWidth(ctx, text) + 8, fontSize + 8)
  _draw_round_rect(ctx, roundBox(box, 4), { fill: lineColor ?? undefined })
  drawObj.assistSelect.push(box)
  setContext(ctx, { fillStyle: textColor || PatternTextColor, textAlign: 'center', textBaseline: 'middle' })
  ctx.fillText(text, x, y)
}

/**
 * Returns the price range from `center` to `end` as a ratio of the range from `start` to `center`. Patterns show it as
 * the label of a dashed line.
 */
export function calcNumInDashed(start: Point, center: Point, end: Point, panelParam: _PanelParam): string {
  const priceOf = ({ y }: Point) => Number(getValueByY(y, panelParam))
  const centerPrice = priceOf(center)
  const ratio = Math.abs((priceOf(end) - centerPrice) / (priceOf(start) - centerPrice))
  return Number.isFinite(ratio) ? ratio.toFixed(3) : 'N/A'
}

/** Half the angle between the two barbs of an arrow head. */
const barbAngle = Math.PI / 6

/** Returns the point that is `distance` px behind `tip`, for an arrow in the direction `angle`. */
function pointBehind(tip: Point, angle: number, distance: number): Point {
  return { x: tip.x - distance * Math.cos(angle), y: tip.y - distance * Math.sin(angle) }
}

/** Paints an arrow head at `ePoint` that points away from `sPoint`. */
export function drawLineArrow(ctx: Context, drawObj: DrawObj, sPoint: Point, ePoint: Point): void {
  const dx = ePoint.x - sPoint.x
  const dy = ePoint.y - sPoint.y
  // The direction of such a short line would be arbitrary.
  if (Math.abs(dx) <= 2 && Math.abs(dy) <= 2) return

  const barbLength = drawObj.arrowWidth || 5 * (drawObj.lineWidth ?? 1) + 5
  const angle = Math.atan2(dy, dx)
  const barbEnd1 = pointBehind(ePoint, angle - barbAngle, barbLength)
  const barbEnd2 = pointBehind(ePoint, angle + barbAngle, barbLength)
  setPen(ctx, drawObj)
  ctx.beginPath()
  ctx.moveTo(barbEnd1.x, barbEnd1.y)
  ctx.lineTo(ePoint.x, ePoint.y)
  ctx.lineTo(barbEnd2.x, barbEnd2.y)
  if (drawObj.arrowClose) {
    setContext(ctx, { fillStyle: drawObj.lineColor ?? '' })
    ctx.fill()
  } else {
    ctx.stroke()
  }
}

/** Paints an open arrow head that ends just before `targetPoint` and points away from `otherPoint`. */
export function drawOpenArrow(ctx: Context, drawObj: DrawObj, otherPoint: Point, targetPoint: Point): void {
  const angle = Math.atan2(targetPoint.y - otherPoint.y, targetPoint.x - otherPoint.x)
  const barbLength = drawObj.arrowWidth || webChart_ToolType_custom_point_styles.size / 2
  const tip = pointBehind(targetPoint, angle, 1)
  setContext(ctx, { strokeStyle: drawObj.lineColor ?? '', lineWidth: drawObj.lineWidth ?? 1 })
  ctx.beginPath()
  for (const direction of [angle - barbAngle, angle + barbAngle]) {
    const barbEnd = pointBehind(tip, direction, barbLength)
    ctx.moveTo(tip.x, tip.y)
    ctx.lineTo(barbEnd.x, barbEnd.y)
  }
  ctx.stroke()
}

let tintCanvas: HTMLCanvasElement | undefined

/**
 * Recolours an image with a single colour, and passes it to `callback` as a canvas in the resolution of the device. All
 * calls share this canvas, so the callback must use it before it returns.
 */
export function drawChangeColorSvg(
  image: HTMLImageElement,
  { color, width = image.width, height = image.height }: { color: string; width?: number; height?: number },
  callback: (canvas: HTMLCanvasElement) => void,
): void {
  tintCanvas ??= document.createElement('canvas')
  const ctx = tintCanvas.getContext('2d')
  if (!ctx) return
  const ratio = Math.max(webchartGetPixelRatio(ctx), 1)
  // Setting the size also clears the previous image, and resets `globalCompositeOperation`.
  tintCanvas.width = width * ratio
  tintCanvas.height = height * ratio
  ctx.drawImage(image, 0, 0, tintCanvas.width, tintCanvas.height)
  // From here on, painting only changes the colour of the image's pixels, and keeps their opacity.
  ctx.globalCompositeOperation = 'source-in'
  ctx.fillStyle = color
  ctx.fillRect(0, 0, tintCanvas.width, tintCanvas.height)
  callback(tintCanvas)
}
