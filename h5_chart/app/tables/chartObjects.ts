/**
 * The indicators and drawing tools that the app offers. Their codes are the engine's; the tools have names of the app's
 * own. The lists for the Tick period are shown on the page, where the engine reads them.
 */
import { webChart_ToolType } from '../../webchart/engine'
import { t } from '../locales/translator'

/**
 * Derived from the engine's table itself, so a name that is added to or removed from that table
 * changes the types below without an edit here.
 */
type EngineTypes = typeof webChart_ToolType
/**
 * Does for the compiler what the pattern in `IndexType` does at run time: `Extract` keeps the keys
 * that begin with `INDEX_`, and `Exclude` then drops the two prefixes. `INDEX_TREND_MA` passes
 * both steps, while `KLINE` already fails the first. Change the prefixes here and in the pattern
 * together. If only the pattern excluded a prefix, its names would still compile, but would be
 * undefined when read.
 */
type OfferedIndicator = Exclude<
  Extract<keyof EngineTypes, `INDEX_${string}`>,
  `INDEX_ORV_${string}` | `INDEX_TESSEL_${string}`
>

/**
 * Built once, when the module loads. The lookahead tests the text right after `INDEX_`, so
 * `INDEX_TREND_MA` stays, a name that begins with `INDEX_ORV_` goes, and `KLINE` goes because it
 * lacks the prefix. The codes are copied unchanged, so they still match the engine's.
 * `Object.fromEntries` loses the individual names, so the cast restores them, but the compiler
 * doesn't check it against the filter.
 */
export const IndexType = Object.fromEntries(
  Object.entries(webChart_ToolType).filter(([name]) => /^INDEX_(?!ORV_|TESSEL_)/.test(name)),
) as Pick<EngineTypes, OfferedIndicator>

/** Pointers 1 to 5, drawings, the measure 93 and the zoom box 94. */
export const DrawToolType = {
  MOUSE_CROSS: 1,
  MOSE_DOT: 2,
  MOUSE_MOUSE: 3,
  MOUSE_ERASER: 4,
  MOUSE_MAGIC: 5,
  LINE_HORIZONTAL: 6,
  LINE_VERTICAL: 7,
  LINE_CROSS: 8,
  LINE_OBLIQUE: 9,
  LINE_RAY: 10,
  LINE_H_RAY: 11,
  LINE_INFO: 12,
  LINE_EXTENDED: 13,
  LINE_ANGLE: 14,
  CHANNEL_EQUIDISTANCE: 15,
  CHANNEL_LINEAR: 16,
  FLAT_TOP_BOTTOM: 17,
  DISJOINT_CHANNEL: 18,
  CHANNEL_ANDREW: 19,
  SCHIFF_PITCHFORK: 20,
  MODIFIED_SCHIFF_PITCHFORK: 21,
  INSIDE_PITCHFORK: 22,
  FIBONACCI_CALLBACK: 23,
  FIBONACCI_EXTEND: 24,
  FIBONACCI_TIME: 25,
  FIBONACCI_CHANNEL: 26,
  FIBONACCI_ARC: 27,
  FIBONACCI_ANGLE: 28,
  FIBONACCI_TREND_TIME: 29,
  FIBONACCI_CIRCLES: 30,
  FIBONACCI_SPIRAL: 31,
  FIBONACCI_WEDGE: 32,
  PITCHFAN: 33,
  GANN_BOX: 34,
  GANN_FAN: 35,
  GANN_SQUARE: 36,
  GANN_SQUARE_FIXED: 37,
  FORM_HEAD: 38,
  FORM_XABCD: 39,
  FORM_ABCD: 40,
  FORM_SAIF: 41,
  FORM_TRIGONOMETRY: 42,
  FORM_THREE: 43,
  ELLIOTT_DRIVE_WAVE: 44,
  ELLIOTT_ADJUST_WAVE: 45,
  ELLIOTT_TRIANGLE_WAVE: 46,
  ELLIOTT_DOUBLE_WAVE: 47,
  ELLIOTT_TREBLING_WAVE: 48,
  CHANNEL_CIRCULATION: 49,
  TIME_CYCLES: 50,
  SINE_LINE: 51,
  FORECAST: 52,
  LONG_POSITION: 53,
  SHORT_POSITION: 54,
  BARS_PATTERN: 55,
  GHOST_FEED: 56,
  PROJECTION: 57,
  ANCHORED_VWAP: 58,
  FIXED_RANGE_VOLUME_PROFILE: 59,
  ANCHORED_VOLUME_PROFILE: 60,
  DATE_RANGE: 61,
  PRICE_RANGE: 62,
  DATE_PRICE_RANGE: 63,
  ARROW: 64,
  ARROW_MARKER: 65,
  ARROW_MARK_UP: 66,
  ARROW_MARK_DOWN: 67,
  FLAG_MARK: 68,
  PATH: 69,
  SHAPE_BROKEN_LINE: 70,
  SHAPE_RECTANGLE: 71,
  SHAPE_ROTATED_RECTANGLE: 72,
  SHAPE_TRIANGLE: 73,
  SHAPE_CIRCLE: 74,
  SHAPE_ELLIPSE: 75,
  SHAPE_ARC: 76,
  SHAPE_CURVE_LINE: 77,
  SHAPE_DOUBLE_CURVE: 78,
  SHAPE_POLYGON: 79,
  LINE_FREEDOM: 80,
  HIGHLIGHTER: 81,
  TEXT: 82,
  ANCHORED_TEXT: 83,
  NOTE: 84,
  ANCHORED_NOTE: 85,
  CALLOUT: 86,
  COMMENT: 87,
  PRICE_LABEL: 88,
  PRICE_NOTE: 89,
  SIGNPOST: 90,
  IMAGE: 91,
  ICON: 92,
  MEASURE: 93,
  ZOOMIN: 94,
} as const

