/**
 * Which events stand at which bar. Weighing every event against thousands of bars takes a while, so a worker does it. Pages
 * may run from local files, where a worker can only start from a text: it gets the text of `markEvents`.
 */
import type { KLineEventItem } from '../../objects/kLineEvents'
import type { KLinePoint, TimeSlot } from '../../state/records'
import type { KLineEventType, kLineEventType } from '../../vocabulary/enumerations'

export interface KLineEventMark {
  /** The bar, counted from the newest; below 0 a slot in the future. */
  idx: number
  type: KLineEventType
  subType?: unknown[]
  /** Its place in the stack at this bar, 0 for the lowest. */
  eIndex: number
  /** Where its events were looked for, ms. */
  sTime: number
  eTime: number
}

export interface MarkRequest {
  type: 'calcKLineEvent'
  indexObjName: string
  /** Comes back with the answer, which counts only for the newest calculation. */
  calculation: number
  /** The kinds that show, and flags that hide the past or the future. */
  kLineEvent: readonly number[]
  kLineEventType: typeof kLineEventType
  new_data_count: number
  x_stand_array: readonly TimeSlot[]
  beginIndex: number
  data: readonly Pick<KLinePoint, 't' | 'te'>[]
  eventList: readonly KLineEventItem[]
  /** 0 off, 1 training, 2 exam. */
  replayMode: number
}

export interface MarkAnswer extends Pick<MarkRequest, 'indexObjName' | 'calculation'> {
  type: 'kLineEvent'
  list: KLineEventMark[]
}

type Filter = Pick<MarkRequest, 'kLineEvent' | 'kLineEventType' | 'eventList' | 'replayMode'>

/** Its text runs in the worker too: nothing in it may come from outside. */
export function markEvents() {
  /** The marks of the slot from `s` to `e`, ms; `before` is the end of the slot before it. */
  function marksOf(idx: number, s: number, e: number, before: number | undefined, filter: Filter): KLineEventMark[] {
    const { kLineEvent, kLineEventType: kinds, eventList, replayMode } = filter
    const stack: readonly KLineEventType[] = [
      kinds.FINANCE,
      kinds.SHARE_BONUS,
      kinds.REPORT,
      kinds.DISSOLVE,
      kinds.NOTICE,
    ]
    const marks: KLineEventMark[] = []
    for (const type of stack) {
      const isHiddenByReplay =
        (replayMode === 1 && type === kinds.NOTICE) || (replayMode === 2 && type !== kinds.FINANCE)
      if (isHiddenByReplay || !kLineEvent.includes(type)) continue
      // A dividend in a night or a weekend belongs to the first bar after it.
      const sTime = type === kinds.FINANCE || type === kinds.NOTICE ? s : before
      if (sTime === undefined) continue
      const events = eventList.filter((event) => event.type === type && event.time >= sTime && event.time < e)
      if (events.length === 0) continue
      const lists = (type === kinds.NOTICE ? events : events.slice(0, 1)).map(({ subType }) => subType)
      const subType = lists.some(Boolean) ? [...new Set(lists.flatMap((list) => list ?? []))] : undefined
      marks.push({ idx, type, subType, eIndex: marks.length, sTime, eTime: e })
    }
    return marks
  }

  /** The marks of a slot in the future, by its place in the list of slots, where 0 is the newest bar. */
  function marksOfFutureSlot(idx: number, place: number, slots: readonly TimeSlot[], filter: Filter): KLineEventMark[] {
    const [slot, before] = [slots[place], slots[place - 1]]
    const isHidden = filter.kLineEvent.includes(filter.kLineEventType.HIDE_NOT_OCCURRED)
    return !slot || isHidden ? [] : marksOf(idx, slot.s, slot.e, before?.e, filter)
  }

  /** The marks of a bar, given with the next older one. */
  function marksOfBar(
    idx: number,
    bar: Pick<KLinePoint, 't' | 'te'>,
    older: Pick<KLinePoint, 'te'> | undefined,
    filter: Filter,
  ): KLineEventMark[] {
    const isHidden = filter.kLineEvent.includes(filter.kLineEventType.HIDE_HAPPENED)
    return isHidden ? [] : marksOf(idx, bar.t, bar.te, older?.te ?? bar.t, filter)
  }

  function answer(request: MarkRequest): MarkAnswer {
    const { beginIndex, data, x_stand_array: slots, new_data_count: added, indexObjName, calculation } = request
    const list: KLineEventMark[] = []
    const farthest = 240
    for (let k = farthest; k > 0 && beginIndex < farthest && request.replayMode === 0; k--) {
      list.push(...marksOfFutureSlot(beginIndex - k, k - beginIndex + added, slots, request))
    }
    data.forEach((bar, k) => {
      list.push(...marksOfBar(beginIndex + k, bar, data[k + 1], request))
    })
    return { type: 'kLineEvent', list, indexObjName, calculation }
  }

  return { marksOfFutureSlot, marksOfBar, answer }
}

export const workerScript = `
const { answer } = (${markEvents})()
onmessage = ({ data }) => {
  if (data.type === 'calcKLineEvent') postMessage(answer(data))
}`
