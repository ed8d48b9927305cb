/**
 * The engine's plain records. They are saved with a chart, handed to the app and shared by reference: a lookup returns
 * the stored record itself. Field names are part of the stored format, odd spelling included.
 */
import type { DrawHideType, DrawObjStatus, NoDataType, PanelType, PeriodUnit } from '../vocabulary/enumerations'
import type { FootprintOptions } from '../vocabulary/footprintOptions'

/** One bar. A series holds them newest first, so that a bar's position is its x index. */
export interface KLinePoint {
  /** Start and end (exclusive) of the bar's slot, ms. */
  t: number
  te: number
  o: number
  h: number
  l: number
  c: number
  v: number
  /** Turnover; bars of a history page have it under both names, those made from ticks under the first. */
  a?: number
  to?: number
  /** Change against the previous close, and its ratio. */
  cha: number
  char: number
  /** Volume and turnover of the day that lie outside this bar; read on the newest bar only. */
  lastVol?: number
  lastTurnOver?: number
  /** 0 while only virtual ticks have made the bar, 1 once a tick has changed one with real prices. */
  type?: number
  /** A time of the trading day whose sums the newest bar knows. In the Tick period, earlier ticks are refused. */
  endDay?: number
  buy?: number
  sell?: number
  aggCount?: number
  /** Direction of the last tick: 1 up, -1 down, 0 equal. */
  state?: number
  /** The market has no older bar. */
  isFirst?: boolean
}

/** A visible bar with its x index. */
export interface VisibleBar {
  readonly e: KLinePoint
  readonly x: number
}

/** The time range of one slot of the x axis, ms. */
export interface TimeSlot {
  s: number
  e: number
}

/** Opening and closing as HHMM integers, 2400 for the midnight that ends the day. */
export interface SessionHours {
  open: number
  close: number
}

/** A symbol's weekly trading hours; day lists begin with Sunday. */
export interface TradingSession {
  ori_array: SessionHours[][]
  pricing?: SessionHours[][]
  /** The exchange's base offset in hours. */
  utc: number
  /** The same sessions in the viewer's offset. */
  array: SessionHours[][]
  otherarray: SessionHours[][]
  timezone: string
  dst: boolean
  sumer_winter_time: SummerWinterTable
  /** A trading day that crosses midnight, expressed in a zone in which it doesn't. */
  origin_trading_hour?: SessionHours[][]
  trading_across_status?: boolean
  zoneDiff?: number
}

/** Summer and winter ranges [start, end] in ms, by calendar year. */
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
}

export interface XAxis {
  visibility: boolean
  height: number
  fontFamily: string
  fontSize: string
  fontColor: string
  font_y_offset: number
  format: string
  wLine: number
  clrLine: string
  hPtTag: number
  start_x: number
}

export interface YAxis {
  visibility: boolean
  width: number
  fontFamily: string
  fontSize: string
  fontColor: string
  font_x_offset: number
  wLine: number
  clrLine: string
  wPtTag: number
  start_y: number
  idx0_value: number
  idxBottom_value?: number
  /** True: the scale follows the visible bars. False: it stays as the user dragged it. */
  fixed: boolean
  calc_value_finish: boolean
  /** The drawing height, in px, for which the price step of a grid cell holds. */
  fitted_height?: number
  precision: number
  topBottomBlankSpace: number
}

/** The latest price of a chart's symbol, for its price lines. */
type LastPrice = Partial<TickData> & { te?: number | null }

/** One tick of the feed. */
export interface TickData {
  symbolId: string
  pc: number
  sell: number
  buy: number
  o: number
  c: number
  h: number
  l: number
  dist: number
  cha: number
  char: number
  timezone: unknown
  precision: number
  v: number
  a: number
  type: number
  appVersion: string
  tickVol: number
  tickTurnOver: unknown
  t: number
}

/** The app's symbol record, as far as the engine reads it. */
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
 * One panel: a main panel with the symbol's bars, a sub-panel under it, or an extra price axis over it. Field names and
 * defaults are stored with saved charts.
 */
