/**
 * The engine's public interface: the page imports only this file (`app/main.ts` also imports `showOnPage.ts`). Contains
 * everything that the first candles need. The code of indicators and drawing tools follows later (`lazyModules.ts`).
 */
import './kline/area'
import './kline/bars'
import './kline/candlesticks'
import './kline/line'
import './kline/tickLine'
import './kline/varietyStack'

export { decimalsOf, getYaxisValue } from './axes/priceScale'
export {
  indexOnEndlessAxis,
  setToNewBtnDisplay,
  slotOnEndlessAxis,
  webChart_getTimeStampByXInPanel,
  webChart_getXInPanelByTimeStamp,
  webChart_SetMainPanelXOffset,
} from './axes/viewport'
export { findBarIndexByTime, webChart_GetDataAtBothEnds, webChart_GetPanelPoints } from './bars/barStore'
export { changeTimeBySpecialTimeZone, tryNeedMoreFutureTradingTimeInXAaxis } from './bars/futureSlots'
export { performAndRecord } from './history/appOperations'
export { _h_filterDifferentValue } from './history/differences'
export { HISTORY_EVENTS } from './history/entries'
export { webchart_history_center } from './history/log'
export { webChart_init } from './input/start'
export { webChart_CreateKLineDrawObj } from './kline/seriesObjects'
export {
  set_webchart_panel_newPriceData,
  type TickArray,
  transFormTickDataToObj,
  webChart_addNewPoint,
} from './live/ticks'
export { loadLazyModules } from './loadLazyModules'
export { findHandleAndTextBoxes } from './objects/dispatch'
export { _webchart_obj_copy, createNewDrawingObj, symbolIdentity } from './objects/drawObj'
export { webChart_TryNeedMoreData } from './objects/historyRequests'
export { webChart_CalcAllDrawObj, webChart_CalcAllIndexData } from './objects/indicatorResults'
export { indexModules } from './objects/kinds'
export { webChart_clearKLineEventList } from './objects/kLineEvents'
export { checkPeriodVisible, getPeriodListByCreateDrawObj } from './objects/periodVisibility'
export { selectObject, webChartUnselectedAll } from './objects/selection'
export {
  endPreview,
  isSameObject,
  isSameValue,
  isUserEditing,
  savedCopy,
  undoableState,
  withoutPreview,
} from './objects/transientState'
export { calcPoc, calcPocHandle, relativeVolumes } from './objects/valueArea'
export { getFillColorByLineColor } from './paint/colours'
export { _draw_round_rect } from './paint/primitives'
export { createIndicator, webChart_NewIndexType } from './panels/addIndicator'
export { webChart_addPoints } from './panels/barBatches'
export { webChart_CreatePanelParam } from './panels/boxes'
export {
  parseDecimals,
  webChart_PanelChangeName,
  webChart_PanelChangePrecision,
  webChart_PanelChangeStock,
} from './panels/changes'
export { webChart_ClearPointsInPanel } from './panels/clearing'
export { webChart_CopyDrawObj } from './panels/copyDrawing'
export { chooseTool, webChartCancelCurDrawing } from './panels/currentTool'
export { handleChangeWebchartTheme } from './panels/defaultStyle'
export {
  webChart_DeleteDrawIndex,
  webChart_DeleteGraph,
  webChart_DeletePanel,
  webchart_global_delete_indexObj,
} from './panels/deletion'
export { webchart_show_mainPanel_volumn } from './panels/footVolume'
export { webChart_ToggleFullScreen } from './panels/fullScreen'
export { applyIncomingObjects } from './panels/incomingObjects'
export { movePanelBorder, webChart_LayoutPanel } from './panels/layout'
export { webChart_SetEditLock, webChart_SetGraphHidden } from './panels/objectSwitches'
export { webChart_HasLoadFailed, webChart_ShowLoading, webChart_ShowNoData } from './panels/overlays'
export { type PanelStyle, viewFields, webChart_initPanelParamConfig } from './panels/panelParam'
export { loadEnginePictures } from './panels/pictures'
export { copyPriceScale, restorePriceScale } from './panels/priceScales'
export { webChart_InitDraw } from './panels/restoreObjects'
export {
  readTemplateStyle,
  repairPanelFields,
  webChart_GetPanelStyle,
  webChart_GetPanelSyncInfo,
} from './panels/storedPanel'
export {
  applyCurrentTheme,
  setWebchart_green_red_risefall,
  withCurrentTheme,
} from './panels/theme'
export { changeObject, changePanel, previewFields, replaceChartContent } from './panels/userEdits'
export { type FootprintBar, footprintData } from './profiles/footprintData'
export { reset_draw_top_left_hocl_text } from './render/crosshair'
export { webChart_refresh_now } from './render/frameLoop'
export { webchart_kLineJump_flash } from './render/jumpFlash'
export { _draw_top_left_hocl_text } from './render/legendValues'
export {
  delete_all_order_list,
  isOpenOrder,
  update_chart_order_list,
  update_chart_review_order_list,
} from './render/orders'
export { webChart_RedrawPanel } from './render/panelRedraw'
export { webChart_replayAddOnePoint, webChart_setReplayMode } from './replay/replayFeed'
export {
  _drawObjArray,
  engine,
  indexDataMap,
  panelPointsMap,
  webChart_OperateHabit,
  webChartPanelArray,
  webchartKLineDataMap,
} from './state/engine'
export {
  stackedPanelsOf,
  webChart_CreatePanelNameByPrefix,
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetMainPanelByPanel,
  webChart_GetObjByName,
  webChart_GetPanelParamByName,
} from './state/lookups'
export { webChart_registerMsgHandler } from './state/messages'
export { chart_order_list } from './state/orderLists'
export { plotHeight } from './state/plot'
export type {
  _PanelParam,
  ChartStock,
  DrawObj,
  KLinePoint,
  OrderRecord,
  SeriesValues,
  SessionHours,
  TopLeftTextItem,
} from './state/records'
export { type StockDetail, set_webchart_stock_detail_msg } from './state/stockDetail'
export { webChart_FrameParam, webchart_kLine_theme_options } from './state/themes'
export {
  type DeltaBar,
  type DeltaParams,
  type DeltaRequest,
  type DeltaSlot,
  deltaProfileOf,
  eventTimeList,
  type FootprintParams,
  type FootprintRequest,
  type PointState,
  type ProfileRangeItem,
  periodicProfileOf,
  type RangeListRequest,
  type RangeRequest,
  type RowLayout,
  rangeProfileOf,
  requestTimer,
  type TimePair,
  type TpoRows,
  type VolumeRows,
  volumnDistributionData,
} from './state/volumeProfiles'
export { displayedTime } from './time/axisText'
export { weekdayOf, yearOf } from './time/dates'
export { getPeriodDate, type PeriodDate } from './time/periodCodes'
export { addPeriods } from './time/periodSteps'
export { webChartSetTradingSession, webchartSetOriginTradingHourByTL } from './time/sessions'
export { instantOf, wallTime } from './time/zoneOffsets'
export { exchangeOffset, getTimeZoneByPanelName, getTimezoneOffset, utcOffsetList } from './time/zones'
export { webChart_addImage } from './tools/shared/addImage'
export { drawEndKind, finishDrawingObj } from './tools/shared/lifeCycle'
export {
  DecimalAdd,
  DecimalDiv,
  DecimalModulo,
  DecimalMul,
  DecimalPow,
  DecimalSub,
  exactDecimal,
} from './vocabulary/decimals'
export { embedLtr, embedRtl } from './vocabulary/directionMarks'
export {
  nonStyleOptionsOf,
  webChart_DrawToolOptions,
  webChart_DrawToolOptionsDefault,
  webChart_modifyDrawToolOption,
} from './vocabulary/drawToolOptions'
export { _webChart_getRandomKey, opacity_num } from './vocabulary/drawToolRows/shared'
export {
  type DrawOverType,
  drawOverType,
  loadType,
  type MsgType,
  type NoDataType,
  noDataType,
  pointState,
  webChart_LineType,
  webChart_msgType,
  webChartPanelType,
} from './vocabulary/enumerations'
export { defaultFootprint, type FootprintOptions, footprintLayout } from './vocabulary/footprintOptions'
export { numberRangeOf, webChart_IndexOptions, webChart_IndexOptionsDefault } from './vocabulary/indexOptions'
export {
  ApplyToList,
  type IndexLevelLine,
  type IndexOptionEntry,
  type OptionChoice,
  PeriodList,
} from './vocabulary/indexRows/shared'
export { page } from './vocabulary/page'
export { isIOS, isIosEnv } from './vocabulary/platform'
export { primaryColor } from './vocabulary/primaryColor'
export { getDrawObjTotalPointNum, tickDisabledTools } from './vocabulary/toolFacts'
export {
  drawInMainIndexList,
  isDrawType,
  isIndexType,
  isKLineDrawObj,
  tickIndicatorTypes,
  webChart_ToolType,
} from './vocabulary/toolTypes'
