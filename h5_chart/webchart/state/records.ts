/**
 * Plain records of the engine. They are stored with a chart, passed to the page and shared by reference: a lookup
 * returns the stored record itself. Field names are part of the stored format, even misspelled ones.
 */
import type { DrawHideType, DrawObjStatus, NoDataType, PanelType, PeriodUnit } from '../vocabulary/enumerations'
import type { FootprintOptions } from '../vocabulary/footprintOptions'

/** One bar. Its index in a series, which is sorted newest first, is called its x index. */
export interface KLinePoint {
  /** Start and end of the bar's slot in ms. The end is exclusive. */
  t: number
  te: number
  o: number
  h: number
  l: number
  c: number
  v: number
  /** Turnover. Loaded bars have it in both `a` and `to`, bars made from ticks only in `a`. */
  a?: number
  to?: number
  /** Change since the previous close, absolute and as a ratio. */
  cha: number
  char: number
  /**
   * For the newest bar only. Ticks contain the volume and turnover of the whole trading day, and these fields convert
   * them to those of the bar (see `liveBar.ts`).
   */
  lastVol?: number
  lastTurnOver?: number
  /**
   * 0 while the bar contains only virtual ticks, which the price feed marks with type 0. Any other value, or none,
   * means that the bar has a real price.
   */
  type?: number
  /**
   * The volume and turnover of this bar include trades up to the day that contains this time. In the Tick period, ticks
   * before this time are ignored.
   */
  endDay?: number
  buy?: number
  sell?: number
  aggCount?: number
  /** Direction of the last tick: 1 up, -1 down, 0 unchanged. */
  state?: number
  /** Whether this is the oldest bar that exists for the symbol. */
  isFirst?: boolean
}

/** A visible bar `e` and its x index `x`. */
export interface VisibleBar {
  readonly e: KLinePoint
  readonly x: number
}

/** Time range of one slot of the time axis, in ms. */
export interface TimeSlot {
  s: number
  e: number
}

/** Opening and closing time as HHMM integers. 2400 is midnight at the end of the day. */
export interface SessionHours {
  open: number
  close: number
}

/** The trading sessions of each weekday, beginning with Sunday. */
export type TradingWeek = readonly (readonly SessionHours[])[]

/** Weekly trading hours of a symbol. Each list has one entry per weekday, beginning with Sunday. */
export interface TradingSession {
  ori_array: SessionHours[][]
  pricing?: SessionHours[][]
  /**
   * Offset of the exchange from UTC in hours, without summer time. For an exchange in the server's time zone, the
   * offset may include summer time.
   */
  utc: number
  /** The same sessions in the user's time zone. */
  array: SessionHours[][]
  otherarray: SessionHours[][]
  timezone: string
  dst: boolean
  sumer_winter_time: SummerWinterTable
  /**
   * Only if trading days cross midnight: the sessions in a virtual time zone, in which each trading
   * day is one calendar day.
   */
  origin_trading_hour?: SessionHours[][]
  trading_across_status?: boolean
  /** Hours by which the virtual time zone is ahead of the exchange. */
  zoneDiff?: number
}

/** Ranges of summer and winter time by calendar year: [start, end] in ms. */
export type SummerWinterTable = Record<string, { summer: [number, number][]; winter: [number, number][] }>

export interface LineStyle {
  lineWidth: number
  lineColor: string
  lineStyle: number
}

/** Colours of one chart. */
export interface ThemeOption {
  type: number | ''
  label: string
  backgroundColor: string
  coordGridLineColor: string
  foregroundColor: string
  axisColor: string
  timeDivisionLineColor: string
  riseFrameColor: string
  riseSolidColor: string
  fallFrameColor: string
  fallSolidColor: string
  lineColor: string
  crossTipBackground: string
  crossTipTextColor: string
  crossLineColor: string
  /**
   * The user's theme that this one has replaced because the page has switched between light and dark mode. The saved
   * chart keeps the user's theme.
   */
  replacedTheme?: ThemeOption
}

export interface XAxis {
  visibility: boolean
  height: number
  fontFamily: string
  fontSize: string
  fontColor: string
  /** Gap between a tick mark and its label in px. */
  font_y_offset: number
  format: string
  wLine: number
  clrLine: string
  /** Length of a tick mark in px. */
  hPtTag: number
  start_x: number
}

