/** Price movements with and without a chart pattern, for tests and the gallery. */
import type { KLinePoint } from '../state/records'
import type { webChart_ToolType } from '../vocabulary/toolTypes'
import { barsThrough } from './fixtures'

/** Quality levels of a pattern, from tolerant to strict. */
export const [low, median, high] = [0, 1, 2]

/**
 * For each pattern: its type, a description, the prices at which the movement turns (oldest first), and the quality
 * levels at which the pattern is found.
 */
type ChartPatternScene = [kind: keyof typeof webChart_ToolType, description: string, turns: number[], grades: number[]]

/**
 * An empty list of levels stands for a movement in which the pattern is found at no level. Each
 * leg lasts 15 bars, so equal price differences between turns mean equal slopes. In the first
 * rising flag, the highs 120 and 118 and the lows 115 and 113 both fall by 2, so the lines are
 * parallel. With 117 and 114 they meet, and the same prices are listed again as a triangle flag.
 * The pole from 100 to 120 has its middle at 110, so a first turn at 110.1 is too high. Changing
 * one price can move a row across such a limit.
 */
export const chartPatternScenes: ChartPatternScene[] = [
  ['INDEX_CHART_DOUBLE_TOP', 'level tops', [150, 100, 200, 150, 200, 110], [low, median, high]],
  ['INDEX_CHART_DOUBLE_BOTTOM', 'level bottoms', [150, 200, 100, 150, 100, 190], [low, median, high]],
  ['INDEX_CHART_TRIPLE_TOP', 'level tops', [150, 100, 200, 150, 202, 140, 200, 110], [low, median, high]],
  ['INDEX_CHART_TRIPLE_BOTTOM', 'level bottoms', [150, 200, 100, 150, 98, 160, 100, 190], [low, median, high]],
  ['INDEX_CHART_HEAD_TOP', 'level shoulders', [130, 100, 160, 130, 200, 130, 160, 110], [low, median, high]],
  ['INDEX_CHART_HEAD_BOTTOM', 'level shoulders', [170, 200, 140, 170, 100, 170, 140, 190], [low, median, high]],
  ['INDEX_CHART_FLAG_RISING', 'parallel lines', [105, 100, 120, 115, 118, 113, 125], [low, median]],
  ['INDEX_CHART_FLAG_RISING', 'lines that meet', [105, 100, 120, 113, 117, 114, 125], []],
  ['INDEX_CHART_FLAG_RISING', 'a swing before it higher than half its pole', [110.1, 100, 120, 115, 118, 113, 125], []],
  ['INDEX_CHART_FLAG_RISING', 'hardly any breakout', [105, 100, 120, 115, 118, 113, 119.8], []],
  ['INDEX_CHART_FLAG_FALLING', 'parallel lines', [115, 120, 100, 105, 102, 107, 95], [low, median]],
  ['INDEX_CHART_TRIANGLE_FLAG_RISING', 'lines that meet', [105, 100, 120, 113, 117, 114, 125], [low, median]],
  ['INDEX_CHART_TRIANGLE_FLAG_RISING', 'parallel lines', [105, 100, 120, 115, 118, 113, 125], []],
  ['INDEX_CHART_TRIANGLE_FLAG_FALLING', 'lines that meet', [115, 120, 100, 107, 103, 106, 95], [low, median]],
  ['INDEX_CHART_RECTANGLE', 'a break downwards', [110, 100, 109.6, 100.4, 109.8, 95], [low, median]],
  ['INDEX_CHART_RECTANGLE', 'no break downwards', [110, 100, 109.6, 100.4, 109.8, 101], []],
  ['INDEX_CHART_RECTANGLE', 'a break upwards', [100, 110, 100.4, 109.6, 100.2, 114], [low, median]],
  ['INDEX_CHART_RECTANGLE', 'hardly any break upwards', [100, 110, 100.4, 109.6, 100.2, 112], []],
  ['INDEX_CHART_ELLIOTT_WAVE', 'clear waves', [100, 120, 113, 150, 130, 185, 170, 175, 155], [low, median, high]],
  ['INDEX_CHART_ELLIOTT_WAVE', 'a deep wave 2', [100, 120, 108, 150, 130, 185, 170, 175, 155], [low]],
  ['INDEX_CHART_ELLIOTT_WAVE', 'a wave 4 into wave 1', [100, 120, 113, 150, 119, 185, 170, 175, 155], []],
  ['INDEX_CHART_ELLIOTT_WAVE', 'waves down', [200, 180, 187, 150, 170, 115, 130, 125, 145], []],
  ['INDEX_CHART_TRIANGLE_SYMMETRICAL', 'equal slopes', [200, 100, 170, 130, 190], [low, median, high]],
  ['INDEX_CHART_TRIANGLE_SYMMETRICAL', 'slopes that differ', [200, 100, 170, 125, 190], [low]],
  ['INDEX_CHART_TRIANGLE_SYMMETRICAL', 'a break down', [100, 200, 130, 170, 110], [low, median, high]],
  ['INDEX_CHART_TRIANGLE_SYMMETRICAL', 'a last swing above the last low', [100, 200, 130, 170, 135], []],
  ['INDEX_CHART_TRIANGLE_RISING', 'a break up', [150, 100, 200, 140, 202, 170, 240], [low, median, high]],
  ['INDEX_CHART_TRIANGLE_RISING', 'highs 4 % of the rise apart', [150, 100, 200, 140, 204, 170, 240], [low, median]],
  ['INDEX_CHART_TRIANGLE_RISING', 'a break up that stays near its top', [150, 100, 200, 140, 202, 170, 235], []],
  ['INDEX_CHART_TRIANGLE_RISING', 'a level floor', [150, 200, 100, 160, 98, 130, 80], []],
  ['INDEX_CHART_TRIANGLE_FALLING', 'a break down', [150, 200, 100, 160, 98, 130, 80], [low, median, high]],
  ['INDEX_CHART_WEDGE_RISING', 'a break down', [100, 200, 140, 220, 180, 240, 150], [low, median, high]],
  ['INDEX_CHART_WEDGE_RISING', 'a small break down', [100, 200, 140, 220, 180, 240, 174], []],
  ['INDEX_CHART_WEDGE_RISING', 'falling lines', [250, 150, 210, 130, 170, 110, 200], []],
  ['INDEX_CHART_WEDGE_FALLING', 'a break up', [250, 150, 210, 130, 170, 110, 200], [low, median, high]],
  ['INDEX_CHART_PRICE_CHANNEL', 'a break down', [100, 200, 150, 250, 200, 300, 150], [low, median, high]],
  ['INDEX_CHART_PRICE_CHANNEL', 'slopes that differ', [100, 200, 150, 243, 200, 286, 150], [low, median]],
  ['INDEX_CHART_PRICE_CHANNEL', 'lines that lead apart', [200, 250, 150, 300, 100, 350, 20], []],
]

/**
 * Turns the prices of a scene into bars, newest first as in `barsThrough`, so the last turn is the
 * close of bar 0. Two prices are put before the turns, which gives one leg more than there are
 * turns, and 15 bars for each leg: six turns become 7 legs and 105 bars. At least two turns are
 * needed, because the size and direction of the added movement come from the first leg; with a
 * single price they would be NaN.
 */
export function chartPatternBars(turningPrices: readonly number[]): KLinePoint[] {
  // Begins with a small movement towards the first turn, because a swing is only found with bars before it.
  const priceStep = (turningPrices[0] - turningPrices[1]) / 10
  // The added movement runs against the first leg, so the first turn becomes a real high or low.
  // For turns that begin with 150 and 100, the step is 5 and the bars rise through 140 and 145 to
  // 150 before they fall. For 100 and 200, the step is -10 and they fall through 120 and 110 to
  // 100. `barsThrough` makes no bar for its very first price, so without these two prices the
  // first turn itself would be missing from the bars.
  return barsThrough(turningPrices[0] - 2 * priceStep, turningPrices[0] - priceStep, ...turningPrices)
}
