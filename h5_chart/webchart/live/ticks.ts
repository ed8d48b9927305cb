/**
 * The live feed: every tick of the open symbol is folded into the chart's newest bar, or opens the next one in the slot
 * that the time axis has prepared for it.
 */
import { isTickPeriod } from '../bars/barStore'
import { reCreatedFutureTradingByTickTime, tryNeedMoreFutureTradingTimeInXAaxis } from '../bars/futureSlots'
import { barBefore, barOfTick, openedBar, updatedBar } from '../bars/liveBar'
import { webChart_addNewSuperpositionPoints } from '../bars/overlaySeries'
import { calcDrawNewData, calcIndexNewData } from '../objects/indicatorUpdates'
import { refreshLegendSoon } from '../render/legendValues'
import { engine, panelPointsMap, panelSuperpositionPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, KLinePoint, TickData, TimeSlot } from '../state/records'
import { type IndexNewDataType, indexNewDataType, webChart_msgType } from '../vocabulary/enumerations'
import { keepPlacesAtNewBar } from './newBar'

type Numeric = number | string | null | undefined

/** A tick as the app hands it over. Numbers may come as text. */
export type TickArray = readonly [
  symbolId: string,
  previousClose: Numeric,
  ask: Numeric,
  bid: Numeric,
  open: Numeric,
  last: Numeric,
  high: Numeric,
  low: Numeric,
  spread: Numeric,
  serverTime: unknown,
  change: Numeric,
  changeRatio: Numeric,
  timezone: unknown,
  precision: Numeric,
  dayVolume: Numeric,
  dayTurnover: Numeric,
  type: Numeric,
  appVersion: string | undefined,
  volume: Numeric,
  turnover: unknown,
  time: number,
]

/** With fewer prepared slots than this the time axis is built anew around the tick. */
const fewestSlots = 10

const toNumber = (value: Numeric): number => Number.parseFloat(String(value))

export function transFormTickDataToObj(data: TickArray): TickData
export function transFormTickDataToObj(data?: readonly []): Record<string, never>
export function transFormTickDataToObj(data: TickArray | readonly [] = []): TickData | Record<string, never> {
  if (data.length === 0) return {}
  return {
    symbolId: data[0],
    pc: toNumber(data[1]),
    sell: toNumber(data[2]),
    buy: toNumber(data[3]),
    o: toNumber(data[4]),
    c: toNumber(data[5]),
    h: toNumber(data[6]),
    l: toNumber(data[7]),
    dist: toNumber(data[8]),
    cha: toNumber(data[10]),
    char: toNumber(data[11]),
    timezone: data[12],
    precision: toNumber(data[13]),
    v: toNumber(data[14]),
    a: toNumber(data[15]),
    type: Math.trunc(toNumber(data[16])),
    appVersion: data[17] ?? '0.0.1',
    tickVol: toNumber(data[18] ?? 1),
    tickTurnOver: data[19],
    t: data[20],
  }
}

/**
 * The entry for every tick. The app passes `isAddNewPoint` once the newest history is there; until then a tick moves only
 * the price lines and the legend.
 */
export function set_webchart_panel_newPriceData(
  data: TickArray | readonly [],
  panelName: string,
  isAddNewPoint?: boolean,
): void {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel || !panelPointsMap[panelName]?.length) return
  engine.need_refresh = true
  if (data.length === 0) return
  try {
    const tick = transFormTickDataToObj(data)
    // A tick without a price would take the whole bar off the chart.
    if (!Number.isFinite(tick.c)) return
    if (panelSuperpositionPointsMap[panelName]?.[tick.symbolId]) foldIntoOverlay(panel, tick)
    if (tick.symbolId !== panel.stock?.symbolId) return
    panel._newPrice_obj = tick
    if (isAddNewPoint) webChart_addNewPoint(panel, tick, data)
    refreshLegendSoon(panel)
  } catch (error) {
    console.error('A tick could not be shown', error)
  }
}

