/** Default settings of the chart patterns and the candlestick patterns. */
import { webChart_LineType } from '../enumerations'
import { webChart_ToolType as T, webchart_all_chartIndex_Type } from '../toolTypes'
import {
  CheckHistoryList,
  colour,
  countInput,
  deviationInput,
  type IndexOptionItem,
  type IndexRows,
  type IndexStyleItem,
  lengthInput,
  line,
  type OptionChoice,
  QualityList,
  select,
} from './shared'

const checkHistory = (labelLangKey: string) =>
  select('checkHistory', 'Check History', true, CheckHistoryList, labelLangKey)

/**
 * Creates the settings that all chart patterns share: how swings of the price are found, and how strict the rules are.
 */
export function zigzag_compilation(): IndexOptionItem[] {
  return [
    lengthInput('depth', 'ZigZag Depth', 12),
    deviationInput(5, 'ZigZag Deviation'),
    countInput('backstep', 'ZigZag Backstep', 3),
    select('quality', 'Quality', 1, QualityList, 'chart.quality'),
    checkHistory('chart.scan_history_style'),
  ]
}

/** Creates the choice of patterns for an indicator that finds several. All are selected by default. */
const formType = (label: string, options: readonly OptionChoice[]): IndexOptionItem => ({
  ...select(
    'formType',
    label,
    options.map(({ value }) => Number(value)),
    options,
    'chart.formType',
  ),
  multiple: true,
  valueClass: 'fullWidth',
})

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
  return {
    option: [
      ...(isAll ? [formType('Form Type:', candleKinds)] : []),
      select('quality', 'Quality:', 1, QualityList, 'chart.quality'),
      { ...checkHistory('chart.scan_history_style'), label: 'Check History:' },
    ],
    styleList: [colour('long', 'Long', '#26A69A'), colour('short', 'Short', '#ef5350')],
  }
}

const patternLineStyles = (label = 'Line:') => [line('line', label, '#f44336', webChart_LineType.SOLID, 2)]

const chartPatterns: readonly (readonly [type: number, key: string, name: string, label: string, introKey: string])[] =
  [
    [T.INDEX_CHART_FLAG_RISING, 'flag', 'Flag Rising', 'index_flag_rising', 'flagRisingIntro'],
    [
      T.INDEX_CHART_TRIANGLE_FLAG_RISING,
      'triangleFlagRising',
      'Triangle Flag Rising',
      'index_triangle_flag_rising',
      'flagRisingIntro',
    ],
    [T.INDEX_CHART_DOUBLE_TOP, 'doubleTop', 'Double Top', 'index_double_top', 'doubleTopIntro'],
    [T.INDEX_CHART_TRIPLE_TOP, 'tripleTop', 'Triple Top', 'index_triple_top', 'tripleTopIntro'],
    [T.INDEX_CHART_ELLIOTT_WAVE, 'elliottWave', 'Elliott Wave', 'ChartFormElliottWave', 'elliotWaveIntro'],
    [T.INDEX_CHART_HEAD_TOP, 'headTop', 'Head-Shoulders Top', 'ChartFormHeadTop', 'headTopIntro'],
    [T.INDEX_CHART_HEAD_BOTTOM, 'headBottom', 'Head-Shoulders Bottom', 'ChartFormHeadBottom', 'headBottomIntro'],
    [T.INDEX_CHART_RECTANGLE, 'rectangle', 'Rectangle', 'ChartFormRectangle', 'rectangleIntro'],
    [
      T.INDEX_CHART_TRIANGLE_RISING,
      'triangle_rising',
      'Triangle Rising',
      'index_triangle_rising',
      'triangleRisingIntro',
    ],
    [T.INDEX_CHART_WEDGE_RISING, 'wedgeRising', 'Wedge Rising', 'index_wedge_rising', 'wedgeRisingIntro'],
    [T.INDEX_CHART_FLAG_FALLING, 'flag', 'Flag Falling', 'index_flag_falling', 'flagFallingIntro'],
    [T.INDEX_CHART_DOUBLE_BOTTOM, 'doubleBottom', 'Double Bottom', 'index_double_bottom', 'doubleBottomIntro'],
    [T.INDEX_CHART_TRIPLE_BOTTOM, 'tripleBottom', 'Triple Bottom', 'index_triple_bottom', 'tripleBottomIntro'],
    [
      T.INDEX_CHART_TRIANGLE_FALLING,
      'triangle_falling',
      'Triangle Falling',
      'index_triangle_falling',
      'triangleFallingIntro',
    ],
    [
      T.INDEX_CHART_TRIANGLE_SYMMETRICAL,
      'symmetricalTriangle',
      'Symmetrical triangle',
      'index_symmetrical_triangle',
      'symmetricalTriangleIntro',
    ],
    [T.INDEX_CHART_PRICE_CHANNEL, 'priceChannel', 'Price Channel', 'index_price_channel', 'priceChannelIntro'],
    [T.INDEX_CHART_WEDGE_FALLING, 'wedgeFalling', 'Wedge Falling', 'index_wedge_falling', 'wedgeFallingIntro'],
    [
      T.INDEX_CHART_TRIANGLE_FLAG_FALLING,
      'triangleFlagFalling',
      'Triangle Flag Falling',
      'index_triangle_flag_falling',
      'flagFallingIntro',
    ],
    [
      T.INDEX_CHART_DIFFUSE_TRIANGLE,
      'diffuseTriangle',
      'Diffuse Triangle',
      'index_diffuse_triangle',
      'diffuseTriangleIntro',
    ],
    [T.INDEX_CHART_ALL_STYLE, 'indexAllChartType', 'All Chart Patterns', 'index_all_chartType', 'allChartTypeIntro'],
  ]

