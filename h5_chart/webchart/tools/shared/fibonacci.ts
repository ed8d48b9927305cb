/** What the Fibonacci tools share: their options, the line through their anchors, and the bands and texts of their levels. */

import type { Bounds } from '../../objects/kinds'
import { isPointInPolygon } from '../../paint/geometry'
import { type HitRect, type HitSegment, isMouseIn } from '../../paint/hit'
import { setContext } from '../../paint/lineStyle'
import { textWidth } from '../../paint/text'
import type { Drawing, Point } from '../../state/records'
import type { LevelLine } from '../../vocabulary/drawToolOptions'
import { boundsAround, farthestLevel } from './bounds'
import { type Level, type LineStyle, shownLevels } from './levels'
import { fillBand, legsOf, strokePath } from './strokes'

type Context = CanvasRenderingContext2D

export interface FibonacciOptions {
  lineList: readonly LevelLine[]
  showBg: boolean
  /** The bands' opacity in percent. */
  fillAlpha: number
}

/** Tools that join their anchors by a line. */
export interface TendencyOptions {
  showTendency: boolean
  tendency: LineStyle
}

export const levelsOf = ({ lineList }: FibonacciOptions): Level<LevelLine>[] =>
  shownLevels(lineList, 'selected', 'ratio')

/** px for the texts beside the levels. */
export const textRoom = 300

/**
 * For levels at multiples of the distance between the points. `reachOf` tells how far, from the farthest one and the width and
 * height between the points.
 */
export const boundsOfLevels =
  <Options extends FibonacciOptions>(
    reachOf: (far: number, width: number, height: number, drawing: Options) => readonly [x: number, y: number],
  ) =>
  (drawing: Drawing<Options>, places: readonly Point[]): Bounds => {
    const { left, top, right, bottom } = boundsAround(places, 0, 0)
    const far = farthestLevel(drawing.lineList, 'selected', 'ratio')
    const [x, y] = reachOf(far, right - left, bottom - top, drawing)
    return boundsAround(places, x + textRoom, y + textRoom)
  }

/** For curves around a point. */
export const boundsOfCircles = boundsOfLevels((far, width, height) => {
  const radius = far * Math.hypot(width, height)
  return [radius, radius]
})

/** Strokes the line through the anchors; gives what a finger can hit of it. */
export function paintTendency(ctx: Context, drawing: Drawing<TendencyOptions>): HitSegment[] {
  const { points, showTendency, tendency } = drawing
  if (!showTendency) return []
  strokePath(ctx, tendency, points)
  ctx.setLineDash([])
  return legsOf(points)
}

/** Tints the space between each line and the next, in the colours of `styles`. */
export function paintBands(
  ctx: Context,
  { showBg, fillAlpha }: FibonacciOptions,
  lines: readonly HitSegment[],
  styles: readonly LineStyle[],
): void {
  if (!showBg) return
  lines.slice(1).forEach((line, i) => {
    fillBand(ctx, styles[i], fillAlpha / 100, lines[i], line)
  })
}

export function labelWidth(ctx: Context, { fontSize = 12 }: Drawing, text: string): number {
  const font = `${fontSize}px Arial`
  setContext(ctx, { font })
  return textWidth(ctx, text, font)
}

/** Writes a text in the colour of its level, beside `x` or around it, and vertically centred on `y`. Gives its place. */
export function writeLabel(
  ctx: Context,
  drawing: Drawing,
  { lineColor }: LineStyle,
  text: string,
  { x, y }: Point,
  align: 'left' | 'center' | 'right',
): HitRect {
  const { fontSize = 12 } = drawing
  const width = labelWidth(ctx, drawing, text)
  setContext(ctx, { fillStyle: lineColor ?? '', textAlign: 'left', textBaseline: 'middle' })
  const left = x - { left: 0, center: width / 2, right: width }[align]
  ctx.fillText(text, left, y)
  return { x: left, y: y - fontSize / 2, width, height: fontSize }
}

export interface LevelTextOptions {
  showRatio: boolean
  showPrice: boolean
}

export const levelText = ({ showRatio, showPrice }: LevelTextOptions, { ratio }: LevelLine, price: string): string =>
  `${showRatio ? `${ratio} ` : ''}${showPrice ? `(${price})` : ''}`

/** The corners of the area between the lowest and the highest level, by which the eraser takes a drawing, too. */
export function areaOfLevels(levels: readonly Level<LevelLine>[], lines: readonly HitSegment[]): Point[] {
  if (levels.length === 0) return []
  const ratios = levels.map(({ value }) => value)
  const [lowest, highest] = [Math.min(...ratios), Math.max(...ratios)].map((ratio) => lines[ratios.indexOf(ratio)])
  return [...lowest, ...[...highest].reverse()]
}

export const isOnLevels = (x: number, y: number, drawing: Drawing<FibonacciOptions>): boolean =>
  isMouseIn(x, y, drawing) || (drawing.showBg && isPointInPolygon(x, y, drawing.assistEraser as Point[]) === 1)
