import { afterEach, expect, test } from 'vitest'
import { type Standin, startStandin } from '../standin'
import { call, guest } from '../testing'

const now = Date.UTC(2026, 2, 18, 14)
const hour = 3_600_000
const silver = '562512062912135168'
let standin: Standin
afterEach(() => standin.close())

const sum = (list: readonly number[]) => list.reduce((total, value) => total + value, 0)

test('profiles, deltas and footprints of the same bars agree with the bars', async () => {
  standin = await startStandin({ now })
  const ask = async (what: string, parameters: object) => {
    const { data, message } = await call(standin, guest, what, parameters)
    expect(message ?? '').toBe('')
    return data
  }
  const chart = { period: 1, periodNum: 1, exType: 0 }
  const bars = await ask('POST /quotes/quoteData/postOrvKline', {
    ...chart,
    beginTimestamp: now - hour,
    peiod: 1,
    size: 3,
    symbolId: silver,
    type: 0,
  })
  const inSeconds = bars.t.map((t: number, i: number) => [t, bars.te[i]])
  const inMs = inSeconds.map((pair: number[]) => pair.map((time) => time * 1000))

  const range = { startTime: bars.t[2], endTime: bars.te[0] }
  const rows = { ...chart, ...range, symbolId: silver, digits: 3, setType: 0, setSize: 24 }
  const whole = await ask('GET /quotes/customCycle/getVolDistInfo', rows)
  expect(sum(whole.volume)).toBe(sum(bars.vt))
  expect(whole.price).toHaveLength(25)
  const parts = await ask('POST /quotes/customCycle/batchGetVolDistInfo', { ...rows, timeRange: inSeconds })
  expect(parts.map((part: string) => sum(JSON.parse(part).volume))).toEqual(bars.vt)

  const perBar = {
    ...chart,
    startTime: inMs[2][0],
    endTime: inMs[0][1],
    symbol: silver,
    timeRange: inMs,
    timeQuantum: inMs,
    timeRanges: inMs,
    group: inMs,
  }
  const footprints = await ask('POST /quotes/volKLine/volFp', { ...perBar, high: 0.05 })
  expect(footprints.map(({ v }: { v: number }) => v)).toEqual(bars.vt)
  expect(footprints[0].priceRange).toHaveLength(footprints[0].buyVols.length + 1)
  const kind = { insidePeriod: 'H1', anchorPeriod: 'D1', flag: 3, postType: 0, outsidePeriod: 2, outsidePeriodNum: 1 }
  const { delta, cvdDelta } = await ask('POST /quotes/volKLine/vol', { ...perBar, ...kind })
  expect(delta.map(({ c }: { c: number }) => c)).toEqual(
    footprints.map(({ inV, outV }: { inV: number; outV: number }) => inV - outV),
  )
  expect(cvdDelta[0].c).toBe(cvdDelta[1].c + delta[0].c)
  const alone = await ask('POST /quotes/volKLine/vol', { ...perBar, ...kind, timeQuantum: inMs.slice(0, 1) })
  expect(alone.cvdDelta).toEqual([cvdDelta[0]])

  const times = {
    ...chart,
    digits: 3,
    period: 0,
    periodNum: 30,
    priceStep: 0.05,
    symbolId: silver,
    timeRange: inSeconds,
  }
  const [newest] = await ask('POST /quotes/customCycle/batchTimePriceOpportunity', times)
  expect([newest.high, newest.low, newest.tpoMatrix[0].length]).toEqual([bars.h[0], bars.l[0], 2])
  expect(newest.priceRange).toHaveLength(newest.tpoMatrix.length + 1)

  const { exType: _, ...period } = chart
  const count = { ...period, ...range, endTime: bars.t[0], symbolId: silver }
  expect(await ask('GET /quotes/customCycle/getCountByYear', count)).toEqual({ count: 3 })
  expect(await ask('GET /quotes/chart/getAboutIndexTime', { stockId: silver })).toMatchObject({ dividendsTime: 0 })

  const mistaken = await call(standin, guest, 'POST /quotes/customCycle/batchGetVolDistInfo', {
    ...rows,
    timeRange: inMs,
  })
  expect(mistaken.message).toContain('seconds')
})
