import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createIndicator } from '../panels/addIndicator'
import { _drawObjArray, indexDataMap, panelPointsMap } from '../state/engine'
import { webChart_registerMsgHandler } from '../state/messages'
import type { DrawObj, KLinePoint } from '../state/records'
import { type DeltaBar, type DeltaRequest, deltaProfileOf, dropProfile } from '../state/volumeProfiles'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { indexNewDataType, pointState } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { index_profiles_delta as delta } from './profiles_delta'

const hour = 3_600_000
const { UPDATE, ADD } = indexNewDataType

let asked: DeltaRequest[] = []
beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2024, 0, 10, 12, 30, 20) })
  asked = []
  webChart_registerMsgHandler('delta', (_type, request) => {
    asked.push(request as DeltaRequest)
  })
})
afterEach(() => {
  for (const obj of _drawObjArray) dropProfile(obj)
  clearCharts()
  vi.useRealTimers()
})

function addDelta(type: number, bars: KLinePoint[], period = 'H1', anchorPeriod?: string) {
  const panel = addPanel('main', bars, { period })
  panel.trading_session.timezone = 'UTC'
  const obj = Object.assign(createIndicator(type), { belong: 'main' })
  if (anchorPeriod) obj.strandOption.anchorPeriod = anchorPeriod
  _drawObjArray.push(obj)
  delta.calc?.(obj, 0, 390)
  return { panel, obj }
}

/** What the services answer: every bar sold 2 and then bought 5. */
function answer(obj: DrawObj): void {
  const entry = deltaProfileOf(obj)
  for (const [i, slot] of entry?.timeRanges.entries() ?? []) {
    slot.state = pointState.finish
    Object.assign(entry?.deltaMap[i] ?? {}, { o: 0, h: 3, l: -2, c: 3 })
    Object.assign(entry?.cvdMap[i] ?? {}, { o: 100, h: 103, l: 98, c: 103 })
  }
}

/** A tick at a higher (1), lower (-1) or the same price. */
function tick(obj: DrawObj, kind: typeof UPDATE | typeof ADD, state: number, tickVol?: number): void {
  const [newest] = panelPointsMap.main
  if (kind === ADD) panelPointsMap.main.unshift({ ...newest, t: newest.te, te: newest.te + hour, state })
  else newest.state = state
  delta.calcNewData?.(obj, kind, { point: Object.assign({ ...panelPointsMap.main[0] }, { tickVol }) })
}

const figures = ({ o, h, l, c }: Partial<DeltaBar> = {}) => [o, h, l, c]
const newest = (obj: DrawObj) => [deltaProfileOf(obj)?.deltaMap[0], deltaProfileOf(obj)?.cvdMap[0]].map(figures)
const sizes = () => asked.map(({ params }) => params.timeRanges.length)

test('each bar is asked for once, and again when ticks have changed it or it was cut off', () => {
  const all = makeBars(20)
  const { obj } = addDelta(T.INDEX_PROFILES_CVD, all.slice(2, 12))
  expect(asked[0].params).toMatchObject({
    ...{ period: 1, periodNum: 1, insidePeriod: 'H1', anchorPeriod: 'W1', flag: 3, postType: 0 },
    ...{ outsidePeriod: 3, outsidePeriodNum: 1 },
  })
  panelPointsMap.main = all.slice(2)
  delta.calc?.(obj, 0, 390)
  expect(sizes(), 'the eight older bars, and the one that was the oldest').toEqual([10, 9])
  panelPointsMap.main = all
  delta.calc?.(obj, 0, 390)
  delta.calc?.(obj, 0, 390)
  expect(sizes()).toEqual([10, 9, 2])
  vi.advanceTimersByTime(60_000)
  expect(asked[3].params.timeRanges, 'the bar that was the newest went on').toMatchObject([{ t: all[2].t }])
  vi.advanceTimersByTime(60_000)
  expect(sizes()).toHaveLength(4)

  tick(obj, UPDATE, 0, 1)
  vi.advanceTimersByTime(60_000)
  expect(asked[4].params.timeRanges).toMatchObject([{ t: all[0].t }])
  const entry = deltaProfileOf(obj)
  for (const series of [entry?.timeRanges, entry?.deltaMap, entry?.cvdMap]) {
    expect(series?.map(({ t }) => t)).toEqual(all.map(({ t }) => t))
  }

  indexDataMap[obj.name].destroyed?.(obj)
  tick(obj, UPDATE, 1, 1)
  vi.advanceTimersByTime(120_000)
  expect([sizes().length, deltaProfileOf(obj)]).toEqual([5, undefined])
})