export interface YAxis {
  visibility: boolean
  width: number
  fontFamily: string
  fontSize: string
  fontColor: string
  /** Gap between a tick mark and its label in px. */
  font_x_offset: number
  wLine: number
  clrLine: string
  /** Length of a tick mark in px. */
  wPtTag: number
  start_y: number
  /** Prices at the top and bottom of the plot when the scale was last fitted, without vertical scrolling. */
  idx0_value: number
  idxBottom_value?: number
  /**
   * Despite its name, true means that the scale adapts to the visible bars. False means that the user has dragged the
   * scale, and it no longer adapts.
   */
  fixed: boolean
  /** Whether the scale has been fitted to the bars. Unless it adapts (`fixed`), it is then kept. */
  calc_value_finish: boolean
  /** The plot height in px for which the current price step of the grid was computed. */
  fitted_height?: number
  /** Decimals of the prices on this panel. */
  precision: number
  topBottomBlankSpace: number
}

/** The latest price of the chart's symbol, for the price lines. */
type LastPrice = Partial<TickData> & { te?: number | null }

/** One tick of the price feed. `TickRecord` of the page explains the values. */
export interface TickData {
  symbolId: string
  /** Previous close. */
  pc: number
  /** Ask and bid price. */
  sell: number
  buy: number
  /** Open, high and low of the day. `c` is the last price. */
  o: number
  c: number
  h: number
  l: number
  /** Spread. */
  dist: number
  cha: number
  char: number
  timezone: unknown
  precision: number
  /** Volume and turnover of the day so far. */
  v: number
  a: number
  /** 0 for a virtual tick, 1 for a real one. */
  type: number
  appVersion: string
  /** Volume and turnover of this tick alone. */
  tickVol: number
  tickTurnOver: unknown
  t: number
  /** Whether the tick is from the break after the newest bar, which may not contain its price. */
  isInBreak?: boolean
}

/** The fields of the page's symbol record that the engine reads. */
export interface ChartStock {
  symbolId: string
  [field: string]: unknown
}

interface ZoomView {
  panelName: string
  rateLevel: number
  xOffset: number
  yMaxPrice: number
  yMinPrice: number
  fixed: boolean
}

/**
 * A main panel with the bars of a symbol, a sub-panel below it, or an additional price axis. Field names and default
 * values are stored with saved charts.
 */
export interface _PanelParam {
  name: string
  /** The user's offset from UTC in hours. */
  cur_utc: number
  /**
   * Scroll position: distance in px from the right edge of the plot to the centre of the newest bar. Positive if this
   * bar is to the right of the edge. `xOffset_prev` is the position at the start of the current drag.
   */
  xOffset: number
  xOffset_prev: number
  /** Distance in px by which the user has moved the prices down. Always 0 while the price scale adapts. */
  yOffset: number
  yOffset_prev: number
  /** Top left corner: `x` and `y` in the chart container, `relativeX` and `relativeY` in the panel's box. */
  x: number
  y: number
  relativeX: number
  relativeY: number
  width: number
  height: number
  /** Zoom level, from 0 (narrowest bars) to 90. */
  rateLevel: number
  period: string
  /** Width of a slot, and of a bar's body, in px. */
  wItem: number
  wItemRect: number
  /** Height of a grid cell in px, and its price step. */
  hItemFixed: number
  vItemFixed: number
  gird_color: string
  gird_width: number
  gird_line_style: number
  gird_line_item_width: number
  gird_line_item_distance: number
  /** A code of `webChart_KLineType`, or -1 for panels without a series. */
  k_line_type: number
  /** Number of bars in a batch of older bars. */
  num_per_page: number
  /** x indexes of the right-most and the left-most visible slot. Written by every redraw. */
  first_element_idx: number
  last_element_idx: number
  /** Main panels only: the sub-panels and additional price axes. */
  child: _PanelParam[]
  /** Name of the main panel. Empty for a main panel. */
  belong: string
  _yCurTopPixel: number
  _yCurTopValue: number
  /** The y position of the lowest grid row in panel pixels, and its price. All prices are converted from there. */
  _yCurBottomPixel?: number
  _yCurBottomValue?: number
  _yMaxPrice?: number
  _yMinPrice?: number
  adjustment: number
  draw_edit_lock: boolean
  hide_type: DrawHideType
  magnet_type: number
  /** Whether a drawing tool stays active after a drawing is finished. */
  continuousDraw: boolean
  /** The views before each use of the zoom tool, to which the user can return. */
  zoomInList: ZoomView[]
  /** Types of events that the event markers show: codes of `kLineEventType`. */
  kLineEvent: number[]
  x_axis: XAxis
  y_axis: YAxis
  axisXY_rightBottom_cross_visibility: boolean
  calendar_visibility: boolean
  timeDivisionLine_visibility: boolean
  volume_visibility: boolean
  coodGrid_visibility: boolean
  buyPriceLine_visibility: boolean
  sellPriceLine_visibility: boolean
  newPrice_visibility: boolean
  kLine_finish_time_visibility: boolean
  timeDivisionLineStyle: Omit<LineStyle, 'lineColor'>
  /** Factor for the visible price range, which grows with a drag down on the price axis. 1 is the automatic range. */
  _y_scale_ratio: number
  _crossLine: LineStyle
  _open_position: LineStyle
  _stop_profit_position: LineStyle
  _stop_loss_position: LineStyle
  _buyPrice_line: LineStyle
  _sellPrice_line: LineStyle
  _closePrice_line: LineStyle
  _rise_and_fall_visibility: boolean
  _position_information_visibility: boolean
  _history_trade_visibility: boolean
  _themeOption: ThemeOption
  _newPrice_obj: LastPrice
  trading_session: TradingSession
  /**
   * Number of bars that ticks or a replay have added since `tryNeedMoreFutureTradingTimeInXAaxis` last
   * computed the future slots.
   */
  new_data_count: number
  /** Start of the newest bar at the last batch of bars. The time axis uses it while the chart has no bars. */
  idx0_timestamp: number
  x_stand_idx0: number
  /** The slot of the newest bar, followed by the future slots. */
  x_stand_array: TimeSlot[]
  _tick_buyPrice_line: LineStyle
  _tick_sellPrice_line: LineStyle
  _tick_closePrice_line: LineStyle
  tickBuyPriceLine_visibility: boolean
  tickSellPriceLine_visibility: boolean
  tickClosePriceLine_visibility: boolean
  panel_type: PanelType
  canvasWrap: HTMLElement
  /** The panel's canvas. Despite its name, it is visible on the page. */
  offscreenCanvas: HTMLCanvasElement
  /** Main panels only: the canvas over the whole chart with its sub-panels, for the crosshair. */
  parentBoxCoverCanvas?: HTMLCanvasElement
  stock?: ChartStock
  isReplay?: boolean
  /** Sub-panels only: the indicator that the panel was created for. */
  firstIndexName?: string
  /**
   * Start of the last finished slot: a tick has opened the bar after this slot, or the slot has passed without a tick.
   * Prevents a second bar after the same slot.
   */
  _load_one_line_time_s?: number
  /** The pinned order, whose opening time is marked on the chart, and the x position of the mark. */
  _fixedOrderId?: string | number
  _fixedOrderId_x?: number
  /** Set while the bars are displayed as footprints. */
  _volume_foot_option?: FootprintOptions
}

