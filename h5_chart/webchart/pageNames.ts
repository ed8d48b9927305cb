/**
 * The names that the engine puts on `window` when it starts, for hosts, the debug console and tests. `showOnPage.ts`
 * also puts the engine's state there. `lazyModules.ts` lists the names that are added later.
 */
// biome-ignore-all format: with one name per line, the order of the layers would be hard to see
// biome-ignore-all assist/source/organizeImports: the modules are in the order of the layers

// Codes, defaults and texts
export { DecimalAdd, DecimalDiv, DecimalModulo, DecimalMul, DecimalPow, DecimalSub } from './vocabulary/decimals'
export {
  webChart_DrawToolOptions, webChart_DrawToolOptionsDefault, webChart_modifyDrawToolOption,
} from './vocabulary/drawToolOptions'
export {
  _webChart_getRandomKey, barsPatternMode, baseSetting, defaultFillColor, defaultLineColor, fibonacci_lineList,
  infoPosition, opacity_num, textPosition, tool_style_text, webChart_ToolType_custom_point_styles,
} from './vocabulary/drawToolRows/shared'
export {
  adjustment, drawHideType, drawOverType, fullScreenMode, indexNewDataType, kLineEventType, loadType, magnetType,
  peiodUnitType, pointState, specialTimezone, webChart_cuscor_type, webchart_default_offsetX, webChart_DrawObjStatus,
  webChart_ElementName, webChart_KLineType, webChart_line_type, webChart_LineArrow, webChart_LineType,
  webChart_msgType, webChart_panel_hasAxis_minHeight, webChart_panel_minHeight, webchart_start_y,
  webChart_TimeDisplayType, webChart_WaveType, webChartPanelType, webChartWorkAreaType,
} from './vocabulary/enumerations'
export { getOptionByValue, webChart_IndexOptions, webChart_IndexOptionsDefault } from './vocabulary/indexOptions'
export { candle_configuration, zigzag_compilation } from './vocabulary/indexRows/patterns'
export {
  ApplyToList, CalModeList, CheckHistoryList, digitsType, PeriodList, PriceField, QualityList,
} from './vocabulary/indexRows/shared'
export {
  webchart_full_svg, webchart_loading_svg, webchart_svg_arrow_left, webchart_svg_arrow_right, webchart_tailor_svg,
  webchart_toggleFull_svg, webchart_toNew_svg, yaxis_reset_svg,
} from './vocabulary/interfacePictures'
export { isIOS, isIosEnv, webchart_emoji_base_url } from './vocabulary/platform'
export { applyToEnum } from './vocabulary/priceSource'
export { primaryColor } from './vocabulary/primaryColor'
export {
  webchart_getChartLangStr, webchart_orderType_label, webchart_orderType_map, webchart_stop_calculation,
  webchart_symbolTypeList,
} from './vocabulary/symbolTexts'
export {
  webchart_lang_12_MonthMap, webchart_lang_ar, webchart_lang_cn, webchart_lang_en, webchart_lang_es, webchart_lang_fr,
  webchart_lang_id, webchart_lang_it, webChart_lang_jp, webChart_lang_ko, webchart_lang_ms, webChart_lang_pt,
  webchart_lang_ru, webchart_lang_th, webchart_lang_tr, webchart_lang_tw, webchart_lang_vi, webchart_timeFormat_type,
  weekStrList,
} from './vocabulary/timeTexts'
export {
  alwaysVisibleList, anchorUnlimitedList, getDrawObjTotalPointNum, webchart_intersect_allPanel_tools,
  webchart_needDragMsg_in_xaxis_tools, webchart_needDragMsg_in_yaxis_tools,
} from './vocabulary/toolFacts'
export {
  drawInMainIndexList, getIsElliott, isDrawType, isFixedTool, isIndexType, isKLineDrawObj, isKLineEvent,
  isSuperposition, webchart_all_chartIndex_Type, webChart_ToolType,
} from './vocabulary/toolTypes'
export {
  webchart_getkLineWidth_by_rateLevel, webchart_rateLevel_origin_range, webchart_rateLevel_range,
} from './vocabulary/zoomLevels'

