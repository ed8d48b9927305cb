/**
 * Modules that load after the first candles: all indicators and drawing tools, and everything else that the start
 * doesn't need. Their exports are then on `window`, like those of `pageNames.ts`.
 */
// biome-ignore-all format: with one name per line, the order of the layers would be hard to see
// biome-ignore-all assist/source/organizeImports: the modules are in the order of the layers
import './index/all'
import './tools/all'

// Codes, defaults and texts
export { wbchart_tools_icon_model_option } from './vocabulary/iconCatalog'

// State
export { MinuteTimer } from './state/minuteTimer'

// Time
export {
  getCustomIntervalKlineParams, getEndTimeByPeriod, getLongXstandTradingTime5Future,
  getLongXstandTradingTime5FutureWithVelmarsh,
} from './time/tradingRanges'

// Axes
export { initYAxis } from './axes/indicatorAxis'

// Painting
export { canvasFillText, getFontSize2, getPaddingSize, getTextareaSize } from './paint/textBox'

// Rendering of charts
export { clearPanelBoxCoverCanvas } from './render/orderTouch'

// Panels and their buttons
export { webChart_TopPanel } from './panels/frontBox'

// Volume profiles
export { getHighLow, getPoint } from './profiles/barSpans'
export { getStartOf } from './profiles/calendarStarts'
export { findXIdxByPrice } from './profiles/lineEnds'
export { shouldRequestThisMinute, sleep } from './profiles/minuteGate'

// Bar displays, such as candles or a line
export {
  _getDrawKLine_LineHeight_PieceHeight, _getDrawkLineColor, _kLineGetDistanceOriginWithZoom, _simplify_draw_points,
  kline_drawFocusPoints,
} from './kline/measures'

// Indicators
export { index_candle } from './index/candle_all'
export { index_extend_gmma } from './index/extend_gmma'
export { drawCandle, index_extend_heiken_ashi } from './index/extend_heiken_ashi'
export { index_extend_hma } from './index/extend_hma'
export { index_extend_zigzag } from './index/extend_zigzag'
export { k_line_event } from './index/k_line_event'
export { index_chart_all_style, index_chart_diffuse_triangle } from './index/patterns/chart_all_style'
export { index_chart_elliott_wave } from './index/patterns/chart_elliott_wave'
export { index_chart_flag_riseFall, index_chart_triangleFlag_riseFall } from './index/patterns/chart_flags'
export { index_chart_head_bottom, index_chart_head_top } from './index/patterns/chart_head'
export { index_chart_price_channel } from './index/patterns/chart_price_channel'
export { index_chart_rectangle } from './index/patterns/chart_rectangle'
export { index_chart_double_top, index_chart_triple_top } from './index/patterns/chart_tops'
export {
  index_chart_triangle, index_chart_triangle_handle, index_chart_triangle_symmetrical,
} from './index/patterns/chart_triangles'
export { index_chart_wedge_rise_fall } from './index/patterns/chart_wedges'
export { __oldPointXIdxHdnale } from './index/patterns/shared/chartPattern'
export { recordAndDrawLine, recordAndDrawPolygon } from './index/patterns/shared/figure'
export { getNowTime, getVolumeTimeArr, index_profiles_aavp } from './index/profiles_aavp'
export { index_profiles_delta } from './index/profiles_delta'
export { webchart_kLine_volumnFoot } from './index/profiles_footprint'
export { index_profiles_frvp } from './index/profiles_frvp'
export { index_profiles_pvp } from './index/profiles_pvp'
export { index_profiles_svp, index_profiles_svp_hd } from './index/profiles_svp'
export { index_profiles_tpo } from './index/profiles_tpo'
export { index_profiles_vrvp } from './index/profiles_vrvp'
export { index_profiles_vwap } from './index/profiles_vwap'
export {
  calculateEMA, calculateLWMA, CalculateSmoothedMA, calculateStandardDeviation, exponentialMAOnBuffer,
  get_webchart_calMode_list, get_webchart_LWMA_Array, get_webchart_SMA_Array, get_webchart_SMMA_Array,
  get_webchrt_EMA_Array, getValueByCalMode, SimpleMA, StdDev_Func, webchrt_ExponentialMA, webchrt_LinearWeightedMA,
  webchrt_SimpleMA, webchrt_SmoothedMA,
} from './index/shared/averages'
export { drawIndexRect } from './index/shared/histogram'
export {
  drawHorizontalsLine, drawLineByPriceArr, shock_cache_point_step, webchart_resetLineStyle,
} from './index/shared/painters'
export {
  webchart_commonGetNewPointCalcList, webchart_commonNewCreateChartIndexDialog,
} from './index/shared/patternPoints'
export {
  webchart_checkDistances, webchart_findIntersection, webchart_getLinearRegression, webchart_includePricePointsGroup,
  webchart_linearRegression, webchart_pointToLineDistance, webchart_samePricePointsGroup,
} from './index/shared/regression'
export { webchart_zigzag_calcNewPoint_count } from './index/shared/zigzag'
export { calculateATR, index_shock_atr } from './index/shock_atr'
export { index_shock_bears, index_shock_bulls } from './index/shock_bears'
export { index_shock_cci } from './index/shock_cci'
export { index_shock_cho } from './index/shock_cho'
export { index_shock_dem } from './index/shock_dem'
export { index_shock_force } from './index/shock_force'
export { index_shock_macd } from './index/shock_macd'
export { index_shock_momentum } from './index/shock_momentum'
export { index_shock_osMa } from './index/shock_osma'
export { index_shock_rsi } from './index/shock_rsi'
export { index_shock_rvi } from './index/shock_rvi'
export { index_shock_stoch } from './index/shock_stoch'
export { index_shock_trix } from './index/shock_trix'
export { index_shock_wpr } from './index/shock_wpr'
export {
  calculateCMO, CalculateER, index_trend_ama, index_trend_frama, index_trend_vidya,
} from './index/trend_adaptive'
export { index_trend_adx } from './index/trend_adx'
export { index_trend_adx_wilder } from './index/trend_adx_wilder'
export { index_trend_bollinger, index_trend_stdDev } from './index/trend_bollinger'
export { index_trend_dema, index_trend_tema } from './index/trend_dema'
export { index_trend_envelopes } from './index/trend_envelopes'
export { calculateIntersection, getMiddlestList, index_trend_ikh } from './index/trend_ikh'
export { index_trend_ma } from './index/trend_ma'
export { calcSAR, index_trend_sar } from './index/trend_sar'
export { index_trend_twap } from './index/trend_twap'
export { index_turnover_ad, index_turnover_obv } from './index/turnover_ad'
export { calcMFI, index_turnover_mfi } from './index/turnover_mfi'
export { dealNumber, index_turnover_volumes } from './index/turnover_volumes'
export { index_turnover_volumes_in_panelBotom } from './index/turnover_volumes_in_panelBotom'
export { calcAC, calcAO, index_williams_ac, index_williams_ao } from './index/williams_ac'
export { index_williams_alligator } from './index/williams_alligator'
export { bwMfiGetType, index_williams_bw_mfi } from './index/williams_bw_mfi'
export { index_williams_fractals } from './index/williams_fractals'
export { index_williams_gator } from './index/williams_gator'

