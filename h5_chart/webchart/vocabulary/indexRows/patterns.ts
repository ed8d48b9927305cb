/** Default settings of the chart patterns and the candlestick patterns. */
import { webChart_LineType } from '../enumerations'
import { webChart_ToolType as T, webchart_all_chartIndex_Type } from '../toolTypes'
import {
  CheckHistoryList,
  colour,
  countInput,
  deviationInput,
  type IndexOptionEntry,
  type IndexOptionItem,
  type IndexRows,
  type IndexStyleItem,
  lengthInput,
  line,
  type OptionChoice,
  QualityList,
  select,
} from './shared'

/**
 * Builds the rows of the chart and candlestick patterns, keyed by tool type number. Chart pattern
 * rows take their parameters from `zigzag_compilation`, mostly by way of `pattern`, while
 * candlestick rows take parameters and colours from `candle_configuration`. The two rows that
 * cover many patterns at once also get a multiple choice from `formType`, placed before the other
 * parameters. The factories return new arrays and objects on each call, so rows don't share
 * editable settings, but the lists of choices behind the selects are shared and must not be
 * changed in place.
 */
const checkHistory = (labelLangKey: string) =>
  select('checkHistory', 'Check History', true, CheckHistoryList, labelLangKey)

/**
 * Creates the settings that all chart patterns share: how swings of the price are found, and how strict the rules are.
 */
export function zigzag_compilation(): IndexOptionItem[] {
  // The three numbers have different limits: depth must be a whole number from 1, backstep a whole
  // number from 0, and deviation may have decimals or be negative. Quality 1 is the Median entry
  // of `QualityList`, and history is checked by default.
  return [
    lengthInput('depth', 'ZigZag Depth', 12),
    deviationInput(5, 'ZigZag Deviation'),
    countInput('backstep', 'ZigZag Backstep', 3),
    select('quality', 'Quality', 1, QualityList, 'chart.quality'),
    checkHistory('chart.scan_history_style'),
  ]
}

/** Creates the choice of patterns for an indicator that finds several. All are selected by default. */
function formType(label: string, options: readonly OptionChoice[]): IndexOptionItem {
  // A choice's value may be a number or a boolean, but a list in `OptionValue` may hold only
  // numbers and strings, so `Number` is needed for the types to match. For `candleKinds` the
  // result is [1001, 1002, ..., 1014].
  const allValues = options.map(({ value }) => Number(value))
  // `select` sets neither `multiple` nor `valueClass`, so they are added here. `multiple` has to
  // go with the list in `value`; without it, the value would be read as that of one selected
  // option.
  return { ...select('formType', label, allValues, options, 'chart.formType'), multiple: true, valueClass: 'fullWidth' }
}

/**
 * These numbers end up in the default value of `formType` and from there in saved charts, so a
 * number must not be reused for another pattern. An entry added here is also selected by default,
 * because `formType` takes every value of the list. The entries have only a language key and no
 * `label` as a fallback.
 */
const candleKinds: readonly OptionChoice[] = [
  { value: 1001, labelLangKey: 'chart.CandleFormEngulfing' },
  { value: 1002, labelLangKey: 'chart.CandleFormHarami' },
  { value: 1003, labelLangKey: 'chart.CandleFormCloud' },
  { value: 1004, labelLangKey: 'chart.CandleFormPiercing' },
  { value: 1005, labelLangKey: 'chart.CandleFormDoji' },
  { value: 1006, labelLangKey: 'chart.CandleFormHummer' },
  { value: 1007, labelLangKey: 'chart.CandleFormHanging' },
  { value: 1008, labelLangKey: 'chart.CandleFormInverted' },
  { value: 1009, labelLangKey: 'chart.CandleFormWhite' },
  { value: 1010, labelLangKey: 'chart.CandleFormBlack' },
  { value: 1011, labelLangKey: 'chart.CandleFormMarubozu' },
  { value: 1012, labelLangKey: 'chart.CandleFormGravestone' },
  { value: 1013, labelLangKey: 'chart.CandleFormDragonfly' },
  { value: 1014, labelLangKey: 'chart.CandleFormGap' },
]

