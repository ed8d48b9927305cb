/**
 * The price of one symbol at any time. Days come from a formula. A day falls apart into half hours, a half hour into
 * minutes, a minute into ticks, and every split makes exactly the bar it came from: so whatever is put together again,
 * from ticks or from days, agrees.
 */
import { remembered } from '../getOrCreate'
import { dayLength, neighbour, secondsOf, yearOf } from './hours'
import { bell, chanceFrom, drift, mix } from './random'
import type { MarketSymbol } from './symbols'

/** Prices in points of the last decimal, turnover in whole units of money. */
export interface Bar {
  readonly open: number
  readonly high: number
  readonly low: number
  readonly close: number
  readonly volume: number
  readonly turnover: number
}

/** A stretch of trading time. */
interface Piece extends Bar {
  readonly ticks: number
  readonly seed: number
  readonly depth: number
  parts?: Piece[]
}

export const ticksPerSecond = 2
/** Ticks in each part of a day, of a half hour and of a minute. */
const partTicks = [1800 * ticksPerSecond, 60 * ticksPerSecond, 1]
/** How often the price moves from one part to the next: a bar's body and wicks come from these moves. */
const movesInPart = [8, 6, 1]
/** Pieces that stay split. Older ones are split again when they are needed. */
const piecesKept = 2000

const priceDate = Date.UTC(2026, 0, 1) / dayLength

export class Prices {
  private readonly days = new Map<number, Piece>()
  private readonly splitPieces: Piece[] = []
  private readonly seed: number
  private readonly driftAtPriceDate: number

  constructor(private readonly symbol: MarketSymbol) {
    this.seed = [...symbol.id].reduce((seed, digit) => mix(seed, digit.charCodeAt(0)), 1)
    this.driftAtPriceDate = drift(this.seed, priceDate)
  }

  /** The bar of a whole trading day. */
  ofDay(day: number): Bar {
    return this.day(day)
  }

  /** The bar of a day's ticks from `from` up to, but without, `to`. */
  ofTicks(day: number, from: number, to: number): Bar {
    const sum = new BarSum()
    this.addTicks(day, from, to, sum)
    return sum
  }

  addTicks(day: number, from: number, to: number, sum: BarSum) {
    if (to > from) this.add(this.day(day), from, to, sum)
  }

  private add(piece: Piece, from: number, to: number, sum: BarSum) {
    if (from <= 0 && to >= piece.ticks) {
      sum.add(piece)
      return
    }
    const size = partTicks[piece.depth]
    const parts = this.partsOf(piece)
    for (let i = Math.max(0, Math.floor(from / size)); i < parts.length && i * size < to; i++) {
      this.add(parts[i], from - i * size, to - i * size, sum)
    }
  }

  private partsOf(piece: Piece): Piece[] {
    if (piece.parts) return piece.parts
    piece.parts = split(piece)
    this.splitPieces.push(piece)
    if (this.splitPieces.length > piecesKept) this.splitPieces.shift()!.parts = undefined
    return piece.parts
  }

  private day(day: number): Piece {
    return remembered(this.days, day, () => this.makeDay(day))
  }

  private makeDay(day: number): Piece {
    const { hours, volatility } = this.symbol
    const seed = mix(this.seed, day)
    const chance = chanceFrom(seed)
    const dayBefore = neighbour(hours, day)
    const closedDays = day - dayBefore - secondsOf(hours, dayBefore) / 86_400
    const close = this.closeOf(day)
    const move = volatility * close
    const open = Math.round(
      this.closeOf(dayBefore, yearOf(day * dayLength)) + bell(chance) * move * Math.sqrt(closedDays) * 0.4,
    )
    const high = Math.max(open, close) + wick(move, chance)
    const low = Math.max(1, Math.min(open, close) - wick(move, chance))
    const ticks = secondsOf(hours, day) * ticksPerSecond
    const volume = Math.round(ticks * (0.4 + 0.3 * chance() + (0.3 * (high - low)) / move))
    const turnover = Math.round((volume * (high + low + 2 * close)) / 4 / 10 ** this.symbol.digits)
    return { open, high, low, close, volume, turnover, ticks, seed, depth: 0 }
  }