export interface _PanelParam {
  name: string
  /** The viewer's offset from UTC in hours. */
  cur_utc: number
  xOffset: number
  xOffset_prev: number
  yOffset: number
  yOffset_prev: number
  /** Top-left corner in the chart container, and inside the panel's box. */
  x: number
  y: number
  relativeX: number
  relativeY: number
  width: number
  height: number
  rateLevel: number
  period: string
  wItem: number
  wItemRect: number
  hItemFixed: number
  vItemFixed: number
  gird_color: string
  gird_width: number
  gird_line_style: number
  gird_line_item_width: number
  gird_line_item_distance: number
  /** `webChart_KLineType`; -1 on panels without a series. */
  k_line_type: number
  num_per_page: number
  /** x indices of the right-most and left-most visible slot, written by every redraw. */
  first_element_idx: number
  last_element_idx: number
  child: _PanelParam[]
  belong: string
  _yCurTopPixel: number
  _yCurTopValue: number
  _yCurBottomPixel?: number
  _yCurBottomValue?: number
  _yMaxPrice?: number
  _yMinPrice?: number
  adjustment: number
  draw_edit_lock: boolean
  hide_type: DrawHideType
  magnet_type: number
  continuousDraw: boolean
  zoomInList: ZoomView[]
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
  /** Bars opened by live ticks since the future slots were last built. */
  new_data_count: number
  idx0_timestamp: number
  x_stand_idx0: number
  /** The newest bar's slot, then the future trading slots. */
  x_stand_array: TimeSlot[]
  _tick_buyPrice_line: LineStyle
  _tick_sellPrice_line: LineStyle
  _tick_closePrice_line: LineStyle
  tickBuyPriceLine_visibility: boolean
  tickSellPriceLine_visibility: boolean
  tickClosePriceLine_visibility: boolean
  panel_type: PanelType
  canvasWrap: HTMLElement
  /** The panel's canvas; it is on the page despite its name. */
  offscreenCanvas: HTMLCanvasElement
  /** Main panels: the canvas over the whole box, for the crosshair. */
  parentBoxCoverCanvas?: HTMLCanvasElement
  stock?: ChartStock
  isReplay?: boolean
  /** Sub-panels: the indicator that they were made for. */
  firstIndexName?: string
  /** Slot start for which a bar was last opened or a slot dropped, so that neither happens twice. */
  _load_one_line_time_s?: number
  /** The order whose opening time is marked on the chart, and where the mark stands. */
  _fixedOrderId?: string | number
  _fixedOrderId_x?: number
  /** While the bars show their footprints. */
  _volume_foot_option?: FootprintOptions
}

/** The box of one main panel. */
export interface ParentBoxInfo {
  el: HTMLElement
  order?: number
  /** The box with the highest number is the current chart. */
  zIndex: number
  panelName: string
  fLoading?: HTMLElement
  loadMore?: HTMLElement
  reload?: HTMLElement
  /** The no-data picture that shows, 0 for none. */
  noDataType: NoDataType
}

/** One row of an object's period list: whether it shows on periods of this unit, and on which counts. */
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

/** A finger's place on the page (client) and on the display canvas (offset). */
export interface PointerPlace {
  clientX: number
  clientY: number
  offsetX: number
  offsetY: number
}

/** The start of a measure between two crosshairs, on the display canvas and in the window. */
export interface CrossMeasureStart {
  readonly startDisplayX: number
  readonly startDisplayY: number
  readonly startClientX: number
  readonly startClientY: number
  readonly panelName: string
}

/** One anchor of a drawing: a time and a price; pixels and index are worked out anew for every paint. */
export interface DrawPoint extends Point {
  t?: number
  yPrice?: string | number
  xIdx?: number
  /** 1 while the point's handle shows. */
  ing?: number
  /** Unsnapped positions during a drag; of a brush point, its place in the slot as a fraction of the slot's width. */
  xEditing?: number
  yEditing?: number
  [field: string]: unknown
}

