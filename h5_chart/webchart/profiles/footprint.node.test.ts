import { describe, expect, test } from 'vitest'
import type { KLinePoint } from '../state/records'
import { pointState } from '../vocabulary/enumerations'
import { defaultFootprint } from '../vocabulary/footprintOptions'
import { footprintCells } from './footprintColumns'
import type { FootprintBar } from './footprintData'
import {
  getConsecutiveNumbers,
  imbalancesOf,
  isImbalanced,
  placeZones,
  zoneEnd,
  zonesReachingOn,
} from './footprintImbalances'
import { foldIntoFootprint, openedFootprint } from './footprintTicks'

function footprint(priceRange: number[], buyVols: number[], sellVols: number[]): FootprintBar {
  const volumns = buyVols.map((volume, row) => volume + sellVols[row])
  const sum = (volumes: number[]) => volumes.reduce((total, volume) => total + volume, 0)
  const sums = { inV: sum(buyVols), outV: sum(sellVols), v: sum(volumns) }
  return { t: 0, te: 1, priceRange, buyVols, sellVols, volumns, ...sums, state: pointState.finish }
}

describe('a live tick', () => {
  const previousClose = 1.1
  test.each([
    {
      tick: 'on an edge counts in the row above it',
      c: 1.101,
      buyVols: [0.1, 0.3],
      sellVols: [1, 1],
    },
    {
      tick: 'above all rows adds them',
      c: 1.1031,
      priceRange: [1.1, 1.101, 1.102, 1.103, 1.104],
      buyVols: [0.1, 0.1, 0, 0.2],
      sellVols: [1, 1, 0, 0],
    },
    {
      tick: 'below all rows adds them',
      c: 1.0985,
      priceRange: [1.098, 1.099, 1.1, 1.101, 1.102],
      buyVols: [0, 0, 0.1, 0.1],
      sellVols: [0.2, 0, 1, 1],
    },
    {
      tick: 'at the previous close is neither a buy nor a sell',
      c: 1.1,
      buyVols: [0.1, 0.1],
      sellVols: [1, 1],
      volumns: [1.3, 1.1],
    },
  ])('$tick', ({ c, priceRange = [1.1, 1.101, 1.102], buyVols, sellVols, volumns }) => {
    const bar = footprint([1.1, 1.101, 1.102], [0.1, 0.1], [1, 1])
    foldIntoFootprint(bar, { c, tickVol: '0.2' }, previousClose, 0.001)
    expect(bar).toMatchObject({ priceRange, buyVols, sellVols, state: pointState.request, v: 2.4 })
    if (volumns) expect(bar.volumns).toEqual(volumns)
    const [bought, sold] = [c > previousClose, c < previousClose]
    expect([bar.inV, bar.outV]).toEqual([bought ? 0.4 : 0.2, sold ? 2.2 : 2])
  })

  test('finds a row in a bar that had no trade, and none in a bar without an answer', () => {
    const still = { ...footprint([0], [], []), inV: undefined, outV: undefined, v: undefined }
    foldIntoFootprint(still, { c: 2.3456, tickVol: 3 }, 2, 0.001)
    expect(still).toMatchObject({ priceRange: [2.345, 2.346], buyVols: [3], sellVols: [0], volumns: [3], inV: 3, v: 3 })
    const awaited: FootprintBar = { t: 0, te: 1, state: pointState.loading }
    foldIntoFootprint(awaited, { c: 2, tickVol: 3 }, 1, 0.001)
    expect(awaited).toEqual({ t: 0, te: 1, state: pointState.request })
  })

  test('far away from the rows fills a hundred of them at most', () => {
    const bar = footprint([10, 11], [1], [1])
    foldIntoFootprint(bar, { c: 1e9, tickVol: 5 }, 10, 1)
    expect([bar.volumns?.length, bar.volumns?.at(-1)]).toEqual([101, 5])
  })

  test('that opens a bar has a row around it', () => {
    const bar = { t: 5, te: 9 } as KLinePoint
    expect(openedFootprint(bar, 1.10037, 0.0005)).toEqual({
      ...{ t: 5, te: 9, priceRange: [1.1, 1.1005], buyVols: [0], sellVols: [0], volumns: [0] },
      ...{ inV: 0, outV: 0, v: 0, state: pointState.request },
    })
    expect(openedFootprint(bar, 1.10037, undefined).priceRange).toEqual([])
  })
})

