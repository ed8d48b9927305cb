/**
 * Elliott waves: five waves upwards, then three waves that correct them. Each wave has a number or letter at its end.
 */
import { getStyleFromIndexObj } from '../../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../../objects/kinds'
import { setContext } from '../../paint/lineStyle'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { createChartPattern, positionsInView, type SwingRun } from './shared/chartPattern'
import { pricesOf } from './shared/sides'
import { mergeByTime, runsOldestFirst } from './shared/swingRuns'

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

const quality: readonly Limits[] = [
  { minWave3Extension: 0.382, minWave5Extension: 0.382, minWave1Remainder: 0.236, minWaveARemainder: 0.236 },
  { minWave3Extension: 0.5, minWave5Extension: 0.5, minWave1Remainder: 0.5, minWaveARemainder: 0.5 },
  { minWave3Extension: 0.618, minWave5Extension: 0.618, minWave1Remainder: 0.618, minWaveARemainder: 0.618 },
]

/** Minimum distance from the end of wave a to the end of wave c, as a fraction of wave a. */
const minWaveCExtension = 0.236

const waveLabels = ['1', '2', '3', '4', '5', 'a', 'b', 'c']

const heightOf = (startPrice: number, endPrice: number): number => Math.abs(endPrice - startPrice)

/** Whether the given swings are Elliott waves. Each wave has the price at its end. */
function isElliottWave(swings: SwingRun, limits: Limits): boolean {
  const [start, wave1, wave2, wave3, wave4, wave5, waveA, waveB, waveC] = pricesOf(swings)
  const wave1Height = heightOf(start, wave1)
  const wave3Height = heightOf(wave2, wave3)
  const wave5Height = heightOf(wave4, wave5)

  const keepsPartOfWave1 = wave2 >= start + wave1Height * limits.minWave1Remainder
  const isWave3High = wave3 >= wave1 + wave1Height * limits.minWave3Extension
  const isWave3Shortest = wave3Height <= wave1Height && wave3Height <= wave5Height
  const isWave5High = wave5 >= wave3 + (wave3 - start) * limits.minWave5Extension
  const risesInFiveWaves =
    start < wave1 && keepsPartOfWave1 && isWave3High && !isWave3Shortest && wave4 > wave1 && isWave5High

  const fallInWaveA = wave5 - waveA
  const keepsPartOfWaveA = waveB <= wave5 - fallInWaveA * limits.minWaveARemainder
  const isWaveCLow = waveC <= waveA - fallInWaveA * minWaveCExtension
  const isWaveCLong = heightOf(waveB, waveC) >= heightOf(wave5, waveA)
  return risesInFiveWaves && keepsPartOfWaveA && isWaveCLow && isWaveCLong
}

const pattern = createChartPattern({
  title: () => 'Elliott Wave ',
  minSwings: 9,
  maxSwings: 9,
  quality,
  listRuns: runsOldestFirst,
  matchRun: (run, limits) => (isElliottWave(run, limits) ? { points: run, type: 'elliott_wave' } : undefined),
  merge: mergeByTime,
  createFigure: (path) => ({ lines: [path] }),
})

/** Writes the number or letter of each wave above or below its end. */
function paintWaveLabels(ctx: CanvasRenderingContext2D, waveEnds: readonly Point[]): void {
  for (const [k, { x, y }] of waveEnds.entries()) {
    const label = waveLabels[k]
    const { actualBoundingBoxAscent, actualBoundingBoxDescent } = ctx.measureText(label)
    const distance = actualBoundingBoxAscent + actualBoundingBoxDescent + 4
    // The first wave ends with a high, then lows and highs alternate.
    const endsWithHigh = k % 2 === 0
    ctx.fillText(label, Math.floor(x), endsWithHigh ? y - distance : y + distance)
  }
}

export const index_chart_elliott_wave: IndexModule = {
  ...pattern,

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    const { lineColor } = getStyleFromIndexObj(obj).line
    ctx.save()
    setContext(ctx, { font: '16px Arial', textAlign: 'center', textBaseline: 'middle', fillStyle: lineColor })
    // The first position is the start of the first wave, and has no label.
    for (const positions of positionsInView(obj, panel)) paintWaveLabels(ctx, positions.slice(1))
    ctx.restore()
    pattern.draw(ctx, panel, obj, firstIndex, lastIndex)
  },
}

indexModules.register([T.INDEX_CHART_ELLIOTT_WAVE], index_chart_elliott_wave)
