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

/** Averages over the bar that is tested for patterns and the bars before it. */
interface RecentAverages {
  /** Average height of the bodies. */
  readonly averageBody: number
  /** Average close of recent bars, minus the close of the bar that is tested for patterns. */
  readonly averageCloseOffset: number
}

interface CandlePattern {
  /** Number of bars that the pattern needs, including the tested bar. */
  readonly start: number
  readonly name: string
  /**
   * Returns the pattern's direction, or 0 if the bar doesn't match. `bars` begins with the tested bar and continues
   * with older ones. `strictness` is the quality level, from 0 (tolerant) to 2 (strict).
   */
  meetCondition(bars: readonly Bar[], strictness: number, averages?: RecentAverages): Direction | 0
}

type PatternTest = (candles: readonly Candle[], averages: RecentAverages, strictness: number) => Direction | 0

export interface CandleMatch {
  readonly type: Direction
  readonly indexType: number
}

function getCandleInfo({ o, h, l, c }: Bar): Candle {
  const [isBullish, isBearlish] = [c > o, c < o]
  return {
    ...{ o, h, l, c, isBullish, isBearlish },
    type: isBullish ? 1 : isBearlish ? 2 : 0,
    isCross: c === o,
    height: Math.abs(o - c),
    tLine: h - Math.max(o, c),
    bLine: Math.min(o, c) - l,
  }
}

const getCylinderAvg = (bars: readonly Bar[]): number =>
  bars.reduce((sum, { o, c }) => sum + Math.abs(o - c), 0) / bars.length

const averagesOf = (bars: readonly Bar[]): RecentAverages => ({
  averageBody: getCylinderAvg(bars),
  // Averages the differences instead of the closes: because of rounding, the average of equal
  // closes may differ from them.
  averageCloseOffset: bars.reduce((sum, { c }) => sum + (c - bars[0].c), 0) / bars.length,
})

/** Limits for the three quality levels, from tolerant to strict, as fractions of the average body. */
const marginRatios = [0.05, 0.1, 0.3]
const longBodyRatios = [0.5, 0.7, 1]
const smallBodyRatios = [1, 0.5, 0.3]
const longRangeRatios = [0.7, 1, 1.3]
/**
 * Sizes that are small enough to be ignored, for the three quality levels. They are fractions of the bar's own
 * size or of the average body.
 */
const negligibleRatios = [0.05, 0.03, 0.01]

const bodyTop = ({ o, c }: Bar): number => Math.max(o, c)
const bodyBottom = ({ o, c }: Bar): number => Math.min(o, c)
const directionOf = ({ isBullish }: Candle): Direction => (isBullish ? 1 : -1)
const areOpposite = (a: Candle, b: Candle): boolean => (a.isBullish && b.isBearlish) || (a.isBearlish && b.isBullish)
const areBullish = (...candles: Candle[]): boolean => candles.every(({ isBullish }) => isBullish)
const areBearish = (...candles: Candle[]): boolean => candles.every(({ isBearlish }) => isBearlish)

/** Whether the body of one bar contains the whole range of another one, with a margin above and below. */
const engulfs = (outer: Candle, inner: Candle, { averageBody }: RecentAverages, strictness: number): boolean =>
  bodyTop(outer) - inner.h >= averageBody * marginRatios[strictness] &&
  inner.l - bodyBottom(outer) >= averageBody * marginRatios[strictness] &&
  outer.height >= averageBody * longBodyRatios[strictness]

/** Whether a bar has a small body, a long wick on one side and hardly any on the other side. */
const isHammer = (
  { height }: Candle,
  longWick: number,
  shortWick: number,
  { averageBody }: RecentAverages,
  strictness: number,
): boolean =>
  shortWick <= longWick * 0.05 &&
  longWick >= height * [3, 4, 5][strictness] &&
  height <= averageBody * smallBodyRatios[strictness]

/** Whether all bodies are long with hardly any wicks, and each bar opens within the body of the previous one. */
const isSteadyMove = (candles: readonly Candle[], { averageBody }: RecentAverages, strictness: number): boolean =>
  candles.every(
    ({ height, tLine, bLine }) =>
      height >= averageBody * longBodyRatios[strictness] && tLine <= averageBody * 0.1 && bLine <= averageBody * 0.1,
  ) && candles.slice(1).every((previous, k) => bodyBottom(previous) < candles[k].o && candles[k].o < bodyTop(previous))

const createCandlePattern = (barCount: number, name: string, test: PatternTest): CandlePattern => ({
  start: barCount,
  name,
  meetCondition: (bars, strictness, averages = averagesOf(bars)) =>
    test(bars.slice(0, barCount).map(getCandleInfo), averages, strictness),
})