const candlePatterns: typeof chartPatterns = [
  [T.INDEX_CANDLE, 'allCandle', 'All Candlestick Patterns', 'allCandleForm', 'allCandleIntro'],
  [T.INDEX_CANDLE_ENGULFING, 'engulfing', 'Engulfing', 'CandleFormEngulfing', 'engulfingIntro'],
  [T.INDEX_CANDLE_HARAMI, 'harami', 'Harami', 'CandleFormHarami', 'haramiIntro'],
  [T.INDEX_CANDLE_CLOUD, 'darkCloud', 'Dark Cloud Cover', 'CandleFormCloud', 'darkCloudIntro'],
  [T.INDEX_CANDLE_PIERCING, 'piercing', 'Piercing', 'CandleFormPiercing', 'piercingIntro'],
  [T.INDEX_CANDLE_DOJI, 'doji', 'Doji', 'CandleFormDoji', 'dojiIntro'],
  [T.INDEX_CANDLE_HUMMER, 'hummer', 'Hummer', 'CandleFormHummer', 'hummerIntro'],
  [T.INDEX_CANDLE_HANGING, 'hanging', 'Hanging Man', 'CandleFormHanging', 'hangingIntro'],
  [T.INDEX_CANDLE_INVERTED, 'inverted', 'Inverted Hummber', 'CandleFormInverted', 'invertedIntro'],
  [T.INDEX_CANDLE_WHITE, 'white', 'Three White Soldiers', 'CandleFormWhite', 'whiteIntro'],
  [T.INDEX_CANDLE_BLACK, 'black', 'Three Black Crows', 'CandleFormBlack', 'blackIntro'],
  [T.INDEX_CANDLE_MARUBOZU, 'marubozu', 'Marubozu', 'CandleFormMarubozu', 'marubozuIntro'],
  [T.INDEX_CANDLE_GRAVESTONE, 'gravestone', 'Gravestone', 'CandleFormGravestone', 'gravestoneIntro'],
  [T.INDEX_CANDLE_DRAGONFLY, 'dragonfly', 'Dragonfly Doji', 'CandleFormDragonfly', 'dragonflyIntro'],
  [T.INDEX_CANDLE_GAP, 'gap', 'Gap', 'CandleFormGap', 'gapIntro'],
]

export function patternIndicators(): IndexRows {
  const rows: IndexRows = {}
  for (const [type, key, name, label, introKey] of chartPatterns) {
    rows[type] = {
      key,
      name,
      label,
      introKey,
      option: zigzag_compilation(),
      styleList: patternLineStyles(),
      horizontals: null,
    }
  }
  for (const [type, key, name, label, introKey] of candlePatterns) {
    rows[type] = { key, name, label, introKey, ...candle_configuration(type === T.INDEX_CANDLE) }
  }
  // These patterns differ from the defaults above.
  rows[T.INDEX_CHART_FLAG_RISING].styleList = patternLineStyles('Line')
  rows[T.INDEX_CHART_ALL_STYLE].option = [formType('formType:', webchart_all_chartIndex_Type), ...zigzag_compilation()]
  delete rows[T.INDEX_CHART_DIFFUSE_TRIANGLE].styleList
  for (const type of [T.INDEX_CHART_ELLIOTT_WAVE, T.INDEX_CHART_DIFFUSE_TRIANGLE, T.INDEX_CHART_ALL_STYLE]) {
    delete rows[type].horizontals
  }
  return rows
}
