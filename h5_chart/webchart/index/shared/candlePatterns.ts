/**
 * The fourteen candlestick patterns. Each judges a bar by its own shape, by one to three bars before it, and by how large
 * bodies have been lately. `candle_all.ts` asks for the bars of a chart.
 */
import type { KLinePoint } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'

/** The bar itself and those before it. */
export const barsToJudge = 100

type Bar = Readonly<Pick<KLinePoint, 'o' | 'h' | 'l' | 'c'>>

/** Bullish or bearish. */
export type Direction = 1 | -1

interface Candle extends Bar {
  /** 1 bullish, 2 bearish, 0 neither. */
  readonly type: 0 | 1 | 2
  readonly isBullish: boolean
  readonly isBearlish: boolean
  readonly isCross: boolean
  /** Of the body. */
  readonly height: number
  /** The shadows above and below it. */
  readonly tLine: number
  readonly bLine: number
}

/** What the shape of a bar is compared with: the bars up to it. */
interface Lately {
  /** The average body. */
  readonly body: number
  /** By how much the closes lie above the bar's own, on average. */
  readonly closesAbove: number
}

interface CandlePattern {
  /** The bars that it takes, the judged one included. */
  readonly start: number
  readonly name: string
  /** `bars` from the judged one into the past; `grade` from 0, tolerant, to 2, strict. 0 is no hit. */
  meetCondition(bars: readonly Bar[], grade: number, lately?: Lately): Direction | 0
}

type Judge = (candles: readonly Candle[], lately: Lately, grade: number) => Direction | 0

