import { expect, test } from 'vitest'
import { candlePatternScenes, withOlderBars } from '../../testing/candlePatternScenes'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { barsPerCheck, findCandlePatterns, getCandleObj } from './candlePatterns'

test.each(candlePatternScenes.map((scene) => ({ title: `${getCandleObj(scene[1])?.name}: ${scene[0]}`, scene })))(
  'a candlestick pattern is detected at the expected quality levels: $title',
  ({ scene }) => {
    const [, type, expected, ...prices] = scene
    const bars = withOlderBars(prices)
    expect([0, 1, 2].map((grade) => getCandleObj(type)?.meetCondition(bars, grade))).toEqual(expected)
  },
)

const allTypes = Array.from({ length: 14 }, (_, k) => T.INDEX_CANDLE_ENGULFING + k)

test('a bar can match several patterns, which are returned in the requested order', () => {
  // Because of rounding errors, the computed average of these equal closes isn't exactly 1.1.
  const flat = Array.from({ length: 6 }, () => ({ o: 1.1, h: 1.1, l: 1.1, c: 1.1 }))
  const matches = [
    { indexType: T.INDEX_CANDLE_DOJI, type: -1 },
    { indexType: T.INDEX_CANDLE_MARUBOZU, type: -1 },
    { indexType: T.INDEX_CANDLE_GRAVESTONE, type: -1 },
    { indexType: T.INDEX_CANDLE_GAP, type: 1 },
  ]
  expect(findCandlePatterns(flat, allTypes, 1)).toEqual(matches)
  expect(findCandlePatterns(flat, [...allTypes, 1].reverse(), 1)).toEqual(matches.reverse())
  expect(findCandlePatterns(flat.slice(0, 1), allTypes, 1)).toEqual([])
})

test('all patterns are detected in 500 bars within 25 ms', () => {
  const bars = Array.from({ length: 600 }, (_, i) => ({ o: 100 + Math.sin(i), h: 102, l: 98, c: 100 + Math.cos(i) }))
  // Node.js 20 has the engine of Chromium 113, which is slow at copying bars. Most runs take 1 ms, and only the fastest
  // one counts, because other programs can only make a run slower.
  const durations = Array.from({ length: 10 }, () => {
    const start = performance.now()
    for (let i = 0; i < 500; i++) findCandlePatterns(bars.slice(i, i + barsPerCheck), allTypes, 1)
    return performance.now() - start
  })
  expect(Math.min(...durations)).toBeLessThan(25)
})