// State
export { webchartGetPixelRatio, webchartSetCanvasPixelRatio } from './state/canvas'
export {
  _drawObjArray, _webchart_panel_maxYaxis_width, indexDataMap, objSelAssistMap, panelPointsMap,
  panelSuperpositionPointsMap, parentBoxInfoMap, webChart_OperateHabit, webchartKLineDataMap, webChartPanelArray,
} from './state/engine'
export {
  getwebchartCurrentStockMainPanel, webChart_CreatePanelNameByPrefix, webChart_GetAllDrawIndexFromPanel,
  webChart_GetMainPanelByPanel, webChart_GetObjByName, webChart_GetPanelParamByName,
} from './state/lookups'
export { msgHandlerMap, webChart_registerMsgHandler, webChart_sendMsg } from './state/messages'
export {
  chart_order_list, chart_order_review_list, get_orderlist_by_symbol, getWebchartOrderList, upload_order_item,
  upload_review_order_item,
} from './state/orderLists'
export {
  get_webchart_stock_detail_msg, set_webchart_stock_detail_msg, webchart_check_stock_isSymbolType,
  webchart_getStockUnit_byPanel, webchart_stock_detail_msg,
} from './state/stockDetail'
export {
  webChart_FrameParam, webchart_green_color, webchart_kLine_theme_options, webchart_red_color,
} from './state/themes'
export { eventTimeList, requestTimer, volumnDistributionData } from './state/volumeProfiles'

// Time
export { axisX_time_text_format } from './time/axisText'
export {
  convertToTimezone, getRangesWithDST, getTimeRangesBetween, getTimestampFromDateInTimezone, getTimeString,
  parseTimeByTimeZone,
} from './time/calendar'
export { getCustomPeriodStatus, getPeriodDate, parseTimeString, periodTypeList } from './time/periodCodes'
export {
  _conversionTradingSession, checkDiffMinutesWidthZone, minutesToTime, timeToMinutes, webChartChangeUtc,
  webchartSetOriginTradingHourByTL, webChartSetTradingSession,
} from './time/sessions'
export { webchart_timeFormat_by_lang } from './time/timeTexts'
export {
  addDaysToDate, convertToTimestamp, formatTimezoneOffset, getTimeZoneByPanelName, getTimezoneOffset, getTimezoneType,
  getVelmarshTimezoneOffset, parseUtcTimestampWithOffset, TimezoneOffset, utcOffsetList,
} from './time/zones'

// Bars
export {
  getElement, getElementArrayByIndex, getElementsFrom, getFirstElementIdx, getLastElementIdx, getPointObj,
  webChart_GetDataAtBothEnds, webChart_GetPanelParamKLineTypeByPanelName, webChart_GetPanelPoints,
  webChart_GetSuperpositionPoints,
} from './bars/barStore'
export {
  changeTimeBySpecialTimeZone, getLongXstandTradingTime4Future, getTimestampInPanel, reCreatedFutureTradingByTickTime,
  tryNeedMoreFutureTradingTimeInXAaxis,
} from './bars/futureSlots'
export { _set_panel_default_newPrice_options } from './bars/lastPrice'
export { webChart_addNewSuperpositionPoints, webChart_addSuperpositionPoints } from './bars/overlaySeries'

// Axes: conversions between time, index, price and pixels
export { getActualYByMagnet } from './axes/magnet'
export { webChart_GetPanelParamByCoordinate } from './axes/panelAt'
export {
  _reCalcCurDisplayParam, _reCalcCurDisplayParam_origin, _webchart_get_yaxis_blankspace, getNewYaxisPriceAround,
  getValueByY, getYaxisValue,
} from './axes/priceScale'
export {
  commom_getElementByX, getElementByX, getNeedSyncPanelArray, getXaxisIdx, getXValueByIdx, limitPanelParamXOffset,
  setToNewBtnDisplay, webChart_ChangePanelDisplayArea, webChart_ChangePanelRateLevel, webChart_ChangePanelSize,
  webChart_EndChangeElemntPos, webChart_getTimeStampByXInPanel, webChart_getXInPanelByTimeStamp,
  webChart_SetMainPanelXOffset,
} from './axes/viewport'

