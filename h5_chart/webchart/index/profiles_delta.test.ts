/*
 * Checks which volume deltas the indicator requests, how ticks change them and what the legend
 * shows, with a fake clock instead of real waiting. `addDelta` puts an indicator on a panel and
 * runs its first calculation, whose request ends up in `requests` through the message handler.
 * `respond` then writes values straight into the stored entry, and `tick` changes `panelPointsMap`
 * before it calls `calcNewData`. Index 0 is the newest bar in all these arrays. A test that
 * expects ticks to change the values of an existing bar has to call `respond` first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createIndicator } from '../panels/addIndicator'
import { _drawObjArray, indexDataMap, panelPointsMap } from '../state/engine'
import { webChart_registerMsgHandler } from '../state/messages'
import type { DrawObj, KLinePoint } from '../state/records'
import { type DeltaBar, type DeltaRequest, deleteProfile, deltaProfileOf } from '../state/volumeProfiles'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { indexNewDataType, pointState } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { index_profiles_delta as delta } from './profiles_delta'

const hour = 3_600_000
const { UPDATE, ADD } = indexNewDataType

let requests: DeltaRequest[] = []
beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2024, 0, 10, 12, 30, 20) })
  requests = []
  webChart_registerMsgHandler('delta', (_type, request) => {
    requests.push(request as DeltaRequest)
  })
})
afterEach(() => {
  // Runs before `clearCharts`, so that it doesn't depend on what that leaves in the list, and
  // while the timers are still fake.
  for (const obj of _drawObjArray) deleteProfile(obj)
  clearCharts()
  vi.useRealTimers()
})

function addDelta(type: number, bars: KLinePoint[], period = 'H1', anchorPeriod?: string) {
  const panel = addPanel('main', bars, { period })
  // Days then change at midnight UTC, which the tests with daily and weekly anchor periods rely on
  // for their `Date.UTC` times.
  panel.trading_session.timezone = 'UTC'
  const obj = Object.assign(createIndicator(type), { belong: 'main' })
  // Without an argument the indicator keeps its default, which the first test finds as 'W1' in the
  // request.
  if (anchorPeriod) obj.strandOption.anchorPeriod = anchorPeriod
  _drawObjArray.push(obj)
  // This `calc` takes just the indicator, so the two numbers have no effect here.
  delta.calc?.(obj, 0, 390)
  return { panel, obj }
}

/** Writes a response into the indicator. In each bar, first a volume of 2 was sold, and then 5 were bought. */
function respond(obj: DrawObj): void {
  const entry = deltaProfileOf(obj)
  // The three arrays of an entry run in parallel, so one index finds the slot and both of its
  // values. Without an entry, nothing is written.
  for (const [i, slot] of entry?.timeRanges.entries() ?? []) {
    slot.state = pointState.finish
    Object.assign(entry?.deltaMap[i] ?? {}, { o: 0, h: 3, l: -2, c: 3 })
    Object.assign(entry?.cvdMap[i] ?? {}, { o: 100, h: 103, l: 98, c: 103 })
  }
}

/** Sends a tick to the indicator. `direction` is 1 for a higher price, -1 for a lower one, and 0 for the same price. */
function tick(obj: DrawObj, kind: typeof UPDATE | typeof ADD, direction: number, tickVol?: number): void {
  const [newest] = panelPointsMap.main
  // The new bar starts where the newest one ends and lasts an hour, so the helper suits hourly
  // bars. It has to be in the array before `calcNewData` runs.
  if (kind === ADD) panelPointsMap.main.unshift({ ...newest, t: newest.te, te: newest.te + hour, state: direction })
  else newest.state = direction
  // The volume goes into a copy, because the stored bar doesn't carry the volume of a single tick.
  // Without `tickVol` the bar looks like one from a replay.
  delta.calcNewData?.(obj, kind, { point: Object.assign({ ...panelPointsMap.main[0] }, { tickVol }) })
}

/**
 * A bar without values gives four times undefined, which is also what a call without an argument
 * returns.
 */
const valuesOf = ({ o, h, l, c }: Partial<DeltaBar> = {}) => [o, h, l, c]
const newestValues = (obj: DrawObj) => [deltaProfileOf(obj)?.deltaMap[0], deltaProfileOf(obj)?.cvdMap[0]].map(valuesOf)
const requestSizes = () => requests.map(({ params }) => params.timeRanges.length)

