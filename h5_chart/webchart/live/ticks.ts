/**
 * Adds live ticks to a chart: a tick of the current symbol updates the newest bar, or opens the next bar in the slot
 * that the time axis has prepared for it.
 */
import { isTickPeriod } from '../bars/barStore'
import { reCreatedFutureTradingByTickTime, tryNeedMoreFutureTradingTimeInXAaxis } from '../bars/futureSlots'
import { barOfTick, belongsToNextDay, carryOverVolume, createNextBar, flatPrices, updatedBar } from '../bars/liveBar'
import { addLiveOverlayBar } from '../bars/overlaySeries'
import { calcDrawNewData, calcIndexNewData } from '../objects/indicatorUpdates'
import { refreshLegendSoon } from '../render/legendValues'
import { engine, panelPointsMap, panelSuperpositionPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, KLinePoint, NewDataDetail, TickData, TimeSlot } from '../state/records'
import { type IndexNewDataType, indexNewDataType, webChart_msgType } from '../vocabulary/enumerations'
import { keepPositionsAfterNewBar } from './newBar'

type Numeric = number | string | null | undefined

/** A tick as the page passes it to the engine. Numbers may be strings. */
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

/**
 * Minimum number of prepared time slots. If a tick leaves fewer, new ones are created, beginning
 * with the slot of this tick.
 */
const minSlots = 10

const toNumber = (value: Numeric): number => Number.parseFloat(String(value))

export function transFormTickDataToObj(data: TickArray): TickData
export function transFormTickDataToObj(data?: readonly []): Record<string, never>
export function transFormTickDataToObj(data: TickArray | readonly [] = []): TickData | Record<string, never> {
  if (data.length === 0) return {}
  const [symbolId, pc, sell, buy, o, c, h, l, dist, , cha, char, timezone, precision, v, a, type, app, vol, to, t] =
    data
  return {
    symbolId,
    pc: toNumber(pc),
    sell: toNumber(sell),
    buy: toNumber(buy),
    o: toNumber(o),
    c: toNumber(c),
    h: toNumber(h),
    l: toNumber(l),
    dist: toNumber(dist),
    cha: toNumber(cha),
    char: toNumber(char),
    timezone,
    precision: toNumber(precision),
    v: toNumber(v),
    a: toNumber(a),
    type: Math.trunc(toNumber(type)),
    appVersion: app ?? '0.0.1',
    tickVol: toNumber(vol ?? 1),
    tickTurnOver: to,
    t,
  }
}

/**
 * Applies a live tick to a panel. With `isAddNewPoint`, the tick also updates the bars. Otherwise, a tick of the chart's
 * own symbol changes only the price lines and the legend. `hasNewestBars` says whether the newest bars are loaded.
 */
export function set_webchart_panel_newPriceData(
  data: TickArray | readonly [],
  panelName: string,
  isAddNewPoint = false,
  hasNewestBars = isAddNewPoint,
): void {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel || !panelPointsMap[panelName]?.length) return
  engine.need_refresh = true
  // An empty tick only repaints the chart.
  if (data.length === 0) return
  try {
    const tick = transFormTickDataToObj(data)
    // A tick without a price would make the newest bar disappear.
    if (!Number.isFinite(tick.c)) return
    if (panelSuperpositionPointsMap[panelName]?.[tick.symbolId]) updateOverlay(panel, tick)
    if (tick.symbolId !== panel.stock?.symbolId) return
    panel._newPrice_obj = tick
    if (isAddNewPoint) webChart_addNewPoint(panel, tick, data)
    tick.isInBreak = hasNewestBars && isInBreak(tick, panel)
    refreshLegendSoon(panel)
  } catch (error) {
    console.error('A tick could not be shown', error)
  }
}

function updateOverlay(panel: _PanelParam, tick: TickData): void {
  const { t, c, tickVol, tickTurnOver, cha, char, type } = tick
  const turnover = Number(tickTurnOver) || 0
  // `addLiveOverlayBar` replaces the start and end by those of the slot.
  const bar = { t, te: t, ...flatPrices(c), v: tickVol, a: turnover, cha, char, lastVol: 0, lastTurnOver: 0, type }
  addLiveOverlayBar(panel, tick.symbolId, bar)
}

/**
 * Updates the newest bar of a main panel with a tick, or opens the next bar. `originTick` is passed on to indicators
 * and drawings, except for a tick after skipped slots.
 */
export function webChart_addNewPoint(panel: _PanelParam, tick: TickData, originTick?: readonly unknown[]): void {
  const bars = panelPointsMap[panel.name]
  if (!bars?.length) return
  if (isTickPeriod(panel.period)) {
    addTickAsBar(panel, bars, tick, originTick)
    return
  }
  const hasSkippedSlots = skipPassedSlots(panel, bars[0], tick.t)
  const forwardedTick = hasSkippedSlots ? undefined : originTick
  const place = placeOf(tick.t, bars[0], panel)
  if (place === 'nextSlot') openNextBar(panel, tick, forwardedTick)
  const isInBar = place === 'bar'
  const closesBar = place === 'break' && !belongsToNextDay(tick, bars[0], panel)
  if (isInBar || closesBar) updateNewestBar(panel, tick, isInBar, forwardedTick)
}

