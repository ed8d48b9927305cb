/** Adds many drawings and indicators to a chart, for the benches. */
import { createNewDrawingObj } from '../h5_chart/webchart/objects/drawObj'
import { createIndicator, webChart_NewIndexType } from '../h5_chart/webchart/panels/addIndicator'
import { _drawObjArray, panelPointsMap } from '../h5_chart/webchart/state/engine'
import type { _PanelParam } from '../h5_chart/webchart/state/records'
import { getDrawObjTotalPointNum } from '../h5_chart/webchart/vocabulary/toolFacts'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import '../h5_chart/webchart/index/all'
import '../h5_chart/webchart/kline/candlesticks'
import '../h5_chart/webchart/tools/all'

/** The types of the added drawings. A type that users draw often is in the list several times. */
const drawingTypes = [
  ...[T.SLASH, T.SLASH, T.SLASH, T.HORIZONTAL_LINE, T.HORIZONTAL_LINE, T.H_RAY, T.RAY, T.EXTENDED_LINE, T.INFO_LINE],
  ...[T.RECTANGLE, T.RECTANGLE, T.CIRCLE, T.PATH, T.EQUIDISTANT_CHANNEL, T.LINEAR_REGRESSION_CHANNEL],
  ...[T.FIBONACCI_RETRACEMENT_LEVELS, T.FIBONACCI_RETRACEMENT_LEVELS, T.ANDREW_S_BIFURCATION_LINE, T.VERTICAL_LINE],
  T.CYCLIC_PERIODIC_LINE,
]

const indicatorTypes = [
  T.INDEX_TREND_MA,
  T.INDEX_TREND_EMA,
  T.INDEX_TREND_BOLLINGER,
  T.INDEX_TREND_IKH,
  T.INDEX_TREND_SAR,
  T.INDEX_TREND_AMA,
  T.INDEX_TREND_FRAMA,
  T.INDEX_TREND_TEMA,
  T.INDEX_EXTEND_GMMA,
  T.INDEX_EXTEND_ZIGZAG,
  T.INDEX_WILLIAMS_ALLIGATOR,
  T.INDEX_WILLIAMS_FRACTALS,
  T.INDEX_TREND_ADX,
  T.INDEX_SHOCK_ATR,
  T.INDEX_SHOCK_CCI,
  T.INDEX_SHOCK_MACD,
  T.INDEX_SHOCK_RSI,
  T.INDEX_SHOCK_STOCH,
  T.INDEX_SHOCK_WPR,
  T.INDEX_TURNOVER_MFI,
  // All candlestick patterns.
  T.INDEX_CANDLE,
]

/**
 * Adds `count` drawings of various types. The newest point of each drawing is at the bar with the index
 * `firstBarIndexOf(i)`, the others are at older bars.
 */
export function addDrawings(panel: _PanelParam, count: number, firstBarIndexOf: (i: number) => number): void {
  const bars = panelPointsMap[panel.name]
  for (let i = 0; i < count; i++) {
    const type = drawingTypes[i % drawingTypes.length]
    const points = Array.from({ length: getDrawObjTotalPointNum(type) || 4 }, (_, pointIndex) => {
      const { t, c } = bars[firstBarIndexOf(i) + 5 * pointIndex]
      return { x: 0, y: 0, t, yPrice: c + (pointIndex % 2) }
    })
    _drawObjArray.push(Object.assign(createNewDrawingObj(type, panel), { points: points.reverse(), status: 0 }))
  }
}

export function addIndicators(panel: _PanelParam): void {
  for (const type of indicatorTypes) webChart_NewIndexType(createIndicator(type), panel, true, false)
}
