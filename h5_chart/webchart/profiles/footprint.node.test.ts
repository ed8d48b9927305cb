/*
 * Builds small footprints by hand and checks how live ticks change them, which rows are
 * imbalanced, how long imbalance zones last, and how rows are combined into coloured cells.
 * `priceRange` holds the edges of the rows from low to high, so it has one entry more than the
 * lists of volumes: row i lies between the edges i and i + 1. Lists of bars run from newest to
 * oldest. Ticks alter a footprint in place, and computed cells are reused for the same bar, so the
 * tests create footprints of their own.
 */
import { describe, expect, test } from 'vitest'
import type { KLinePoint } from '../state/records'
import { pointState } from '../vocabulary/enumerations'
import { defaultFootprint } from '../vocabulary/footprintOptions'
import { getFootprintCells } from './footprintColumns'
import type { FootprintBar } from './footprintData'
import {
  findZoneEnd,
  findZonesReachingView,
  getConsecutiveNumbers,
  getImbalances,
  isImbalanced,
} from './footprintImbalances'
import { addTickToFootprint, createFootprintBar } from './footprintTicks'

/**
 * Derives the totals from the rows, so that they agree at the start of a test. A single edge with
 * empty volumes gives a bar without rows, whose sums are 0.
 */
function footprint(priceRange: number[], buyVols: number[], sellVols: number[]): FootprintBar {
  const volumns = buyVols.map((volume, row) => volume + sellVols[row])
  const sum = (volumes: number[]) => volumes.reduce((total, volume) => total + volume, 0)
  const sums = { inV: sum(buyVols), outV: sum(sellVols), v: sum(volumns) }
  return { t: 0, te: 1, priceRange, buyVols, sellVols, volumns, ...sums, state: pointState.finish }
}

describe('live ticks in a footprint', () => {
  const previousClose = 1.1
  test.each([
    {
      tick: 'on an edge to the row above the edge',
      c: 1.101,
      buyVols: [0.1, 0.3],
      sellVols: [1, 1],
    },
    {
      tick: 'above all rows to a new row',
      c: 1.1031,
      priceRange: [1.1, 1.101, 1.102, 1.103, 1.104],
      buyVols: [0.1, 0.1, 0, 0.2],
      sellVols: [1, 1, 0, 0],
    },
    {
      tick: 'below all rows to a new row',
      c: 1.0985,
      priceRange: [1.098, 1.099, 1.1, 1.101, 1.102],
      buyVols: [0, 0, 0.1, 0.1],
      sellVols: [0.2, 0, 1, 1],
    },
    {
      tick: 'at the previous close neither to the buys nor to the sells',
      c: 1.1,
      buyVols: [0.1, 0.1],
      sellVols: [1, 1],
      volumns: [1.3, 1.1],
    },
  ])(
    'the footprint adds the volume of a live tick $tick',
    ({ c, priceRange = [1.1, 1.101, 1.102], buyVols, sellVols, volumns }) => {
      const bar = footprint([1.1, 1.101, 1.102], [0.1, 0.1], [1, 1])
      addTickToFootprint(bar, { c, tickVol: '0.2' }, previousClose, 0.001)
      // The comparison is exact, so volumes must be added as decimals: in floating point, 0.1 +
      // 0.2 is 0.30000000000000004, not 0.3.
      expect(bar).toMatchObject({ priceRange, buyVols, sellVols, state: pointState.request, v: 2.4 })
      // At an unchanged price, the volume counts only towards the totals: row 0 grows from 1.1 to
      // 1.3.
      if (volumns) expect(bar.volumns).toEqual(volumns)
      const [bought, sold] = [c > previousClose, c < previousClose]
      expect([bar.inV, bar.outV]).toEqual([bought ? 0.4 : 0.2, sold ? 2.2 : 2])
    },
  )

  test('a live tick adds a row to the footprint of a bar without trades', () => {
    const untradedBar = { ...footprint([0], [], []), inV: undefined, outV: undefined, v: undefined }
    addTickToFootprint(untradedBar, { c: 2.3456, tickVol: 3 }, 2, 0.001)
    expect(untradedBar).toMatchObject({
      priceRange: [2.345, 2.346],
      buyVols: [3],
      sellVols: [0],
      volumns: [3],
      inV: 3,
      v: 3,
    })
  })

  test('a live tick adds no row to a footprint whose data hasn’t arrived yet', () => {
    const pendingBar: FootprintBar = { t: 0, te: 1, state: pointState.loading }
    addTickToFootprint(pendingBar, { c: 2, tickVol: 3 }, 1, 0.001)
    // The volume of the tick isn't kept, but the state changes from loading to request.
    expect(pendingBar).toEqual({ t: 0, te: 1, state: pointState.request })
  })

  test('a live tick adds at most 100 rows to a footprint, even if its price is further away', () => {
    const bar = footprint([10, 11], [1], [1])
    addTickToFootprint(bar, { c: 1e9, tickVol: 5 }, 10, 1)
    // The one existing row and 100 new ones. The last row gets the volume, although the price is
    // far above it.
    expect([bar.volumns?.length, bar.volumns?.at(-1)]).toEqual([101, 5])
  })

  test('a tick that opens a bar creates an empty footprint row around its price', () => {
    const bar = { t: 5, te: 9 } as KLinePoint
    // The price is rounded down to a multiple of the row height: 1.10037 lies in the row from 1.1
    // to 1.1005.
    expect(createFootprintBar(bar, 1.10037, 0.0005)).toEqual({
      ...{ t: 5, te: 9, priceRange: [1.1, 1.1005], buyVols: [0], sellVols: [0], volumns: [0] },
      ...{ inV: 0, outV: 0, v: 0, state: pointState.request },
    })
    // Without a row height, there are no edges.
    expect(createFootprintBar(bar, 1.10037, undefined).priceRange).toEqual([])
  })
})

