import { expect, test } from 'vitest'
import { candlePatternScenes, withAverage10 } from '../../testing/candlePatternScenes'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { candleHits, getCandleObj } from './candlePatterns'

test.each(candlePatternScenes.map((each) => ({ title: `${getCandleObj(each[1])?.name}: ${each[0]}`, each })))(
  '$title',
  ({ each }) => {
    const [, type, expected, ...given] = each
    const bars = withAverage10(given)
    expect([0, 1, 2].map((grade) => getCandleObj(type)?.meetCondition(bars, grade))).toEqual(expected)
  },
)

const all = Array.from({ length: 14 }, (_, k) => T.INDEX_CANDLE_ENGULFING + k)

test('a bar is a hit for several patterns, in the order in which they are asked for', () => {
  // The average of these closes, rounded, is another number.
  const flat = Array.from({ length: 6 }, () => ({ o: 1.1, h: 1.1, l: 1.1, c: 1.1 }))
  const hits = [
    { indexType: T.INDEX_CANDLE_DOJI, type: -1 },
    { indexType: T.INDEX_CANDLE_MARUBOZU, type: -1 },
    { indexType: T.INDEX_CANDLE_GRAVESTONE, type: -1 },
    { indexType: T.INDEX_CANDLE_GAP, type: 1 },
  ]
  expect(candleHits(flat, all, 1)).toEqual(hits)
  expect(candleHits(flat, [...all, 1].reverse(), 1)).toEqual(hits.reverse())
  expect(candleHits(flat.slice(0, 1), all, 1)).toEqual([])
})
