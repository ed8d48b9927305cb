/** Tests at which quality levels each chart pattern is detected. */
import { afterEach, expect, test } from 'vitest'
import { indexModules } from '../../objects/kinds'
import { createIndicator } from '../../panels/addIndicator'
import { indexDataMap } from '../../state/engine'
import { chartPatternBars, chartPatternScenes, high, low, median } from '../../testing/chartPatternScenes'
import { addPanel, clearCharts } from '../../testing/fixtures'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import '../all'
import type { ChartPatternMatch } from './shared/chartPattern'

afterEach(clearCharts)

test.each(chartPatternScenes)(
  'the pattern %s is only detected at the expected quality levels in an example with %s',
  (kind, _, prices, grades) => {
    const type = T[kind]
    // The factor 100 keeps prices that differ by 0.01 apart when they are rounded below: 1.10
    // becomes 110 and 1.11 becomes 111.
    const turns = prices.map((price) => 100 * price)
    addPanel('main', chartPatternBars(turns))
    const obj = Object.assign(createIndicator(type), { belong: 'main' })
    const found = [low, median, high].flatMap((grade) => {
      for (const option of obj.strandOption.option ?? []) if (option.name === 'quality') option.value = grade
      indexModules.find(type)?.calc?.(obj, 0, 1170)
      const points: ChartPatternMatch[] = indexDataMap[obj.name].points
      // Compares only as many points as there are turns, because some patterns add further points
      // after their swings. A match with too few points yields NaN, which equals nothing, so it
      // counts as unexpected.
      const expectedMatches = points.filter((match) =>
        turns.every((turn, k) => Math.round(match.points[k]?.value) === Math.round(turn)),
      )
      expect(expectedMatches.length).toBe(points.length)
      // Returns the grade once per match, so a pattern that is found twice at one level also fails
      // the comparison with `grades`.
      return expectedMatches.map(() => grade)
    })
    expect(found).toEqual(grades)
  },
)