test('isImbalanced returns 1 if the first volume is much larger, 2 if the second one is, and otherwise 0', () => {
  const pairs = [
    [90, 30],
    [91, 30],
    [0, 5],
    [0, 0],
  ]
  // With a multiple of 3, exactly three times as much isn't enough: 90 against 30 gives 0, 91
  // gives 1.
  expect(pairs.map(([first, second]) => isImbalanced(first, second, 3))).toEqual([0, 1, 2, 0])
})

test('getConsecutiveNumbers returns the numbers that belong to long runs', () => {
  const numbers = [2, 3, 4, 7, 8, 10, 11, 12, 13]
  expect(getConsecutiveNumbers(numbers, 3)).toEqual([2, 3, 4, 10, 11, 12, 13])
  expect(getConsecutiveNumbers(numbers, 5)).toEqual([])
})

/**
 * The multiple is a percentage, so 300 means more than three times as much. The size is the number
 * of adjacent imbalanced rows that make a zone.
 */
const rule = { imbalanceMultiple: 300, imbalanceSize: 2 }
/** Creates a footprint with imbalances in the rows 0 and 1. */
const imbalancedFootprint = () => footprint([10, 11, 12, 13], [1, 2, 5], [10, 20, 30])

test('imbalances compare the sold volume of a row with the bought volume one row higher', () => {
  const bar = imbalancedFootprint()
  const sells = [
    { row: 0, low: 10, high: 11, isBuy: false, isZone: true },
    { row: 1, low: 11, high: 12, isBuy: false, isZone: true },
  ]
  // 10 sold in row 0 against 2 bought in row 1, and 20 against 5. The 30 sold in the top row have
  // no row above to compare with.
  expect(getImbalances(bar, rule)).toEqual(sells)
  expect(getImbalances(bar, { ...rule, imbalanceSize: 3 })).toEqual(sells.map((sell) => ({ ...sell, isZone: false })))
})

test('an imbalance zone ends at the bar that trades through it', () => {
  const barBetween = (h: number, l: number) => ({ h, l }) as KLinePoint
  const bars = [barBetween(11.5, 9), barBetween(20, 15), barBetween(11, 9), barBetween(20, 15), barBetween(13, 10)]
  const zones = [
    { low: 10, high: 11 },
    { low: 11, high: 12 },
  ]
  const zoneEnds = (newest: number) => zones.map((zone) => findZoneEnd(zone, bars, 3, newest))
  // Bar 2 covers the zone from 10 to 11 but only touches the other one at 11. Bar 0 ends that one
  // by rising to 11.5. If the search stops at bar 1, the result is -1, because no bar has ended
  // it.
  expect([zoneEnds(0), zoneEnds(1)]).toEqual([
    [2, 0],
    [2, -1],
  ])

  const points = bars.map((_, i) => (i === 4 ? imbalancedFootprint() : footprint([0], [], [])))
  const reachingRows = (oldestInView: number, low = 5) =>
    findZonesReachingView(bars, points, oldestInView, { low, high: 30 }, (footprintBar) =>
      getImbalances(footprintBar, rule),
    ).map(({ barIndex, zone }) => [barIndex, zone.row])
  const bothRows = [
    [4, 0],
    [4, 1],
  ]
  // A zone still counts if it ends exactly at the oldest visible bar. Row 0 ends at bar 2, so it
  // is gone once the view begins at bar 1. In the last case, both zones are below the visible
  // prices.
  expect([reachingRows(2), reachingRows(1), reachingRows(0), reachingRows(2, 14)]).toEqual([
    bothRows,
    [[4, 1]],
    [[4, 1]],
    [],
  ])
})

