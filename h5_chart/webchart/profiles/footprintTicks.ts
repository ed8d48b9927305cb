/**
 * Adds live ticks to the newest bar of a footprint. The next response of the quotes service replaces the bar's rows.
 */
import type { KLinePoint } from '../state/records'
import { DecimalAdd, DecimalDiv, DecimalMul, DecimalSub } from '../vocabulary/decimals'
import { pointState } from '../vocabulary/enumerations'
import type { FootprintBar, FootprintRows } from './footprintData'
import { type LiveTick, maxNewRows, rowIndexAt } from './liveRows'

/** Returns the lower edge of the row that contains a price. */
const lowerRowEdge = (price: number, rowHeight: number): number =>
  DecimalMul(Math.floor(DecimalDiv(price, rowHeight)), rowHeight)

/**
 * Returns the footprint of a bar that a tick has just opened: one empty row that contains `price`. Without `rowHeight`,
 * there are no rows.
 */
export function createFootprintBar({ t, te }: KLinePoint, price: number, rowHeight: number | undefined): FootprintBar {
  const rows = rowHeight ? emptyRowAt(price, rowHeight) : { priceRange: [], buyVols: [], sellVols: [], volumns: [] }
  return { t, te, ...rows, inV: 0, outV: 0, v: 0, state: pointState.request }
}

function emptyRowAt(price: number, rowHeight: number): FootprintRows {
  const edge = lowerRowEdge(price, rowHeight)
  return { priceRange: [edge, DecimalAdd(edge, rowHeight)], buyVols: [0], sellVols: [0], volumns: [0] }
}

/**
 * Adds the volume of a tick to a bar. The volume counts as bought if the price is above the previous bar's close, and
 * as sold if the price is below. At the same price, it only counts in the total.
 */
export function addTickToFootprint(
  bar: FootprintBar,
  { c, tickVol }: LiveTick,
  previousClose: number,
  rowHeight: number | undefined,
): void {
  // A pending response may not include this tick, so the bar has to be requested again.
  bar.state = pointState.request
  const { priceRange, buyVols = [], sellVols = [], volumns = [] } = bar
  if (!priceRange?.length || !Number.isFinite(c)) return

  const tickVolume = Number(tickVol) || 0
  const bought = c > previousClose ? tickVolume : 0
  const sold = c < previousClose ? tickVolume : 0
  bar.inV = DecimalAdd(bar.inV, bought)
  bar.outV = DecimalAdd(bar.outV, sold)
  bar.v = DecimalAdd(bar.v, tickVolume)
  if (!rowHeight) return

  const rows = extendRows(c, rowHeight, { priceRange, buyVols, sellVols, volumns })
  // A tick adds at most `maxNewRows` rows. If its price is still outside, it counts in the lowest or the highest row.
  const lastRow = rows.volumns.length - 1
  const row = Math.min(Math.max(rowIndexAt(rows.priceRange, rowHeight, c), 0), lastRow)
  bar.priceRange = rows.priceRange
  bar.buyVols = addToRow(row, bought, rows.buyVols)
  bar.sellVols = addToRow(row, sold, rows.sellVols)
  bar.volumns = addToRow(row, tickVolume, rows.volumns)
}

const addToRow = (row: number, addedVolume: number, volumes: readonly number[]): number[] =>
  volumes.map((rowVolume, i) => (i === row ? DecimalAdd(rowVolume, addedVolume) : rowVolume))

/** Returns the rows. If a price is outside of them, adds empty rows up or down to this price. */
function extendRows(price: number, rowHeight: number, rows: FootprintRows): FootprintRows {
  // The response for a bar without trades may have a single row edge at 0. There would be too many rows between 0 and
  // the price, so a new row replaces it.
  const hasTrades = rows.volumns.some((volume) => volume > 0)
  if (rows.priceRange[0] === 0 && !hasTrades) return emptyRowAt(price, rowHeight)

  const edges = [...rows.priceRange]
  const zerosBelow: number[] = []
  while (edges[0] > price && zerosBelow.length < maxNewRows) {
    edges.unshift(DecimalSub(edges[0], rowHeight))
    zerosBelow.push(0)
  }
  const zerosAbove: number[] = []
  while (edges[edges.length - 1] <= price && zerosAbove.length < maxNewRows) {
    edges.push(DecimalAdd(edges[edges.length - 1], rowHeight))
    zerosAbove.push(0)
  }
  const padWithZeros = (volumes: readonly number[]) => [...zerosBelow, ...volumes, ...zerosAbove]
  return {
    priceRange: edges,
    buyVols: padWithZeros(rows.buyVols),
    sellVols: padWithZeros(rows.sellVols),
    volumns: padWithZeros(rows.volumns),
  }
}
