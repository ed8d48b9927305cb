/** Codes that are stored in saved charts or sent in messages to the page, and a few other constants. */

export const webChartPanelType = { main: 0, w_child: 1, h_child: 2 } as const
export type PanelType = (typeof webChartPanelType)[keyof typeof webChartPanelType]

export const webChartWorkAreaType = { UNKNOWN: -1, DRAW_AREA: 0, X_AREA: 1, Y_AREA: 2 } as const
export type WorkAreaType = (typeof webChartWorkAreaType)[keyof typeof webChartWorkAreaType]

export const webChart_DrawObjStatus = {
  normal: 0,
  edit_ing: 1,
  new_one: 2,
  be_remove: 3,
  be_selected: 4,
  be_hover: 5,
} as const
export type DrawObjStatus = (typeof webChart_DrawObjStatus)[keyof typeof webChart_DrawObjStatus]

export const magnetType = { NONE: 0, WEAK: 1, STRONG: 2 } as const
export const adjustment = { NONE: 0, FORWARD: 1, BACKWARD: 2 } as const

export const webChart_KLineType = {
  BARCHART: 1,
  CANDLESTICKS: 2,
  LINECHART: 3,
  AREACHART: 4,
  VOLUMEFOOT: 5,
  TICKLINECHART: 6,
  INSTANTANEOUS: 7,
} as const

export const webChart_LineType = { SOLID: 1, DASHED: 2, DOTTED: 3, DASHED_DOT: 4, DASHED_DOT_DOT: 5 } as const
export const webChart_line_type = { solid: 1, dashed: 2 } as const
export const webChart_LineArrow = { NORMAL: 1, ARROW: 2, LENGTHEN: 3 } as const

export const webChart_WaveType = {
  SUPER_LOOP: 0,
  BIG_LOOP: 1,
  LOOP: 2,
  BIG: 3,
  MIDDLE: 4,
  SMALL: 5,
  FINE: 6,
  MICRO: 7,
  SUB_MICRO: 8,
} as const

export const webChart_TimeDisplayType = { YYYY_MM_DD_HH_MM_SS: '0000-00-00 00:00:00' } as const
export const webChart_ElementName = { LINE: 0 } as const
export const webChart_cuscor_type = { default: 'default', crosshair: 'crosshair' } as const

/** Which objects a panel hides. Hidden objects are neither painted nor hit. */
export const drawHideType = { NONE: 0, DRAW: 1, INDEX: 2, ORDER: 3, ALL: 4 } as const
export type DrawHideType = (typeof drawHideType)[keyof typeof drawHideType]

export const loadType = { first: 1, loadMore: 2, reload: 3 } as const
export type LoadType = (typeof loadType)[keyof typeof loadType]

/** Reasons why a chart is empty. */
export const noDataType = { none: 0, failed: 1, offline: 2, noBars: 3, unsupported: 4 } as const
export type NoDataType = (typeof noDataType)[keyof typeof noDataType]

export const fullScreenMode = { NONE: 0, VERTICAL: 1, HORIZONTAL: 2 } as const
export type FullScreenMode = (typeof fullScreenMode)[keyof typeof fullScreenMode]

/** Reasons why a drawing in progress has ended. */
export const drawOverType = { NORMAL: 0, ESC: 1, RIGHT_CLICK: 2, OTHER: 3 } as const
export type DrawOverType = (typeof drawOverType)[keyof typeof drawOverType]

/** Effect of a live tick: `UPDATE` changed the newest bar, `ADD` opened a new one. */
export const indexNewDataType = { UPDATE: 1, ADD: 2 } as const
export type IndexNewDataType = (typeof indexNewDataType)[keyof typeof indexNewDataType]

/** Messages from the engine to the page. Numbers that no code sends are reserved. */
export const webChart_msgType = {
  MOUSE_OVER: 0,
  HISTORY_DATA: 1,
  NEW_DATA: 2,
  TOOL_DRAW_OVER: 3,
  TOOL_DRAW_OBJ_SELECTED: 4,
  CLICK_BLANK_SPACE: 5,
  DISPLAY_TEXT_INPUT: 6,
  TOOL_DRAW_START: 7,
  TOOL_DRAW_OBJ_DBCLICK: 8,
  TOOL_DRAW_CUD: 9,
  PANEL_LOCK_CHANGE: 10,
  PANEL_HIDE_CHANGE: 11,
  TOGGLE_MOUSE_CROSS: 12,
  MOUSE_DOWN_IN_PANEL: 13,
  PANEL_CLOSE: 14,
  AREA_ZOOM: 15,
  SCROLL_TO_NEW: 16,
  RELOAD_DATA: 17,
  LOAD_ONE_KLINE: 18,
  KLINE_SEL_FINISH: 19,
  SHOW_EVENT_DIALOG: 20,
  HIDE_EVENT_DIALOG: 21,
  CALC_DRAWOBJ_ITEM: 22,
  TILE_CHANGE: 23,
  TOGGLE_FULL_SCREEN: 24,
  DRAW_ADD_POINT: 25,
  CROSS_AREA_DRAW: 26,
  CROSS_POSITION_CHANGE: 27,
  CHART_TOUCH_MOVE: 28,
  CALC_PROFILES_LIST: 29,
  CALC_PROFILES_LIST_TPO: 30,
  CALC_PROFILES_DELTA: 31,
  TOUCH_DRAW_OBJ: 32,
  CALC_FOOTPRINT: 33,
  DELETE_TOOL_TEMP: 34,
} as const
export type MsgType = (typeof webChart_msgType)[keyof typeof webChart_msgType]

/** State of a bar's data from the services. `request` means that it will be requested again in the next minute. */
export const pointState = { wait: -1, loading: 0, finish: 1, error: 2, request: 3 } as const

/** Types of events on the time axis. The negative codes are flags that hide all past or all future events. */
export const kLineEventType = {
  HIDE_HAPPENED: -2,
  HIDE_NOT_OCCURRED: -1,
  FINANCE: 0,
  SHARE_BONUS: 1,
  DISSOLVE: 2,
  REPORT: 3,
  NOTICE: 4,
} as const
export type KLineEventType = (typeof kLineEventType)[keyof typeof kLineEventType]

/** Units of periods, from short to long. */
export const peiodUnitType = { tick: -2, second: -1, min: 0, hour: 1, day: 2, week: 3, month: 4 } as const
export type PeriodUnit = (typeof peiodUnitType)[keyof typeof peiodUnitType]

/** Initial scroll position of a panel: the newest bar is 40 px left of the price axis. */
export const webchart_default_offsetX = -40
/** Top margin of a main panel's price axis in px. */
export const webchart_start_y = 8
export const webChart_panel_minHeight = 40
export const webChart_panel_hasAxis_minHeight = 80
/** Name of the server's own time zone in a symbol's trading hours. */
export const specialTimezone = 'velmarsh'
