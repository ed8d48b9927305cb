/**
 * Detects the fourteen candlestick patterns, for `candle_all.ts`. Whether a bar matches depends on its own shape, on up
 * to three bars before it, and on the average size of recent bodies.
 */
import type { KLinePoint } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'

/** Number of bars that are used to test a bar for patterns: the bar itself and the bars before it. */
export const barsPerCheck = 100

type Bar = Readonly<Pick<KLinePoint, 'o' | 'h' | 'l' | 'c'>>

/** 1 for a bullish pattern, -1 for a bearish one. */
export type Direction = 1 | -1

interface Candle extends Bar {
  /** 1 bullish, 2 bearish, 0 neither. */
  readonly type: 0 | 1 | 2
  readonly isBullish: boolean
  readonly isBearlish: boolean
  readonly isCross: boolean
  /** Height of the body. */
  readonly height: number
  /** Length of the upper wick. */
  readonly tLine: number
  /** Length of the lower wick. */
  readonly bLine: number
}

interface CandlePattern {
  /** Number of bars that the pattern needs, including the tested bar. */
  readonly start: number
  readonly name: string
  /**
   * Returns the pattern's direction, or 0 if the bar doesn't match. `bars` begins with the tested bar and continues
   * with older ones. `strictness` is the quality level, from 0 (tolerant) to 2 (strict).
   */
  meetCondition(bars: readonly Bar[], strictness: number, limits?: Limits): Direction | 0
}

/**
 * Returns the pattern's direction, or 0. `candles` are newest first, `bars` are all bars that the limits are made of.
 */
type PatternTest = (candles: readonly Candle[], limits: Limits, bars: readonly Bar[]) => Direction | 0

export interface CandleMatch {
  readonly type: Direction
  readonly indexType: number
}

function getCandleInfo(bar: Bar): Candle {
  const { o, h, l, c } = bar
  const isBullish = c > o
  const isBearlish = c < o
  const typeIfNotBullish = isBearlish ? 2 : 0
  return {
    // Not `...bar`: in web views up to Chromium 113, that takes fifty times as long.
    o,
    h,
    l,
    c,
    type: isBullish ? 1 : typeIfNotBullish,
    isBullish,
    isBearlish,
    isCross: c === o,
    height: Math.abs(o - c),
    tLine: h - Math.max(o, c),
    bLine: Math.min(o, c) - l,
  }
}

const getCylinderAvg = (bars: readonly Bar[]): number =>
  bars.reduce((sum, { o, c }) => sum + Math.abs(o - c), 0) / bars.length

type Limits = ReturnType<typeof limitsFor>

/**
 * Returns the limits for a quality level. Those without "Ratio" are prices, and fractions of the average body of the
 * tested bar and the bars before it.
 */
function limitsFor(bars: readonly Bar[], strictness: number) {
  const averageBody = getCylinderAvg(bars)
  /** Returns the value for the quality level, given the values for the levels tolerant, normal and strict. */
  const pick = (...values: number[]) => values[strictness]
  return {
    /** Minimum distance by which a price has to exceed another one. */
    margin: averageBody * pick(0.05, 0.1, 0.3),
    minLongBody: averageBody * pick(0.5, 0.7, 1),
    minVeryLongBody: averageBody * pick(1.5, 2, 3),
    maxSmallBody: averageBody * pick(1, 0.5, 0.3),
    maxDojiBody: averageBody * pick(0.02, 0.01, 0.005),
    minDojiWick: averageBody * pick(0.05, 0.1, 0.2),
    /** Maximum length of each wick in a steady move. */
    maxSteadyWick: averageBody * 0.1,
    /** Minimum distance from low to high for a bar that has hardly any body. */
    minLongRange: averageBody * pick(0.7, 1, 1.3),
    /** Minimum length of a hammer's long wick, as a multiple of its body. */
    minHammerWickRatio: pick(3, 4, 5),
    /** Size that is small enough to be ignored, as a fraction of the bar's own size or of the average body. */
    negligibleRatio: pick(0.05, 0.03, 0.01),
    averageBody,
  }
}

/**
 * Whether the newest close is below the average close. Adds up differences instead of closes: because of rounding, the
 * average of equal closes may differ from them.
 */
