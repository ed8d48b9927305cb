/*
 * Starts a server with a fixed clock and requests the same three hourly silver bars through
 * several endpoints. The volumes of the bars are the reference: profiles and footprints must add
 * up to them, and the deltas must match the footprints. The bars come newest first, so index 0 is
 * the latest hour and index 2 the earliest. Their times also supply the ranges of the later
 * requests, in seconds for some endpoints and in milliseconds for others.
 */
import { afterEach, expect, test } from 'vitest'
import { type Standin, startStandin } from '../standin'
import { call, guest } from '../testing'

/**
 * Wednesday, 18 March 2026, 14:00 UTC: months count from 0.
 */
const now = Date.UTC(2026, 2, 18, 14)
const hourMs = 3_600_000
const silver = '562512062912135168'
let standin: Standin
afterEach(() => standin.close())

const sum = (list: readonly number[]) => list.reduce((total, value) => total + value, 0)

test('volume profiles, deltas and footprints agree with the volumes of the bars', async () => {
  standin = await startStandin({ now })
  const request = async (endpoint: string, parameters: object) => {
    const { data, message } = await call(standin, guest, endpoint, parameters)
    // Comparing the message itself makes a failed test show why the server refused the request.
    expect(message ?? '').toBe('')
    return data
  }
  const hourly = { period: 1, periodNum: 1, exType: 0 }
  const bars = await request('POST /quotes/quoteData/postOrvKline', {
    ...hourly,
    beginTimestamp: now - hourMs,
    peiod: 1,
    size: 3,
    symbolId: silver,
    type: 0,
  })
  const rangesInSeconds = bars.t.map((t: number, i: number) => [t, bars.te[i]])
  const rangesInMs = rangesInSeconds.map((range: number[]) => range.map((time) => time * 1000))

  // From the start of the oldest bar to the end of the newest one.
  const range = { startTime: bars.t[2], endTime: bars.te[0] }
  const profileQuery = { ...hourly, ...range, symbolId: silver, digits: 3, setType: 0, setSize: 24 }
  const profile = await request('GET /quotes/customCycle/getVolDistInfo', profileQuery)
  expect(sum(profile.volume)).toBe(sum(bars.vt))
  // One more than the 24 rows requested, because the rows begin at multiples of the row height and
  // not at the lowest price.
  expect(profile.price).toHaveLength(25)
  const barProfiles = await request('POST /quotes/customCycle/batchGetVolDistInfo', {
    ...profileQuery,
    timeRange: rangesInSeconds,
  })
  expect(barProfiles.map((profileJson: string) => sum(JSON.parse(profileJson).volume))).toEqual(bars.vt)

  // The endpoints for single bars require all of these fields, but `timeQuantum` alone chooses the
  // bars.
  const barsQuery = {
    ...hourly,
    startTime: rangesInMs[2][0],
    endTime: rangesInMs[0][1],
    symbol: silver,
    timeRange: rangesInMs,
    timeQuantum: rangesInMs,
    timeRanges: rangesInMs,
    group: rangesInMs,
  }
  const footprints = await request('POST /quotes/volKLine/volFp', { ...barsQuery, high: 0.05 })
  expect(footprints.map(({ v }: { v: number }) => v)).toEqual(bars.vt)
  // The prices are the edges of the rows, so there is one more of them than there are rows.
  expect(footprints[0].priceRange).toHaveLength(footprints[0].buyVols.length + 1)
  const deltaQuery = {
    insidePeriod: 'H1',
    anchorPeriod: 'D1',
    flag: 3,
    postType: 0,
    outsidePeriod: 2,
    outsidePeriodNum: 1,
  }
  const { delta, cvdDelta } = await request('POST /quotes/volKLine/vol', { ...barsQuery, ...deltaQuery })
  expect(delta.map(({ c }: { c: number }) => c)).toEqual(
    footprints.map(({ inV, outV }: { inV: number; outV: number }) => inV - outV),
  )
  // Both bars are in the same daily anchor period, so the newest sum continues from the one before
  // it.
  expect(cvdDelta[0].c).toBe(cvdDelta[1].c + delta[0].c)
  // Requests the newest bar alone, then without the middle one. The sums must equal those of the
  // full request, since the server has to add the deltas of bars that the request lacks.
  for (const indexes of [[0], [0, 2]]) {
    const timeQuantum = indexes.map((i) => rangesInMs[i])
    const someDeltas = await request('POST /quotes/volKLine/vol', { ...barsQuery, ...deltaQuery, timeQuantum })
    expect(someDeltas.cvdDelta).toEqual(indexes.map((i) => cvdDelta[i]))
  }

  const timePriceQuery = {
    ...hourly,
    digits: 3,
    period: 0,
    periodNum: 30,
    priceStep: 0.05,
    symbolId: silver,
    timeRange: rangesInSeconds,
  }
  const [newest] = await request('POST /quotes/customCycle/batchTimePriceOpportunity', timePriceQuery)
  // An hour has two bars of 30 minutes, so the matrix has 2 columns.
  expect([newest.high, newest.low, newest.tpoMatrix[0].length]).toEqual([bars.h[0], bars.l[0], 2])
  expect(newest.priceRange).toHaveLength(newest.tpoMatrix.length + 1)

  const { exType: _, ...hourlyPeriod } = hourly
  // The range ends where the newest bar starts, and that bar still counts, which makes 3.
  const countQuery = { ...hourlyPeriod, ...range, endTime: bars.t[0], symbolId: silver }
  expect(await request('GET /quotes/customCycle/getCountByYear', countQuery)).toEqual({ count: 3 })
  expect(await request('GET /quotes/chart/getAboutIndexTime', { stockId: silver })).toMatchObject({ dividendsTime: 0 })

  // Uses `call` directly because `request` expects no message. Current times in milliseconds are
  // above the limit of 1e11 for seconds and must be refused.
  const msResponse = await call(standin, guest, 'POST /quotes/customCycle/batchGetVolDistInfo', {
    ...profileQuery,
    timeRange: rangesInMs,
  })
  expect(msResponse.message).toContain('seconds')
})
