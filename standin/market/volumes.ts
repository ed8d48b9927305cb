/** Computes the volume at each price. The volume of a bar is spread evenly from its low to its high. */
import { getBars, type MarketBar } from './market'
import type { Bar } from './prices'
import { type Period, unit } from './slots'
import type { MarketSymbol } from './symbols'

/** Volumes of buyers and sellers. */
interface SideVolumes {
  buys: number
  sells: number
}

/** Adjacent price rows. Row `i` begins at the price (`firstRow` + i) × the row height. */
interface Rows {
  readonly firstRow: number
  readonly rows: SideVolumes[]
}

const minute = 60_000
/** Periods of the bars into which a time range can be split, shortest first, with their usual duration in ms. */
const splitPeriods: readonly { readonly durationMs: number; readonly period: Period }[] = [
  { durationMs: minute, period: { unit: unit.minute, count: 1 } },
  { durationMs: 15 * minute, period: { unit: unit.minute, count: 15 } },
  { durationMs: 60 * minute, period: { unit: unit.hour, count: 1 } },
  { durationMs: 1440 * minute, period: { unit: unit.day, count: 1 } },
]

/**
 * Returns the bars in a time range, oldest first. Uses the shortest period that gives at most
 * `maxCount` bars, or else days.
 */
export function barsWithin(symbol: MarketSymbol, start: number, end: number, now: number, maxCount = 300): MarketBar[] {
  const { period, durationMs } =
    splitPeriods.find(({ durationMs }) => (end - start) / durationMs <= maxCount) ??
    splitPeriods[splitPeriods.length - 1]
  const size = Math.ceil((end - start) / durationMs) + 1
  const bars = getBars(symbol, { period, direction: 'older', time: end - 1, size, now })
  return bars.filter(({ slot }) => slot.start >= start).reverse()
}

/**
 * Maximum difference between buys and sells, as a fraction of the volume. It is below 1, because somebody always
 * trades against the trend.
 */
const maxImbalance = 0.6

/**
 * Splits the volume of a bar into buys and sells. There are more buys in a rising bar, and more sells in a falling one.
 */
export function splitVolume({ open, high, low, close, volume }: Bar): SideVolumes {
  const trend = high > low ? (close - open) / (high - low) : 0
  const buys = Math.round((volume * (1 + maxImbalance * trend)) / 2)
  return { buys, sells: volume - buys }
}

/** Adds up the buys and sells of the bars in price rows. `rowHeight` is in points. */
export function priceRowsOf(bars: readonly MarketBar[], rowHeight: number): Rows {
  const rowAt = (price: number) => Math.floor(price / rowHeight + 1e-9)
  if (bars.length === 0) return { firstRow: 0, rows: [] }
  const firstRow = Math.min(...bars.map(({ bar }) => rowAt(bar.low)))
  const lastRow = Math.max(...bars.map(({ bar }) => rowAt(bar.high)))
  const rows = Array.from({ length: lastRow - firstRow + 1 }, () => ({ buys: 0, sells: 0 }))
  for (const { bar } of bars) {
    const { buys, sells } = splitVolume(bar)
    const [lowRow, highRow] = [rowAt(bar.low) - firstRow, rowAt(bar.high) - firstRow]
    const rowCount = highRow - lowRow + 1
    for (let i = lowRow; i <= highRow; i++) {
      rows[i].buys += Math.floor(buys / rowCount)
      rows[i].sells += Math.floor(sells / rowCount)
    }
    // The remainder of the division goes to the row with the closing price.
    const closeRow = rows[rowAt(bar.close) - firstRow]
    closeRow.buys += buys % rowCount
    closeRow.sells += sells % rowCount
  }
  return { firstRow, rows }
}