test('the volume delta of each bar is requested once, and again after ticks have changed it or if it was incomplete', () => {
  const allBars = makeBars(20)
  // Ten bars from the middle leave two newer and ten minus two older ones, so that the array can
  // later grow at both ends.
  const { obj } = addDelta(T.INDEX_PROFILES_CVD, allBars.slice(2, 12))
  expect(requests[0].params).toMatchObject({
    ...{ period: 1, periodNum: 1, insidePeriod: 'H1', anchorPeriod: 'W1', flag: 3, postType: 0 },
    ...{ outsidePeriod: 3, outsidePeriodNum: 1 },
  })
  panelPointsMap.main = allBars.slice(2)
  delta.calc?.(obj, 0, 390)
  expect(requestSizes(), 'the eight older bars, and the one that was the oldest').toEqual([10, 9])
  panelPointsMap.main = allBars
  delta.calc?.(obj, 0, 390)
  // The repeated calculation must add no request: the two new bars account for the third and last
  // entry.
  delta.calc?.(obj, 0, 390)
  expect(requestSizes()).toEqual([10, 9, 2])
  vi.advanceTimersByTime(60_000)
  expect(requests[3].params.timeRanges, 'the bar that was the newest went on').toMatchObject([{ t: allBars[2].t }])
  // A second minute without ticks sends nothing, so the follow-up request happens once and doesn't
  // repeat.
  vi.advanceTimersByTime(60_000)
  expect(requestSizes()).toHaveLength(4)

  // A tick at an unchanged price adds nothing to the delta, but its bar still has to be requested
  // again.
  tick(obj, UPDATE, 0, 1)
  vi.advanceTimersByTime(60_000)
  expect(requests[4].params.timeRanges).toMatchObject([{ t: allBars[0].t }])
  const entry = deltaProfileOf(obj)
  // Bars were added before and after the first ten. If one array had grown differently, values
  // would belong to the wrong bar.
  for (const series of [entry?.timeRanges, entry?.deltaMap, entry?.cvdMap]) {
    expect(series?.map(({ t }) => t)).toEqual(allBars.map(({ t }) => t))
  }

  // After this, neither a tick nor two more minutes may bring back the entry or send a sixth
  // request.
  indexDataMap[obj.name].destroyed?.(obj)
  tick(obj, UPDATE, 1, 1)
  vi.advanceTimersByTime(120_000)
  expect([requestSizes().length, deltaProfileOf(obj)]).toEqual([5, undefined])
})

test('volume deltas stay at their bars if missed bars are loaded after a tick has opened the newest bar', () => {
  const allBars = makeBars(8)
  // Leaves bars 0, 3, 4, 5, 6 and 7. The indicator starts with the last five, so bar 0 opens right
  // after a gap of two bars.
  const barsWithGap = allBars.filter((_, i) => i !== 1 && i !== 2)
  const { obj } = addDelta(T.INDEX_PROFILES_CVD, barsWithGap.slice(1))
  respond(obj)
  panelPointsMap.main = barsWithGap
  // Called directly, because `tick` would place the new bar next to bar 3 and there would be no
  // gap.
  delta.calcNewData?.(obj, ADD, { point: { ...allBars[0], tickVol: 1 } })
  panelPointsMap.main = allBars
  delta.calc?.(obj, 0, 390)
  const slots = deltaProfileOf(obj)?.cvdMap.map(({ t, c }) => ({ t, hasValue: c !== undefined }))
  // Bars 1 and 2 get empty slots. If the slots were matched by position instead of time, the
  // values of bar 3 and older would move onto them.
  expect(slots).toEqual(allBars.map((bar) => ({ t: bar.t, hasValue: barsWithGap.includes(bar) })))
})

