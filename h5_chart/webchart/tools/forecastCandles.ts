/**
 * Made-up candles along the legs of a forecast: they wander around the line from point to point as widely as the symbol's real
 * candles do. Once made they stay; when a leg moves or turns, each keeps its distance from the line.
 */

export interface ForecastCandle {
  o: number
  h: number
  l: number
  c: number
}

/** A leg as it is stored with its drawing. One candle stands in each slot but the last. */
export interface ForecastLeg {
  kLineArr: ForecastCandle[]
  /** Slots from the start to the end, both counted. */
  n: number
  startYprice: number
  endYprice: number
  /** The size of a candle. */
  Bh: number
}

type LegPlace = Pick<ForecastLeg, 'n' | 'startYprice' | 'endYprice'>

const slopeOf = ({ n, startYprice, endYprice }: LegPlace): number => (n > 1 ? (endYprice - startYprice) / (n - 1) : 0)

/** Of 100 candles, how many are dojis and how many run against the leg. A flat leg goes up as often as down. */
const chances = { sloped: { doji: 3, counter: 35 }, flat: { doji: 10, counter: 45 } }

/** A candle beside the line at the price `base`. */
function makeCandle(base: number, slope: number, size: number, random: () => number): ForecastCandle {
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

/** The candles of a leg that now lies at `place`: those that it had, and new ones where it has become longer. */
export function fitLeg(leg: ForecastLeg, place: LegPlace, random: () => number): ForecastLeg {
  const [before, slope] = [slopeOf(leg), slopeOf(place)]
  const kLineArr = Array.from({ length: place.n - 1 }, (_, i) => {
    const known = leg.kLineArr[i]
    if (!known) return makeCandle(place.startYprice + slope * i, slope, leg.Bh, random)
    const rise = place.startYprice - leg.startYprice + (slope - before) * i
    return { o: known.o + rise, h: known.h + rise, l: known.l + rise, c: known.c + rise }
  })
  return { ...place, kLineArr, Bh: leg.Bh }
}
