/**
 * Made-up candles along the legs of a forecast: they wander around the line from point to point as widely as the symbol's real
 * candles do. Once made they stay; when a leg moves or turns, each keeps its distance from the line.
 */

import type { DrawPoint, KLinePoint } from '../../state/records'

type Prices = Pick<KLinePoint, 'o' | 'h' | 'l' | 'c'>

/** With the slot in which it was made, and copies of what it was then: other readers of stored charts go on from these. */
export interface ForecastCandle extends Prices {
  x: number
  xIdx: number
  bo: number
  bh: number
  bl: number
  bc: number
  bxIdx: number
}

/** Where a leg lies. */
interface LegPlace {
  /** Its points when it was fitted to them, and the index of the second one in the drawing. */
  start: DrawPoint
  end: DrawPoint
  endIndex: number
  /** Slots from the start to the end, both counted. */
  n: number
  startYprice: number
  endYprice: number
}

/** A leg as it is stored with its drawing. One candle stands in each slot but the last. */
export interface ForecastLeg extends LegPlace {
  kLineArr: ForecastCandle[]
  /** The size of a candle, and how far one may stray from the line. */
  Bh: number
  D: number
  /** The line: its change in price from slot to slot, and its first price. */
  a: number
  b: number
}

const slopeOf = ({ n, startYprice, endYprice }: Omit<LegPlace, 'start' | 'end' | 'endIndex'>): number =>
  n > 1 ? (endYprice - startYprice) / (n - 1) : 0

/** Of 100 candles, how many are dojis and how many run against the leg. A flat leg goes up as often as down. */
const chances = { sloped: { doji: 3, counter: 35 }, flat: { doji: 10, counter: 45 } }

/** A candle beside the line at the price `base`. */
function makeCandle(base: number, slope: number, size: number, random: () => number): Prices {
  const body = size * (0.236 + 0.528 * random())
  const { doji, counter } = slope === 0 ? chances.flat : chances.sloped
  const lot = 100 * random()
  const withLeg = slope < 0 ? -1 : 1
  const direction = lot <= doji ? 0 : lot <= doji + counter ? -withLeg : withLeg
  const c = base + size * 0.38 * (2 * random() - 1)
  const o = c - direction * body
  const [top, bottom] = [Math.max(o, c), Math.min(o, c)]
  return {
    o,
    c,
    h: top + random() * Math.max(base + size - top, 0),
    l: bottom - random() * Math.max(bottom - (base - size), 0),
  }
}

type KnownLeg = Pick<ForecastLeg, 'kLineArr' | 'n' | 'startYprice' | 'endYprice' | 'Bh'>

/** The candles of a leg that now lies at `place`: those that it had, and new ones where it has become longer. */
export function fitLeg(leg: KnownLeg, place: LegPlace, random: () => number): ForecastLeg {
  const [before, slope] = [slopeOf(leg), slopeOf(place)]
  const { start, end, n } = place
  const slot = (end.x - start.x) / Math.max(n - 1, 1)
  const kLineArr = Array.from({ length: place.n - 1 }, (_, i) => {
    const known = leg.kLineArr[i]
    const rise = place.startYprice - leg.startYprice + (slope - before) * i
    const { o, h, l, c } = known
      ? { o: known.o + rise, h: known.h + rise, l: known.l + rise, c: known.c + rise }
      : makeCandle(place.startYprice + slope * i, slope, leg.Bh, random)
    const x = start.x + i * slot
    const xIdx = Number(start.xIdx) - i * Math.sign(slot)
    return { o, h, l, c, x, xIdx, bo: o, bh: h, bl: l, bc: c, bxIdx: xIdx }
  })
  return { ...place, kLineArr, Bh: leg.Bh, D: leg.Bh, a: slope, b: place.startYprice }
}