  /** A share costs less by each dividend. Prices that are adjusted to a year have no such gaps. */
  private closeOf(day: number, year = yearOf(day * dayLength)): number {
    const { price, digits, volatility, growth, dividend = 0, adjustedTo = year } = this.symbol
    const wandered = drift(this.seed, day) - this.driftAtPriceDate
    const points = price * 10 ** digits * (1 - dividend) ** (adjustedTo - yearOf(priceDate * dayLength))
    return Math.round(points * Math.exp((growth * (day - priceDate)) / 365 + volatility * wandered))
  }
}

const wick = (move: number, chance: () => number) => Math.ceil(Math.abs(bell(chance)) * move * 0.6 + 1)

/** How much goes on at a point of the trading day: most at the open, little at midday, more again towards the close. */
const bustle = (part: number) => 0.5 + 3 * (part - 0.6) ** 2

/** Bars put together, one after the other. */
export class BarSum implements Bar {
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

/** The parts of a piece. Put together they make exactly it. */
function split(piece: Piece): Piece[] {
  const { seed, depth } = piece
  const ticks = partTicks[depth]
  const count = piece.ticks / ticks
  const chance = chanceFrom(seed)
  const weights = new Float64Array(count)
  for (let i = 0; i < count; i++) weights[i] = (0.5 + chance()) * (depth === 0 ? bustle(i / count) : 1)
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  const moves = movesInPart[depth]
  // A half hour or a minute opens at the last one's close; a tick is a single price.
  const inside = moves > 1 ? moves : 0
  const prices = pathThrough(piece, (count - 1) * moves + inside, weights, total, chance)
  const parts = new Array<Piece>(count)
  let done = 0
  let volume = 0
  let turnover = 0
  for (let i = 0; i < count; i++) {
    const first = i * moves
    let high = prices[first]
    let low = high
    for (let k = first + 1; k <= first + inside; k++) {
      if (prices[k] > high) high = prices[k]
      else if (prices[k] < low) low = prices[k]
    }
    done = i === count - 1 ? 1 : done + weights[i] / total
    const volumeSoFar = Math.round(piece.volume * done)
    const turnoverSoFar = Math.round(piece.turnover * done)
    parts[i] = {
      open: prices[first],
      high,
      low,
      close: prices[first + inside],
      volume: volumeSoFar - volume,
      turnover: turnoverSoFar - turnover,
      ticks,
      seed: mix(seed, i),
      depth: depth + 1,
      parts: undefined,
    }
    volume = volumeSoFar
    turnover = turnoverSoFar
  }
  return parts
}

/** Prices that start at the bar's open, end at its close, touch its high and its low, and never leave it. */
function pathThrough(
  { open, high, low, close }: Bar,
  last: number,
  weights: Float64Array,
  total: number,
  chance: () => number,
): Int32Array {
  const somewhere = () => 1 + Math.floor(chance() * (last - 1))
  const placeOf = (price: number) => (price === open ? 0 : price === close ? last : somewhere())
  const highAt = placeOf(high)
  let lowAt = placeOf(low)
  if (lowAt === highAt && high !== low) lowAt += lowAt === 1 ? 1 : -1
  const fixed = [
    { at: 0, price: open },
    { at: highAt, price: high },
    { at: lowAt, price: low },
    { at: last, price: close },
  ].sort((a, b) => a.at - b.at)

  const path = new Int32Array(last + 1)
  const walk = new Float64Array(last + 1)
  const range = high - low
  const perMove = weights.length / last
  for (let i = 1; i < fixed.length; i++) {
    const from = fixed[i - 1]
    const to = fixed[i]
    const steps = to.at - from.at
    let wandered = 0
    for (let at = from.at + 1; at <= to.at; at++) {
      wandered += bell(chance) * Math.sqrt((weights[Math.floor((at - 1) * perMove)] * perMove) / total)
      walk[at] = wandered
    }
    // Lead the walk to where it has to arrive, and bend it back wherever it would leave the bar.
    for (let at = from.at + 1; at < to.at; at++) {
      const part = (at - from.at) / steps
      const price = from.price + (to.price - from.price) * part + (walk[at] - wandered * part) * range * 0.7
      path[at] = bend(Math.round(price), low, high)
    }
    path[from.at] = from.price
    path[to.at] = to.price
  }
  return path
}

function bend(price: number, low: number, high: number): number {
  const range = high - low
  if (range === 0) return low
  const turn = (((price - low) % (2 * range)) + 2 * range) % (2 * range)
  return low + (turn > range ? 2 * range - turn : turn)
}
