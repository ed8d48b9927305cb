/**
 * The drawing tools that the page supports, by name. Their type codes are the engine's, the names are the page's own.
 * The palette, the style panels and the labels of drawings are based on the rows of `tools`.
 */
import { type DrawObj, webChart_ToolType as T } from '../../webchart/engine'
import { t } from '../locales/translator'
import type { IconName } from '../widgets/icons'

/** The groups of the drawing tools. The palette doesn't show all of them. */
export const DrawToolGroup = {
  FAVORITE: 0,
  LINE: 1,
  CHANNEL: 2,
  PITCHFORK: 3,
  FIBONACCI: 4,
  GAAN: 5,
  PATTERNS: 6,
  ELLIOTT: 7,
  PERIOD: 8,
  FORECAST: 9,
  VOLUME: 10,
  MEASURE: 11,
  BRUSH: 12,
  ANNOTATION: 13,
  SHAPE: 14,
  TEXT: 15,
  CONTENT: 16,
  ICON: 17,
} as const

/**
 * `text` is a text key. `panel` is the name of the panel with the tool's style settings (`drawing/stylePanels.ts`). The
 * palette shows only tools with an `icon`.
 */
type ToolDefinition = readonly [
  type: number,
  group?: keyof typeof DrawToolGroup,
  text?: string,
  panel?: string,
  icon?: IconName,
]