/** Creates the settings that all candlestick patterns share. With `isAll`, a choice of patterns comes first. */
export function candle_configuration(isAll = false): { option: IndexOptionItem[]; styleList: IndexStyleItem[] } {
  // Without `isAll`, the spread of an empty array adds nothing, and `option` has two entries:
  // quality and history. With it, there are three, and `formType` is the first. The label is
  // replaced after the spread, because `checkHistory` supplies the text without the colon that the
  // labels here have. No `horizontals` is returned, so candlestick rows lack that field instead of
  // having null.
  return {
    option: [
      ...(isAll ? [formType('Form Type:', candleKinds)] : []),
      select('quality', 'Quality:', 1, QualityList, 'chart.quality'),
      { ...checkHistory('chart.scan_history_style'), label: 'Check History:' },
    ],
    styleList: [colour('long', 'Long', '#26A69A'), colour('short', 'Short', '#ef5350')],
  }
}

/**
 * Returns a new one-element list on each call: a solid line of width 2, where `line` alone would
 * default to width 1. The label is a parameter because the rising flag stores it without a colon.
 */
const patternLineStyles = (label = 'Line:') => [line('line', label, '#f44336', webChart_LineType.SOLID, 2)]

/**
 * Combines the four names with the shared swing parameters, one line style and no levels. The
 * result is a plain object, so a row that differs can spread it and then replace a field, as the
 * rising flag does with `styleList`.
 */
function pattern(key: string, name: string, label: string, introKey: string): IndexOptionEntry {
  const settings = { option: zigzag_compilation(), styleList: patternLineStyles(), horizontals: null }
  return { key, name, label, introKey, ...settings }
}

/**
 * Calls `candle_configuration` without an argument, so `isAll` is false and a row for a single
 * pattern gets no `formType` choice.
 */
function candlePattern(key: string, name: string, label: string, introKey: string): IndexOptionEntry {
  return { key, name, label, introKey, ...candle_configuration() }
}

/**
 * Rows are identified by their number, not by `key`: the rising and the falling flag both have the
 * key 'flag'. In the rising flag, `styleList` must come after the spread, or the label from
 * `pattern` would win. The Elliott wave and the diffuse triangle are written out because they lack
 * fields that `pattern` would add: neither has `horizontals`, and the diffuse triangle has no
 * `styleList` either, so readers must cope with undefined.
 */
