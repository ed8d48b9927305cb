/**
 * Creates random candles for the candle forecast, along the lines (legs) between its points. Their size
 * depends on that of the symbol's real bars. When a leg moves or turns, its candles are kept, and each keeps
 * its distance from the line.
 */

import type { DrawPoint, KLinePoint } from '../../state/records'

type Prices = Pick<KLinePoint, 'o' | 'h' | 'l' | 'c'>

/**
 * A candle and its slot. The fields that begin with `b` repeat the prices and the slot, because other programs that
 * read saved charts need them.
 */
export interface ForecastCandle extends Prices {
  x: number
  xIdx: number
  bo: number
  bh: number
  bl: number
  bc: number
  bxIdx: number
}

/** The length and the prices of a leg, which is the straight line between two neighbouring points of a forecast. */
export interface LegShape {
  /** Number of slots from the start to the end, including both. */
  n: number
  startYprice: number
  endYprice: number
}

interface LegPosition extends LegShape {
  /**
   * The points at both ends of the leg, as they were when its candles were last updated. `endIndex` is the index of the
   * point `end` in the drawing.
   */
  start: DrawPoint
  end: DrawPoint
  endIndex: number
}

/** A leg with its candles, as it is stored in the drawing. Each slot of the leg but the last has a candle. */
export interface ForecastLeg extends LegPosition {
  kLineArr: ForecastCandle[]
  /** The size of a candle, and how far its wicks may reach from the line of the leg, both as price differences. */
  Bh: number
  D: number
  /** The line of the leg: its price change per slot, and its price at the start. */
  a: number
  b: number
}

/** Returns the price change from one slot to the next on the line of a leg. */
const slopeOf = ({ n: slotCount, startYprice, endYprice }: LegShape): number =>
  slotCount > 1 ? (endYprice - startYprice) / (slotCount - 1) : 0

/**
 * Percentages of dojis (candles with equal open and close), and of candles that run against the direction of the
 * forecast line. Where the line is horizontal, as many candles rise as fall.
 */
const percentages = { sloped: { doji: 3, counterTrend: 35 }, flat: { doji: 10, counterTrend: 45 } }

/** Creates a random candle near `linePrice`, the price of the forecast line in the slot of the candle. */
function makeCandle(linePrice: number, slope: number, candleSize: number, random: () => number): Prices {
  // The body has 24 to 76 % of the candle size. The close is at most 38 % of this size away from the line.
  const bodySize = candleSize * (0.236 + 0.528 * random())
  const { doji, counterTrend } = slope === 0 ? percentages.flat : percentages.sloped
  const percentile = 100 * random()
  const legDirection = slope < 0 ? -1 : 1
  let direction = legDirection
  if (percentile <= doji) direction = 0
  else if (percentile <= doji + counterTrend) direction = -legDirection

  const c = linePrice + candleSize * 0.38 * (2 * random() - 1)
  const o = c - direction * bodySize
  const top = Math.max(o, c)
  const bottom = Math.min(o, c)
  // A wick ends at most `candleSize` away from the line. Where the body reaches further, there is no wick.
  const maxUpperWick = Math.max(linePrice + candleSize - top, 0)
  const maxLowerWick = Math.max(bottom - (linePrice - candleSize), 0)
  return { o, c, h: top + random() * maxUpperWick, l: bottom - random() * maxLowerWick }
}

type PreviousLeg = LegShape & Pick<ForecastLeg, 'kLineArr' | 'Bh'>

/**
 * Returns a leg of the forecast line at a new position. Its candles move with the line. If the leg has become longer,
 * new candles are added. If it has become shorter, the last ones are removed.
 */
export function fitLeg(previousLeg: PreviousLeg, position: LegPosition, random: () => number): ForecastLeg {
  const { start, end, n: slotCount, startYprice } = position
  const { Bh: candleSize, kLineArr: previousCandles } = previousLeg
  // Price changes per slot.
  const slope = slopeOf(position)
  const slopeChange = slope - slopeOf(previousLeg)
  const startPriceChange = startYprice - previousLeg.startYprice
  const pricesAt = (i: number): Prices =>
    previousCandles[i]
      ? shiftPrices(previousCandles[i], startPriceChange + slopeChange * i)
      : makeCandle(startYprice + slope * i, slope, candleSize, random)

  // The number of steps from the first slot to the last one, and also of candles, as the last slot has none.
  const stepCount = slotCount - 1
  // The width of a slot in px. Negative if the leg runs to the left.
  const xStep = (end.x - start.x) / Math.max(stepCount, 1)
  // Slot indices decrease to the right.
  const indexStep = -Math.sign(xStep)
  const kLineArr = Array.from({ length: stepCount }, (_, i) =>
    placeCandle(pricesAt(i), start.x + i * xStep, Number(start.xIdx) + i * indexStep),
  )
  // Saved charts contain these names. `Bh` and `D` are always equal, and `a` and `b` describe the line of the leg.
  return { ...position, kLineArr, Bh: candleSize, D: candleSize, a: slope, b: startYprice }
}

function shiftPrices({ o, h, l, c }: Prices, shift: number): Prices {
  return { o: o + shift, h: h + shift, l: l + shift, c: c + shift }
}

function placeCandle({ o, h, l, c }: Prices, x: number, xIdx: number): ForecastCandle {
  return { o, h, l, c, x, xIdx, bo: o, bh: h, bl: l, bc: c, bxIdx: xIdx }
}