// biome-ignore format: one tool per line
const tools = {
  MOUSE_CROSS: [T.CROSSHAIR],
  MOSE_DOT: [T.CIRCLE_DOT],
  MOUSE_MOUSE: [T.MOUSE],
  MOUSE_ERASER: [T.ERASER],
  MOUSE_MAGIC: [T.MAGIC],
  LINE_HORIZONTAL: [T.HORIZONTAL_LINE, 'LINE', 'chart.tool_line_horizontal', 'lineStraight', 'horizontal'],
  LINE_VERTICAL: [T.VERTICAL_LINE, 'LINE', 'chart.tool_line_vertical', 'lineStraight', 'vertical'],
  LINE_CROSS: [T.CROSS_LINE, 'LINE', 'chart.tool_line_cross', 'lineStraight', 'cross-line'],
  LINE_OBLIQUE: [T.SLASH, 'LINE', 'chart.tendency', 'lineOblique', 'drawing'],
  LINE_RAY: [T.RAY, 'LINE', 'chart.tool_line_ray', 'lineOblique', 'ray'],
  LINE_H_RAY: [T.H_RAY, 'LINE', 'chart.tool_line_h_ray', 'lineStraight', 'h-ray'],
  LINE_INFO: [T.INFO_LINE, 'LINE', 'chart.tool_line_info', 'lineOblique', 'info-line'],
  LINE_EXTENDED: [T.EXTENDED_LINE, 'LINE', 'chart.tool_line_extended', 'lineOblique', 'extended'],
  LINE_ANGLE: [T.TREND_ANGLE, 'LINE', 'chart.tool_line_angle', 'lineOblique', 'angle-line'],
  CHANNEL_EQUIDISTANCE: [T.EQUIDISTANT_CHANNEL, 'CHANNEL', 'chart.tool_channel_equidistance', 'equidistantChannel', 'equidistance'],
  CHANNEL_LINEAR: [T.LINEAR_REGRESSION_CHANNEL, 'CHANNEL', 'chart.tool_channel_linear', 'lineRegressionChannel', 'linear'],
  FLAT_TOP_BOTTOM: [T.FLAT_TOP_BOTTOM, 'CHANNEL', 'chart.smooth_top_bottom', 'flatTopBottom', 'flat-top-bottom'],
  DISJOINT_CHANNEL: [T.DISJOINT_CHANNEL, 'CHANNEL', 'chart.tool_channel_disjoint', 'flatTopBottom', 'disjoint-channel'],
  CHANNEL_ANDREW: [T.ANDREW_S_BIFURCATION_LINE, 'PITCHFORK', 'chart.tool_bifurcation_andrew', 'andrewsChannel', 'andrew'],
  SCHIFF_PITCHFORK: [T.SCHIFF_PITCHFORK, 'PITCHFORK', 'chart.tool_bifurcation_schiff', 'andrewsChannel', 'schiff'],
  MODIFIED_SCHIFF_PITCHFORK: [T.MODIFIED_SCHIFF_PITCHFORK, 'PITCHFORK', 'chart.tool_bifurcation_modified_schiff', 'andrewsChannel', 'modify-schiff'],
  INSIDE_PITCHFORK: [T.INSIDE_PITCHFORK, 'PITCHFORK', 'chart.tool_bifurcation_inside', 'andrewsChannel', 'inside'],
  FIBONACCI_CALLBACK: [T.FIBONACCI_RETRACEMENT_LEVELS, 'FIBONACCI', 'chart.tool_fibonacci_callback', 'fibonacciRetract', 'callback'],
  FIBONACCI_EXTEND: [T.FIBONACCI_EXTENSION, 'FIBONACCI', 'chart.tool_fibonacci_extend', 'fibonacciRetract', 'extend'],
  FIBONACCI_TIME: [T.FIBONACCI_TIME_CYCLE, 'FIBONACCI', 'chart.tool_fibonacci_time', 'fibonacciTime', 'time'],
  FIBONACCI_CHANNEL: [T.FIBONACCI_CHANNELS, 'FIBONACCI', 'chart.tool_fibonacci_channel', 'fibonacciRetract', 'channel'],
  FIBONACCI_ARC: [T.FIBONACCI_ARC, 'FIBONACCI', 'chart.tool_fibonacci_arc', 'fibonacciTime', 'arc'],
  FIBONACCI_ANGLE: [T.FIBONACCI_ANGLES, 'FIBONACCI', 'chart.tool_fibonacci_angle', 'fibonacciAngles', 'angle'],
  FIBONACCI_TREND_TIME: [T.FIBONACCI_TREND_TIME, 'FIBONACCI', 'chart.tool_fibonacci_trend_time', 'fibonacciTime', 'trend-time'],
  FIBONACCI_CIRCLES: [T.FIBONACCI_CIRCLES, 'FIBONACCI', 'chart.tool_fibonacci_circles', 'fibonacciTime', 'circles'],
  FIBONACCI_SPIRAL: [T.FIBONACCI_SPIRAL, 'FIBONACCI', 'chart.tool_fibonacci_spiral', 'fibonacciSpiral', 'spiral'],
  FIBONACCI_WEDGE: [T.FIBONACCI_WEDGE, 'FIBONACCI', 'chart.tool_fibonacci_wedge', 'fibonacciTime', 'wedge'],
  PITCHFAN: [T.PITCHFAN, 'FIBONACCI', 'chart.tool_fibonacci_pitchfan', 'fibonacciTime', 'pitchfan'],
  GANN_BOX: [T.GANN_BOX, 'GAAN', 'chart.tool_gann_box', 'ganenBox', 'box'],
  GANN_FAN: [T.GANN_ANGLE_LINE, 'GAAN', 'chart.tool_gann_fan', 'ganenAngleLine', 'fan'],
  GANN_SQUARE: [T.GANN_SQUARE, 'GAAN', 'chart.tool_gann_square', 'ganenSquare', 'square'],
  GANN_SQUARE_FIXED: [T.GANN_SQUARE_FIXED, 'GAAN', 'chart.tool_gann_square_fixed', 'ganenSquare', 'square-fixed'],
  FORM_HEAD: [T.HEAD_AND_SHOULDERS_PATTERN, 'PATTERNS', 'chart.tool_form_head', 'shapePolygon'],
  FORM_XABCD: [T.XABCD_PATTERN, 'PATTERNS', 'chart.tool_form_xabcd', 'shapePolygon'],
  FORM_ABCD: [T.ABCD_PATTERN, 'PATTERNS', 'chart.tool_form_abcd', 'lineStraight'],
  FORM_SAIF: [T.SAIF_FORM, 'PATTERNS', 'chart.tool_form_saif', 'shapePolygon'],
  FORM_TRIGONOMETRY: [T.TRIANGULAR_STATE, 'PATTERNS', 'chart.tool_form_trigonometry', 'shapePolygon'],
  FORM_THREE: [T.THREE_DRIVE_FORM, 'PATTERNS', 'chart.tool_form_three', 'lineStraight'],
  ELLIOTT_DRIVE_WAVE: [T.ELLIOTT_IMPULSIVE_WAVE_12345, 'ELLIOTT', 'chart.tool_elliott_drive', 'elliott', 'drive-wave'],
  ELLIOTT_ADJUST_WAVE: [T.ELLIOTT_CORRECTIVE_WAVE_ABC, 'ELLIOTT', 'chart.tool_elliott_adjust', 'elliott', 'adjust-wave'],
  ELLIOTT_TRIANGLE_WAVE: [T.ELLIOTT_TRIANGLE_ABCDE, 'ELLIOTT', 'chart.tool_elliott_triangle', 'elliott', 'triangle-wave'],
  ELLIOTT_DOUBLE_WAVE: [T.ELLIOTT_DOUBLE_COMBINATION_WAVE_WXY, 'ELLIOTT', 'chart.tool_elliott_double', 'elliott', 'double-wave'],
  ELLIOTT_TREBLING_WAVE: [T.ELLIOTT_TRIPLET_WAVE_WXYXZ, 'ELLIOTT', 'chart.tool_elliott_trebling', 'elliott', 'trebling-wave'],
  CHANNEL_CIRCULATION: [T.CYCLIC_PERIODIC_LINE, 'PERIOD', 'chart.tool_cycle_loop', 'lineStraight', 'circulation'],
  TIME_CYCLES: [T.TIME_CYCLES, 'PERIOD', 'chart.tool_cycle_time', 'shapePolygon', 'time-cycles'],
  SINE_LINE: [T.SINE_LINE, 'PERIOD', 'chart.tool_cycle_sine', 'lineStraight', 'sine'],
  FORECAST: [T.FORECAST, 'FORECAST', 'chart.tool_forecast_price', 'priceForecast'],
  LONG_POSITION: [T.LONG_POSITION, 'FORECAST', 'chart.tool_forecast_long', 'longShortPosition'],
  SHORT_POSITION: [T.SHORT_POSITION, 'FORECAST', 'chart.tool_forecast_short', 'longShortPosition'],
  BARS_PATTERN: [T.BARS_PATTERN, 'FORECAST', 'chart.tool_forecast_pattern', 'barsPattern'],
  GHOST_FEED: [T.GHOST_FEED, 'FORECAST', 'chart.tool_forecast_k', 'ghostFeed'],
  PROJECTION: [T.PROJECTION, 'FORECAST', 'chart.type_forecast'],
  ANCHORED_VWAP: [T.ANCHORED_VWAP, 'VOLUME', 'chart.tool_volume_vwap', 'anchored_vwap', 'vwap'],
  FIXED_RANGE_VOLUME_PROFILE: [T.FIXED_RANGE_VOLUME_PROFILE, 'VOLUME', 'chart.tool_volume_fixed_range', 'volumeProfile', 'fixed-volume'],
  ANCHORED_VOLUME_PROFILE: [T.ANCHORED_VOLUME_PROFILE, 'VOLUME', 'chart.tool_volume_anchored', 'volumeProfile', 'anchored-volume'],
  DATE_RANGE: [T.DATE_RANGE, 'MEASURE', 'chart.tool_measure_date', 'timeAndPriceRange'],
  PRICE_RANGE: [T.PRICE_RANGE, 'MEASURE', 'chart.tool_measure_price', 'timeAndPriceRange'],
  DATE_PRICE_RANGE: [T.DATE_PRICE_RANGE, 'MEASURE', 'chart.tool_measure_date_price', 'timeAndPriceRange'],
  ARROW: [T.ARROW, 'ANNOTATION', 'chart.tool_marker_arrow', 'lineOblique', 'arrow'],
  ARROW_MARKER: [T.ARROW_MARKER, 'ANNOTATION', 'chart.tool_marker_direction', 'arrowMark', 'direction'],
  ARROW_MARK_UP: [T.ARROW_MARK_UP, 'ANNOTATION', 'chart.tool_marker_up', 'arrowMark', 'mark-up'],
  ARROW_MARK_DOWN: [T.ARROW_MARK_DOWN, 'ANNOTATION', 'chart.tool_marker_down', 'arrowMark', 'mark-down'],
  FLAG_MARK: [T.FLAG_MARK, 'ANNOTATION', 'chart.tool_marker_flag', 'arrowMark'],
  PATH: [T.PATH, 'ANNOTATION', 'chart.tool_marker_path', 'lineStraight', 'path'],
  SHAPE_BROKEN_LINE: [T.POLYLINE, 'SHAPE', 'chart.tool_shape_broken', 'lineStraight', 'broken1'],
  SHAPE_RECTANGLE: [T.RECTANGLE, 'SHAPE', 'chart.tool_shape_rectangle', 'shapePolygon', 'rectangle'],
  SHAPE_ROTATED_RECTANGLE: [T.ROTATED_RECTANGLE, 'SHAPE', 'chart.tool_shape_roteated', 'shapePolygon', 'rotated-rectangle'],
  SHAPE_TRIANGLE: [T.TRIANGLE, 'SHAPE', 'chart.tool_shape_triangle', 'shapePolygon', 'triangle'],
  SHAPE_CIRCLE: [T.CIRCLE, 'SHAPE', 'chart.tool_shape_circle', 'shapePolygon', 'circle'],
  SHAPE_ELLIPSE: [T.OVAL, 'SHAPE', 'chart.tool_shape_ellipse', 'shapePolygon', 'ellipse'],
  SHAPE_ARC: [T.ARC, 'SHAPE', 'chart.tool_shape_arc', 'shapePolygon', 'camber'],
  SHAPE_CURVE_LINE: [T.CURVE, 'SHAPE', 'chart.tool_shape_curve', 'lineStraight', 'curve'],
  SHAPE_DOUBLE_CURVE: [T.DOUBLE_CURVE, 'SHAPE', 'chart.tool_shape_double_curve', 'lineStraight', 'double-curve'],
  SHAPE_POLYGON: [T.POLYGON, 'SHAPE', 'chart.tool_shape_polygon', 'shapePolygon', 'polygon'],
  LINE_FREEDOM: [T.FREE_LINE_DRAWING, 'BRUSH', 'chart.type_brush', 'lineStraight', 'freedom'],
  HIGHLIGHTER: [T.HIGHLIGHTER, 'BRUSH', 'chart.tool_brush_highlighter', 'lineStraight', 'highlighter'],
  TEXT: [T.TEXT, 'TEXT', 'chart.tool_text_text', 'textSetting', 'text'],
  ANCHORED_TEXT: [T.ANCHORED_TEXT, 'TEXT', 'chart.tool_text_anchored_text', 'textSetting', 'anchored-text'],
  NOTE: [T.NOTE, 'TEXT', 'chart.tool_text_note', 'textSetting', 'note'],
  ANCHORED_NOTE: [T.ANCHORED_NOTE, 'TEXT', 'chart.tool_text_anchored_note', 'textSetting', 'anchored-note'],
  CALLOUT: [T.CALLOUT, 'TEXT', 'chart.tool_text_callout', 'textSetting'],
  COMMENT: [T.COMMENT, 'TEXT', 'chart.tool_text_comment', 'commentSetting'],
  PRICE_LABEL: [T.PRICE_LABEL, 'TEXT', 'chart.tool_text_price_label', 'commentSetting'],
  PRICE_NOTE: [T.PRICE_NOTE, 'TEXT', 'chart.tool_text_price_note', 'priceNoteSetting'],
  SIGNPOST: [T.SIGNPOST, 'TEXT', 'chart.tool_text_signpost', 'commentSetting'],
  IMAGE: [T.IMAGE, 'CONTENT', 'chart.tool_content_image', 'contentImg'],
  ICON: [T.ICON, 'ICON', undefined, 'emoji', 'smile'],
  MEASURE: [T.MEASURE],
  ZOOMIN: [T.ZOOMIN],
} as const satisfies Readonly<Record<string, ToolDefinition>>