// Painting
export { drawPriceInYAxis, drawTimeInXAxis } from './paint/axisTags'
export {
  colorFrom16toRgba, getFillColorByLineColor, getFontColorByBgColor, hex2rgb, webchart_getColorOpacity,
  webchartAllColorChangeToRgba,
} from './paint/colours'
export { changeOnePoint, editGraph } from './paint/dragStep'
export { getLineSegIntersection, getPointOfIntersection, isPointInPolygon, isPointInPolygon3 } from './paint/geometry'
export {
  _check_isMouseOnLine, isMouseIn, isMouseInArc, isMouseInEllipse, isMouseOnLine, isMouseOnRect, keyPointSize,
  webchart_isPointOnArc, webchart_isPointOnArcLine, webchart_isPointOnEllipseArc,
} from './paint/hit'
export { setLineStyle } from './paint/lineStyle'
export {
  _draw_all_inflextion_point, _draw_dashed, _draw_round_rect, _draw_single_inflection_point, _draw_text,
  calcNumInDashed, defaultPointColor, drawChangeColorSvg, drawLineArrow, PatternTextColor,
} from './paint/primitives'

// Objects on the chart
export { drawTools, drawToolsInEditMode, webchart_drawg_tool_axisMsg } from './objects/dispatch'
export {
  _webchart_obj_copy, convertDisplayXy2PanelIdxPrice, convertPanelIdxPrice2PanelXy, createNewDrawingObj,
  isDrawObjVisible, verticalLineNeedDraw,
} from './objects/drawObj'
export { webChart_TryNeedMoreData, webChart_TryNeedMoreSuperpositionData } from './objects/historyRequests'
export {
  getCurExistMouseSelectedDrawObj, getMouseInDrawObj, isMouseInSomeObj, isXyInPanelDrawArea,
  judgeIsMouseInSomeDrawObj, judgeIsMouseInSomeIndexObj, webChartGetObjByXy,
} from './objects/hitTest'
export {
  getDigitsType, getStyleFromIndexObj, getValueByType, getValueFromIndexObj, getValueFromIndexObjByString,
  getWebchartYaxisthItem, simplePoint,
} from './objects/indicatorOptions'
export {
  isIndexNeedDraw, parseFloatDigits, shock_cache_data_begin, shock_cache_data_end, webChart_CalcAllDrawObj,
  webChart_CalcAllIndexData, webChart_CalcDrawObj, webChart_CalcIndexData, webChart_ClearIndexData,
} from './objects/indicatorResults'
export { calcDrawNewData, calcIndexNewData, drawIndexs } from './objects/indicatorUpdates'
export {
  kLineEventMap, webChart_addKLineEventList, webChart_clearKLineEventList, webChart_getKLineEventList,
} from './objects/kLineEvents'
export {
  checkPeriodVisible, compatiblePeriodListWithSyncDrawing, getPeriodListByCreateDrawObj, visiblePeriod,
} from './objects/periodVisibility'
export { webChartUnselectedAll } from './objects/selection'
export { checkPanelIsTick, checkPeriodDrawInPanel } from './objects/tickPeriod'
export { _tool_drawData_cache, webchart_clearToolDrawData } from './objects/toolCache'
export { calcPoc, calcPocHandle } from './objects/valueArea'

// Rendering of charts
export { getYaxisTextByprecision, webchart_changePanel_yAxisWidth } from './render/axisWidth'
export { changeBtnPosition } from './render/boxButtons'
export { setCanvasWidthAndHeight } from './render/coverCanvas'
export {
  _draw_cross_tip_text, _drawCrossLine, draw_webchart_cross_draw_measure, reset_draw_top_left_hocl_text,
  webChart_clearCrossLine,
} from './render/crosshair'
export { clearOuterAreaOfPanel } from './render/displayCanvas'
export {
  drawAnimation, webChart_refresh_now, webChartRefreshAll, webChartRefreshPanelAndChild,
} from './render/frameLoop'
export { webchart_kLineJump_flash } from './render/jumpFlash'
export { _draw_top_left_hocl_text, webchart_calcCurrentMouseItemValue } from './render/legendValues'
export { webchart_drawTimeMsg_in_xaxis, webchart_horizontalLine_text_in_yaxis } from './render/objectTags'
export {
  delete_all_order_list, getList, isLimit, renderLineText, update_chart_order_list, update_chart_review_order_list,
  webchart_cur_select_orderLineType, webchart_drawOrderInPanel_instance, webchart_orderLineType_priceKeyMap,
} from './render/orders'
export { _drawElementInPanel, webChart_RedrawPanel } from './render/panelRedraw'
export { _drawYaxisInPanel } from './render/priceAxis'
export { draw_timeDivisionLine, webchart_show_panel_coordLine } from './render/periodSeparators'
export { _set_mainPanel_some_default_options } from './render/styleDefaults'
export { _drawXaxisInPanel } from './render/timeAxis'