/** The box of one main panel. */
export interface ParentBoxInfo {
  el: HTMLElement
  order?: number
  /** The box with the highest number belongs to the current chart. */
  zIndex: number
  panelName: string
  fLoading?: HTMLElement
  loadMore?: HTMLElement
  reload?: HTMLElement
  /** The visible no-data picture, 0 for none. */
  noDataType: NoDataType
}

/**
 * Shows an object on the periods from `min` to `max`, for example from 5 to 30 minutes, if `select` is true. The
 * object's `periodList` has one row for each period unit.
 */
export interface PeriodVisibility {
  min: number | string
  max: number | string
  select: boolean
  unit: PeriodUnit
  disabled?: boolean
}

export interface Point {
  x: number
  y: number
}

/** Position of a touch in the window (client) and on the display canvas (offset). */
export interface PointerPosition {
  clientX: number
  clientY: number
  offsetX: number
  offsetY: number
}

/** Start of a measurement with the crosshair, on the display canvas and in the window. */
export interface CrossMeasureStart {
  readonly startDisplayX: number
  readonly startDisplayY: number
  readonly startClientX: number
  readonly startClientY: number
  readonly panelName: string
}

/** An anchor point of a drawing: a time and a price. Its pixels are computed again for every paint. */
export interface DrawPoint extends Point {
  t?: number
  yPrice?: string | number
  /** Index of the slot that contains `t`. Changes with each new bar. */
  xIdx?: number
  /** 1 while the handle of the point is visible. */
  ing?: number
  /**
   * Exact position during a drag, before the point snaps to a slot or a price. For a point of a brush stroke,
   * `xEditing` is its distance from the centre of the slot, as a fraction of the slot's width.
   */
  xEditing?: number
  yEditing?: number
  [field: string]: unknown
}

