/**
 * Elliott waves: five waves upwards, then three waves that correct them. Each wave has a number or letter at its end.
 */
import { getStyleFromIndexObj } from '../../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../../objects/kinds'
import { setContext } from '../../paint/lineStyle'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import type { ZigZagPoint } from '../shared/zigzag'
import { createChartPattern, positionsInView } from './shared/chartPattern'
import { pricesOf } from './shared/sides'
import { findDistinctPatterns, mergeByTime, runsByLength } from './shared/swingRuns'

interface Limits {
  /** Minimum distance from the end of wave 1 to the end of wave 3, as a fraction of wave 1. */
  readonly minWave3Extension: number
  /** Minimum distance from the end of wave 3 to the end of wave 5, as a fraction of waves 1 to 3. */
  readonly minWave5Extension: number
  /** Minimum fraction of wave 1 that remains after wave 2. */
  readonly minWave1Remainder: number
  /** Minimum fraction of wave a that remains after wave b. */
  readonly minWaveARemainder: number
}

const limitsByGrade: readonly Limits[] = [
  { minWave3Extension: 0.382, minWave5Extension: 0.382, minWave1Remainder: 0.236, minWaveARemainder: 0.236 },
  { minWave3Extension: 0.5, minWave5Extension: 0.5, minWave1Remainder: 0.5, minWaveARemainder: 0.5 },
  { minWave3Extension: 0.618, minWave5Extension: 0.618, minWave1Remainder: 0.618, minWaveARemainder: 0.618 },
]

const waveLabels = ['1', '2', '3', '4', '5', 'a', 'b', 'c']

/** Whether the given swings are Elliott waves. Wave 1 runs from price a to price b, wave 2 from b to c, and so on. */
function isElliottWave(
  points: readonly ZigZagPoint[],
  { minWave3Extension, minWave5Extension, minWave1Remainder, minWaveARemainder }: Limits,
): boolean {
  const [a, b, c, d, e, f, g, h, i] = pricesOf(points)
  return (
    a < b &&
    f >= d + (d - a) * minWave5Extension &&
    d >= b + (b - a) * minWave3Extension &&
    c >= a + (b - a) * minWave1Remainder &&
    e > b &&
    // Wave 3 is never the shortest of the three upward waves.
    Math.abs(c - d) > Math.min(Math.abs(b - a), Math.abs(e - f)) &&
    h <= f - (f - g) * minWaveARemainder &&
    i <= g - (f - g) * 0.236 &&
    Math.abs(h - i) >= Math.abs(f - g)
  )
}

const pattern = createChartPattern({
  title: () => 'Elliott Wave ',
  swingCount: 9,
  find: (swings, grade) =>
    findDistinctPatterns(runsByLength(swings, 9, 9), (points) =>
      isElliottWave(points, limitsByGrade[grade]) ? { points, type: 'elliott_wave' } : undefined,
    ),
  merge: mergeByTime,
  createFigure: (path) => ({ paintOnlyLines: [path], hiddenLines: [path] }),
})

export const index_chart_elliott_wave: IndexModule = {
  ...pattern,

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    ctx.save()
    setContext(ctx, {
      ...{ font: '16px Arial', textAlign: 'center', textBaseline: 'middle' },
      fillStyle: getStyleFromIndexObj(obj).line.lineColor,
    })
    for (const [, ...waveEnds] of positionsInView(obj, panel)) {
      for (const [k, { x, y }] of waveEnds.entries()) {
        const { actualBoundingBoxAscent, actualBoundingBoxDescent } = ctx.measureText(waveLabels[k])
        const distance = actualBoundingBoxAscent + actualBoundingBoxDescent + 4
        ctx.fillText(waveLabels[k], Math.floor(x), k % 2 === 0 ? y - distance : y + distance)
      }
    }
    ctx.restore()
    pattern.draw(ctx, panel, obj, firstIndex, lastIndex)
  },
}

indexModules.register([T.INDEX_CHART_ELLIOTT_WAVE], index_chart_elliott_wave)