/**
 * `as const satisfies` lets the compiler check each row against `ToolDefinition` and still keep
 * its exact tuple, with its literal strings and its length. `DrawToolType` and `StylePanelName`
 * are derived from these exact types by position: element 0 is the type code and element 3 the
 * panel. If `tools` were annotated as a plain record instead, the tool names would widen to
 * `string` and the panel names would be lost. Whoever reorders the elements of a row must adapt
 * the positions in both derived types.
 */
type Tools = typeof tools

/**
 * Maps each tool name to the first element of its row, so that the row `LINE_RAY: [T.RAY, 'LINE',
 * ...]` becomes `LINE_RAY: T.RAY`. `Object.fromEntries` returns an object with arbitrary string
 * keys and forgets which name belongs to which code, so the cast has to restore the pairing. The
 * compiler doesn't verify that pairing. It holds because the destructured `[type]` and the `[0]`
 * in the cast read the same element.
 */
export const DrawToolType = Object.fromEntries(Object.entries(tools).map(([name, [type]]) => [name, type])) as {
  /**
   * Looks up the code's type separately for each name, instead of giving all names the union of
   * all codes. As the keys are exactly those of `tools`, the compiler rejects
   * `DrawToolType.SOME_NAME` if no such row exists, and removing a row reveals the places that
   * still use it.
   */
  readonly [Name in keyof Tools]: Tools[Name][0]
}