test('ticks with a higher price raise the volume delta, those with a lower price reduce it, and the cumulative delta starts again with each anchor period', () => {
  // The newest bar opens at 22:00, so the first added bar is still on the same day and the second
  // one opens at midnight.
  const { obj } = addDelta(T.INDEX_PROFILES_CVD, makeBars(5, Date.UTC(2024, 0, 10, 22)), 'H1', 'D1')
  tick(obj, UPDATE, 1, 5)
  expect(newestValues(obj)[0], 'no response yet').toEqual(valuesOf())
  respond(obj)
  // Plain addition gives 3 + 0.1 + 0.2 = 3.3000000000000003, which `toEqual` doesn't accept as
  // 3.3, so the sum has to come out rounded.
  tick(obj, UPDATE, 1, 0.1)
  tick(obj, UPDATE, 1, 0.2)
  expect(newestValues(obj)).toEqual([
    [0, 3.3, -2, 3.3],
    [100, 103.3, 98, 103.3],
  ])
  // The bar's delta goes from 0 to 5, then to 5 - 8 = -3, and the tick at the same price changes
  // nothing. The cumulative values are these plus the previous close of 103.3.
  tick(obj, ADD, 1, 5)
  tick(obj, UPDATE, -1, 8)
  tick(obj, UPDATE, 0, 9)
  expect(newestValues(obj)).toEqual([
    [0, 5, -3, -3],
    [103.3, 108.3, 100.3, 100.3],
  ])
  tick(obj, ADD, -1, 4)
  tick(obj, UPDATE, 1, 1)
  // The delta goes to -4 and back to -3. Both series are equal because the cumulative one starts
  // from 0 again, not from 100.3.
  const newDay = [0, 0, -4, -3]
  expect(newestValues(obj), 'a new day').toEqual([newDay, newDay])
  tick(obj, ADD, 0)
  expect(newestValues(obj), 'a replayed bar').toEqual([valuesOf(), valuesOf()])
})

test('a cumulative volume delta with a weekly anchor period continues after midnight within the week', () => {
  // The added bar opens at midnight from Wednesday to Thursday, so the day changes but the week
  // doesn't, and the sum goes on from 103.
  const { obj } = addDelta(T.INDEX_PROFILES_CVD, makeBars(5, Date.UTC(2024, 0, 10, 23)))
  respond(obj)
  tick(obj, ADD, 1, 5)
  expect(newestValues(obj)[1]).toEqual([103, 108, 103, 108])
})

test.each([
  ['S5', 'D1', true],
  ['S5', 'H1', false],
  ['M5', 'MN1', false],
])(
  'the cumulative volume delta of %s bars with the anchor period %s shows an error and sends no request: %s',
  (period, anchorPeriod, isRefused) => {
    const { obj } = addDelta(T.INDEX_PROFILES_CVD, makeBars(5), period, anchorPeriod)
    // A refusal leaves two legend texts and no request, otherwise there is just the title. The
    // last row shows that a long anchor period alone isn't refused.
    expect([requests.length, indexDataMap[obj.name]._top_left_TextArr?.length]).toEqual(isRefused ? [0, 2] : [1, 1])
  },
)

test('the legend abbreviates large values, and shows their sign and colour', () => {
  const { obj } = addDelta(T.INDEX_PROFILES_DELTA, makeBars(5))
  const texts = () => {
    delta.calcCurrentMouseItem?.(obj, 1, 1)
    // The title and a value of zero have an empty colour, so `trim` removes the space after them.
    return indexDataMap[obj.name]._top_left_TextArr?.map(({ text, color }) => [text, color].join(' ').trim())
  }
  expect(texts(), 'without a response').toEqual(['Volume Delta'])
  respond(obj)
  const [up, down] = ['#018100a5', '#ff0100a5']
  expect(texts()).toEqual(['Volume Delta', '0', `3 ${up}`, `-2 ${down}`, `3 ${up}`])
  // The high decides for all four values: 1500 is large enough to abbreviate, so even 0 and -12
  // get two decimals, whereas a high of 3 leaves whole numbers.
  Object.assign(deltaProfileOf(obj)?.deltaMap[1] ?? {}, { h: 1500, l: -2500, c: -12 })
  expect(texts()).toEqual(['Volume Delta', '0.00', `1.50K ${up}`, `-2.50K ${down}`, `-12.00 ${down}`])
})

test('the volume deltas of replay bars, which arrive without ticks, are requested immediately', () => {
  const { panel, obj } = addDelta(T.INDEX_PROFILES_CVD, makeBars(50, Date.UTC(2024, 0, 10, 12)))
  // Has to be set before the tick, since `calcNewData` chooses by it between adding the tick and
  // requesting the bar.
  panel.isReplay = true
  respond(obj)
  tick(obj, ADD, 0)
  // The clock hasn't moved, so the request can't come from a timer. The other bars are finished
  // and aren't in it.
  expect(requests.at(-1)?.params.timeRanges.map(({ t }) => t)).toEqual([panelPointsMap.main[0].t])
})