// Drawing tools
export { bars_pattern } from './tools/bars_pattern'
export { DrawTools_equidistant_channel, drawTools_equidistant_channel } from './tools/channel_equidistant'
export { DrawTools_Linear_Regression_channel, drawTools_linear_regression_channel } from './tools/channel_regression'
export {
  DrawTools_disjoint_chanel, drawTools_disjoint_chanel, DrawTools_flat_top_bottom, drawTools_flat_top_bottom,
} from './tools/channel_sloped'
export { content_img } from './tools/content_img'
export {
  DrawTools_doudleCurve, drawTools_doudleCurve, DrawTools_draw_curve, drawTools_draw_curve,
} from './tools/curves'
export { DrawTools_time_cycles, drawTools_time_cycles } from './tools/cycle_arcs'
export { DrawTools_cyclicLines_channel, drawTools_cyclicLines_channel } from './tools/cycle_lines'
export { sine_wave } from './tools/cycle_sine'
export { elliott } from './tools/elliott'
export { fibonacci_arc } from './tools/fibonacci_arc'
export { fibonacci_callback, fibonacci_extend } from './tools/fibonacci_callback'
export { fibonacci_channel } from './tools/fibonacci_channel'
export { fibonacci_circle } from './tools/fibonacci_circle'
export { fibonacci_fanshaped } from './tools/fibonacci_fanshaped'
export { fibonacci_spiral } from './tools/fibonacci_spiral'
export { fibonacci_time, fibonacci_trend_time } from './tools/fibonacci_time'
export { fibonacci_wedge } from './tools/fibonacci_wedge'
export { fibonaccifi_angle_line, getTextNumShowState } from './tools/fibonaccifi_angle_line'
export { form_head_shoulder } from './tools/form_head_shoulder'
export { form_abcd, form_saif, form_three_drive, form_xabcd } from './tools/form_ratios'
export { form_trigonometry } from './tools/form_trigonometry'
export { DrawTools_gann_box, drawTools_gann_box } from './tools/gann_box'
export { DrawTools_gann_fan, drawTools_gann_fan } from './tools/gann_fan'
export {
  DrawTools_gann_fixed_quare, DrawTools_gann_quare, drawTools_gann_quare, drawTools_gannFixedQuare,
} from './tools/gann_square'
export { DrawlTools_icon_model, webchart_drawlTools_icon_model, webchartEmojiGifRender } from './tools/icon'
export { DrawTools_kLineForecast, drawTools_kLineForecast } from './tools/kline_forecast'
export { DrawTools_measure, drawTools_measure } from './tools/measure'
export {
  AndrewsPitchforkTools, DrawTool_InsidePitchforkTools, DrawTool_ModifiedSchiffPichfork,
  DrawTools_AndrewsPitchfork_channel, drawTools_andrewsPitchfork_channel, drawTools_insidePitchforkTools,
  drawTools_modifiedSchiffPichfork, DrawTools_SchiffPichfork, drawTools_schiffPichfork,
} from './tools/pitchforks'
export {
  DrawTools_longPosition, drawTools_longPosition, DrawTools_shortPosition, drawTools_shortPosition,
} from './tools/positions'
export { price_forecast } from './tools/price_forecast'
export {
  DrawTools_price_range, drawTools_price_range, DrawTools_time_and_price_range, drawTools_time_and_price_range,
  DrawTools_time_range, drawTools_time_range,
} from './tools/ranges'
export {
  _webchart_getPanelStartY_bySet, _window_storage_map_key, Chart_DrawTools_common_channel,
} from './tools/shared/classTool'
export { infoIconList } from './tools/shared/infoBox'
export { getInfoByPoints } from './tools/shared/statistics'
export { createdEditText, removeEditText } from './tools/shared/textEditor'
export { drawTools_test_three_points_to_line, isXyOnTestThreePointsToLine } from './tools/testFigure'
export { volumn_distribution_chart } from './tools/volume_profile'
export { webChart_ZoomOutKLine, zoomIn } from './tools/zoomIn'
