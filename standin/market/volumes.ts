/** What was traded at which price: the bars of a stretch of time, each spread evenly from its low to its high. */
import { type MarketBar, pageOf } from './market'
import type { Bar } from './prices'
import { type Period, unit } from './slots'
import type { MarketSymbol } from './symbols'

/** Buys and sells of a price row. */
interface Row {
  buys: number
  sells: number
}

/** Rows that lie over each other without a gap; row i begins at (`first` + i) × the row height. */
interface Rows {
  readonly first: number
  readonly rows: Row[]
}

const minute = 60_000
/** Periods by which a stretch is cut up, with their nominal length. */
const grains: readonly { readonly length: number; readonly period: Period }[] = [
  { length: minute, period: { unit: unit.minute, count: 1 } },
  { length: 15 * minute, period: { unit: unit.minute, count: 15 } },
  { length: 60 * minute, period: { unit: unit.hour, count: 1 } },
  { length: 1440 * minute, period: { unit: unit.day, count: 1 } },
]

/** The bars within a stretch of time, oldest first: of the shortest period that gives no more than `most`, else days. */
export function barsWithin(symbol: MarketSymbol, start: number, end: number, now: number, most = 300): MarketBar[] {
  const { period, length } = grains.find(({ length }) => (end - start) / length <= most) ?? grains[grains.length - 1]
  const size = Math.ceil((end - start) / length) + 1
  const bars = pageOf(symbol, { period, direction: 'older', time: end - 1, size, now })
  return bars.filter(({ slot }) => slot.start >= start).reverse()
}

/** How far one side can push the other aside: there is always someone who trades against the market. */
const strongestPush = 0.6

/** Who pushed: a bar that rises all the way was mostly bought, one that falls all the way mostly sold. */
export function sidesOf({ open, high, low, close, volume }: Bar): Row {
  const push = high > low ? (close - open) / (high - low) : 0
  const buys = Math.round((volume * (1 + strongestPush * push)) / 2)
  return { buys, sells: volume - buys }
}

/** `height` in points. */
export function rowsOf(bars: readonly MarketBar[], height: number): Rows {
  const rowAt = (point: number) => Math.floor(point / height + 1e-9)
  if (bars.length === 0) return { first: 0, rows: [] }
  const first = Math.min(...bars.map(({ bar }) => rowAt(bar.low)))
  const last = Math.max(...bars.map(({ bar }) => rowAt(bar.high)))
  const rows = Array.from({ length: last - first + 1 }, () => ({ buys: 0, sells: 0 }))
  for (const { bar } of bars) {
    const { buys, sells } = sidesOf(bar)
    const [from, to] = [rowAt(bar.low) - first, rowAt(bar.high) - first]
    const count = to - from + 1
    for (let i = from; i <= to; i++) {
      rows[i].buys += Math.floor(buys / count)
      rows[i].sells += Math.floor(sells / count)
    }
    // What doesn't divide was traded at the close.
    const close = rows[rowAt(bar.close) - first]
    close.buys += buys % count
    close.sells += sells % count
  }
  return { first, rows }
}