/** The names of the style panels. */
export type StylePanelName = Extract<Tools[keyof Tools], readonly [unknown, unknown, unknown, string, ...unknown[]]>[3]

/**
 * Gives the elements of each row a field name, in the order of the rows in `tools`. The type
 * argument `ToolDefinition` is needed because the rows differ in length, and the compiler wouldn't
 * allow reading a fifth element from a row that has one. Elements that a row lacks become
 * undefined: `MEASURE` has only a `type`, and `PROJECTION` has a group and a text but neither
 * panel nor icon. `group` stays the key, such as 'LINE', and isn't converted to the number in
 * `DrawToolGroup`. The row's own name isn't carried over.
 */
export const drawTools = Object.values<ToolDefinition>(tools).map(([type, group, text, panel, icon]) => ({
  type,
  group,
  text,
  panel,
  icon,
}))

/**
 * Index for lookups by type code, built once when the module loads, so it must come after
 * `drawTools`. It holds the same objects as that array, not copies. Each code should occur in just
 * one row: if two rows had the same code, the later one would replace the earlier one here, while
 * both would remain in `drawTools`.
 */
const toolsByType = new Map(drawTools.map((tool) => [tool.type, tool]))

/**
 * Returns the row for a type code, or undefined if the code is undefined or has no row, so callers
 * need `?.` as in `drawToolLabel`. The check compares with undefined instead of testing for a
 * falsy value, so a code of 0 would still be looked up. The result is the shared object from
 * `drawTools`. Code that changed one of its fields would change it for every other user of the
 * table.
 */
