/**
 * Generates the prices of a symbol for any time. The bar of a day comes from a formula. It is split into half hours, a
 * half hour into minutes, and a minute into ticks. The parts always add up to exactly the bar that was split. So the
 * bars of all periods agree, whether they are computed from ticks or from days.
 */
import { getOrCreate } from '../getOrCreate'
import { adjacentTradingDay, dayMs, tradingSecondsOf, yearOf } from './hours'
import { drift, hash, randomNormal, seededRandom } from './random'
import type { MarketSymbol } from './symbols'

/** The prices are in points (units of the last decimal), the turnover is in whole units of the currency. */
export interface Bar {
  readonly open: number
  readonly high: number
  readonly low: number
  readonly close: number
  readonly volume: number
  readonly turnover: number
}

/** The bar of a day, a half hour, a minute or a tick. All but ticks can be split into parts. */
interface PriceBar extends Bar {
  readonly tickCount: number
  readonly seed: number
  /** 0 for a day, 1 for a half hour, 2 for a minute and 3 for a tick. */
  readonly depth: number
  parts?: PriceBar[]
}

export const ticksPerSecond = 2
/** Number of ticks in the parts of a day (half hours), of a half hour (minutes) and of a minute (single ticks). */
const ticksInPart = [1800 * ticksPerSecond, 60 * ticksPerSecond, 1]
/** Number of price moves in a half hour, a minute and a tick. The moves create the body and the wicks of a bar. */
const movesInPart = [8, 6, 1]
/**
 * Maximum number of bars whose parts (such as the minutes of a half hour) are kept in memory. Other parts are computed
 * again when they are needed.
 */
const maxSplitBars = 2000

/** The day to which the symbols' `price` refers. */
const referenceDay = Date.UTC(2026, 0, 1) / dayMs

export class PriceHistory {
  private readonly dayBars = new Map<number, PriceBar>()
  private readonly splitBars: PriceBar[] = []
  private readonly seed: number
  private readonly referenceDrift: number

  constructor(private readonly symbol: MarketSymbol) {
    this.seed = [...symbol.id].reduce((seed, digit) => hash(seed, digit.charCodeAt(0)), 1)
    this.referenceDrift = drift(this.seed, referenceDay)
  }

  /** Returns the bar of a whole trading day. */
  dayBar(day: number): Bar {
    return this.getOrCreateDayBar(day)
  }

  /** Combines the ticks `fromTick` (inclusive) to `toTick` (exclusive) of a day into a bar. */
  tickRangeBar(day: number, fromTick: number, toTick: number): Bar {
    const combinedBar = new CombinedBar()
    this.addTicks(day, fromTick, toTick, combinedBar)
    return combinedBar
  }

  /** Adds the ticks `fromTick` (inclusive) to `toTick` (exclusive) of a day to a combined bar. */
  addTicks(day: number, fromTick: number, toTick: number, combinedBar: CombinedBar) {
    if (toTick > fromTick) this.addTicksOfBar(this.getOrCreateDayBar(day), fromTick, toTick, combinedBar)
  }

  private addTicksOfBar(bar: PriceBar, fromTick: number, toTick: number, combinedBar: CombinedBar) {
    if (fromTick <= 0 && toTick >= bar.tickCount) {
      combinedBar.add(bar)
      return
    }
    const ticksPerPart = ticksInPart[bar.depth]
    const parts = this.getOrSplitParts(bar)
    for (let i = Math.max(0, Math.floor(fromTick / ticksPerPart)); i < parts.length && i * ticksPerPart < toTick; i++) {
      this.addTicksOfBar(parts[i], fromTick - i * ticksPerPart, toTick - i * ticksPerPart, combinedBar)
    }
  }

  private getOrSplitParts(bar: PriceBar): PriceBar[] {
    if (bar.parts) return bar.parts
    bar.parts = splitBar(bar)
    this.splitBars.push(bar)
    if (this.splitBars.length > maxSplitBars) this.splitBars.shift()!.parts = undefined
    return bar.parts
  }

  private getOrCreateDayBar(day: number): PriceBar {
    return getOrCreate(this.dayBars, day, () => this.createDayBar(day))
  }

  private createDayBar(day: number): PriceBar {
    const { hours, volatility } = this.symbol
    const seed = hash(this.seed, day)
    const random = seededRandom(seed)
    const previousDay = adjacentTradingDay(hours, day)
    const closedDays = day - previousDay - tradingSecondsOf(hours, previousDay) / 86_400
    const close = this.closeOf(day)
    const usualMove = volatility * close
    const open = Math.round(
      this.closeOf(previousDay, yearOf(day * dayMs)) + randomNormal(random) * usualMove * Math.sqrt(closedDays) * 0.4,
    )
    const high = Math.max(open, close) + wickLength(usualMove, random)
    const low = Math.max(1, Math.min(open, close) - wickLength(usualMove, random))
    const tickCount = tradingSecondsOf(hours, day) * ticksPerSecond
    const volume = Math.round(tickCount * (0.4 + 0.3 * random() + (0.3 * (high - low)) / usualMove))
    const turnover = Math.round((volume * (high + low + 2 * close)) / 4 / 10 ** this.symbol.digits)
    return { open, high, low, close, volume, turnover, tickCount, seed, depth: 0 }
  }

  /**
   * Returns the closing price of a day in points. A share gets cheaper by the dividend at the turn of each year, unless
   * its prices are adjusted. `year` is the latest year whose dividend is deducted.
   */
  private closeOf(day: number, year = yearOf(day * dayMs)): number {
    const { price, digits, volatility, growth, dividend = 0, adjustedTo = year } = this.symbol
    const driftSinceReference = drift(this.seed, day) - this.referenceDrift
    const basePrice = price * 10 ** digits * (1 - dividend) ** (adjustedTo - yearOf(referenceDay * dayMs))
    return Math.round(basePrice * Math.exp((growth * (day - referenceDay)) / 365 + volatility * driftSinceReference))
  }
}

