/**
 * Finds the bars to which events such as dividends and news belong. That takes a while for thousands of bars, so a
 * worker does it. The page may run from local files, from which a worker can't load a script. So the worker starts from
 * the text of `createMarkFunctions`.
 */
import type { KLineEventItem } from '../../objects/kLineEvents'
import type { KLinePoint, TimeSlot } from '../../state/records'
import type { KLineEventType, kLineEventType } from '../../vocabulary/enumerations'

export interface KLineEventMark {
  /** Index of the bar. Negative for slots in the future. */
  idx: number
  type: KLineEventType
  subType?: unknown[]
  /** Position in the stack of event markers at the same bar, 0 for the lowest one. */
  eIndex: number
  /** Time range of the marker's events, in ms. */
  sTime: number
  eTime: number
}

/** Start and end of a bar, in ms. */
type BarTimes = Pick<KLinePoint, 't' | 'te'>

export interface MarkRequest {
  type: 'calcKLineEvent'
  indexObjName: string
  /**
   * Identifies the calculation. The worker returns this number, so that responses to older calculations can be ignored.
   */
  calculation: number
  /** Types of the visible events, and flags that hide past or future events. */
  kLineEvent: readonly number[]
  /** The codes of the types and flags, which the worker can't import. */
  kLineEventType: typeof kLineEventType
  /** Number of bars that have been added since `x_stand_array` was created. */
  new_data_count: number
  /** The slot of the newest bar, followed by the future slots. */
  x_stand_array: readonly TimeSlot[]
  /** Index of the first bar in `data`. */
  beginIndex: number
  /** Newest first. */
  data: readonly BarTimes[]
  eventList: readonly KLineEventItem[]
  /** 0 off, 1 training, 2 exam. */
  replayMode: number
}

export interface MarkResponse extends Pick<MarkRequest, 'indexObjName' | 'calculation'> {
  type: 'kLineEvent'
  list: KLineEventMark[]
}

type EventFilter = Pick<MarkRequest, 'kLineEvent' | 'kLineEventType' | 'eventList' | 'replayMode'>

/**
 * Creates the functions that find the event markers. The worker runs a copy of this function's text, so the function
 * must not use anything that is declared outside it.
 */
export function createMarkFunctions() {
  /** Returns the types of events to show, from the bottom of a stack of event markers to its top. */
  function visibleTypes({ kLineEvent, kLineEventType: types, replayMode }: EventFilter): KLineEventType[] {
    const stackOrder = [types.FINANCE, types.SHARE_BONUS, types.REPORT, types.DISSOLVE, types.NOTICE]
    return stackOrder.filter((type) => {
      // A training hides news. An exam hides everything but economic data.
      const isHiddenByReplay =
        (replayMode === 1 && type === types.NOTICE) || (replayMode === 2 && type !== types.FINANCE)
      return !isHiddenByReplay && kLineEvent.includes(type)
    })
  }

  /** Returns the subtypes of some events without duplicates, or undefined if they have none. */
  function subTypesOf(events: readonly KLineEventItem[]): unknown[] | undefined {
    if (!events.some(({ subType }) => subType)) return undefined
    const subTypes = events.flatMap(({ subType }) => subType ?? [])
    return [...new Set(subTypes)]
  }

  /**
   * Returns the event markers of the slot of a bar, or of a future slot. `previousEnd` is the end of the slot before
   * it, if known.
   */
  function marksOf(idx: number, { s: start, e: end }: TimeSlot, previousEnd: number | undefined, filter: EventFilter) {
    const { FINANCE, NOTICE } = filter.kLineEventType
    const marks: KLineEventMark[] = []
    for (const type of visibleTypes(filter)) {
      // Other events, such as a dividend, may happen while the market is closed. Then they belong to the next slot.
      const isEconomyOrNews = type === FINANCE || type === NOTICE
      const sTime = isEconomyOrNews ? start : previousEnd
      if (sTime === undefined) continue
      const isInSlot = ({ time }: KLineEventItem) => time >= sTime && time < end
      const events = filter.eventList.filter((event) => event.type === type && isInSlot(event))
      if (events.length === 0) continue
      // A marker for news has the subtypes of all news in the slot, other markers only those of the first event.
      const subType = subTypesOf(type === NOTICE ? events : events.slice(0, 1))
      marks.push({ idx, type, subType, eIndex: marks.length, sTime, eTime: end })
    }
    return marks
  }

  /**
   * Returns the event markers of a future slot. `barIndex` is its index on the chart, which is negative, and
   * `slotIndex` its index in `slots`.
   */
  function marksOfFutureSlot(barIndex: number, slotIndex: number, slots: readonly TimeSlot[], filter: EventFilter) {
    const slot = slots[slotIndex]
    const isHidden = filter.kLineEvent.includes(filter.kLineEventType.HIDE_NOT_OCCURRED)
    if (!slot || isHidden) return []
    const previousSlot = slots[slotIndex - 1]
    return marksOf(barIndex, slot, previousSlot?.e, filter)
  }

  /** Returns the event markers of a bar. `previousBar` is the bar before it, if there is one. */
  function marksOfBar(barIndex: number, bar: BarTimes, previousBar: BarTimes | undefined, filter: EventFilter) {
    const isHidden = filter.kLineEvent.includes(filter.kLineEventType.HIDE_HAPPENED)
    if (isHidden) return []
    const previousEnd = previousBar?.te ?? bar.t
    return marksOf(barIndex, { s: bar.t, e: bar.te }, previousEnd, filter)
  }

  function createResponse(request: MarkRequest): MarkResponse {
    const { beginIndex, data, x_stand_array: slots, new_data_count: addedBarCount, indexObjName, calculation } = request
    const list: KLineEventMark[] = []
    const maxFutureSlots = 240
    const includesFuture = beginIndex < maxFutureSlots && request.replayMode === 0
    if (includesFuture) {
      // Bar indexes count back into the past, slot indexes into the future. The newest bar has the bar index 0 and the
      // slot index `addedBarCount`. `slots` lacks the bars between the newest one and `data`, so these get no markers.
      for (let barIndex = beginIndex - maxFutureSlots; barIndex < beginIndex; barIndex++) {
        const slotIndex = addedBarCount - barIndex
        list.push(...marksOfFutureSlot(barIndex, slotIndex, slots, request))
      }
    }
    data.forEach((bar, k) => {
      const previousBar = data[k + 1]
      list.push(...marksOfBar(beginIndex + k, bar, previousBar, request))
    })
    return { type: 'kLineEvent', list, indexObjName, calculation }
  }

  return { marksOfFutureSlot, marksOfBar, createResponse }
}

export const workerScript = `
const { createResponse } = (${createMarkFunctions})()
onmessage = ({ data }) => {
  if (data.type === 'calcKLineEvent') postMessage(createResponse(data))
}`