export const drawToolOf = (type: number | undefined) => (type === undefined ? undefined : toolsByType.get(type))

/** Text keys for icon drawings, by `draw_icon_bigType`: emoji, sticker, icon. */
const iconTexts: Readonly<Record<number, string>> = { 1: 'chart.emoji', 2: 'chart.paster', 3: 'chart.type_icon' }
/**
 * The kind assumed for an icon drawing without `draw_icon_bigType`, which gives it the text
 * 'chart.type_icon'. It must be a key of `iconTexts`, or such drawings would lose their label.
 */
const defaultIconKind = 3

/**
 * Returns the name of a drawing's tool in the user's language. Pointers, the measuring tool and
 * the zoom box have no name.
 */
export function drawToolLabel({ type, draw_icon_bigType }: Pick<DrawObj, 'type'> & { draw_icon_bigType?: number }) {
  // Icon drawings are handled first because the `ICON` row has no text of its own: its label
  // depends on the drawing, not on the tool. A `draw_icon_bigType` of 2 gives 'chart.paster', and
  // a missing one falls back to 3 and gives 'chart.type_icon'. `??` replaces only null and
  // undefined, so 0 or 7 is used as it is, finds no entry and gives undefined. Other drawings take
  // the text of their row, such as 'chart.tool_line_ray' for `T.RAY`. A type without a row, or a
  // row without a text, gives undefined.
  const textKey = type === T.ICON ? iconTexts[draw_icon_bigType ?? defaultIconKind] : drawToolOf(type)?.text
  // Without a text key, `&&` returns undefined and `t` isn't called, so callers must be prepared
  // for a missing label. The tables hold only keys, and the translation happens on every call. A
  // label translated once at module load would not follow a later change of language.
  return textKey && t(textKey)
}