/** The groups of the drawing palette. */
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
 * Keeps the lists below short. Its type has only the offered names, so a misspelled or excluded
 * one fails to compile instead of putting undefined into a list. `KLINE` and `KLINE_EVENT` have to
 * come from `webChart_ToolType`, because the filter has dropped them.
 */
const I = IndexType

/** The indicators that can show on the Tick period, with the bars and their events. */
export const tickIndicatorTypes: readonly number[] = [
  I.INDEX_TREND_BOLLINGER,
  I.INDEX_TREND_DEMA,
  I.INDEX_TREND_ENVELOPES,
  I.INDEX_TREND_FRAMA,
  I.INDEX_TREND_MA,
  I.INDEX_TREND_EMA,
  I.INDEX_TREND_SMMA,
  I.INDEX_TREND_LWMA,
  I.INDEX_TREND_STDDEV,
  I.INDEX_TREND_TEMA,
  I.INDEX_TREND_TWAP,
  I.INDEX_TREND_VIDYA,
  I.INDEX_SHOCK_FORCE,
  I.INDEX_SHOCK_MACD,
  I.INDEX_SHOCK_MOMENTUM,
  I.INDEX_SHOCK_OSMA,
  I.INDEX_SHOCK_RSI,
  I.INDEX_SHOCK_TRIX,
  I.INDEX_TURNOVER_OBV,
  I.INDEX_TURNOVER_VOLUMES,
  I.INDEX_TURNOVER_VOLUMES_IN_BOTTOM,
  I.INDEX_EXTEND_GMMA,
  I.INDEX_EXTEND_HMA,
  webChart_ToolType.KLINE,
  webChart_ToolType.KLINE_EVENT,
]

/** The drawing tools that the Tick period does not support. */
export const tickDisabledTools: readonly number[] = [
  DrawToolType.BARS_PATTERN,
  DrawToolType.GHOST_FEED,
  DrawToolType.FIXED_RANGE_VOLUME_PROFILE,
  DrawToolType.ANCHORED_VOLUME_PROFILE,
]

/**
 * Describes both the constant table and the translated result of `indicatorMenuGroups`. That
 * function copies each group only shallowly, so every result shares its `list` arrays with the
 * table. The readonly fields matter for this reason: a change to a shared list would show in all
 * later results, too.
 */
