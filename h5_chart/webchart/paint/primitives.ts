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
import { keyPointSize } from './hit'
import { setContext, setLineStyle } from './lineStyle'
import { reportPaintedPart } from './paintedParts'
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
export function _draw_round_rect(
  ctx: Context,
  { x, y, w, h, r }: RoundBox,
  { fill, stroke, lineW = 1 }: BoxPaint,
  shadow?: boolean,
  arrowTarget?: Point,
): void {
  const [right, bottom] = [x + w, y + h]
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

/** Paints a handle: a circle, or with `isRect` a square with rounded corners. */
export function _draw_single_inflection_point(
  ctx: Context,
  drawObj: DrawObj,
  x: number,
  y: number,
  isRect?: boolean,
): void {
  const size = getHandleSize(drawObj)
  reportPaintedPart({ x: x - size / 2, y: y - size / 2, width: size, height: size })
  const fill = engine.global_webchart_is_darkTheme ? '#111214' : '#ffffff'
  ctx.setLineDash([])
  if (isRect) {
    const box = { x: x - size / 2, y: y - size / 2, w: size, h: size, r: 2 }
    _draw_round_rect(ctx, box, { fill, stroke: defaultPointColor, lineW: 2 })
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
    if (point.ing === 1) _draw_single_inflection_point(ctx, drawObj, point.x, point.y)
    if (drawObj.textList?.length) _draw_text(ctx, drawObj, i, fillBg)
  })
}

/** The label styles of Elliott waves. The wave degrees use these styles in turn. */
const waveLabelStyles = ['circle', 'parentheses', 'plain'] as const

/**
 * Paints the label of a point above or below the point, on the side away from the neighbouring point. For an Elliott
 * wave, its degree (`waveType`) determines the label and the label style.
 */
export function _draw_text(ctx: Context, drawObj: DrawObj, pointIndex: number, fillBg?: boolean): void {
  const { points, lineColor, fontSize = 12 } = drawObj
  const waveType: number | undefined = getIsElliott(drawObj) ? drawObj.waveType : undefined
  const labelStyle = waveType === undefined ? 'plain' : waveLabelStyles[waveType % 3]
  const label = getPointLabel(drawObj, pointIndex, waveType)
  if (!label) return
  const text = labelStyle === 'parentheses' ? `(${label})` : label

  const isBold = waveType !== undefined && waveType < webChart_WaveType.BIG
  setContext(ctx, { font: `${isBold ? 'bold ' : ''}${fontSize}px Arial` })
  const { x, y } = points[pointIndex]
  const [w, h] = [textWidth(ctx, text) + 8, fontSize + 8]
  const neighbour = points[pointIndex === 0 ? 1 : pointIndex - 1]
  const centreY = neighbour && y < neighbour.y ? y - h : y + h
  const box = { x: x - w / 2, y: centreY - h / 2, w, h, r: 4 }

  if (labelStyle === 'circle') {
    const radius = Math.max(w, h) / 2
    ctx.beginPath()
    ctx.arc(x, centreY, radius, 0, 2 * Math.PI)
    setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: waveType === webChart_WaveType.SUPER_LOOP ? 2 : 1 })
    ctx.stroke()
    drawObj.assistSelect.push({ x: x - radius, y: centreY - radius, width: 2 * radius, height: 2 * radius })
  } else {
    if (fillBg) _draw_round_rect(ctx, box, { fill: lineColor ?? undefined })
    drawObj.assistSelect.push({ x: box.x, y: box.y, width: w, height: h })
  }

  const fillStyle = (waveType === undefined ? drawObj.textColor : lineColor) || PatternTextColor
  setContext(ctx, { fillStyle, textAlign: 'start', textBaseline: 'top' })
  ctx.fillText(text, box.x + 4, box.y + 4)
}

function getPointLabel(
  { type, textList }: DrawObj,
  pointIndex: number,
  waveType: number | undefined,
): string | undefined {
  if (waveType !== undefined) return textList[Math.trunc(waveType / 3)]?.[pointIndex]
  const text: string | undefined = textList[pointIndex]
  return text && type === webChart_ToolType.HEAD_AND_SHOULDERS_PATTERN ? (page.t?.(`chart.${text}`) ?? text) : text
}

interface DashedLeg {
  p1: Point
  p2: Point
  text?: string
}

