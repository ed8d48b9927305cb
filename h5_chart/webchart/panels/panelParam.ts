/** The record of a panel: its defaults, and the fields that a saved chart leaves out. */
import type { _PanelParam, LineStyle, XAxis, YAxis } from '../state/records'
import { themeType, webChart_FrameParam, webchart_kLine_theme_options } from '../state/themes'
import {
  adjustment,
  drawHideType,
  magnetType,
  webChart_KLineType,
  webChart_LineType,
  webChart_line_type,
  webChart_TimeDisplayType,
  webChartPanelType,
  webchart_default_offsetX,
  webchart_start_y,
} from '../vocabulary/enumerations'
import { defaultFootprint } from '../vocabulary/footprintOptions'
import { webchart_getkLineWidth_by_rateLevel } from '../vocabulary/zoomLevels'
import { type Checks, isWithin, readFields } from './storedFields'

/** The fields that the record gets with its elements, when the panel is put on the page. */
type ElementField = 'canvasWrap' | 'offscreenCanvas'

const defaultRateLevel = 20

function timeAxis(): XAxis {
  return {
    visibility: true,
    height: 24,
    fontFamily: 'HarmonyOSRegular',
    fontSize: '10px',
    fontColor: ' #8A8F99',
    font_y_offset: 3,
    format: webChart_TimeDisplayType.YYYY_MM_DD_HH_MM_SS,
    wLine: 1,
    clrLine: '#c2c5cc',
    hPtTag: 5,
    start_x: 40,
  }
}

function priceAxis(): YAxis {
  return {
    visibility: true,
    width: 40,
    fontFamily: 'HarmonyOSRegular',
    fontSize: '10px',
    fontColor: '#8A8F99',
    font_x_offset: 4,
    wLine: 1,
    clrLine: '#c2c5cc',
    wPtTag: 3,
    start_y: webchart_start_y,
    idx0_value: 150,
    fixed: true,
    calc_value_finish: false,
    precision: 2,
    topBottomBlankSpace: 16,
  }
}

const line = (lineColor: string, lineStyle: number, lineWidth = 1): LineStyle => ({ lineWidth, lineColor, lineStyle })

function defaults(name: string): Omit<_PanelParam, ElementField> {
  const { cross_line_color, cross_line_width, buyPrice_line, sellPrice_line, closePrice_line } = webChart_FrameParam
  const { wItem, wItemRect } = webchart_getkLineWidth_by_rateLevel(defaultRateLevel)
  return {
    name,
    cur_utc: 8,
    xOffset: webchart_default_offsetX,
    xOffset_prev: webchart_default_offsetX,
    x: 0,
    y: 0,
    relativeX: 0,
    relativeY: 0,
    width: 0,
    height: 0,
    rateLevel: defaultRateLevel,
    period: 'H1',
    wItem,
    wItemRect,
    hItemFixed: 35,
    vItemFixed: 10,
    gird_color: '#97989a',
    gird_width: 1,
    gird_line_style: webChart_line_type.dashed,
    gird_line_item_width: 3,
    gird_line_item_distance: 3,
    k_line_type: webChart_KLineType.CANDLESTICKS,
    num_per_page: 500,
    first_element_idx: 0,
    last_element_idx: 0,
    child: [],
    belong: '',
    _yCurTopPixel: 0,
    _yCurTopValue: 0,
    adjustment: adjustment.NONE,
    draw_edit_lock: false,
    hide_type: drawHideType.NONE,
    magnet_type: magnetType.NONE,
    continuousDraw: false,
    zoomInList: [],
    kLineEvent: [0, 1, 2, 3, 4],
    x_axis: timeAxis(),
    y_axis: priceAxis(),
    axisXY_rightBottom_cross_visibility: true,
    calendar_visibility: false,
    timeDivisionLine_visibility: false,
    volume_visibility: false,
    coodGrid_visibility: true,
    buyPriceLine_visibility: false,
    sellPriceLine_visibility: false,
    newPrice_visibility: true,
    kLine_finish_time_visibility: true,
    timeDivisionLineStyle: { lineWidth: 1, lineStyle: webChart_LineType.DASHED },
    _y_scale_ratio: 1,
    _crossLine: line(cross_line_color, webChart_LineType.DASHED, cross_line_width),
    _open_position: line('#07a962', webChart_LineType.DOTTED),
    _stop_profit_position: line('#FF7660', webChart_LineType.DOTTED),
    _stop_loss_position: line('#FF7660', webChart_LineType.DOTTED),
    _buyPrice_line: { ...buyPrice_line },
    _sellPrice_line: { ...sellPrice_line },
    _closePrice_line: { ...closePrice_line },
    _rise_and_fall_visibility: true,
    _position_information_visibility: true,
    _history_trade_visibility: false,
    _themeOption: webchart_kLine_theme_options(0),
    _newPrice_obj: {},
    trading_session: {
      ori_array: [],
      utc: 8,
      array: [],
      otherarray: [],
      timezone: '',
      dst: false,
      sumer_winter_time: {},
    },
    new_data_count: 0,
    idx0_timestamp: 0,
    x_stand_idx0: 0,
    x_stand_array: [],
    _tick_buyPrice_line: { ...buyPrice_line },
    _tick_sellPrice_line: { ...sellPrice_line },
    _tick_closePrice_line: { ...closePrice_line },
    tickBuyPriceLine_visibility: true,
    tickSellPriceLine_visibility: true,
    tickClosePriceLine_visibility: true,
    panel_type: webChartPanelType.main,
    yOffset: 0,
    yOffset_prev: 0,
  }
}

