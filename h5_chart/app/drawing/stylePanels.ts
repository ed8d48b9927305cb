/** The style panels by name, and which tools each serves. A new tool's panel is a few lines in the file of its family. */
import { DrawToolType as D } from '../tables/chartObjects'
import * as channels from './panels/channels'
import * as fibonacci from './panels/fibonacci'
import * as gann from './panels/gann'
import * as lines from './panels/lines'
import * as shapes from './panels/shapes'
import * as texts from './panels/texts'
import { volumeProfile } from './panels/volumes'
import type { StylePanel } from './styleRows'

const panels: readonly (readonly [panel: StylePanel, ...tools: readonly number[]])[] = [
  [lines.lineStraight, D.LINE_HORIZONTAL, D.LINE_VERTICAL, D.LINE_CROSS, D.LINE_H_RAY],
  [lines.lineStraight, D.FORM_ABCD, D.FORM_THREE, D.CHANNEL_CIRCULATION, D.SINE_LINE, D.PATH, D.SHAPE_BROKEN_LINE],
  [lines.lineStraight, D.SHAPE_CURVE_LINE, D.SHAPE_DOUBLE_CURVE, D.LINE_FREEDOM, D.HIGHLIGHTER],
  [lines.lineOblique, D.LINE_OBLIQUE, D.LINE_RAY, D.LINE_INFO, D.LINE_EXTENDED, D.LINE_ANGLE, D.ARROW],
  [channels.equidistantChannel, D.CHANNEL_EQUIDISTANCE],
  [channels.lineRegressionChannel, D.CHANNEL_LINEAR],
  [channels.flatTopBottom, D.FLAT_TOP_BOTTOM, D.DISJOINT_CHANNEL],
  [channels.andrewsChannel, D.CHANNEL_ANDREW, D.SCHIFF_PITCHFORK, D.MODIFIED_SCHIFF_PITCHFORK, D.INSIDE_PITCHFORK],
  [fibonacci.fibonacciRetract, D.FIBONACCI_CALLBACK, D.FIBONACCI_EXTEND, D.FIBONACCI_CHANNEL],
  [fibonacci.fibonacciTime, D.FIBONACCI_TIME, D.FIBONACCI_ARC, D.FIBONACCI_TREND_TIME],
  [fibonacci.fibonacciTime, D.FIBONACCI_CIRCLES, D.FIBONACCI_WEDGE, D.PITCHFAN],
  [fibonacci.fibonacciAngles, D.FIBONACCI_ANGLE],
  [fibonacci.fibonacciSpiral, D.FIBONACCI_SPIRAL],
  [gann.ganenBox, D.GANN_BOX],
  [gann.ganenAngleLine, D.GANN_FAN],
  [gann.ganenSquare, D.GANN_SQUARE, D.GANN_SQUARE_FIXED],
  [shapes.shapePolygon, D.FORM_HEAD, D.FORM_XABCD, D.FORM_SAIF, D.FORM_TRIGONOMETRY, D.TIME_CYCLES],
  [shapes.shapePolygon, D.SHAPE_RECTANGLE, D.SHAPE_ROTATED_RECTANGLE, D.SHAPE_TRIANGLE],
  [shapes.shapePolygon, D.SHAPE_CIRCLE, D.SHAPE_ELLIPSE, D.SHAPE_ARC, D.SHAPE_POLYGON],
  [shapes.elliott, D.ELLIOTT_DRIVE_WAVE, D.ELLIOTT_ADJUST_WAVE, D.ELLIOTT_TRIANGLE_WAVE],
  [shapes.elliott, D.ELLIOTT_DOUBLE_WAVE, D.ELLIOTT_TREBLING_WAVE],
  [shapes.priceForecast, D.FORECAST],
  [shapes.barsPattern, D.BARS_PATTERN],
  [shapes.ghostFeed, D.GHOST_FEED],
  [shapes.anchored_vwap, D.ANCHORED_VWAP],
  [shapes.timeAndPriceRange, D.DATE_RANGE, D.PRICE_RANGE, D.DATE_PRICE_RANGE],
  [shapes.arrowMark, D.ARROW_MARKER, D.ARROW_MARK_UP, D.ARROW_MARK_DOWN, D.FLAG_MARK],
  [volumeProfile, D.FIXED_RANGE_VOLUME_PROFILE, D.ANCHORED_VOLUME_PROFILE],
  [texts.textSetting, D.TEXT, D.ANCHORED_TEXT, D.NOTE, D.ANCHORED_NOTE, D.CALLOUT],
  [texts.commentSetting, D.COMMENT, D.PRICE_LABEL, D.SIGNPOST],
  [texts.priceNoteSetting, D.PRICE_NOTE],
  [texts.emoji, D.ICON],
]

export const stylePanelOf = (type: number): StylePanel | undefined =>
  panels.find(([, ...tools]) => tools.includes(type))?.[0]
