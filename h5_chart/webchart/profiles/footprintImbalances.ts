/**
 * Where one side of a footprint was much stronger than the other. Buyers lift the offer and sellers hit the bid, so a row's
 * sells are held against the buys one row higher. Rows stacked over each other make a zone that reaches on to the right,
 * until a bar trades through it.
 */
import { findBarIndexByTime } from '../bars/barStore'
import type { KLinePoint } from '../state/records'
import { findXIdxByPrice } from './barSpans'
import type { FootprintBar } from './footprintData'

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

export interface ImbalanceRule {
  /** How much larger one side is, in percent. */
  readonly imbalanceMultiple: number
  /** The fewest rows that make a zone. */
  readonly imbalanceSize: number
}

export interface Zone {
  readonly row: number
  readonly isBuy: boolean
  /** The start of the bar that ended it, or of the newest bar when that was looked for. */
  searchedTo?: number
  hasEnded?: boolean
}

export interface Imbalances extends ImbalanceRule {
  readonly version: number
  readonly sells: readonly number[]
  readonly buys: readonly number[]
  readonly zones: readonly Zone[]
}

/** By the bar's volumes: a list that is replaced when one of them changes. */
const known = new WeakMap<readonly number[], Imbalances>()

/**
 * The imbalanced rows of a bar. Every bar left of the view is asked in every frame, so they are found once. Pages that are
 * merged into the series give it another `version`: then zones may end elsewhere.
 */
export function imbalancesOf(
  { buyVols = [], sellVols = [], volumns }: FootprintBar,
  { imbalanceMultiple, imbalanceSize }: ImbalanceRule,
  version: number,
): Imbalances | undefined {
  if (!volumns?.length) return undefined
  const found = known.get(volumns)
  const isCurrent =
    found?.version === version && found.imbalanceMultiple === imbalanceMultiple && found.imbalanceSize === imbalanceSize
  if (isCurrent) return found

  const sells: number[] = []
  const buys: number[] = []
  for (let row = 0; row + 1 < volumns.length; row++) {
    const side = isImbalanced(sellVols[row], buyVols[row + 1], imbalanceMultiple / 100)
    if (side === 1) sells.push(row)
    if (side === 2) buys.push(row + 1)
  }
  const zonesOf = (rows: readonly number[], isBuy: boolean): Zone[] =>
    getConsecutiveNumbers(rows, imbalanceSize).map((row) => ({ row, isBuy }))
  const zones = [...zonesOf(sells, false), ...zonesOf(buys, true)]
  const imbalances = { imbalanceMultiple, imbalanceSize, version, sells, buys, zones }
  known.set(volumns, imbalances)
  return imbalances
}

/** The nearest newer bar that trades through an edge of a zone's row, -1 while there is none. */
export function zoneEnd(zone: Zone, edges: readonly number[], bars: readonly KLinePoint[], index: number): number {
  const from = zone.searchedTo === undefined ? index - 1 : findBarIndexByTime(bars, zone.searchedTo)
  if (zone.hasEnded || from < 0) return from
  const [bottom, top] = [edges[zone.row], edges[zone.row + 1]]
  const end = Math.max(findXIdxByPrice(bottom, bars, from, true), findXIdxByPrice(top, bars, from, true))
  zone.hasEnded = end >= 0
  zone.searchedTo = bars[Math.max(end, 0)].t
  return end
}