function foldIntoOverlay(panel: _PanelParam, tick: TickData): void {
  const { t, c, tickVol, tickTurnOver, cha, char, type } = tick
  const turnover = Number(tickTurnOver) || 0
  webChart_addNewSuperpositionPoints(panel, tick.symbolId, [t, t, c, c, c, c, tickVol, turnover, cha, char, 0, 0, type])
}

/** Folds a tick into the series of a main panel. `originTick` goes on to the indicators. */
export function webChart_addNewPoint(panel: _PanelParam, tick: TickData, originTick?: readonly unknown[]): void {
  const bars = panelPointsMap[panel.name]
  if (!bars?.length) return
  if (isTickPeriod(panel.period)) {
    addTickBar(panel, bars, tick, originTick)
    return
  }
  const newest = bars[0]
  const time = tick.t
  const hasSkipped = time >= endOfSlot(newest, panel) && skipPassedSlots(panel, newest, time)
  const source = hasSkipped ? undefined : originTick
  const end = endOfSlot(newest, panel)
  const next = panel.x_stand_array[1]
  const isInSlot = newest.t <= time && time < end
  const isInBreak = next && end <= time && time < next.s
  const isInNext = next && Math.max(end, next.s) <= time && time < next.e
  if (isInSlot || isInBreak) {
    bars[0] = updatedBar(barBefore(tick, newest, panel), bars[1], tick, panel.period, isInSlot)
    notify(panel, indexNewDataType.UPDATE, { ...tick, t: newest.t }, source)
  } else if (isInNext && panel._load_one_line_time_s !== newest.t) {
    panel._load_one_line_time_s = newest.t
    askForClosedBar(panel, newest, tick)
    bars.unshift(openedBar(newest, next, tick, panel.period))
    panel.new_data_count++
    panel.x_stand_array.shift()
    tryNeedMoreFutureTradingTimeInXAaxis(panel)
    followNewBar(panel, { ...tick, t: next.s }, source)
  }
}

/** The bar that the app seeds before history comes has no length: it lasts to the end of the next slot. */
const endOfSlot = (newest: KLinePoint, panel: _PanelParam): number =>
  newest.te > newest.t ? newest.te : (panel.x_stand_array[1]?.e ?? newest.te)

/** Slots that ended before a tick came get no bars. True when there were any. */
function skipPassedSlots(panel: _PanelParam, newest: KLinePoint, time: number): boolean {
  const slots = panel.x_stand_array
  let passed = 0
  while (passed + 1 < slots.length && slots[passed + 1].e <= time) passed++
  if (passed === 0) return false
  panel._load_one_line_time_s = slots[passed].s
  panel.idx0_timestamp = newest.t
  slots.splice(0, passed)
  if (slots.length < fewestSlots) reCreatedFutureTradingByTickTime(panel, time)
  return true
}

function addTickBar(
  panel: _PanelParam,
  bars: KLinePoint[],
  tick: TickData,
  originTick: readonly unknown[] | undefined,
): void {
  if (tick.t <= bars[0].t || tick.t < (bars[0].endDay ?? 0)) return
  panel.new_data_count++
  bars.unshift(barOfTick(tick))
  if (tick.t > panel.x_stand_array[0]?.s) {
    panel.x_stand_array.shift()
    tryNeedMoreFutureTradingTimeInXAaxis(panel)
  }
  followNewBar(panel, tick, originTick)
}

/** Lets the app fetch the closed bar from the server, once the server has it. */
function askForClosedBar(panelParam: _PanelParam, closed: KLinePoint, _point: TickData): void {
  const curRangeObj: TimeSlot = { s: closed.t, e: closed.te }
  setTimeout(() => webChart_sendMsg(webChart_msgType.LOAD_ONE_KLINE, { curRangeObj, panelParam, _point }), 1000)
}

function notify(
  panel: _PanelParam,
  kind: IndexNewDataType,
  point: TickData,
  originTick: readonly unknown[] | undefined,
): void {
  calcIndexNewData(panel, kind, { point, originTick })
  calcDrawNewData(panel, kind, { point, originTick })
}

function followNewBar(panel: _PanelParam, point: TickData, originTick: readonly unknown[] | undefined): void {
  notify(panel, indexNewDataType.ADD, point, originTick)
  keepPlacesAtNewBar(panel)
}
