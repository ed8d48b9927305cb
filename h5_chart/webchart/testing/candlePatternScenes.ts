/** Bars with and without a candlestick pattern, for tests and the gallery. */
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

/** Open, high, low, close. */
type Prices = readonly [o: number, h: number, l: number, c: number]
/**
 * Turns the compact tuple into a record with named fields. The order of the tuple matters: [98,
 * 102, 80, 102] becomes open 98, high 102, low 80 and close 102.
 */
const barOf = ([o, h, l, c]: Prices) => ({ o, h, l, c })

/** Adds older bars, so that the average body of all bars is 10. */
export function withOlderBars(patternBars: readonly Prices[]) {
  // Takes absolute differences, so that rising and falling bodies add up instead of cancelling
  // out. Wicks don't count: [97, 113, 96, 112.5] after `falling` gives 15.5 + 10 = 25.5.
  const bodySum = patternBars.reduce((sum, [o, , , c]) => sum + Math.abs(o - c), 0)
  // Fills up to 100 bars in total. There must be fewer than 100 pattern bars, because the next
  // line divides by this count.
  const olderCount = 100 - patternBars.length
  // An average body of 10 over 100 bars needs a sum of 1000, and the older bars share what the
  // pattern leaves. With two pattern bars and a sum of 25.5, each gets 974.5 / 98, about 9.94. A
  // pattern sum above 1000 would make the size negative and put the highs below the lows.
  const olderBodySize = (1000 - bodySum) / olderCount
  // All older bars rise from 100 and have no wicks, since open equals low and close equals high.
  // Their only purpose is to set the average; they don't form a trend.
  const olderBars = Array.from({ length: olderCount }, () =>
    barOf([100, 100 + olderBodySize, 100, 100 + olderBodySize]),
  )
  // Newest first: the pattern keeps its order at the start of the list, and the filler follows as
  // the older history.
  return [...patternBars.map(barOf), ...olderBars]
}

/**
 * The body of 10 equals the average that the filler bars produce, with a wick of 1 at each end.
 */
const rising: Prices = [100, 111, 99, 110]
/**
 * Mirrors `rising`: same body and same range, opposite direction. Scenes are measured against
 * these edges: a body from 97 to 112.5 covers the full range of 99 to 111, while one from 99.5 to
 * 112 covers only the body, 100 to 110.
 */
const falling: Prices = [110, 111, 99, 100]

/**
 * Cases with a description, the type of the pattern, the expected result and the bars, newest first. The
 * result is given for each quality level, from tolerant to strict: 1 or -1 for a rising or falling signal, 0
 * if the pattern isn't found.
 */
export const candlePatternScenes: readonly [
  description: string,
  type: number,
  expected: readonly number[],
  ...bars: Prices[],
][] = [
  ['a rise over the whole bar before', T.INDEX_CANDLE_ENGULFING, [1, 1, 0], [97, 113, 96, 112.5], falling],
  ['a fall over the whole bar before', T.INDEX_CANDLE_ENGULFING, [-1, -1, -1], [115, 116, 94, 95], rising],
  ['only the body is covered', T.INDEX_CANDLE_ENGULFING, [0, 0, 0], [99.5, 113, 98, 112], falling],
  ['within a fall', T.INDEX_CANDLE_HARAMI, [1, 1, 0], [104, 107, 101, 106], falling],
  ['within a rise', T.INDEX_CANDLE_HARAMI, [-1, -1, -1], [106, 107, 103, 104], rising],
  ['two of a colour', T.INDEX_CANDLE_HARAMI, [0, 0, 0], [104, 106, 104, 106], rising],
  ['a fall below the middle', T.INDEX_CANDLE_CLOUD, [-1, -1, 0], [112, 113, 102, 103], rising],
  ['a fall to the middle', T.INDEX_CANDLE_CLOUD, [0, 0, 0], [115, 115, 105, 105], rising],
  ['a rise above the middle', T.INDEX_CANDLE_PIERCING, [1, 1, 0], [98, 108, 97, 107], falling],
  ['no body, above the others', T.INDEX_CANDLE_DOJI, [-1, -1, -1], [150, 152, 148, 150], rising],
  ['hardly a body, below the others', T.INDEX_CANDLE_DOJI, [1, 0, 0], [50, 52, 48, 50.125], rising],
  ['after a fall', T.INDEX_CANDLE_HUMMER, [1, 1, 0], [98, 102, 80, 102], falling, falling],
  ['one rise among the falls', T.INDEX_CANDLE_HUMMER, [0, 0, 0], [98, 102, 80, 102], falling, rising],
  ['after a rise', T.INDEX_CANDLE_HANGING, [-1, -1, -1], [102, 102, 80, 100], rising, rising],
  ['a long upper wick, after a fall', T.INDEX_CANDLE_INVERTED, [1, 1, 1], [98, 120, 98, 100], falling, falling],
  ['a shooting star', T.INDEX_CANDLE_INVERTED, [-1, -1, -1], [112, 130, 110, 110], rising, rising],
  ['without a body, after a rise', T.INDEX_CANDLE_INVERTED, [-1, -1, -1], [110, 130, 110, 110], rising, rising],
  [
    'each opens within the body before it',
    T.INDEX_CANDLE_WHITE,
    [1, 1, 0],
    [114, 123, 114, 122],
    [107, 115, 106.5, 115],
    [100, 108.5, 100, 108],
  ],
  [
    'opens at the close before',
    T.INDEX_CANDLE_WHITE,
    [0, 0, 0],
    [115, 123, 115, 122],
    [107, 115, 107, 115],
    [100, 108, 100, 108],
  ],
  [
    'each opens within the body before it',
    T.INDEX_CANDLE_BLACK,
    [-1, -1, -1],
    [107, 107, 95, 95],
    [116, 116, 105, 105],
    [125, 125, 115, 115],
  ],
  ['no wicks', T.INDEX_CANDLE_MARUBOZU, [1, 1, 0], [100, 125, 100, 125], rising],
  ['a fall without wicks', T.INDEX_CANDLE_MARUBOZU, [-1, -1, -1], [141, 141, 110, 110], rising],
  ['after a fall', T.INDEX_CANDLE_GRAVESTONE, [1, 1, 1], [100, 120, 100, 100], falling],
  ['after a rise', T.INDEX_CANDLE_GRAVESTONE, [-1, 0, 0], [100, 108, 100, 100.25], rising],
  ['after three falls', T.INDEX_CANDLE_DRAGONFLY, [1, 1, 0], [100, 100, 88, 100], falling, falling, falling],
  ['after two falls', T.INDEX_CANDLE_DRAGONFLY, [0, 0, 0], [100, 100, 80, 100], falling, falling, rising],
  ['upwards', T.INDEX_CANDLE_GAP, [1, 1, 0], [120, 125, 118, 122], rising],
  ['downwards', T.INDEX_CANDLE_GAP, [-1, -1, -1], [85, 89, 80, 82], rising],
]