test('rising prices raise the delta, falling ones lower it, and the sum goes on within its anchor period', () => {
  const { obj } = addDelta(T.INDEX_PROFILES_CVD, makeBars(5, Date.UTC(2024, 0, 10, 22)), 'H1', 'D1')
  tick(obj, UPDATE, 1, 5)
  expect(newest(obj)[0], 'nothing is known yet').toEqual(figures())
  answer(obj)
  tick(obj, UPDATE, 1, 0.1)
  tick(obj, UPDATE, 1, 0.2)
  expect(newest(obj)).toEqual([
    [0, 3.3, -2, 3.3],
    [100, 103.3, 98, 103.3],
  ])
  tick(obj, ADD, 1, 5)
  tick(obj, UPDATE, -1, 8)
  tick(obj, UPDATE, 0, 9)
  expect(newest(obj)).toEqual([
    [0, 5, -3, -3],
    [103.3, 108.3, 100.3, 100.3],
  ])
  tick(obj, ADD, -1, 4)
  tick(obj, UPDATE, 1, 1)
  const midnight = [0, 0, -4, -3]
  expect(newest(obj), 'a new day').toEqual([midnight, midnight])
  tick(obj, ADD, 0)
  expect(newest(obj), 'a replayed bar').toEqual([figures(), figures()])
})

test('a week begins on its first day, not with every day', () => {
  const { obj } = addDelta(T.INDEX_PROFILES_CVD, makeBars(5, Date.UTC(2024, 0, 10, 23)))
  answer(obj)
  tick(obj, ADD, 1, 5)
  expect(newest(obj)[1]).toEqual([103, 108, 103, 108])
})

test.each([
  ['S5', 'D1', true],
  ['S5', 'H1', false],
  ['M5', 'MN1', false],
])('sums on %s bars from each %s: refused %s', (period, anchorPeriod, isRefused) => {
  const { obj } = addDelta(T.INDEX_PROFILES_CVD, makeBars(5), period, anchorPeriod)
  expect([asked.length, indexDataMap[obj.name]._top_left_TextArr?.length]).toEqual(isRefused ? [0, 2] : [1, 1])
})

test('the legend writes large values short, with their sign and colour', () => {
  const { obj } = addDelta(T.INDEX_PROFILES_DELTA, makeBars(5))
  const texts = () => {
    delta.calcCurrentMouseItem?.(obj, 1, 1)
    return indexDataMap[obj.name]._top_left_TextArr?.map(({ text, color }) => [text, color].join(' ').trim())
  }
  expect(texts(), 'without an answer').toEqual(['Volume Delta'])
  answer(obj)
  const [up, down] = ['#018100a5', '#ff0100a5']
  expect(texts()).toEqual(['Volume Delta', '0', `3 ${up}`, `-2 ${down}`, `3 ${up}`])
  Object.assign(deltaProfileOf(obj)?.deltaMap[1] ?? {}, { h: 1500, l: -2500, c: -12 })
  expect(texts()).toEqual(['Volume Delta', '0.00', `1.50K ${up}`, `-2.50K ${down}`, `-12.00 ${down}`])
})

test('the bars of a replay, which come without ticks, are asked for at once', () => {
  const { panel, obj } = addDelta(T.INDEX_PROFILES_CVD, makeBars(50, Date.UTC(2024, 0, 10, 12)))
  panel.isReplay = true
  answer(obj)
  tick(obj, ADD, 0)
  expect(asked.at(-1)?.params.timeRanges.map(({ t }) => t)).toEqual([panelPointsMap.main[0].t])
})
