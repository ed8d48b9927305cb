/** Tests which prices are a double or triple top or bottom, or head and shoulders, at each quality level. */
import { expect, test } from 'vitest'
import { index_chart_head_bottom, index_chart_head_top } from '../chart_head'
import { index_chart_double_top, index_chart_triple_top } from '../chart_tops'

/**
 * The levels are positions in a module's `quality` list, so the expected `grades` depend on the
 * order of that list.
 */
const [low, median, high] = [0, 1, 2]
const { isDoubleTop, isDoubleBottom } = index_chart_double_top
const { isTripleTop, isTripleBottom } = index_chart_triple_top
/**
 * Each entry holds the test for the top, the test for the bottom, and the limits by level. Both
 * head tests get the limits of `index_chart_head_top`, so its mirrored form is judged by the same
 * numbers.
 */
const patterns = {
  double: [isDoubleTop, isDoubleBottom, index_chart_double_top.quality],
  triple: [isTripleTop, isTripleBottom, index_chart_triple_top.quality],
  head: [index_chart_head_top.isHeadTop, index_chart_head_bottom.isHeadBottom, index_chart_head_top.quality],
} as const

// Each row has the prices of some swings, oldest first, and the quality levels at which they count as the pattern.
test.each<[kind: keyof typeof patterns, what: string, prices: number[], grades: number[]]>([
  ['double', 'level tops', [500, 0, 1000, 500, 1000, 100], [low, median, high]],
  ['double', 'tops 3 % apart', [500, 0, 1000, 500, 1030, 100], [low, median]],
  ['double', 'tops almost 10 % apart', [500, 0, 1000, 500, 901, 100], [low]],
  ['double', 'tops 10 % apart', [500, 0, 1000, 500, 900, 100], []],
  ['double', 'a last low at the level of the break', [500, 0, 2000, 1000, 2000, 764], []],
  ['double', 'a last low just below the level of the break', [500, 0, 2000, 1000, 2000, 763], [low, median, high]],
  ['double', 'a shallow trough', [500, 0, 1000, 764, 1000, 100], []],
  ['double', 'a trough just deep enough', [500, 0, 1000, 763, 1000, 100], [low, median, high]],
  ['double', 'a start below the first low', [-1, 0, 1000, 500, 1000, 100], []],
  ['double', 'a start as high as the tops', [1000, 0, 1000, 500, 1000, 100], []],
  ['double', 'a trough as low as the first low', [500, 0, 1000, 0, 1000, -500], []],
  ['triple', 'a middle top that is the highest', [500, 0, 1000, 500, 1020, 400, 1000, 100], [low, median, high]],
  ['triple', 'outer tops 5 % apart', [500, 0, 1000, 500, 1020, 400, 1050, 100], [low]],
  ['triple', 'a last low below only one of the troughs', [500, 0, 1000, 500, 1000, 100, 1000, 50], []],
  ['triple', 'a shallow trough', [500, 0, 1000, 900, 1000, 900, 1000, 100], [low, median, high]],
  ['head', 'level shoulders', [300, 0, 600, 300, 1000, 300, 600, 100], [low, median, high]],
  ['head', 'shoulders 5 % apart', [300, 0, 600, 300, 1000, 300, 650, 100], [low, median]],
  ['head', 'shoulders 8 % apart', [300, 0, 600, 300, 1000, 300, 680, 100], [low]],
  ['head', 'a neckline that falls by 1 %', [300, 0, 600, 300, 1000, 290, 600, 100], [low, median]],
  ['head', 'a neckline that rises by 3 %', [300, 0, 600, 300, 1000, 330, 600, 100], [low]],
  ['head', 'a head that barely stands out', [800, 0, 1600, 600, 1982, 600, 1600, 100], []],
  ['head', 'a head just high enough', [800, 0, 1600, 600, 1983, 600, 1600, 100], [low, median, high]],
  ['head', 'a last low that only breaks the right low', [300, 0, 740, 300, 1000, 300, 600, 210], []],
  ['head', 'a last low that breaks both lows', [300, 0, 740, 300, 1000, 300, 600, 190], [low]],
])(
  'a %s top with %s is only detected at the expected quality levels, and so is the same pattern upside down',
  (kind, _, prices, grades) => {
    const [isTop, isBottom, limitsByGrade] = patterns[kind]
    // Tries each level's limits and keeps the index of those that accept the swings; an empty
    // array adds nothing to the result. Tops at 1000 and 1030 pass at indexes 0 and 1, which gives
    // [0, 1]. The result is in ascending order, so the rows must list their levels that way too.
    const gradesThatAccept = (test: typeof isTop, swings: number[]) =>
      limitsByGrade.flatMap((limits, grade) => (test(swings, limits) ? grade : []))
    // Mirroring keeps the distances between swings but changes the price level: 1000 and 1030
    // become 4000 and 3970, still 30 apart. A tolerance measured against the price itself would
    // shrink from 3 % to 0.75 %, so equal grades need limits relative to the pattern's height.
    const upsideDown = prices.map((price) => 5000 - price)
    // Rows in pairs pin down exact limits. With `breaksThrough` at its default ratio, the limit is
    // 1000 - (2000 - 1000) * 0.236 = 764, and a last low of exactly 764 fails while 763 passes.
    expect(gradesThatAccept(isTop, prices)).toEqual(grades)
    expect(gradesThatAccept(isBottom, upsideDown)).toEqual(grades)
    // A test that ignored direction would pass both checks above, but fails here.
    expect([gradesThatAccept(isTop, upsideDown), gradesThatAccept(isBottom, prices)]).toEqual([[], []])
  },
)