/**
 * A new record: the defaults with `data` laid over them, nested records replaced whole. Whatever the data say, a new panel
 * follows its bars. Its elements come with `webChart_CreatePanelParam`.
 */
export function webChart_initPanelParamConfig(name: string, data: Partial<_PanelParam> = {}): _PanelParam {
  const record = { ...defaults(name), ...data }
  return {
    ...record,
    panel_type: data.panel_type || webChartPanelType.main,
    yOffset: 0,
    yOffset_prev: 0,
    y_axis: { ...record.y_axis, fixed: true },
    // What the live feed noted down about the old series.
    _load_one_line_time_s: undefined,
  } as _PanelParam
}

const periodCode = /^(Tick|S|M|H|D|W|MN)([1-9]\d{0,3})?$/

/** Values beyond these would hide a chart, stop the page or take the chart for a part of another one. */
const checks: Checks = {
  period: (stored) => typeof stored === 'string' && periodCode.test(stored),
  hItemFixed: isWithin(10, 1000),
  vItemFixed: isWithin(Number.MIN_VALUE, Number.MAX_VALUE),
  num_per_page: isWithin(50, 5000),
  k_line_type: isWithin(webChart_KLineType.BARCHART, webChart_KLineType.INSTANTANEOUS),
  panel_type: (stored) => stored === webChartPanelType.main,
  belong: (stored) => stored === '',
  lineWidth: isWithin(0, 50),
  ATRLength: isWithin(1, 5000),
  tick: isWithin(1, Number.MAX_VALUE),
  // A theme whose colours were changed one by one has none.
  type: (stored) => stored === '' || isWithin(themeType.light, themeType.dark)(stored),
}

/** What is stored of a main panel, as it can go on a chart. Only the fields that are given; a new panel has all others. */
export function readPanelFields<Stored extends Partial<_PanelParam>>(name: string, stored: Stored): Stored {
  const ownTheme = webchart_kLine_theme_options(stored._themeOption?.type ?? 0) ?? webchart_kLine_theme_options(0)
  const usual = { ...defaults(name), _themeOption: ownTheme, _volume_foot_option: defaultFootprint() }
  const given = Object.entries(usual).filter(([field]) => field in stored)
  return { ...readFields(stored, Object.fromEntries(given), checks), ...('name' in stored && { name }) } as Stored
}

/** What a saved chart leaves out: its place, its scroll and zoom, its locks, and everything that is worked out anew. */
export const notNeedSyncKey: readonly string[] = [
  'cur_utc',
  'xOffset',
  'yOffset',
  'xOffset_prev',
  'yOffset_prev',
  'child',
  'offscreenCanvas',
  'canvasWrap',
  'draw_edit_lock',
  'hide_type',
  'magnet_type',
  'continuousDraw',
  'new_data_count',
  'x_stand_idx0',
  'isReplay',
  'idx0_timestamp',
  'x_stand_array',
  '_newPrice_obj',
  '_load_one_line_time_s',
  'trading_session',
  'parentBoxCoverCanvas',
  '_fixedOrderId',
  '_fixedOrderId_x',
  '_fixedOrderId_focusRect_panelName',
  '_fixedOrderId_focus',
  'zoomInList',
  'x_axis',
  'y_axis',
  'width',
  'height',
  'rateLevel',
  'wItem',
  'wItemRect',
  'x',
  'y',
  'relativeX',
  'relativeY',
  '_y_scale_ratio',
]
