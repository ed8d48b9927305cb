/**
 * State of the engine that the whole page shares. Variables that are reassigned are fields of `engine`. Lists and maps
 * that are only changed in place are exported constants. `showOnPage.ts` puts both on `window` under the same names.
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
  PointerPosition,
  SeriesValues,
} from './records'

/**
 * Creates a record whose keys are names from saved charts. It has no prototype: otherwise, it would have an entry
 * "constructor" from the start, and a change of its entry "__proto__" would change every object of the page.
 */
export const createNameMap = <Value>(): Record<string, Value> => Object.create(null)

/** All panels in the order of their creation. */
export const webChartPanelArray: _PanelParam[] = []

/** The boxes of the main panels by panel name. */
export const parentBoxInfoMap = createNameMap<ParentBoxInfo>()

/**
 * All drawings, indicators and other objects of all charts. A later object is painted over an earlier one of the same
 * layer, and a hit test finds it first.
 */
export const _drawObjArray: DrawObj[] = []

/** The bars of each main panel by panel name, newest first. */
export const panelPointsMap = createNameMap<KLinePoint[]>()

/**
 * The bars of overlaid symbols by main panel and symbol id. Each series has one bar for every slot of the chart's own
 * series.
 */
export const panelSuperpositionPointsMap = createNameMap<Record<string, KLinePoint[]>>()

/** Results of indicators by object name. `objSelAssistMap` has the shapes of the indicators for hit tests. */
export const indexDataMap = createNameMap<IndexData>()
export const objSelAssistMap = createNameMap<ObjSelAssist>()

/**
 * The user's settings for charts. With `kLineTime` 2, which the page writes, a bar is labelled with the end time of its
 * slot, otherwise with the start time. Only hosts write `dragTrading` (see `render/orderTouch.ts`).
 */
export const webChart_OperateHabit: { kLineTime?: number; dragTrading?: number } = {}

/**
 * The widest price axis of each chart so far, in px, by the name of the main panel. `render/axisWidth.ts` raises
 * the width and applies it to every panel of the chart. To measure the labels again, set this width and the main
 * panel's `y_axis.width` to 0.
 */
export const _webchart_panel_maxYaxis_width = createNameMap<number>()

/**
 * The legend's texts for the bar under the crosshair, or for the newest visible bar, by the name of the chart's series
 * object. That name stays the same when the panel is renamed.
 */
export const webchartKLineDataMap = createNameMap<{ current_holcData?: SeriesValues }>()

class EngineState {
  /** The chart container, the display canvas over all panels, and its context. Set when the engine starts. */
  _parentDiv: HTMLElement | null = null
  _displayCanvas: HTMLCanvasElement | null = null
  _displayCtx: CanvasRenderingContext2D | null = null
  /** Height of the main panel outside full screen. The page sets it from its settings. */
  webChart_mainPanelH: number = 300
  /** Written only by the full-screen switch. */
  _chartFullScreen: FullScreenMode = fullScreenMode.NONE
  /** Written only by the theme switch. */
  global_webchart_is_darkTheme: boolean = false
  /**
   * Requests a redraw by the frame loop, which clears this field. Any module may set it. `render/frameLoop.ts` adds
   * a setter, which starts the loop.
   */
  need_refresh: boolean = false
  /** Whether the user is scrolling the chart. Written by `input/`, which also sets `need_refresh` to start the loop. */
  is_mouse_draging: boolean = false
  /** The drawing in progress: set when the user begins one, cleared when it is finished or another tool is selected. */
  _curDrawingObj: DrawObj | null = null
  /** The object that the user is dragging or has touched to drag. Written by `input/`. */
  _curEditDrawObj: DrawObj | null = null
  /** Whether the dragged object (`_curEditDrawObj`) has already moved. Written by `input/`. */
  webchart_current_editObj_isDrag: boolean = false
  _curDrawingToolType: number = webChart_ToolType.MOUSE
  /** The tool to return to after a drawing tool. Only hosts change it. */
  _prevToolType: number = webChart_ToolType.CROSSHAIR
  /** The picture that is selected in the icon picker, as options for the next icon drawing. */
  _webchart_icon_model_item_select_options: Readonly<Record<string, unknown>> | null = null
  /** Set when code, not the user, scrolls the chart. A drag in progress then continues from the new position. */
  customXOffset: boolean = false
  /** Whether the crosshair is visible. */
  showCrossLine: boolean = false
  /** Position of the crosshair, null while it is hidden. Set by `input/`, cleared by `render/crosshair.ts`. */
  webchartContainerAreaMouseMove_event: PointerPosition | null = null
  /** Start of a measurement with the crosshair. Only hosts begin one. Cleared at the end of the touch. */
  webchart_cross_draw_measure_startInfo: CrossMeasureStart | null = null
  /** Whether the shift key of an attached keyboard is pressed. Written by `input/shiftKey.ts`. */
  __shiftPressed: boolean = false
  /** Language code of the texts on the chart. The page sets it whenever the user's language changes. */
  webchart_current_lang: string = 'en'
  /**
   * The phone's clock is at least this many ms behind the market's. The page raises the value when the time of
   * a tick is in the future.
   */
  clockLag: number = 0
  /** Whether the newest price is stale. The price lines are then grey. Written by the page. */
  isPriceStale: boolean = false
  /** 0 live, 1 training, 2 exam. Set by `webChart_setReplayMode`. */
  webChart_ReplayMode: number = 0
  /** The object that the last touch has hit, such as a drawing or an event marker. */
  _prev_selected_drawobj: DrawObj | null = null
  /** Name of the drawing that was touched last. Null after a touch that hit no object. */
  _prevClickedDrawObjName: string | null = null
  /**
   * What the last touch has hit, with one field for each part of an order: the line of an open order, the icon of a
   * closed order, the dashed line of a closed order, and the pinned order. Only hosts pin orders.
   */
  webchart_cur_select_orderLine_info: (OrderRecord & { readonly selectLineType: 1 | 2 | 3 }) | null = null
  webchart_cur_select_order_history_info: (OrderRecord & { readonly isOpen: boolean }) | null = null
  webchart_cur_select_order_history_openCloseLine_info: OrderRecord | null = null
  webchart_cur_select_fixedOrderTochart: OrderRecord | null = null
}

export const engine = new EngineState()