function closesBelowAverage(bars: readonly Bar[]): boolean {
  const newestClose = bars[0].c
  const sumOfDifferences = bars.reduce((sum, { c }) => sum + (c - newestClose), 0)
  return sumOfDifferences > 0
}

const bodyTop = ({ o, c }: Bar): number => Math.max(o, c)
const bodyMiddle = ({ o, c }: Bar): number => (o + c) / 2
const bodyBottom = ({ o, c }: Bar): number => Math.min(o, c)
const directionOf = ({ isBullish }: Candle): Direction => (isBullish ? 1 : -1)
const areOpposite = (a: Candle, b: Candle): boolean => (a.isBullish && b.isBearlish) || (a.isBearlish && b.isBullish)
const areBullish = (...candles: Candle[]): boolean => candles.every(({ isBullish }) => isBullish)
const areBearish = (...candles: Candle[]): boolean => candles.every(({ isBearlish }) => isBearlish)

/** Whether the body of one bar contains the whole range of another one, with a margin above and below. */
const engulfs = (outer: Candle, inner: Candle, { margin, minLongBody }: Limits): boolean =>
  bodyTop(outer) - inner.h >= margin && inner.l - bodyBottom(outer) >= margin && outer.height >= minLongBody

/** Whether a bar has a small body, a long wick on one side and hardly any on the other side. */
const isHammer = ({ height }: Candle, longWick: number, shortWick: number, limits: Limits): boolean =>
  shortWick <= longWick * 0.05 && longWick >= height * limits.minHammerWickRatio && height <= limits.maxSmallBody

/** Whether three bars have long bodies with hardly any wicks, and each opens within the body of the previous one. */
function isSteadyMove([bar, previous, oldest]: readonly Candle[], limits: Limits): boolean {
  const isFullBody = ({ height, tLine, bLine }: Candle) =>
    height >= limits.minLongBody && tLine <= limits.maxSteadyWick && bLine <= limits.maxSteadyWick
  const opensWithin = ({ o }: Candle, earlier: Candle) => bodyBottom(earlier) < o && o < bodyTop(earlier)
  return [bar, previous, oldest].every(isFullBody) && opensWithin(bar, previous) && opensWithin(previous, oldest)
}

const createCandlePattern = (barCount: number, name: string, test: PatternTest): CandlePattern => ({
  start: barCount,
  name,
  meetCondition(bars, strictness, limits = limitsFor(bars, strictness)) {
    const candles = bars.slice(0, barCount).map(getCandleInfo)
    return test(candles, limits, bars)
  },
})

