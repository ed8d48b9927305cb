/**
 * Where one side of a footprint was much stronger than the other. Buyers lift the offer and sellers hit the bid, so a row's
 * sells are held against the buys one row higher. Rows stacked over each other make a zone that reaches on to the right,
 * until a bar trades through it.
 */
import type { KLinePoint } from '../state/records'
import type { FootprintBar } from './footprintData'
import { tradesThrough } from './lineEnds'

/** 1 when the first volume is more than so many times the second, 2 the other way round, else 0. */
export function isImbalanced(first: number, second: number, multiple: number): 0 | 1 | 2 {
  if (first > second * multiple) return 1
  return second > first * multiple ? 2 : 0
}

/** The members of all runs of `n` or more numbers that follow each other. */
export function getConsecutiveNumbers(numbers: readonly number[], n: number): number[] {
  const runs: number[][] = []
  for (const [i, number] of numbers.entries()) {
    if (i > 0 && number === numbers[i - 1] + 1) runs[runs.length - 1].push(number)
    else runs.push([number])
  }
  return runs.filter(({ length }) => length >= n).flat()
}

interface ImbalanceRule {
  /** How much larger one side is, in percent. */
  readonly imbalanceMultiple: number
  /** The fewest rows that make a zone. */
  readonly imbalanceSize: number
}

interface Zone {
  readonly row: number
  readonly isBuy: boolean
}

interface Imbalances extends ImbalanceRule {
  readonly sells: readonly number[]
  readonly buys: readonly number[]
  readonly zones: readonly Zone[]
  readonly shared: number
}

/** By the bar's volumes: a list that is replaced when one of them changes. */
const known = new WeakMap<readonly number[], Imbalances>()

/**
 * The imbalanced rows of a bar. They are wanted in every frame, so they are found once. Where so many rows `shared` a cell, it
 * counts when one of them does, and its first row stands for all. Who has no time to look gets what there is.
 */
export function imbalancesOf(
  { buyVols = [], sellVols = [], volumns }: FootprintBar,
  { imbalanceMultiple, imbalanceSize }: ImbalanceRule,
  shared = 1,
  hasTime = true,
): Imbalances | undefined {
  if (!volumns?.length) return undefined
  const found = known.get(volumns)
  const isSame = found?.imbalanceMultiple === imbalanceMultiple && found.imbalanceSize === imbalanceSize
  if (!hasTime || (isSame && found.shared === shared)) return found

  const sells: number[] = []
  const buys: number[] = []
  for (let row = 0; row + 1 < volumns.length; row++) {
    const side = isImbalanced(sellVols[row], buyVols[row + 1], imbalanceMultiple / 100)
    if (side === 1) sells.push(row)
    if (side === 2) buys.push(row + 1)
  }
  const cellsOf = (rows: readonly number[]) =>
    shared === 1 ? rows : [...new Set(rows.map((row) => row - (row % shared)))]
  const zonesOf = (rows: readonly number[], isBuy: boolean): Zone[] =>
    cellsOf(getConsecutiveNumbers(rows, imbalanceSize)).map((row) => ({ row, isBuy }))
  const zones = [...zonesOf(sells, false), ...zonesOf(buys, true)]
  const imbalances = { imbalanceMultiple, imbalanceSize, shared, sells: cellsOf(sells), buys: cellsOf(buys), zones }
  known.set(volumns, imbalances)
  return imbalances
}

/** From a bar towards the newer ones, the first that trades through one of two prices; -1 without one up to `newest`. */
export function zoneEnd(
  prices: readonly [bottom: number, top: number],
  bars: readonly KLinePoint[],
  from: number,
  newest: number,
): number {
  for (let i = from; i >= newest; i--) if (prices.some((price) => tradesThrough(bars[i], price))) return i
  return -1
}

interface Stretch {
  readonly low: number
  readonly high: number
}

interface PlacedZone {
  /** That of its bar. */
  readonly index: number
  readonly zone: Zone
  /** The prices between which it lies. */
  readonly edges: readonly [bottom: number, top: number]
}

/** The zones of a bar. */
export function placeZones(index: number, { priceRange = [] }: FootprintBar, found: Imbalances): PlacedZone[] {
  const last = priceRange.length - 1
  return found.zones.map((zone) => ({
    index,
    zone,
    edges: [priceRange[zone.row], priceRange[Math.min(zone.row + found.shared, last)]],
  }))
}

/**
 * The zones of bars left of the view that reach into it: those at prices that no bar since has traded through. The search
 * ends as soon as all prices in view have been traded, which takes few bars of however many there are.
 */
export function zonesReachingOn(
  bars: readonly KLinePoint[],
  points: readonly FootprintBar[],
  oldestInView: number,
  visible: Stretch,
  find: (bar: FootprintBar) => Imbalances | undefined,
): PlacedZone[] {
  const found: PlacedZone[] = []
  /** Where the bars since have traded, without overlaps. */
  let traded: Stretch[] = []
  /** The one that grew last. It holds most of the next bars: thousands are passed over in every frame. */
  let recent: Stretch = { low: Number.POSITIVE_INFINITY, high: Number.NEGATIVE_INFINITY }
  const isTraded = (from: number, to = from) => traded.some(({ low, high }) => low < from && high > to)
  for (let index = oldestInView + 1; index < points.length; index++) {
    const { l, h } = bars[index]
    // Each row has an edge between the low and the high of its bar.
    if ((recent.low < l && recent.high > h) || isTraded(l, h)) continue
    const isInSight = h >= visible.low && l <= visible.high
    const imbalances = isInSight && find(points[index])
    if (imbalances) {
      const zones = placeZones(index, points[index], imbalances)
      found.push(...zones.filter(({ edges }) => !edges.some((price) => isTraded(price))))
    }
    const joined = traded.filter(({ low, high }) => low < h && high > l)
    traded = traded.filter((stretch) => !joined.includes(stretch))
    recent = {
      low: Math.min(l, ...joined.map(({ low }) => low)),
      high: Math.max(h, ...joined.map(({ high }) => high)),
    }
    traded.push(recent)
    if (isTraded(visible.low, visible.high)) break
  }
  return found
}