/** Any object of a chart: a drawing, an indicator, the bar series, the event markers or an overlaid symbol. */
export interface ChartObject {
  name: string
  symbolId?: string
  /** The code of the symbol that users see. */
  symbolCode?: string
  belong?: string
  /** Not used by drawings: the panel in which the object is painted, and the panel whose price axis scales it. */
  draw_where: string
  y_control: string
  type: number
  points: DrawPoint[]
  /** Shapes from the last paint, in panel pixels: `assistSelect` for touches, `assistEraser` for the eraser. */
  assistSelect: unknown[]
  assistEraser: unknown[]
  status: DrawObjStatus
  /** The part that is dragged: the index of a point, "move" for the whole drawing, or the name of a handle. */
  edit_status: number | string
  lock: boolean
  allPeriod: boolean
  periodList: PeriodVisibility[]
  // biome-ignore lint/suspicious/noExplicitAny: each indicator module narrows the type of its settings.
  strandOption: Record<string, any>
  /** Name of the indicator in whose sub-panel the drawing was created. */
  belongIndex?: string
  /** Whether the drawing is finished: the user has placed all its points. */
  drawFinishStatus?: boolean
  /** Whether the drawing has a fixed position on the screen, `absolutePoints`, instead of a time and a price. */
  fixed?: boolean
  absolutePoints?: DrawPoint[]
  /** Name of the indicator's main series within its results. */
  dataKey?: string
  stock?: ChartStock
  lineWidth?: number | null
  lineColor?: string | null
  lineStyle?: number | false | null
  fontSize?: number
}

/** A chart object of any type. Indicators store their settings in `strandOption`, drawings in fields of their own. */
export interface DrawObj extends ChartObject {
  // biome-ignore lint/suspicious/noExplicitAny: each tool declares the types of its own options.
  [option: string]: any
}

/** A drawing with the options of its tool. */
export type Drawing<Options = unknown> = ChartObject & Options

/** One entry of the legend. The title comes first, then one value for each series. */
export interface TopLeftTextItem {
  text: string
  color: string
  /** Name of the value, such as "Volume", if the title of the entry doesn't explain it. */
  typeLabel?: string
}

/** Formatted values of one bar, for the legend. */
export interface SeriesValues {
  o: string
  h: string
  l: string
  c: string
  v: number
  cha: string
  /** Change as a fraction of the previous price. */
  char: number
  sell: string
  buy: string
}

/**
 * Results of an indicator. Each series is sorted newest first, and element k belongs to the bar with the index `begin`
 * + k.
 */
export interface IndexData {
  begin?: number
  end?: number
  shift?: number
  /**
   * Number of the oldest bars in the range that have no values yet, because the calculation needs
   * bars that aren't loaded.
   */
  missingCount?: number
  _top_left_TextArr?: TopLeftTextItem[]
  destroyed?: (obj: DrawObj) => void
  indexFileName?: string
  // biome-ignore lint/suspicious/noExplicitAny: each indicator has its own series.
  [series: string]: any
}

/** A painted straight line, in panel pixels. */
export interface PaintedLine extends Point {
  x1: number
  y1: number
}

/** Shapes of an indicator for hit tests. */
export interface ObjSelAssist {
  /** Shapes for one visible range. Created when a touch needs them. */
  list?: unknown[]
  begin?: number
  end?: number
  /** Identifies the scroll position, the zoom level and the price scale for which the shapes were created. */
  view?: string
  /** Lines that a chart pattern has painted. */
  lines?: PatternLine[]
  /** Borders of the areas that a chart pattern has filled. */
  polygon?: PaintedLine[][]
}

export interface PatternLine extends PaintedLine {
  lineWidth: number
}

/** Details of a live update, for indicators. */
export interface NewDataDetail {
  point: TickData | KLinePoint
  originTick?: readonly unknown[]
}

/** An order or position of the user. */
export interface OrderRecord {
  /** A positive number, or its text: `5` and `'5'` are the same id. */
  orderId: string | number
  symbolId: string | number | null
  /** A code of `webchart_orderType_map`. A pending order gets the code of a market order when it is filled. */
  orderType: number
  /** 1, 2 and 5 are open, 3, 9 and 10 are closed. Codes of the same group have the same effect. */
  orderStatus: number
  /** In lots. Services must always return it, because the page recognises an order by it if the response was lost. */
  ticket?: number | null
  /** The chart shows the order at this price. For a pending order, it is the price at which the order will be filled. */
  realOpenPrice?: number | null
  /** 0 or null if the order has none. */
  takeProfit?: number | null
  stopLoss?: number | null
  realClosePrice?: number | null
  /** Not used: see `realOpenPrice`. */
  pendingPrice?: number | null
  /**
   * Times in ms, by the same clock as the time of ticks. If the response to a new order is missing, the page searches
   * for the order, and ignores those that were opened or closed before it.
   */
  openTime?: number
  closeTime?: number
  /** The number of decimals of `totalProfit`. */
  profitDigits?: number
  /** Only for closed orders, in the profit currency of the symbol. */
  totalProfit?: number
  comment?: string
  [field: string]: unknown
}