interface IndicatorMenuGroup {
  /**
   * Stays the same in every language, because `indicatorMenuGroups` replaces only the label. Use
   * it, not the label, to recognise a group.
   */
  readonly name: string
  /** Text key. */
  readonly label: string
  /**
   * Codes from `IndexType`. A code doesn't identify a single group, and joining the lists gives
   * duplicates: `INDEX_PROFILES_CVD` is in both `turnover` and `profiles`. The lists don't depend
   * on the period either: `INDEX_TREND_ADX` is here, but not in `tickIndicatorTypes`. The element
   * type is a plain number, so the compiler would also accept the code of a drawing tool.
   */
  readonly list: readonly number[]
}

/** The groups of the indicator picker. Deltas and the volume-weighted average stand in two. */
const indicatorMenu: readonly IndicatorMenuGroup[] = [
  {
    name: 'trend',
    label: 'chart.Trendindicators',
    list: [
      I.INDEX_TREND_ADX,
      I.INDEX_TREND_ADX_WILDER,
      I.INDEX_TREND_AMA,
      I.INDEX_TREND_BOLLINGER,
      I.INDEX_TREND_DEMA,
      I.INDEX_TREND_ENVELOPES,
      I.INDEX_TREND_FRAMA,
      I.INDEX_TREND_IKH,
      I.INDEX_TREND_MA,
      I.INDEX_TREND_SAR,
      I.INDEX_TREND_STDDEV,
      I.INDEX_TREND_TEMA,
      I.INDEX_TREND_TWAP,
      I.INDEX_TREND_VIDYA,
      I.INDEX_TREND_EMA,
      I.INDEX_TREND_SMMA,
      I.INDEX_TREND_LWMA,
    ],
  },
  {
    name: 'shock',
    label: 'chart.Oscillators',
    list: [
      I.INDEX_SHOCK_ATR,
      I.INDEX_SHOCK_BEARS,
      I.INDEX_SHOCK_BULLS,
      I.INDEX_SHOCK_CCI,
      I.INDEX_SHOCK_CHO,
      I.INDEX_SHOCK_DEM,
      I.INDEX_SHOCK_FORCE,
      I.INDEX_SHOCK_MACD,
      I.INDEX_SHOCK_MOMENTUM,
      I.INDEX_SHOCK_OSMA,
      I.INDEX_SHOCK_RSI,
      I.INDEX_SHOCK_RVI,
      I.INDEX_SHOCK_STOCH,
      I.INDEX_SHOCK_TRIX,
      I.INDEX_SHOCK_WPR,
    ],
  },
  {
    name: 'turnover',
    label: 'chart.VolumeIndicators',
    list: [
      I.INDEX_TURNOVER_AD,
      I.INDEX_TURNOVER_MFI,
      I.INDEX_TURNOVER_OBV,
      I.INDEX_TURNOVER_VOLUMES,
      I.INDEX_PROFILES_DELTA,
      I.INDEX_PROFILES_CVD,
      I.INDEX_PROFILES_VWAP,
    ],
  },
  {
    name: 'williams',
    label: 'chart.WilliamIndicators',
    list: [
      I.INDEX_WILLIAMS_AC,
      I.INDEX_WILLIAMS_ALLIGATOR,
      I.INDEX_WILLIAMS_AO,
      I.INDEX_WILLIAMS_BW_MFI,
      I.INDEX_WILLIAMS_FRACTALS,
      I.INDEX_WILLIAMS_GATOR,
    ],
  },
  {
    name: 'profiles',
    label: 'chart.OrderIndicators',
    list: [
      I.INDEX_PROFILES_TPO,
      I.INDEX_PROFILES_AAVP,
      I.INDEX_PROFILES_PVP,
      I.INDEX_PROFILES_DELTA,
      I.INDEX_PROFILES_CVD,
      I.INDEX_PROFILES_VWAP,
    ],
  },
  {
    name: 'extend',
    label: 'chart.Other',
    list: [I.INDEX_EXTEND_GMMA, I.INDEX_EXTEND_HEIKEN_ASHI, I.INDEX_EXTEND_HMA, I.INDEX_EXTEND_ZIGZAG],
  },
]

/** The groups of the indicator picker, named in the current language. */
export const indicatorMenuGroups = (): IndicatorMenuGroup[] =>
  indicatorMenu.map((group) => ({ ...group, label: t(group.label) }))