const patterns: Readonly<Record<number, CandlePattern>> = {
  [T.INDEX_CANDLE_ENGULFING]: createCandlePattern(2, 'Engulfing', ([bar, previous], limits) =>
    areOpposite(bar, previous) && engulfs(bar, previous, limits) ? directionOf(bar) : 0,
  ),

  [T.INDEX_CANDLE_HARAMI]: createCandlePattern(2, 'Harami', ([bar, previous], limits) =>
    areOpposite(bar, previous) && engulfs(previous, bar, limits) ? directionOf(bar) : 0,
  ),

  [T.INDEX_CANDLE_CLOUD]: createCandlePattern(2, 'Dark Cloud Cover', ([bar, previous], { margin, minLongBody }) => {
    const isReversal = previous.isBullish && bar.isBearlish && bar.height >= minLongBody
    const opensAboveHigh = bar.o - previous.h >= margin
    const closesBelowMiddle = bodyMiddle(previous) - bar.c >= margin
    return isReversal && opensAboveHigh && closesBelowMiddle ? -1 : 0
  }),

  [T.INDEX_CANDLE_PIERCING]: createCandlePattern(2, 'Piercing', ([bar, previous], { margin, minLongBody }) => {
    const isReversal = previous.isBearlish && bar.isBullish && bar.height >= minLongBody
    const opensBelowLow = previous.l - bar.o >= margin
    const closesAboveMiddle = bar.c - bodyMiddle(previous) >= margin
    return isReversal && opensBelowLow && closesAboveMiddle ? 1 : 0
  }),

  [T.INDEX_CANDLE_DOJI]: createCandlePattern(2, 'Doji', ([bar], { maxDojiBody, minDojiWick }, bars) => {
    if (bar.height > maxDojiBody || bar.tLine < minDojiWick || bar.bLine < minDojiWick) return 0
    return closesBelowAverage(bars) ? 1 : -1
  }),

  [T.INDEX_CANDLE_HUMMER]: createCandlePattern(3, 'Hummer', ([bar, ...previous], limits) => {
    const isReversal = areBearish(...previous) && bar.isBullish
    return isReversal && isHammer(bar, bar.bLine, bar.tLine, limits) ? 1 : 0
  }),

  [T.INDEX_CANDLE_HANGING]: createCandlePattern(3, 'Hanging Man', ([bar, ...previous], limits) => {
    const isReversal = areBullish(...previous) && bar.isBearlish
    return isReversal && isHammer(bar, bar.bLine, bar.tLine, limits) ? -1 : 0
  }),

  [T.INDEX_CANDLE_INVERTED]: createCandlePattern(3, 'Inverted Hummer', ([bar, ...previous], limits) => {
    if (!isHammer(bar, bar.tLine, bar.bLine, limits)) return 0
    if (areBearish(...previous) && !bar.isBearlish) return 1
    return areBullish(...previous) && !bar.isBullish ? -1 : 0
  }),

  [T.INDEX_CANDLE_WHITE]: createCandlePattern(3, 'Three White Soldiers', (candles, limits) => {
    const [bar, previous, oldest] = candles
    const isRising = areBullish(...candles) && bar.c > previous.h && previous.c > oldest.h
    return isRising && isSteadyMove(candles, limits) ? 1 : 0
  }),

  [T.INDEX_CANDLE_BLACK]: createCandlePattern(3, 'Three Black Crows', (candles, limits) => {
    const [bar, previous, oldest] = candles
    const isFalling = areBearish(...candles) && bar.c < previous.l && previous.c < oldest.l
    return isFalling && isSteadyMove(candles, limits) ? -1 : 0
  }),

  [T.INDEX_CANDLE_MARUBOZU]: createCandlePattern(2, 'Marubozu', ([bar], { negligibleRatio, minVeryLongBody }) => {
    const maxWick = bar.height * negligibleRatio
    const hasNoWicks = bar.tLine <= maxWick && bar.bLine <= maxWick
    return hasNoWicks && bar.height >= minVeryLongBody ? directionOf(bar) : 0
  }),

  [T.INDEX_CANDLE_GRAVESTONE]: createCandlePattern(2, 'Gravestone', ([bar, previous], limits) => {
    const range = bar.h - bar.l
    const negligible = range * limits.negligibleRatio
    // The bar must open and close near its low, and have a long upper wick.
    if (bar.height > negligible || bar.c - bar.l > negligible || range < limits.minLongRange) return 0
    return previous.isBearlish ? 1 : -1
  }),

  [T.INDEX_CANDLE_DRAGONFLY]: createCandlePattern(4, 'Dragonfly Doji', ([bar, ...previous], limits) => {
    const negligible = limits.averageBody * limits.negligibleRatio
    const closesAtHigh = bar.height <= negligible && bar.h - bar.c <= negligible
    const isLong = bar.h - bar.l >= limits.minLongRange
    return areBearish(...previous) && closesAtHigh && isLong ? 1 : 0
  }),

  [T.INDEX_CANDLE_GAP]: createCandlePattern(2, 'Gap', ([bar, previous], { minLongBody: minGap }) => {
    if (bar.l - previous.h >= minGap) return 1
    return previous.l - bar.h >= minGap ? -1 : 0
  }),
}

export const getCandleObj = (type: number): CandlePattern | undefined => patterns[type]

/**
 * Returns the patterns that a bar matches, in the order of `types`. `bars` begins with that bar and
 * continues with older ones.
 */
export function findCandlePatterns(bars: readonly Bar[], types: readonly number[], strictness: number): CandleMatch[] {
  const limits = limitsFor(bars, strictness)
  const matches: CandleMatch[] = []
  for (const patternType of types) {
    const pattern = getCandleObj(patternType)
    if (!pattern || bars.length < pattern.start) continue
    const direction = pattern.meetCondition(bars, strictness, limits)
    if (direction) matches.push({ type: direction, indexType: patternType })
  }
  return matches
}