const options = defaultFootprint()
const fiveRowFootprint = () => footprint([1, 2, 3, 4, 5, 6], [1, 2, 3, 4, 5], [50, 10, 0, 1, 1])
const cellValues = (bar: FootprintBar, rowsPerCell: number, mayCompute = true) =>
  getFootprintCells(bar, options, rowsPerCell, mayCompute)?.columns.map(({ values }) => values)

test('a footprint cell shows the sum of its rows', () => {
  const bar = fiveRowFootprint()
  const valueArea = getFootprintCells(bar, options)?.valueArea
  expect(cellValues(bar, 2)).toEqual([
    [60, 1, 1],
    [3, 7, 5],
  ])
  // The value area doesn't depend on how many rows a cell combines.
  expect(getFootprintCells(bar, options, 2, true)?.valueArea).toEqual(valueArea)
  expect(cellValues(bar, 1)).toEqual([bar.sellVols, bar.buyVols])
})

test('an outdated footprint cell is used if there is no time to compute it again', () => {
  const bar = fiveRowFootprint()
  expect(cellValues(bar, 2, false)).toBeUndefined()
  const cells = cellValues(bar, 2)
  expect(cells).toBeDefined()
  // The cells of two rows are returned although four were requested. They stay with the bar
  // between calls.
  expect(cellValues(bar, 4, false)).toEqual(cells)
})

test('a footprint cell of several rows is imbalanced if one of its rows is', () => {
  const bar = fiveRowFootprint()
  expect(getImbalances(bar, rule)?.map(({ row }) => row)).toEqual([0, 1, 3, 4])
  // `row` is the first row of a cell. The middle cell is imbalanced because of row 3, with 4
  // bought against 0 sold in row 2. Comparing the sums of cells would miss it: 7 bought against 60
  // sold in the cell below.
  expect(getImbalances(bar, rule, 2)).toEqual([
    { row: 0, low: 1, high: 3, isBuy: false, isZone: true },
    { row: 2, low: 3, high: 5, isBuy: true, isZone: true },
    { row: 4, low: 5, high: 6, isBuy: true, isZone: true },
  ])
})

test('a footprint cell has one of four shades, which depends on its volume as a fraction of the bar’s delta', () => {
  const { sellBgs, buyBgs, sumBgs } = options
  const colours = (bar: FootprintBar, type: number) =>
    getFootprintCells(bar, { ...options, type })?.columns.map(({ colors }) => colors)
  // The delta is 120 - 20 = 100, so 30 bought are 0.3 of it and get the second shade, and 90 get
  // the last.
  const bar = footprint([1, 2, 3, 4], [0, 30, 90], [10, 10, 0])
  expect(colours(bar, 1)).toEqual([
    [sellBgs[0], sellBgs[0], sellBgs[0]],
    [buyBgs[0], buyBgs[1], buyBgs[3]],
  ])
  // Type 2 colours the delta of each row: -10, 20 and 90.
  expect(colours(bar, 2)).toEqual([[sellBgs[0], buyBgs[0], buyBgs[3]]])
  expect(colours(bar, 3)).toEqual([[sumBgs[0], sumBgs[1], sumBgs[3]]])
  // The delta is 0 here, so no fraction exists: rows with volume get the last shade, empty ones
  // the first.
  expect(colours(footprint([1, 2, 3], [5, 0], [0, 5]), 1)).toEqual([
    [sellBgs[0], sellBgs[3]],
    [buyBgs[3], buyBgs[0]],
  ])
})