export interface CandleHit {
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

const latelyOf = (bars: readonly Bar[]): Lately => ({
  body: getCylinderAvg(bars),
  // Differences, since the rounded average of equal closes may differ from them.
  closesAbove: bars.reduce((sum, { c }) => sum + (c - bars[0].c), 0) / bars.length,
})

// Parts of the average body, from the tolerant grade to the strict one.
const margins = [0.05, 0.1, 0.3]
const longBodies = [0.5, 0.7, 1]
const smallBodies = [1, 0.5, 0.3]
const longRanges = [0.7, 1, 1.3]
// Parts of the bar's own size.
const traces = [0.05, 0.03, 0.01]

const topOf = ({ o, c }: Bar): number => Math.max(o, c)
const footOf = ({ o, c }: Bar): number => Math.min(o, c)
const directionOf = ({ isBullish }: Candle): Direction => (isBullish ? 1 : -1)
const areOpposite = (a: Candle, b: Candle): boolean => (a.isBullish && b.isBearlish) || (a.isBearlish && b.isBullish)
const areBullish = (...candles: Candle[]): boolean => candles.every(({ isBullish }) => isBullish)
const areBearish = (...candles: Candle[]): boolean => candles.every(({ isBearlish }) => isBearlish)

/** Whether the body of one bar holds the whole range of another, with room to spare. */
const holds = (outer: Candle, inner: Candle, { body }: Lately, grade: number): boolean =>
  topOf(outer) - inner.h >= body * margins[grade] &&
  inner.l - footOf(outer) >= body * margins[grade] &&
  outer.height >= body * longBodies[grade]

/** A small body with a long shadow on one side and hardly any on the other. */
const isHammer = ({ height }: Candle, long: number, short: number, { body }: Lately, grade: number): boolean =>
  short <= long * 0.05 && long >= height * [3, 4, 5][grade] && height <= body * smallBodies[grade]

/** Long bodies with hardly any shadow, each of which opens within the one before it. */
const isMarch = (candles: readonly Candle[], { body }: Lately, grade: number): boolean =>
  candles.every(
    ({ height, tLine, bLine }) => height >= body * longBodies[grade] && tLine <= body * 0.1 && bLine <= body * 0.1,
  ) && candles.slice(1).every((before, k) => footOf(before) < candles[k].o && candles[k].o < topOf(before))

const pattern = (start: number, name: string, judge: Judge): CandlePattern => ({
  start,
  name,
  meetCondition: (bars, grade, lately = latelyOf(bars)) =>
    judge(bars.slice(0, start).map(getCandleInfo), lately, grade),
})

const patterns: Readonly<Record<number, CandlePattern>> = {
  [T.INDEX_CANDLE_ENGULFING]: pattern(2, 'Engulfing', ([bar, before], lately, grade) =>
    areOpposite(bar, before) && holds(bar, before, lately, grade) ? directionOf(bar) : 0,
  ),

  [T.INDEX_CANDLE_HARAMI]: pattern(2, 'Harami', ([bar, before], lately, grade) =>
    areOpposite(bar, before) && holds(before, bar, lately, grade) ? directionOf(bar) : 0,
  ),

  [T.INDEX_CANDLE_CLOUD]: pattern(2, 'Dark Cloud Cover', ([bar, before], { body }, grade) => {
    const margin = body * margins[grade]
    const falls = before.isBullish && bar.isBearlish && bar.height >= body * longBodies[grade]
    return falls && (before.o + before.c) / 2 - bar.c >= margin && bar.o - before.h >= margin ? -1 : 0
  }),

  [T.INDEX_CANDLE_PIERCING]: pattern(2, 'Piercing', ([bar, before], { body }, grade) => {
    const margin = body * margins[grade]
    const rises = before.isBearlish && bar.isBullish && bar.height >= body * longBodies[grade]
    return rises && bar.c - (before.o + before.c) / 2 >= margin && before.l - bar.o >= margin ? 1 : 0
  }),

  [T.INDEX_CANDLE_DOJI]: pattern(2, 'Doji', ([{ height, tLine, bLine }], { body, closesAbove }, grade) => {
    const shadow = body * [0.05, 0.1, 0.2][grade]
    if (height > body * [0.02, 0.01, 0.005][grade] || tLine < shadow || bLine < shadow) return 0
    return closesAbove > 0 ? 1 : -1
  }),

  [T.INDEX_CANDLE_HUMMER]: pattern(3, 'Hummer', ([bar, ...before], lately, grade) =>
    areBearish(...before) && bar.isBullish && isHammer(bar, bar.bLine, bar.tLine, lately, grade) ? 1 : 0,
  ),

  [T.INDEX_CANDLE_HANGING]: pattern(3, 'Hanging Man', ([bar, ...before], lately, grade) =>
    areBullish(...before) && bar.isBearlish && isHammer(bar, bar.bLine, bar.tLine, lately, grade) ? -1 : 0,
  ),

  [T.INDEX_CANDLE_INVERTED]: pattern(3, 'Inverted Hummer', ([bar, ...before], lately, grade) => {
    if (!isHammer(bar, bar.tLine, bar.bLine, lately, grade)) return 0
    if (areBearish(...before) && !bar.isBearlish) return 1
    return areBullish(...before) && !bar.isBullish ? -1 : 0
  }),

  [T.INDEX_CANDLE_WHITE]: pattern(3, 'Three White Soldiers', (candles, lately, grade) => {
    const [bar, before, oldest] = candles
    const rise = areBullish(...candles) && bar.c > before.h && before.c > oldest.h
    return rise && isMarch(candles, lately, grade) ? 1 : 0
  }),

  [T.INDEX_CANDLE_BLACK]: pattern(3, 'Three Black Crows', (candles, lately, grade) => {
    const [bar, before, oldest] = candles
    const fall = areBearish(...candles) && bar.c < before.l && before.c < oldest.l
    return fall && isMarch(candles, lately, grade) ? -1 : 0
  }),

  [T.INDEX_CANDLE_MARUBOZU]: pattern(2, 'Marubozu', ([bar], { body }, grade) => {
    const shadow = bar.height * traces[grade]
    const isPlain = bar.tLine <= shadow && bar.bLine <= shadow && bar.height >= body * [1.5, 2, 3][grade]
    return isPlain ? directionOf(bar) : 0
  }),

  [T.INDEX_CANDLE_GRAVESTONE]: pattern(2, 'Gravestone', ([{ h, l, c, height }, before], { body }, grade) => {
    const trace = (h - l) * traces[grade]
    if (height > trace || c - l > trace || h - l < body * longRanges[grade]) return 0
    return before.isBearlish ? 1 : -1
  }),

  [T.INDEX_CANDLE_DRAGONFLY]: pattern(4, 'Dragonfly Doji', ([{ h, l, c, height }, ...before], { body }, grade) => {
    const trace = body * traces[grade]
    return areBearish(...before) && height <= trace && h - c <= trace && h - l >= body * longRanges[grade] ? 1 : 0
  }),

  [T.INDEX_CANDLE_GAP]: pattern(2, 'Gap', ([bar, before], { body }, grade) => {
    const gap = body * longBodies[grade]
    if (bar.l - before.h >= gap) return 1
    return before.l - bar.h >= gap ? -1 : 0
  }),
}

export const getCandleObj = (type: number): CandlePattern | undefined => patterns[type]

/** What a bar is a hit for, in the order of `types`. `bars` from the judged one into the past. */
export function candleHits(bars: readonly Bar[], types: readonly number[], grade: number): CandleHit[] {
  const lately = latelyOf(bars)
  return types.flatMap((indexType) => {
    const candidate = getCandleObj(indexType)
    const type = candidate && bars.length >= candidate.start && candidate.meetCondition(bars, grade, lately)
    return type ? [{ type, indexType }] : []
  })
}