const patterns: Readonly<Record<number, CandlePattern>> = {
  [T.INDEX_CANDLE_ENGULFING]: createCandlePattern(2, 'Engulfing', ([bar, previous], averages, strictness) =>
    areOpposite(bar, previous) && engulfs(bar, previous, averages, strictness) ? directionOf(bar) : 0,
  ),

  [T.INDEX_CANDLE_HARAMI]: createCandlePattern(2, 'Harami', ([bar, previous], averages, strictness) =>
    areOpposite(bar, previous) && engulfs(previous, bar, averages, strictness) ? directionOf(bar) : 0,
  ),

  [T.INDEX_CANDLE_CLOUD]: createCandlePattern(2, 'Dark Cloud Cover', ([bar, previous], { averageBody }, strictness) => {
    const margin = averageBody * marginRatios[strictness]
    const isReversal = previous.isBullish && bar.isBearlish && bar.height >= averageBody * longBodyRatios[strictness]
    return isReversal && (previous.o + previous.c) / 2 - bar.c >= margin && bar.o - previous.h >= margin ? -1 : 0
  }),

  [T.INDEX_CANDLE_PIERCING]: createCandlePattern(2, 'Piercing', ([bar, previous], { averageBody }, strictness) => {
    const margin = averageBody * marginRatios[strictness]
    const isReversal = previous.isBearlish && bar.isBullish && bar.height >= averageBody * longBodyRatios[strictness]
    return isReversal && bar.c - (previous.o + previous.c) / 2 >= margin && previous.l - bar.o >= margin ? 1 : 0
  }),

  [T.INDEX_CANDLE_DOJI]: createCandlePattern(
    2,
    'Doji',
    ([{ height, tLine, bLine }], { averageBody, averageCloseOffset }, strictness) => {
      const minWick = averageBody * [0.05, 0.1, 0.2][strictness]
      if (height > averageBody * [0.02, 0.01, 0.005][strictness] || tLine < minWick || bLine < minWick) return 0
      return averageCloseOffset > 0 ? 1 : -1
    },
  ),

  [T.INDEX_CANDLE_HUMMER]: createCandlePattern(3, 'Hummer', ([bar, ...previous], averages, strictness) =>
    areBearish(...previous) && bar.isBullish && isHammer(bar, bar.bLine, bar.tLine, averages, strictness) ? 1 : 0,
  ),

  [T.INDEX_CANDLE_HANGING]: createCandlePattern(3, 'Hanging Man', ([bar, ...previous], averages, strictness) =>
    areBullish(...previous) && bar.isBearlish && isHammer(bar, bar.bLine, bar.tLine, averages, strictness) ? -1 : 0,
  ),

  [T.INDEX_CANDLE_INVERTED]: createCandlePattern(3, 'Inverted Hummer', ([bar, ...previous], averages, strictness) => {
    if (!isHammer(bar, bar.tLine, bar.bLine, averages, strictness)) return 0
    if (areBearish(...previous) && !bar.isBearlish) return 1
    return areBullish(...previous) && !bar.isBullish ? -1 : 0
  }),

  [T.INDEX_CANDLE_WHITE]: createCandlePattern(3, 'Three White Soldiers', (candles, averages, strictness) => {
    const [bar, previous, oldest] = candles
    const isRising = areBullish(...candles) && bar.c > previous.h && previous.c > oldest.h
    return isRising && isSteadyMove(candles, averages, strictness) ? 1 : 0
  }),

  [T.INDEX_CANDLE_BLACK]: createCandlePattern(3, 'Three Black Crows', (candles, averages, strictness) => {
    const [bar, previous, oldest] = candles
    const isFalling = areBearish(...candles) && bar.c < previous.l && previous.c < oldest.l
    return isFalling && isSteadyMove(candles, averages, strictness) ? -1 : 0
  }),

  [T.INDEX_CANDLE_MARUBOZU]: createCandlePattern(2, 'Marubozu', ([bar], { averageBody }, strictness) => {
    const maxWick = bar.height * negligibleRatios[strictness]
    const isMarubozu =
      bar.tLine <= maxWick && bar.bLine <= maxWick && bar.height >= averageBody * [1.5, 2, 3][strictness]
    return isMarubozu ? directionOf(bar) : 0
  }),

  [T.INDEX_CANDLE_GRAVESTONE]: createCandlePattern(
    2,
    'Gravestone',
    ([{ h, l, c, height }, previous], { averageBody }, strictness) => {
      const negligible = (h - l) * negligibleRatios[strictness]
      if (height > negligible || c - l > negligible || h - l < averageBody * longRangeRatios[strictness]) return 0
      return previous.isBearlish ? 1 : -1
    },
  ),

  [T.INDEX_CANDLE_DRAGONFLY]: createCandlePattern(
    4,
    'Dragonfly Doji',
    ([{ h, l, c, height }, ...previous], { averageBody }, strictness) => {
      const negligible = averageBody * negligibleRatios[strictness]
      return areBearish(...previous) &&
        height <= negligible &&
        h - c <= negligible &&
        h - l >= averageBody * longRangeRatios[strictness]
        ? 1
        : 0
    },
  ),

  [T.INDEX_CANDLE_GAP]: createCandlePattern(2, 'Gap', ([bar, previous], { averageBody }, strictness) => {
    const gap = averageBody * longBodyRatios[strictness]
    if (bar.l - previous.h >= gap) return 1
    return previous.l - bar.h >= gap ? -1 : 0
  }),
}

export const getCandleObj = (type: number): CandlePattern | undefined => patterns[type]

/**
 * Returns the patterns that a bar matches, in the order of `patternTypes`. `bars` begins with that bar and
 * continues with older ones.
 */
export function findCandlePatterns(
  bars: readonly Bar[],
  patternTypes: readonly number[],
  strictness: number,
): CandleMatch[] {
  const averages = averagesOf(bars)
  return patternTypes.flatMap((patternType) => {
    const pattern = getCandleObj(patternType)
    const direction = pattern && bars.length >= pattern.start && pattern.meetCondition(bars, strictness, averages)
    return direction ? [{ type: direction, indexType: patternType }] : []
  })
}