// The undo log
export { webChart_RecordOperationType, webChartRecordNewOperation } from './history/changeHook'
export { _h_filterDifferentValue, _h_isSameObj } from './history/differences'
export { HISTORY_EVENTS } from './history/entries'
export { webchart_history_center } from './history/log'
export { estimateMemorySize } from './history/memorySize'

// Panels and their buttons
export { createIndicator, webChart_NewIndexType } from './panels/addIndicator'
export { createChartOperateEle } from './panels/boxControls'
export { calcInitialRect, webChart_CreatePanelParam, webChart_UpdatePanelOrder } from './panels/boxes'
export { webChart_PanelChangeName, webChart_PanelChangePrecision, webChart_PanelChangeStock } from './panels/changes'
export { webChart_ClearPointsInPanel } from './panels/clearing'
export { webChart_CopyDrawObj } from './panels/copyDrawing'
export { webchart_set_cursor, webChart_SetCurrentToolType, webChartCancelCurDrawing } from './panels/currentTool'
export { handleChangeWebchartTheme, webchart_set_default_styles } from './panels/defaultStyle'
export {
  webChart_DeleteDrawIndex, webChart_DeleteGraph, webChart_DeletePanel, webChart_DeleteTargetPanel,
  webchart_global_delete_indexObj,
} from './panels/deletion'
export { webchart_show_mainPanel_volumn } from './panels/footVolume'
export { BecauseCanvasElementSizeChange, webChart_ToggleFullScreen } from './panels/fullScreen'
export { webChart_addPoints } from './panels/barBatches'
export { createAssistPanel, createYAxisPanel, webChart_LayoutPanel } from './panels/layout'
export { webChart_SetEditLock, webChart_SetGraphHidden } from './panels/objectSwitches'
export { webChart_ShowLoading, webChart_ShowNoData, webChart_ShowSource } from './panels/overlays'
export { notNeedSyncKey, webChart_initPanelParamConfig } from './panels/panelParam'
export { tailorImg } from './panels/pictures'
export { webChart_InitDraw } from './panels/restoreObjects'
export { webChart_ScrollToNewKLine } from './panels/scrollToNew'
export { instance, webChartRedo, webchartSnapshotReset, webChartUndo } from './panels/snapshots'
export { webChart_GetPanelStyle, webChart_GetPanelSyncInfo } from './panels/storedPanel'
export {
  change_webchart_targetPanel_greenRedRiseFall, set_webchartBackground_logoColor_textColor,
  setWebchart_green_red_risefall, webchart_set_logoColor,
} from './panels/theme'

// Live ticks
export { set_webchart_panel_newPriceData, transFormTickDataToObj, webChart_addNewPoint } from './live/ticks'

// The replay
export {
  panelPointsReviewMap, webChart_replayAddOnePoint, webChart_setPanelReviewPoints, webChart_setReplayMode,
} from './replay/replayFeed'

// Bar displays, such as candles or a line
export { webchart_kLine_polygonalLine_area } from './kline/area'
export { webchart_kLine_barsChart } from './kline/bars'
export { webchart_kLine_candlesticks } from './kline/candlesticks'
export {
  _getKLine_default_theme_option, _kLine_set_cursor_point, _kLineXaxisPointWithItemWidth, kline_isMouseInTargetPoint,
  webchart_kLine_draw_common,
} from './kline/common'
export { webchart_kLine_polygonalLine } from './kline/line'
export { webchart_kLine_line_draw_fn } from './kline/polyline'
export {
  _common_getRight_timestamp, webChart_CreateKLineDrawObj, webChart_CreateKLineEventDrawObj,
  webChart_CreateSuperpositionObj,
} from './kline/seriesObjects'
export { webchart_kline_tickLine } from './kline/tickLine'
export { special_index_varietyStack } from './kline/varietyStack'

// Drawing tools
export { webChart_addImage } from './tools/shared/addImage'
export {
  addNewPointAndJudgeIfDrawOver, dotToolsPointIsDrawingObj, finishCreateDrawObjExtraOperation, finishDrawingObj,
  finishEditDrawObj, setDrawingLastPoint,
} from './tools/shared/lifeCycle'

// Engine start and touch
export { webChart_DeleteEraserInDrawObj } from './input/eraser'
export { closeMiniWindow, createMiniWindow, updateMiniWindow } from './input/miniWindow'
export { getCookieValue, webChart_init, webChartInit } from './input/start'
export { MouseEventHandler } from './input/touch'
