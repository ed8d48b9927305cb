/**
 * Painters that drawings, indicators and axes share: the rounded box, anchor handles, labels of points and legs, the arrow
 * head, and recoloured pictures. Coordinates are pixels of the given context.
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
import { noteShown } from './paintedParts'
import { textWidth } from './text'

type Context = CanvasRenderingContext2D

/** Outline of the anchor handles. */
export const defaultPointColor = primaryColor
/** Labels of pattern drawings that state no text colour. */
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

/** A rounded box, on wish with a drop shadow and a small pointer toward a point above or below it. */
export function _draw_round_rect(
  ctx: Context,
  { x, y, w, h, r }: RoundBox,
  { fill, stroke, lineW = 1 }: BoxPaint,
  shadow?: boolean,
  point?: Point,
): void {
  const [right, bottom] = [x + w, y + h]
  ctx.beginPath()
  ctx.moveTo(x + r, y)
  if (point && point.y < y) {
    ctx.lineTo(point.x - 6, y)
    ctx.lineTo(point.x, y - 6)
    ctx.lineTo(point.x + 6, y)
  }
  ctx.arcTo(right, y, right, y + r, r)
  ctx.arcTo(right, bottom, right - r, bottom, r)
  if (point && point.y >= y) {
    ctx.lineTo(point.x + 6, bottom)
    ctx.lineTo(point.x, bottom + 6)
    ctx.lineTo(point.x - 6, bottom)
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

/** One anchor handle: a circle, or a square with rounded corners. */
export function _draw_single_inflection_point(
  ctx: Context,
  drawObj: DrawObj,
  x: number,
  y: number,
  isRect?: boolean,
): void {
  const size = handleSize(drawObj)
  noteShown({ x: x - size / 2, y: y - size / 2, width: size, height: size })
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

function handleSize(drawObj: DrawObj): number {
  if (drawObj.lock || webChart_GetPanelParamByName(drawObj.belong)?.draw_edit_lock) return 6
  return isDrawType(drawObj) ? keyPointSize : 8
}

/** The points that the user has placed. While a drawing is made, one more waits on the last of them for the next tap. */
export const placedPoints = ({ points, status }: ChartObject): DrawPoint[] =>
  status === webChart_DrawObjStatus.new_one ? points.filter(({ ing }) => ing === 1) : points

/** The handles of a drawing's placed points, and their labels. */
export function _draw_all_inflextion_point(ctx: Context, drawObj: DrawObj, fillBg?: boolean): void {
  placedPoints(drawObj).forEach((point, i) => {
    if (point.ing === 1) _draw_single_inflection_point(ctx, drawObj, point.x, point.y)
    if (drawObj.textList?.length) _draw_text(ctx, drawObj, i, fillBg)
  })
}

/** How an Elliott wave degree writes its labels; every degree has three of these in turn. */
const waveForms = ['circle', 'parentheses', 'plain'] as const

/**
 * The label of a point, on the side away from its neighbour. Elliott waves are labelled by their degree: one of three sets
 * of labels, in a circle, in parentheses or plain.
 */
export function _draw_text(ctx: Context, drawObj: DrawObj, i: number, fillBg?: boolean): void {
  const { points, lineColor, fontSize = 12 } = drawObj
  const waveType: number | undefined = getIsElliott(drawObj) ? drawObj.waveType : undefined
  const form = waveType === undefined ? 'plain' : waveForms[waveType % 3]
  const label = pointLabel(drawObj, i, waveType)
  if (!label) return
  const text = form === 'parentheses' ? `(${label})` : label

  const isBold = waveType !== undefined && waveType < webChart_WaveType.BIG
  setContext(ctx, { font: `${isBold ? 'bold ' : ''}${fontSize}px Arial` })
  const { x, y } = points[i]
  const [w, h] = [textWidth(ctx, text) + 8, fontSize + 8]
  const neighbour = points[i === 0 ? 1 : i - 1]
  const middle = neighbour && y < neighbour.y ? y - h : y + h
  const box = { x: x - w / 2, y: middle - h / 2, w, h, r: 4 }

  if (form === 'circle') {
    const radius = Math.max(w, h) / 2
    ctx.beginPath()
    ctx.arc(x, middle, radius, 0, 2 * Math.PI)
    setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: waveType === webChart_WaveType.SUPER_LOOP ? 2 : 1 })
    ctx.stroke()
    drawObj.assistSelect.push({ x: x - radius, y: middle - radius, width: 2 * radius, height: 2 * radius })
  } else {
    if (fillBg) _draw_round_rect(ctx, box, { fill: lineColor ?? undefined })
    drawObj.assistSelect.push({ x: box.x, y: box.y, width: w, height: h })
  }

  const fillStyle = (waveType === undefined ? drawObj.textColor : lineColor) || PatternTextColor
  setContext(ctx, { fillStyle, textAlign: 'start', textBaseline: 'top' })
  ctx.fillText(text, box.x + 4, box.y + 4)
}

function pointLabel({ type, textList }: DrawObj, i: number, waveType: number | undefined): string | undefined {
  if (waveType !== undefined) return textList[Math.trunc(waveType / 3)]?.[i]
  const text: string | undefined = textList[i]
  return text && type === webChart_ToolType.HEAD_AND_SHOULDERS_PATTERN ? (page.t?.(`chart.${text}`) ?? text) : text
}

interface DashedLeg {
  p1: Point
  p2: Point
  text?: string
}

/** Dashed legs in the caller's stroke colour, each with an optional label at its middle. */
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

/** How far a pattern's leg retraces the one before it, as text. */
export function calcNumInDashed(start: Point, center: Point, end: Point, panelParam: _PanelParam): string {
  const [from, turn, to] = [start, center, end].map(({ y }) => Number(getValueByY(y, panelParam)))
  const ratio = Math.abs((to - turn) / (from - turn))
  return Number.isFinite(ratio) ? ratio.toFixed(3) : 'N/A'
}

/** An arrow head at `ePoint` that points away from `sPoint`. */
export function drawLineArrow(ctx: Context, drawObj: DrawObj, sPoint: Point, ePoint: Point): void {
  const [dx, dy] = [ePoint.x - sPoint.x, ePoint.y - sPoint.y]
  if (Math.abs(dx) <= 2 && Math.abs(dy) <= 2) return
  const lineWidth = drawObj.lineWidth ?? 1
  const lineColor = drawObj.lineColor ?? ''
  const length = drawObj.arrowWidth || 5 * lineWidth + 5
  const angle = Math.atan2(dy, dx)
  const wing = (turn: number): [number, number] => [
    ePoint.x - length * Math.cos(angle + turn),
    ePoint.y - length * Math.sin(angle + turn),
  ]
  setContext(ctx, { strokeStyle: lineColor, lineWidth })
  setLineStyle(ctx, drawObj.lineStyle, lineWidth)
  ctx.beginPath()
  ctx.moveTo(...wing(-Math.PI / 6))
  ctx.lineTo(ePoint.x, ePoint.y)
  ctx.lineTo(...wing(Math.PI / 6))
  if (drawObj.arrowClose) {
    setContext(ctx, { fillStyle: lineColor })
    ctx.fill()
  } else {
    ctx.stroke()
  }
}

/** An open arrow head that ends just before `targetPoint` and points away from `otherPoint`. */
export function drawOpenArrow(ctx: Context, drawObj: DrawObj, otherPoint: Point, targetPoint: Point): void {
  const angle = Math.atan2(targetPoint.y - otherPoint.y, targetPoint.x - otherPoint.x)
  const length = drawObj.arrowWidth || webChart_ToolType_custom_point_styles.size / 2
  const [x, y] = [targetPoint.x - Math.cos(angle), targetPoint.y - Math.sin(angle)]
  setContext(ctx, { strokeStyle: drawObj.lineColor ?? '', lineWidth: drawObj.lineWidth ?? 1 })
  ctx.beginPath()
  for (const turn of [-Math.PI / 6, Math.PI / 6]) {
    ctx.moveTo(x, y)
    ctx.lineTo(x - length * Math.cos(angle + turn), y - length * Math.sin(angle + turn))
  }
  ctx.stroke()
}

let tintCanvas: HTMLCanvasElement | undefined

/**
 * Hands a copy of a picture to the callback, all in one colour, at device resolution. One canvas serves every call, so the
 * callback uses it before it returns.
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
  // Setting the size also clears what the last picture left.
  tintCanvas.width = width * ratio
  tintCanvas.height = height * ratio
  ctx.drawImage(image, 0, 0, tintCanvas.width, tintCanvas.height)
  ctx.globalCompositeOperation = 'source-in'
  ctx.fillStyle = color
  ctx.fillRect(0, 0, tintCanvas.width, tintCanvas.height)
  callback(tintCanvas)
}