/** Paints dashed lines in the current stroke colour, each with an optional label at its centre. */
export function _draw_dashed(legs: readonly DashedLeg[], ctx: Context, drawObj: DrawObj): void {
  const { lineColor, textColor, fontSize = 12 } = drawObj
  ctx.setLineDash([5, 5])
  setContext(ctx, { lineWidth: 1 })
  for (const { p1, p2, text } of legs) {
    ctx.beginPath()
    ctx.moveTo(p1.x, p1.y)
    ctx.lineTo(p2.x, p2.y)
    ctx.stroke()
    if (!text) continue
    setContext(ctx, { font: `${fontSize}px Arial` })
    const [x, y] = [(p1.x + p2.x) / 2, (p1.y + p2.y) / 2]
    const [w, h] = [textWidth(ctx, text) + 8, fontSize + 8]
    _draw_round_rect(ctx, { x: x - w / 2, y: y - h / 2, w, h, r: 4 }, { fill: lineColor ?? undefined })
    drawObj.assistSelect.push({ x: x - w / 2, y: y - h / 2, width: w, height: h })
    setContext(ctx, { fillStyle: textColor || PatternTextColor, textAlign: 'center', textBaseline: 'middle' })
    ctx.fillText(text, x, y)
  }
  ctx.setLineDash([])
}

/**
 * Returns the price range from `center` to `end` as a ratio of the range from `start` to `center`. Patterns show it as
 * the label of a dashed line.
 */
export function calcNumInDashed(start: Point, center: Point, end: Point, panelParam: _PanelParam): string {
  const [startPrice, centerPrice, endPrice] = [start, center, end].map(({ y }) => Number(getValueByY(y, panelParam)))
  const ratio = Math.abs((endPrice - centerPrice) / (startPrice - centerPrice))
  return Number.isFinite(ratio) ? ratio.toFixed(3) : 'N/A'
}

/** Paints an arrow head at `ePoint` that points away from `sPoint`. */
export function drawLineArrow(ctx: Context, drawObj: DrawObj, sPoint: Point, ePoint: Point): void {
  const [dx, dy] = [ePoint.x - sPoint.x, ePoint.y - sPoint.y]
  if (Math.abs(dx) <= 2 && Math.abs(dy) <= 2) return
  const lineWidth = drawObj.lineWidth ?? 1
  const lineColor = drawObj.lineColor ?? ''
  const barbLength = drawObj.arrowWidth || 5 * lineWidth + 5
  const angle = Math.atan2(dy, dx)
  const getBarbEnd = (angleOffset: number): [number, number] => [
    ePoint.x - barbLength * Math.cos(angle + angleOffset),
    ePoint.y - barbLength * Math.sin(angle + angleOffset),
  ]
  setContext(ctx, { strokeStyle: lineColor, lineWidth })
  setLineStyle(ctx, drawObj.lineStyle, lineWidth)
  ctx.beginPath()
  ctx.moveTo(...getBarbEnd(-Math.PI / 6))
  ctx.lineTo(ePoint.x, ePoint.y)
  ctx.lineTo(...getBarbEnd(Math.PI / 6))
  if (drawObj.arrowClose) {
    setContext(ctx, { fillStyle: lineColor })
    ctx.fill()
  } else {
    ctx.stroke()
  }
}

/** Paints an open arrow head that ends just before `targetPoint` and points away from `otherPoint`. */
export function drawOpenArrow(ctx: Context, drawObj: DrawObj, otherPoint: Point, targetPoint: Point): void {
  const angle = Math.atan2(targetPoint.y - otherPoint.y, targetPoint.x - otherPoint.x)
  const barbLength = drawObj.arrowWidth || webChart_ToolType_custom_point_styles.size / 2
  const [x, y] = [targetPoint.x - Math.cos(angle), targetPoint.y - Math.sin(angle)]
  setContext(ctx, { strokeStyle: drawObj.lineColor ?? '', lineWidth: drawObj.lineWidth ?? 1 })
  ctx.beginPath()
  for (const angleOffset of [-Math.PI / 6, Math.PI / 6]) {
    ctx.moveTo(x, y)
    ctx.lineTo(x - barbLength * Math.cos(angle + angleOffset), y - barbLength * Math.sin(angle + angleOffset))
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
  // Setting the size also clears the previous image.
  tintCanvas.width = width * ratio
  tintCanvas.height = height * ratio
  ctx.drawImage(image, 0, 0, tintCanvas.width, tintCanvas.height)
  ctx.globalCompositeOperation = 'source-in'
  ctx.fillStyle = color
  ctx.fillRect(0, 0, tintCanvas.width, tintCanvas.height)
  callback(tintCanvas)
}
