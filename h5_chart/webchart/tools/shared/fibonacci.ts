/**
 * Paints the parts that the Fibonacci tools have in common: the line through their points, and the bands and labels of
 * their levels. Also computes their bounds.
 */

import type { Bounds } from '../../objects/kinds'
import { isPointInPolygon } from '../../paint/geometry'
import { type HitRect, type HitSegment, type HitShape, isMouseIn, setHitShapes } from '../../paint/hit'
import { setContext } from '../../paint/lineStyle'
import { textWidth } from '../../paint/text'
import type { Drawing, Point } from '../../state/records'
import type { LevelLine } from '../../vocabulary/drawToolOptions'
import { boundsAround, maxVisibleLevel } from './bounds'
import { type Level, type LineLevel, type LineStyle, visibleLevels } from './levels'
import { fillBand, neighbours, polylineSegments, strokePath } from './strokes'

type Context = CanvasRenderingContext2D

export interface LevelOptions {
  lineList: readonly LevelLine[]
  showBg: boolean
  /** The opacity of the bands in percent. */
  fillAlpha: number
}

/** Options of the tools that can also connect their points with a line. */
export interface FibonacciOptions extends LevelOptions {
  showTendency: boolean
  tendency: LineStyle
}

export const visibleLevelsOf = ({ lineList }: LevelOptions): Level[] => visibleLevels(lineList, 'selected', 'ratio')

/** Space in px for the labels beside the levels. */
export const labelMargin = 300

/**
 * Creates the `bounds` function of a tool whose levels lie at multiples of the distance between its points. `marginsOf`
 * returns how far in px the levels extend beyond the points, horizontally and vertically. Its arguments are the largest
 * level, and the width and height of the box around the points.
 */
export const boundsOfLevels =
  <Options extends LevelOptions>(
    marginsOf: (maxLevel: number, width: number, height: number, drawing: Options) => Point,
  ) =>
  (drawing: Drawing<Options>, positions: readonly Point[]): Bounds => {
    const { left, top, right, bottom } = boundsAround(positions, 0, 0)
    const maxLevel = maxVisibleLevel(drawing.lineList, 'selected', 'ratio')
    const margins = marginsOf(maxLevel, right - left, bottom - top, drawing)
    return boundsAround(positions, margins.x + labelMargin, margins.y + labelMargin)
  }

/**
 * The `bounds` function of tools whose levels are circles or ellipses around one of the points or
 * the middle between them.
 */
export const boundsOfCircles = boundsOfLevels((maxLevel, width, height) => {
  const radius = maxLevel * Math.hypot(width, height)
  return { x: radius, y: radius }
})

/**
 * Paints the line through the points of a drawing, if this line is switched on. Returns its segments for the hit test.
 */
export function paintTrendLine(ctx: Context, drawing: Drawing<FibonacciOptions>): HitSegment[] {
  const { points, showTendency, tendency } = drawing
  if (!showTendency) return []
  strokePath(ctx, tendency, points)
  // Levels without a line type would keep the dashes.
  ctx.setLineDash([])
  return polylineSegments(points)
}

/** Fills the band between each level and the next in the colour of the next one, if bands are switched on. */
export function paintBands(ctx: Context, { showBg, fillAlpha }: LevelOptions, levels: readonly LineLevel[]): void {
  if (!showBg) return
  for (const [level, nextLevel] of neighbours(levels)) {
    fillBand(ctx, nextLevel.style, fillAlpha / 100, level.line, nextLevel.line)
  }
}

/** Returns the width of a label in px. Also sets the font of the canvas, with which the label can then be written. */
export function labelWidth(ctx: Context, { fontSize = 12 }: Drawing, text: string): number {
  const font = `${fontSize}px Arial`
  setContext(ctx, { font })
  return textWidth(ctx, text, font)
}

type Alignment = 'left' | 'center' | 'right'

/**
 * Writes the label of a level in its colour, vertically centred on `y`. Depending on `align`, `x` is the left end, the
 * centre or the right end of the text. Returns the box of the text.
 */
export function writeLabel(ctx: Context, drawing: Drawing, level: Level, { x, y }: Point, align: Alignment): HitRect {
  const { fontSize = 12 } = drawing
  const { text, style } = level
  const width = labelWidth(ctx, drawing, text)
  setContext(ctx, { fillStyle: style.lineColor ?? '', textAlign: 'left', textBaseline: 'middle' })
  // The text is always written from its left end, which is this far from `x`.
  const left = x - { left: 0, center: width / 2, right: width }[align]
  ctx.fillText(text, left, y)
  return { x: left, y: y - fontSize / 2, width, height: fontSize }
}

export interface LevelTextOptions {
  showRatio: boolean
  showPrice: boolean
}

/** Returns the label of a level: its ratio and its price in parentheses, or only one of them, or an empty text. */
export function levelText({ showRatio, showPrice }: LevelTextOptions, { text }: Level, price: string): string {
  const ratioText = showRatio ? `${text} ` : ''
  const priceText = showPrice ? `(${price})` : ''
  return ratioText + priceText
}

/**
 * Records where touches can hit a drawing: on the lines of its levels and on `otherShapes`. Also records the area
 * between the lowest and the highest level for the eraser, which `isEraserOnLevels` uses if bands are switched on.
 */
export function recordLevels(drawing: Drawing, levels: readonly LineLevel[], otherShapes: readonly HitShape[]): void {
  setHitShapes(drawing, [...levels.map(({ line }) => line), ...otherShapes])
  const ascendingLevels = [...levels].sort((a, b) => a.ratio - b.ratio)
  const lowestLine = ascendingLevels.at(0)?.line ?? []
  const highestLine = ascendingLevels.at(-1)?.line ?? []
  // The second line is reversed, so that the points lead around the area.
  drawing.assistEraser = [...lowestLine, ...[...highestLine].reverse()]
}

/** Hit test of the eraser, which also hits the area between the levels if bands are switched on. */
export const isEraserOnLevels = (x: number, y: number, drawing: Drawing<LevelOptions>): boolean =>
  isMouseIn(x, y, drawing) || (drawing.showBg && Boolean(isPointInPolygon(x, y, drawing.assistEraser as Point[])))