const wickLength = (usualMove: number, random: () => number) =>
  Math.ceil(Math.abs(randomNormal(random)) * usualMove * 0.6 + 1)

/**
 * Returns how much is traded at a fraction of the trading day: most at the open, little at midday, and more
 * again towards the close.
 */
const activityAt = (dayFraction: number) => 0.5 + 3 * (dayFraction - 0.6) ** 2

/** A bar that is made of consecutive bars. */
export class CombinedBar implements Bar {
  open = 0
  high = Number.NEGATIVE_INFINITY
  low = Number.POSITIVE_INFINITY
  close = 0
  volume = 0
  turnover = 0

  add(bar: Bar) {
    if (this.high < this.low) this.open = bar.open
    if (bar.high > this.high) this.high = bar.high
    if (bar.low < this.low) this.low = bar.low
    this.close = bar.close
    this.volume += bar.volume
    this.turnover += bar.turnover
  }
}

/** Splits a bar into parts that add up to exactly this bar. */
function splitBar(bar: PriceBar): PriceBar[] {
  const { seed, depth } = bar
  const ticksPerPart = ticksInPart[depth]
  const partCount = bar.tickCount / ticksPerPart
  const random = seededRandom(seed)
  const weights = new Float64Array(partCount)
  for (let i = 0; i < partCount; i++) weights[i] = (0.5 + random()) * (depth === 0 ? activityAt(i / partCount) : 1)
  const totalWeight = weights.reduce((sum, weight) => sum + weight, 0)
  const movesPerPart = movesInPart[depth]
  // A half hour and a minute consist of several price moves, and open at the close of the previous part. A
  // tick has only one price.
  const movesInBar = movesPerPart > 1 ? movesPerPart : 0
  const path = createPricePath(bar, (partCount - 1) * movesPerPart + movesInBar, weights, totalWeight, random)
  const parts = new Array<PriceBar>(partCount)
  let fractionSoFar = 0
  let volumeBefore = 0
  let turnoverBefore = 0
  for (let i = 0; i < partCount; i++) {
    const firstIndex = i * movesPerPart
    let high = path[firstIndex]
    let low = high
    for (let k = firstIndex + 1; k <= firstIndex + movesInBar; k++) {
      if (path[k] > high) high = path[k]
      else if (path[k] < low) low = path[k]
    }
    fractionSoFar = i === partCount - 1 ? 1 : fractionSoFar + weights[i] / totalWeight
    const volumeSoFar = Math.round(bar.volume * fractionSoFar)
    const turnoverSoFar = Math.round(bar.turnover * fractionSoFar)
    parts[i] = {
      open: path[firstIndex],
      high,
      low,
      close: path[firstIndex + movesInBar],
      volume: volumeSoFar - volumeBefore,
      turnover: turnoverSoFar - turnoverBefore,
      tickCount: ticksPerPart,
      seed: hash(seed, i),
      depth: depth + 1,
      parts: undefined,
    }
    volumeBefore = volumeSoFar
    turnoverBefore = turnoverSoFar
  }
  return parts
}

/**
 * Creates a random sequence of prices that begins at the bar's open, ends at its close, reaches its high and its low,
 * and never leaves the bar.
 */
function createPricePath(
  { open, high, low, close }: Bar,
  lastIndex: number,
  weights: Float64Array,
  totalWeight: number,
  random: () => number,
): Int32Array {
  const randomIndex = () => 1 + Math.floor(random() * (lastIndex - 1))
  const pathIndexOf = (price: number) => (price === open ? 0 : price === close ? lastIndex : randomIndex())
  const highIndex = pathIndexOf(high)
  let lowIndex = pathIndexOf(low)
  if (lowIndex === highIndex && high !== low) lowIndex += lowIndex === 1 ? 1 : -1
  const fixedPoints = [
    { index: 0, price: open },
    { index: highIndex, price: high },
    { index: lowIndex, price: low },
    { index: lastIndex, price: close },
  ].sort((a, b) => a.index - b.index)

  const path = new Int32Array(lastIndex + 1)
  const randomWalk = new Float64Array(lastIndex + 1)
  const range = high - low
  const weightsPerMove = weights.length / lastIndex
  for (let i = 1; i < fixedPoints.length; i++) {
    const start = fixedPoints[i - 1]
    const end = fixedPoints[i]
    const steps = end.index - start.index
    let walked = 0
    for (let index = start.index + 1; index <= end.index; index++) {
      walked +=
        randomNormal(random) *
        Math.sqrt((weights[Math.floor((index - 1) * weightsPerMove)] * weightsPerMove) / totalWeight)
      randomWalk[index] = walked
    }
    // Tilt the random walk so that it arrives at the next fixed point, and reflect it where it would leave the bar.
    for (let index = start.index + 1; index < end.index; index++) {
      const fraction = (index - start.index) / steps
      const price =
        start.price + (end.price - start.price) * fraction + (randomWalk[index] - walked * fraction) * range * 0.7
      path[index] = reflectIntoRange(Math.round(price), low, high)
    }
    path[start.index] = start.price
    path[end.index] = end.price
  }
  return path
}

/** Reflects a price at `low` and `high`, so that it lies between them. */
function reflectIntoRange(price: number, low: number, high: number): number {
  const range = high - low
  if (range === 0) return low
  const distance = (((price - low) % (2 * range)) + 2 * range) % (2 * range)
  return low + (distance > range ? 2 * range - distance : distance)
}
