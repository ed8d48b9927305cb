/**
 * The page-wide state of the engine. What is reassigned is a field of `engine`; lists and maps that only change in place
 * are constants of their own. `showOnPage.ts` shows all of it on the page under the same names.
 */
import { type FullScreenMode, fullScreenMode } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import type {
  _PanelParam,
  CrossMeasureStart,
  DrawObj,
  IndexData,
  KLinePoint,
  ObjSelAssist,
  OrderRecord,
  ParentBoxInfo,
  PointerPlace,
  SeriesValues,
} from './records'

/** Every panel in the order of creation. */
export const webChartPanelArray: _PanelParam[] = []

/** The box of each main panel, by the panel's name, in the order of creation. */
export const parentBoxInfoMap: Record<string, ParentBoxInfo> = {}

/** Every object on every chart. A later one is painted over an earlier one of its layer, and is found first by a finger. */
export const _drawObjArray: DrawObj[] = []

/** The bars of each main panel, by name, newest first. The app deletes entries itself. */
export const panelPointsMap: Record<string, KLinePoint[]> = {}

/** The bars of the symbols laid over a chart, by main panel and symbol id; one bar for each slot of the chart's own. */
export const panelSuperpositionPointsMap: Record<string, Record<string, KLinePoint[]>> = {}

/** What indicators have computed, and their hit shapes, by object name. */
export const indexDataMap: Record<string, IndexData> = {}
export const objSelAssistMap: Record<string, ObjSelAssist> = {}

/** The user's habits; the app fills them. With `kLineTime` 2 a bar is labelled and addressed by its end, else by its start. */
export const webChart_OperateHabit: { kLineTime?: number; dragTrading?: number } = {}

/**
 * The widest price axis of each chart so far, in px, by the main panel's name. The axis painter raises it and gives it to
 * every panel of the chart; 0 makes it measure the labels anew.
 */
export const _webchart_panel_maxYaxis_width: Record<string, number> = {}

/** What the legend shows of a chart's bars, by the name of the series object; the name outlives a renaming of the panel. */
export const webchartKLineDataMap: Record<string, { current_holcData?: SeriesValues }> = {}

interface EngineState {
  /** The chart container, the canvas over all panels for drawings in progress, and its context; set by the start-up. */
  _parentDiv: HTMLElement | null
  _displayCanvas: HTMLCanvasElement | null
  _displayCtx: CanvasRenderingContext2D | null
  /** Height of the main panel outside full screen; the app sets it from its settings. */
  webChart_mainPanelH: number
  /** Written by the full-screen switch alone. */
  _chartFullScreen: FullScreenMode
  /** Written by the theme switch alone. */
  global_webchart_is_darkTheme: boolean
  /** A redraw is wanted; anyone sets it, the frame loop clears it. */
  need_refresh: boolean
  /** The chart itself follows a finger; written by the touch pipeline. */
  is_mouse_draging: boolean
  /** The drawing in progress: set when a tool begins one, cleared when it ends or another tool is chosen. */
  _curDrawingObj: DrawObj | null
  /** The object held under the finger; written by the touch pipeline. */
  _curEditDrawObj: DrawObj | null
  /** The held object has moved under the finger; written by the touch pipeline. */
  webchart_current_editObj_isDrag: boolean
  _curDrawingToolType: number
  /** The pointer tool to fall back to. */
  _prevToolType: number
  /** What the icon picker chose; the next icon drawing takes it as its options. */
  _webchart_icon_model_item_select_options: Readonly<Record<string, unknown>> | null
  /** The view was moved from outside, so a drag under way must take a new reference point. */
  customXOffset: boolean
  /** The crosshair shows. */
  showCrossLine: boolean
  /** Where the crosshair was last drawn; written by the touch pipeline, null once the crosshair is gone. */
  webchartContainerAreaMouseMove_event: PointerPlace | null
  /** Where the crosshair's measure starts: whoever wants one sets it, the end of the touch clears it. */
  webchart_cross_draw_measure_startInfo: CrossMeasureStart | null
  /** The shift key of an attached keyboard is held; written by `input/shiftKey.ts`. */
  __shiftPressed: boolean
  /** Language code of the texts on the chart; the app sets it whenever the user's language changes. */
  webchart_current_lang: string
  /** ms by which the phone's clock is behind the market's, at least; the app writes it when a tick seems to come from the future. */
  clockLag: number
  /** The newest price is from before: its lines lose their colour. Written by the app. */
  hasOldPrice: boolean
  /** 0 off, 1 training, 2 exam; written by the replay switch. */
  webChart_ReplayMode: number
  /** What the last touch found. */
  _prev_selected_drawobj: DrawObj | null
  /** The drawing that was touched last, until a finger meets blank space. */
  _prevClickedDrawObjName: string | null
  /** What of the orders was touched: a held order's line, a past one's icon or its dashed line, the pinned order. */
  webchart_cur_select_orderLine_info: (OrderRecord & { readonly selectLineType: 1 | 2 | 3 }) | null
  webchart_cur_select_order_history_info: (OrderRecord & { readonly isOpen: boolean }) | null
  webchart_cur_select_order_history_openCloseLine_info: OrderRecord | null
  webchart_cur_select_fixedOrderTochart: OrderRecord | null
}

export const engine: EngineState = {
  _parentDiv: null,
  _displayCanvas: null,
  _displayCtx: null,
  webChart_mainPanelH: 300,
  _chartFullScreen: fullScreenMode.NONE,
  global_webchart_is_darkTheme: false,
  need_refresh: false,
  is_mouse_draging: false,
  _curDrawingObj: null,
  _curEditDrawObj: null,
  webchart_current_editObj_isDrag: false,
  _curDrawingToolType: webChart_ToolType.MOUSE,
  _prevToolType: webChart_ToolType.CROSSHAIR,
  _webchart_icon_model_item_select_options: null,
  customXOffset: false,
  showCrossLine: false,
  webchartContainerAreaMouseMove_event: null,
  webchart_cross_draw_measure_startInfo: null,
  __shiftPressed: false,
  webchart_current_lang: 'en',
  clockLag: 0,
  hasOldPrice: false,
  webChart_ReplayMode: 0,
  _prev_selected_drawobj: null,
  _prevClickedDrawObjName: null,
  webchart_cur_select_orderLine_info: null,
  webchart_cur_select_order_history_info: null,
  webchart_cur_select_order_history_openCloseLine_info: null,
  webchart_cur_select_fixedOrderTochart: null,
}