/** Whether a tick is from the break after the newest bar. Returns false on tick charts, where every tick is a bar. */
const isInBreak = (tick: TickData, panel: _PanelParam): boolean =>
  !isTickPeriod(panel.period) && placeOf(tick.t, panelPointsMap[panel.name][0], panel) === 'break'

/**
 * Returns where a time lies: in the newest bar, in the next slot, or in the break between them. Returns undefined for
 * any other time.
 */
function placeOf(time: number, newestBar: KLinePoint, panel: _PanelParam): 'bar' | 'break' | 'nextSlot' | undefined {
  if (time < newestBar.t) return undefined
  if (time < getBarEndTime(newestBar, panel)) return 'bar'
  // The first slot is that of the newest bar. The slots after it may have ended without a trade. There is no next slot
  // if the time is missing, or if the slots have no times because the browser doesn't know the time zone.
  const nextSlot = panel.x_stand_array.find(({ e }, i) => i > 0 && time < e)
  if (!nextSlot) return undefined
  return time < nextSlot.s ? 'break' : 'nextSlot'
}

function updateNewestBar(panel: _PanelParam, tick: TickData, isInSlot: boolean, originTick?: readonly unknown[]): void {
  const bars = panelPointsMap[panel.name]
  const [newestBar, previousBar] = bars
  const bar = carryOverVolume(tick, newestBar, previousBar, panel)
  bars[0] = updatedBar(bar, previousBar, tick, panel.period, isInSlot)
  const point = { ...tick, t: newestBar.t }
  updateIndicatorsAndDrawings(panel, indexNewDataType.UPDATE, { point, originTick })
}

/** Adds a bar in the slot after the newest bar. */
function openNextBar(panel: _PanelParam, tick: TickData, originTick?: readonly unknown[]): void {
  const bars = panelPointsMap[panel.name]
  const closedBar = bars[0]
  const slot = panel.x_stand_array[1]
  // Never opens a second bar after the same one.
  if (panel._load_one_line_time_s === closedBar.t) return
  panel._load_one_line_time_s = closedBar.t
  requestClosedBar(panel, closedBar, tick)
  bars.unshift(createNextBar(closedBar, slot, tick, panel))
  panel.new_data_count++
  startNextSlot(panel)
  updateAfterNewBar(panel, { point: { ...tick, t: slot.s }, originTick })
}

function startNextSlot(panel: _PanelParam): void {
  panel.x_stand_array.shift()
  tryNeedMoreFutureTradingTimeInXAaxis(panel)
}

/**
 * Returns the end of the newest bar. If the bar's start and end are equal, returns the end of the next slot. The page
 * may add such a bar before the history is loaded.
 */
const getBarEndTime = (newestBar: KLinePoint, panel: _PanelParam): number =>
  newestBar.te > newestBar.t ? newestBar.te : (panel.x_stand_array[1]?.e ?? newestBar.te)

/** Whether the slot after the newest bar has ended. The first slot is that of the newest bar itself. */
const isNextSlotOver = ([, nextSlot]: readonly TimeSlot[], tickTime: number): boolean => nextSlot?.e <= tickTime

/** Skips the time slots that ended without a tick, so that they get no bars. Returns whether there were any. */
function skipPassedSlots(panel: _PanelParam, newestBar: KLinePoint, tickTime: number): boolean {
  const slots = panel.x_stand_array
  const isBarOver = tickTime >= getBarEndTime(newestBar, panel)
  if (!isBarOver || !isNextSlotOver(slots, tickTime)) return false
  while (isNextSlotOver(slots, tickTime)) slots.shift()
  panel._load_one_line_time_s = slots[0].s
  panel.idx0_timestamp = newestBar.t
  if (slots.length < minSlots) reCreatedFutureTradingByTickTime(panel, tickTime)
  return true
}

function addTickAsBar(panel: _PanelParam, bars: KLinePoint[], tick: TickData, originTick?: readonly unknown[]): void {
  // The loaded bars already include all ticks up to `endDay`.
  const { t: newestTime, endDay = 0 } = bars[0]
  if (tick.t <= newestTime || tick.t < endDay) return
  bars.unshift(barOfTick(tick))
  panel.new_data_count++
  // Prepared slots are a second apart, so the tick may share the slot of the newest bar.
  const newestSlot = panel.x_stand_array.at(0)
  if (newestSlot && tick.t > newestSlot.s) startNextSlot(panel)
  updateAfterNewBar(panel, { point: tick, originTick })
}

/**
 * Reports a closed bar to hosts, which may load it again from the server. The page ignores this message. The delay gives
 * the server time to complete the bar.
 */
function requestClosedBar(panelParam: _PanelParam, closedBar: KLinePoint, _point: TickData): void {
  const curRangeObj: TimeSlot = { s: closedBar.t, e: closedBar.te }
  setTimeout(() => webChart_sendMsg(webChart_msgType.LOAD_ONE_KLINE, { curRangeObj, panelParam, _point }), 1000)
}

function updateIndicatorsAndDrawings(panel: _PanelParam, changeType: IndexNewDataType, detail: NewDataDetail): void {
  calcIndexNewData(panel, changeType, detail)
  calcDrawNewData(panel, changeType, detail)
}

function updateAfterNewBar(panel: _PanelParam, detail: NewDataDetail): void {
  updateIndicatorsAndDrawings(panel, indexNewDataType.ADD, detail)
  keepPositionsAfterNewBar(panel)
}