test('one side is imbalanced when it is more than so many times the other', () => {
  const pairs = [
    [90, 30],
    [91, 30],
    [0, 5],
    [0, 0],
  ]
  expect(pairs.map(([first, second]) => isImbalanced(first, second, 3))).toEqual([0, 1, 2, 0])
  const numbers = [2, 3, 4, 7, 8, 10, 11, 12, 13]
  expect(getConsecutiveNumbers(numbers, 3)).toEqual([2, 3, 4, 10, 11, 12, 13])
  expect(getConsecutiveNumbers(numbers, 5)).toEqual([])
})

test('sells are held against the buys one row higher, and rows over each other reach on to the bar that trades through them', () => {
  const rule = { imbalanceMultiple: 300, imbalanceSize: 2 }
  const bar = footprint([10, 11, 12, 13], [1, 2, 5], [10, 20, 30])
  expect(imbalancesOf(bar, rule)).toMatchObject({ sells: [0, 1], buys: [] })
  expect(imbalancesOf(bar, { ...rule, imbalanceSize: 3 })?.zones).toEqual([])
  const range = (h: number, l: number) => ({ h, l }) as KLinePoint
  const bars = [range(11.5, 9), range(20, 15), range(11, 9), range(20, 15), range(13, 10)]
  const ends = (newest: number) => [zoneEnd([10, 11], bars, 3, newest), zoneEnd([11, 12], bars, 3, newest)]
  expect([ends(0), ends(1)]).toEqual([
    [2, 0],
    [2, -1],
  ])

  const points = bars.map((_, i) => (i === 4 ? bar : footprint([0], [], [])))
  const rowsReaching = (oldestInView: number, low = 5) =>
    zonesReachingOn(bars, points, oldestInView, { low, high: 30 }, (each) => imbalancesOf(each, rule)).map(
      ({ index, zone }) => [index, zone.row],
    )
  const both = [
    [4, 0],
    [4, 1],
  ]
  expect([rowsReaching(2), rowsReaching(1), rowsReaching(0), rowsReaching(2, 14)]).toEqual([
    both,
    [[4, 1]],
    [[4, 1]],
    [],
  ])
})

test('rows that share a cell add up, around the same value area; who has no time gets what there is', () => {
  const options = defaultFootprint()
  const bar = footprint([1, 2, 3, 4, 5, 6], [1, 2, 3, 4, 5], [50, 10, 0, 1, 1])
  const values = (shared: number, hasTime = true) =>
    footprintCells(bar, options, shared, hasTime)?.columns.map((column) => column.values)
  expect(values(2, false)).toBeUndefined()
  const { area } = footprintCells(bar, options)
  const cells = [
    [60, 1, 1],
    [3, 7, 5],
  ]
  expect([values(2), values(4, false)]).toEqual([cells, cells])
  expect(footprintCells(bar, options, 2, true)?.area).toEqual(area)
  expect(values(1)).toEqual([bar.sellVols, bar.buyVols])

  const rule = { imbalanceMultiple: 300, imbalanceSize: 2 }
  expect(imbalancesOf(bar, rule)).toMatchObject({ sells: [0, 1], buys: [3, 4] })
  const shared = imbalancesOf(bar, rule, 2)
  expect(shared).toMatchObject({ sells: [0], buys: [2, 4] })
  expect(shared && placeZones(0, bar, shared).map(({ edges }) => edges)).toEqual([
    [1, 3],
    [3, 5],
    [5, 6],
  ])
})

test('the shade of a cell tells how many quarters of the bar’s delta it has', () => {
  const options = defaultFootprint()
  const { sellBgs, buyBgs, sumBgs } = options
  const colours = (bar: FootprintBar, type: number) =>
    footprintCells(bar, { ...options, type }).columns.map(({ colors }) => colors)
  const bar = footprint([1, 2, 3, 4], [0, 30, 90], [10, 10, 0])
  expect(colours(bar, 1)).toEqual([
    [sellBgs[0], sellBgs[0], sellBgs[0]],
    [buyBgs[0], buyBgs[1], buyBgs[3]],
  ])
  expect(colours(bar, 2)).toEqual([[sellBgs[0], buyBgs[0], buyBgs[3]]])
  expect(colours(bar, 3)).toEqual([[sumBgs[0], sumBgs[1], sumBgs[3]]])
  expect(colours(footprint([1, 2, 3], [5, 0], [0, 5]), 1)).toEqual([
    [sellBgs[0], sellBgs[3]],
    [buyBgs[3], buyBgs[0]],
  ])
})
