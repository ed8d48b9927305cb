/**
 * Creates the record of a panel. The default values are grouped by where the fields are saved: in charts, in templates,
 * in both, or nowhere. The lists of saved fields at the end of the file are made from these groups.
 */
import type { _PanelParam, LineStyle, XAxis, YAxis } from '../state/records'
import { webChart_FrameParam, webchart_kLine_theme_options } from '../state/themes'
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
import { webchart_getkLineWidth_by_rateLevel } from '../vocabulary/zoomLevels'

/** Fields that are set when the panel is added to the page. */
type ElementField = 'canvasWrap' | 'offscreenCanvas'

const defaultRateLevel = 20

function createTimeAxis(): XAxis {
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

function createPriceAxis(): YAxis {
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

const createLineStyle = (lineColor: string, lineStyle: number, lineWidth = 1): LineStyle => ({
  lineWidth,
  lineColor,
  lineStyle,
})

type Fields = Partial<_PanelParam>

/**
 * Default values of the fields that neither saved charts nor templates contain: the panel's position, its scrolling,
 * its locks, and computed data.
 */
const createTransientDefaults = () =>
  ({
    cur_utc: 8,
    xOffset: webchart_default_offsetX,
    xOffset_prev: webchart_default_offsetX,
    yOffset: 0,
    yOffset_prev: 0,
    x: 0,
    y: 0,
    relativeX: 0,
    relativeY: 0,
    width: 0,
    height: 0,
    child: [],
    draw_edit_lock: false,
    hide_type: drawHideType.NONE,
    magnet_type: magnetType.NONE,
    continuousDraw: false,
    zoomInList: [],
    x_axis: createTimeAxis(),
    y_axis: createPriceAxis(),
    _y_scale_ratio: 1,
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
  }) satisfies Fields

/** Default zoom level. Templates contain these fields, saved charts don't. */
const createZoomDefaults = () => {
  const { wItem, wItemRect } = webchart_getkLineWidth_by_rateLevel(defaultRateLevel)
  return { rateLevel: defaultRateLevel, wItem, wItemRect } satisfies Fields
}

/**
 * Default values of the fields for the visible range. Saved charts contain these fields, but each
 * device uses its own values.
 */
const createViewDefaults = () =>
  ({ first_element_idx: 0, last_element_idx: 0, _yCurTopPixel: 0, _yCurTopValue: 0 }) satisfies Fields

/** Default values of the view's fields that are in saved charts and in templates. */
const createTemplateViewDefaults = () =>
  ({ vItemFixed: 10, axisXY_rightBottom_cross_visibility: true }) satisfies Fields

/** Default style of a chart. Saved charts and templates contain these fields. */
const createStyleDefaults = () => {
  const { cross_line_color, cross_line_width, buyPrice_line, sellPrice_line, closePrice_line } = webChart_FrameParam
  return {
    hItemFixed: 35,
    k_line_type: webChart_KLineType.CANDLESTICKS,
    calendar_visibility: false,
    timeDivisionLine_visibility: false,
    volume_visibility: false,
    coodGrid_visibility: true,
    buyPriceLine_visibility: false,
    sellPriceLine_visibility: false,
    newPrice_visibility: true,
    kLine_finish_time_visibility: true,
    timeDivisionLineStyle: { lineWidth: 1, lineStyle: webChart_LineType.DASHED },
    _crossLine: createLineStyle(cross_line_color, webChart_LineType.DASHED, cross_line_width),
    _open_position: createLineStyle('#07a962', webChart_LineType.DOTTED),
    _stop_profit_position: createLineStyle('#FF7660', webChart_LineType.DOTTED),
    _stop_loss_position: createLineStyle('#FF7660', webChart_LineType.DOTTED),
    _buyPrice_line: { ...buyPrice_line },
    _sellPrice_line: { ...sellPrice_line },
    _closePrice_line: { ...closePrice_line },
    _rise_and_fall_visibility: true,
    _position_information_visibility: true,
    _history_trade_visibility: false,
    _themeOption: webchart_kLine_theme_options(0),
  } satisfies Fields
}

/** Default values of the fields that saved charts contain, but templates don't. */
const createChartDefaults = (name: string) => {
  const { buyPrice_line, sellPrice_line, closePrice_line } = webChart_FrameParam
  return {
    name,
    belong: '',
    panel_type: webChartPanelType.main,
    period: 'H1',
    adjustment: adjustment.NONE,
    num_per_page: 500,
    kLineEvent: [0, 1, 2, 3, 4],
    gird_color: '#97989a',
    gird_width: 1,
    gird_line_style: webChart_line_type.dashed,
    gird_line_item_width: 3,
    gird_line_item_distance: 3,
    _tick_buyPrice_line: { ...buyPrice_line },
    _tick_sellPrice_line: { ...sellPrice_line },
    _tick_closePrice_line: { ...closePrice_line },
    tickBuyPriceLine_visibility: true,
    tickSellPriceLine_visibility: true,
    tickClosePriceLine_visibility: true,
  } satisfies Fields
}

const createTemplateDefaults = () => ({
  ...createZoomDefaults(),
  ...createTemplateViewDefaults(),
  ...createStyleDefaults(),
})

export const createPanelDefaults = (name: string): Omit<_PanelParam, ElementField> => ({
  ...createTransientDefaults(),
  ...createViewDefaults(),
  ...createTemplateDefaults(),
  ...createChartDefaults(name),
})

/** Names of the fields that saved charts don't contain. Fields without a default value are listed one by one. */
export const notNeedSyncKey: readonly string[] = [
  ...Object.keys({ ...createTransientDefaults(), ...createZoomDefaults() }),
  'offscreenCanvas',
  'canvasWrap',
  'parentBoxCoverCanvas',
  'isReplay',
  '_load_one_line_time_s',
  '_fixedOrderId',
  '_fixedOrderId_x',
  '_fixedOrderId_focusRect_panelName',
  '_fixedOrderId_focus',
]

/** Names of the fields of saved charts that describe the view. Each device has its own view. */
export const viewFields: readonly string[] = [
  ...Object.keys({ ...createViewDefaults(), ...createTemplateViewDefaults() }),
  '_yCurBottomPixel',
  '_yCurBottomValue',
  '_yMaxPrice',
  '_yMinPrice',
]

export type PanelStyle = Pick<_PanelParam, keyof ReturnType<typeof createTemplateDefaults>>

/** Names of the fields that templates contain. */
export const styleFields = Object.keys(createTemplateDefaults()) as (keyof PanelStyle)[]

/**
 * Creates a panel record from the default values and `data`. A nested record in `data` replaces the whole default
 * record. The price scale of a new panel is always automatic, whatever `data` contains.
 * `webChart_CreatePanelParam` adds the HTML elements.
 */
export function webChart_initPanelParamConfig(name: string, data: Partial<_PanelParam> = {}): _PanelParam {
  const panelFields = { ...createPanelDefaults(name), ...data }
  return {
    ...panelFields,
    panel_type: data.panel_type || webChartPanelType.main,
    yOffset: 0,
    yOffset_prev: 0,
    y_axis: { ...panelFields.y_axis, fixed: true },
    // Ignores a value in `data`, because the live feed may have set it for other bars.
    _load_one_line_time_s: undefined,
  } as _PanelParam
}
