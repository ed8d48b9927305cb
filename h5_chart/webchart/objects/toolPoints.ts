/** How many points the user places for each drawing tool. */
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

/** Tools by their number of points. Those that are not listed take one. */
const toolsByPoints: Readonly<Record<number, readonly number[]>> = {
  // Any number: the drawing grows until it is closed or confirmed.
  0: [T.GHOST_FEED, T.PATH, T.POLYLINE, T.POLYGON, T.FREE_LINE_DRAWING, T.HIGHLIGHTER],
  2: [
    T.SLASH,
    T.RAY,
    T.INFO_LINE,
    T.EXTENDED_LINE,
    T.TREND_ANGLE,
    T.LINEAR_REGRESSION_CHANNEL,
    T.FIBONACCI_RETRACEMENT_LEVELS,
    T.FIBONACCI_TIME_CYCLE,
    T.FIBONACCI_ARC,
    T.FIBONACCI_ANGLES,
    T.FIBONACCI_CIRCLES,
    T.FIBONACCI_SPIRAL,
    T.GANN_BOX,
    T.GANN_ANGLE_LINE,
    T.GANN_SQUARE,
    T.GANN_SQUARE_FIXED,
    T.CYCLIC_PERIODIC_LINE,
    T.TIME_CYCLES,
    T.SINE_LINE,
    T.FORECAST,
    T.BARS_PATTERN,
    T.FIXED_RANGE_VOLUME_PROFILE,
    T.DATE_RANGE,
    T.PRICE_RANGE,
    T.DATE_PRICE_RANGE,
    T.ARROW,
    T.ARROW_MARKER,
    T.RECTANGLE,
    T.CIRCLE,
    T.CURVE,
    T.DOUBLE_CURVE,
    T.CALLOUT,
    T.PRICE_NOTE,
    T.MEASURE,
    T.ZOOMIN,
  ],
  3: [
    T.EQUIDISTANT_CHANNEL,
    T.FLAT_TOP_BOTTOM,
    T.DISJOINT_CHANNEL,
    T.ANDREW_S_BIFURCATION_LINE,
    T.SCHIFF_PITCHFORK,
    T.MODIFIED_SCHIFF_PITCHFORK,
    T.INSIDE_PITCHFORK,
    T.FIBONACCI_EXTENSION,
    T.FIBONACCI_CHANNELS,
    T.FIBONACCI_TREND_TIME,
    T.FIBONACCI_WEDGE,
    T.PITCHFAN,
    T.PROJECTION,
    T.ROTATED_RECTANGLE,
    T.TRIANGLE,
    T.OVAL,
    T.ARC,
  ],
  4: [T.ABCD_PATTERN, T.TRIANGULAR_STATE, T.ELLIOTT_CORRECTIVE_WAVE_ABC, T.ELLIOTT_DOUBLE_COMBINATION_WAVE_WXY],
  5: [T.XABCD_PATTERN, T.SAIF_FORM],
  6: [T.ELLIOTT_IMPULSIVE_WAVE_12345, T.ELLIOTT_TRIANGLE_ABCDE, T.ELLIOTT_TRIPLET_WAVE_WXYXZ],
  7: [T.HEAD_AND_SHOULDERS_PATTERN, T.THREE_DRIVE_FORM],
}

/**
 * Inverts the table once, when the module loads, so that a lookup needs no search through the
 * lists. `Object.entries` returns the counts as strings, so `Number` turns them back: T.RAY in
 * list '2' becomes the pair [T.RAY, 2]. List each tool only once: integer keys are visited in
 * ascending order and a later pair replaces an earlier one, so a tool in lists 2 and 3 would get
 * 3.
 */
const pointsByTool = new Map(
  Object.entries(toolsByPoints).flatMap(([points, tools]) => tools.map((tool) => [tool, Number(points)] as const)),
)

/**
 * A result of 0 means that the number of points isn't fixed, so callers can't use it as a target
 * count. `??` keeps that 0 for T.PATH, where `||` would turn it into 1.
 */
export const getDrawObjTotalPointNum = (toolType: number): number => pointsByTool.get(toolType) ?? 1