/** Everything that lies on a chart: drawings, indicators, the bar series, the event layer and a second symbol. */
export interface ChartObject {
  name: string
  symbolId?: string
  /** How users call that symbol. */
  symbolCode?: string
  belong?: string
  /** Indicators: the panel they are painted in, and the panel whose price axis scales them. */
  draw_where: string
  y_control: string
  type: number
  points: DrawPoint[]
  /** Hit geometry of the last paint, in panel pixels, and that of the eraser. */
  assistSelect: unknown[]
  assistEraser: unknown[]
  status: DrawObjStatus
  /** What a drag moves: a point's index, "move" for the whole, or a handle's name. */
  edit_status: number | string
  lock: boolean
  allPeriod: boolean
  periodList: PeriodVisibility[]
  // biome-ignore lint/suspicious/noExplicitAny: the shape is the business of each indicator kind, which narrows it.
  strandOption: Record<string, any>
  /** Name of the indicator whose sub-panel the drawing was started on. */
  belongIndex?: string
  drawFinishStatus?: boolean
  fixed?: boolean
  absolutePoints?: DrawPoint[]
  /** Name of an indicator's main series inside its results. */
  dataKey?: string
  stock?: ChartStock
  lineWidth?: number | null
  lineColor?: string | null
  lineStyle?: number | false | null
  fontSize?: number
}

/** One whose kind doesn't matter. Indicators keep their settings in `strandOption`, drawings theirs as fields. */
export interface DrawObj extends ChartObject {
  // biome-ignore lint/suspicious/noExplicitAny: a tool reads its own options through the type of its drawings.
  [option: string]: any
}

/** A drawing, with the options of its tool. */
export type Drawing<Options = unknown> = ChartObject & Options

/** One entry of the legend: the title first, then a value for each series. */
export interface TopLeftTextItem {
  text: string
  color: string
  /** What the value is, where the title doesn't tell. */
  typeLabel?: string
}

/** The bar under the crosshair, written out for the legend. */
export interface SeriesValues {
  o: string
  h: string
  l: string
  c: string
  v: number
  cha: string
  /** The change as a fraction of the price before it. */
  char: number
  sell: string
  buy: string
}

/** What an indicator has computed: series newest first, element k belonging to bar `begin` + k. */
export interface IndexData {
  begin?: number
  end?: number
  shift?: number
  /** How many bars before `end` have no values, as these follow from bars that are older than all that are loaded. */
  withoutStart?: number
  _top_left_TextArr?: TopLeftTextItem[]
  destroyed?: (obj: DrawObj) => void
  indexFileName?: string
  // biome-ignore lint/suspicious/noExplicitAny: each indicator kind keeps its own series here.
  [series: string]: any
}

/** A straight line that has been painted, in panel pixels. */
export interface PaintedLine extends Point {
  x1: number
  y1: number
}

/** What a finger can hit of an indicator. */
export interface ObjSelAssist {
  /** Shapes for one visible range, made when a finger asks for them. */
  list?: unknown[]
  begin?: number
  end?: number
  /** Where slots and prices lay when the shapes were made. */
  view?: string
  /** Chart patterns note here what they paint; some keep a list for each pattern. */
  lines?: (PatternLine | PatternLine[])[]
  /** The borders of their areas. */
  polygon?: PaintedLine[][]
}

export interface PatternLine extends PaintedLine {
  lineWidth: number
}

/** What an indicator is told of a live update. */
export interface NewDataDetail {
  point: TickData | KLinePoint
  originTick?: readonly unknown[]
}

/** The user's order or position. */
export interface OrderRecord {
  /** A number and its text name the same order. */
  orderId: string | number
  symbolId: string | number | null
  /** `webchart_orderType_map` */
  orderType: number
  /** 1, 2 and 5 are held, 3, 9 and 10 are over. */
  orderStatus: number
  /** Lots. */
  ticket?: number | null
  realOpenPrice?: number | null
  takeProfit?: number | null
  stopLoss?: number | null
  realClosePrice?: number | null
  pendingPrice?: number | null
  /** ms */
  openTime?: number
  closeTime?: number
  profitDigits?: number
  totalProfit?: number
  comment?: string
  [field: string]: unknown
}
