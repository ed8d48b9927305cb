/** Elliott waves: five waves up, then three that correct them. Each wave has its number or letter at its end. */
import { getStyleFromIndexObj } from '../../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../../objects/kinds'
import { setContext } from '../../paint/lineStyle'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import type { ZigZagPoint } from '../shared/zigzag'
import { chartPattern, placesInView } from './shared/chartPattern'
import { pricesOf } from './shared/sides'
import { replaceWithin, runsByLength, wholePatterns } from './shared/swingRuns'

/** How far waves 3 and 5 must go beyond the high before them, and what waves 2 and b must leave of the wave before them. */
interface Limits {
  readonly wave3: number
  readonly wave5: number
  readonly wave2: number
  readonly waveB: number
}

const quality: readonly Limits[] = [
  { wave3: 0.382, wave5: 0.382, wave2: 0.236, waveB: 0.236 },
  { wave3: 0.5, wave5: 0.5, wave2: 0.5, waveB: 0.5 },
  { wave3: 0.618, wave5: 0.618, wave2: 0.618, waveB: 0.618 },
]

const waves = ['1', '2', '3', '4', '5', 'a', 'b', 'c']

/** Wave 1 runs from a to b, wave 2 from b to c, and so on. */
function isElliottWave(points: readonly ZigZagPoint[], { wave3, wave5, wave2, waveB }: Limits): boolean {
  const [a, b, c, d, e, f, g, h, i] = pricesOf(points)
  return (
    a < b &&
    f >= d + (d - a) * wave5 &&
    d >= b + (b - a) * wave3 &&
    c >= a + (b - a) * wave2 &&
    e > b &&
    // Wave 3 is never the shortest of the three that drive.
    Math.abs(c - d) > Math.min(Math.abs(b - a), Math.abs(e - f)) &&
    h <= f - (f - g) * waveB &&
    i <= g - (f - g) * 0.236 &&
    Math.abs(h - i) >= Math.abs(f - g)
  )
}

const pattern = chartPattern({
  title: () => 'Elliott Wave ',
  swingCount: 9,
  find: (swings, grade) =>
    wholePatterns(runsByLength(swings, 9, 9), (points) =>
      isElliottWave(points, quality[grade]) ? { points, type: 'elliott_wave' } : undefined,
    ),
  merge: replaceWithin,
  figure: (way) => ({ paintedLines: [way], hiddenLines: [way] }),
})

export const index_chart_elliott_wave: IndexModule = {
  ...pattern,

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    ctx.save()
    setContext(ctx, {
      ...{ font: '16px Arial', textAlign: 'center', textBaseline: 'middle' },
      fillStyle: getStyleFromIndexObj(obj).line.lineColor,
    })
    for (const [, ...ends] of placesInView(obj, panel)) {
      for (const [k, { x, y }] of ends.entries()) {
        const { actualBoundingBoxAscent, actualBoundingBoxDescent } = ctx.measureText(waves[k])
        const distance = actualBoundingBoxAscent + actualBoundingBoxDescent + 4
        ctx.fillText(waves[k], Math.floor(x), k % 2 === 0 ? y - distance : y + distance)
      }
    }
    ctx.restore()
    pattern.draw(ctx, panel, obj, firstIndex, lastIndex)
  },
}

indexModules.register([T.INDEX_CHART_ELLIOTT_WAVE], index_chart_elliott_wave)