export const patternIndicators = (): IndexRows => ({
  [T.INDEX_CHART_FLAG_RISING]: {
    ...pattern('flag', 'Flag Rising', 'index_flag_rising', 'flagRisingIntro'),
    styleList: patternLineStyles('Line'),
  },
  [T.INDEX_CHART_TRIANGLE_FLAG_RISING]: pattern(
    'triangleFlagRising',
    'Triangle Flag Rising',
    'index_triangle_flag_rising',
    'flagRisingIntro',
  ),
  [T.INDEX_CHART_DOUBLE_TOP]: pattern('doubleTop', 'Double Top', 'index_double_top', 'doubleTopIntro'),
  [T.INDEX_CHART_TRIPLE_TOP]: pattern('tripleTop', 'Triple Top', 'index_triple_top', 'tripleTopIntro'),
  [T.INDEX_CHART_ELLIOTT_WAVE]: {
    key: 'elliottWave',
    name: 'Elliott Wave',
    label: 'ChartFormElliottWave',
    introKey: 'elliotWaveIntro',
    option: zigzag_compilation(),
    styleList: patternLineStyles(),
  },
  [T.INDEX_CHART_HEAD_TOP]: pattern('headTop', 'Head-Shoulders Top', 'ChartFormHeadTop', 'headTopIntro'),
  [T.INDEX_CHART_HEAD_BOTTOM]: pattern('headBottom', 'Head-Shoulders Bottom', 'ChartFormHeadBottom', 'headBottomIntro'),
  [T.INDEX_CHART_RECTANGLE]: pattern('rectangle', 'Rectangle', 'ChartFormRectangle', 'rectangleIntro'),
  [T.INDEX_CHART_TRIANGLE_RISING]: pattern(
    'triangle_rising',
    'Triangle Rising',
    'index_triangle_rising',
    'triangleRisingIntro',
  ),
  [T.INDEX_CHART_WEDGE_RISING]: pattern('wedgeRising', 'Wedge Rising', 'index_wedge_rising', 'wedgeRisingIntro'),
  [T.INDEX_CHART_FLAG_FALLING]: pattern('flag', 'Flag Falling', 'index_flag_falling', 'flagFallingIntro'),
  [T.INDEX_CHART_DOUBLE_BOTTOM]: pattern('doubleBottom', 'Double Bottom', 'index_double_bottom', 'doubleBottomIntro'),
  [T.INDEX_CHART_TRIPLE_BOTTOM]: pattern('tripleBottom', 'Triple Bottom', 'index_triple_bottom', 'tripleBottomIntro'),
  [T.INDEX_CHART_TRIANGLE_FALLING]: pattern(
    'triangle_falling',
    'Triangle Falling',
    'index_triangle_falling',
    'triangleFallingIntro',
  ),
  [T.INDEX_CHART_TRIANGLE_SYMMETRICAL]: pattern(
    'symmetricalTriangle',
    'Symmetrical triangle',
    'index_symmetrical_triangle',
    'symmetricalTriangleIntro',
  ),
  [T.INDEX_CHART_PRICE_CHANNEL]: pattern('priceChannel', 'Price Channel', 'index_price_channel', 'priceChannelIntro'),
  [T.INDEX_CHART_WEDGE_FALLING]: pattern('wedgeFalling', 'Wedge Falling', 'index_wedge_falling', 'wedgeFallingIntro'),
  [T.INDEX_CHART_TRIANGLE_FLAG_FALLING]: pattern(
    'triangleFlagFalling',
    'Triangle Flag Falling',
    'index_triangle_flag_falling',
    'flagFallingIntro',
  ),
  [T.INDEX_CHART_DIFFUSE_TRIANGLE]: {
    key: 'diffuseTriangle',
    name: 'Diffuse Triangle',
    label: 'index_diffuse_triangle',
    introKey: 'diffuseTriangleIntro',
    option: zigzag_compilation(),
  },
  [T.INDEX_CHART_ALL_STYLE]: {
    key: 'indexAllChartType',
    name: 'All Chart Patterns',
    label: 'index_all_chartType',
    introKey: 'allChartTypeIntro',
    option: [formType('formType:', webchart_all_chartIndex_Type), ...zigzag_compilation()],
    styleList: patternLineStyles(),
  },
  [T.INDEX_CANDLE]: {
    key: 'allCandle',
    name: 'All Candlestick Patterns',
    label: 'allCandleForm',
    introKey: 'allCandleIntro',
    ...candle_configuration(true),
  },
  [T.INDEX_CANDLE_ENGULFING]: candlePattern('engulfing', 'Engulfing', 'CandleFormEngulfing', 'engulfingIntro'),
  [T.INDEX_CANDLE_HARAMI]: candlePattern('harami', 'Harami', 'CandleFormHarami', 'haramiIntro'),
  [T.INDEX_CANDLE_CLOUD]: candlePattern('darkCloud', 'Dark Cloud Cover', 'CandleFormCloud', 'darkCloudIntro'),
  [T.INDEX_CANDLE_PIERCING]: candlePattern('piercing', 'Piercing', 'CandleFormPiercing', 'piercingIntro'),
  [T.INDEX_CANDLE_DOJI]: candlePattern('doji', 'Doji', 'CandleFormDoji', 'dojiIntro'),
  [T.INDEX_CANDLE_HUMMER]: candlePattern('hummer', 'Hummer', 'CandleFormHummer', 'hummerIntro'),
  [T.INDEX_CANDLE_HANGING]: candlePattern('hanging', 'Hanging Man', 'CandleFormHanging', 'hangingIntro'),
  [T.INDEX_CANDLE_INVERTED]: candlePattern('inverted', 'Inverted Hummber', 'CandleFormInverted', 'invertedIntro'),
  [T.INDEX_CANDLE_WHITE]: candlePattern('white', 'Three White Soldiers', 'CandleFormWhite', 'whiteIntro'),
  [T.INDEX_CANDLE_BLACK]: candlePattern('black', 'Three Black Crows', 'CandleFormBlack', 'blackIntro'),
  [T.INDEX_CANDLE_MARUBOZU]: candlePattern('marubozu', 'Marubozu', 'CandleFormMarubozu', 'marubozuIntro'),
  [T.INDEX_CANDLE_GRAVESTONE]: candlePattern('gravestone', 'Gravestone', 'CandleFormGravestone', 'gravestoneIntro'),
  [T.INDEX_CANDLE_DRAGONFLY]: candlePattern('dragonfly', 'Dragonfly Doji', 'CandleFormDragonfly', 'dragonflyIntro'),
  [T.INDEX_CANDLE_GAP]: candlePattern('gap', 'Gap', 'CandleFormGap', 'gapIntro'),
})
