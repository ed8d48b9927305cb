/** Live ticks in the newest bar of a footprint, until the service's next answer replaces its rows. */
import type { KLinePoint } from '../state/records'
import { DecimalAdd, DecimalDiv, DecimalMul, DecimalSub } from '../vocabulary/decimals'
import { pointState } from '../vocabulary/enumerations'
import type { FootprintBar, FootprintRows } from './footprintData'
import { type LiveTick, maxNewRows, rowAt } from './liveRows'

/** The edge at or below a price. */
const edgeBelow = (price: number, height: number): number => DecimalMul(Math.floor(DecimalDiv(price, height)), height)

/** The footprint of a bar that a tick has just opened: one row around its price, still empty. */
export function openedFootprint({ t, te }: KLinePoint, price: number, height: number | undefined): FootprintBar {
  const rows = height ? rowsAround(price, height) : { priceRange: [], buyVols: [], sellVols: [], volumns: [] }
  return { t, te, ...rows, inV: 0, outV: 0, v: 0, state: pointState.request }
}

function rowsAround(price: number, height: number): FootprintRows {
  const edge = edgeBelow(price, height)
  return { priceRange: [edge, DecimalAdd(edge, height)], buyVols: [0], sellVols: [0], volumns: [0] }
}

/** Counts a tick. Above the close of the bar before it is a buy, below a sell; at the same price it is neither. */
export function foldIntoFootprint(
  bar: FootprintBar,
  { c, tickVol }: LiveTick,
  previousClose: number,
  height: number | undefined,
): void {
  // An answer that is under way may not know this tick.
  bar.state = pointState.request
  const { priceRange, buyVols = [], sellVols = [], volumns = [] } = bar
  if (!priceRange?.length || !Number.isFinite(c)) return
  const size = Number(tickVol) || 0
  const [buy, sell] = [c > previousClose ? size : 0, c < previousClose ? size : 0]
  bar.inV = DecimalAdd(bar.inV, buy)
  bar.outV = DecimalAdd(bar.outV, sell)
  bar.v = DecimalAdd(bar.v, size)
  if (!height) return
  const rows = withRowFor(c, height, { priceRange, buyVols, sellVols, volumns })
  const row = Math.min(Math.max(rowAt(rows.priceRange, height, c), 0), rows.volumns.length - 1)
  const add = (list: readonly number[], volume: number) =>
    list.map((value, i) => (i === row ? DecimalAdd(value, volume) : value))
  bar.priceRange = rows.priceRange
  bar.buyVols = add(rows.buyVols, buy)
  bar.sellVols = add(rows.sellVols, sell)
  bar.volumns = add(rows.volumns, size)
}

/** The rows, with empty ones added up or down to a price. */
function withRowFor(price: number, height: number, rows: FootprintRows): FootprintRows {
  const edges = [...rows.priceRange]
  // A bar without trades may be answered with an edge at 0: from there no rows lead up to the price.
  if (edges[0] === 0 && !rows.volumns.some((volume) => volume > 0)) return rowsAround(price, height)
  const [below, above]: number[][] = [[], []]
  while (edges[0] > price && below.length < maxNewRows) {
    edges.unshift(DecimalSub(edges[0], height))
    below.push(0)
  }
  while (edges[edges.length - 1] <= price && above.length < maxNewRows) {
    edges.push(DecimalAdd(edges[edges.length - 1], height))
    above.push(0)
  }
  const widened = (list: readonly number[]) => [...below, ...list, ...above]
  return {
    priceRange: edges,
    buyVols: widened(rows.buyVols),
    sellVols: widened(rows.sellVols),
    volumns: widened(rows.volumns),
  }
}
