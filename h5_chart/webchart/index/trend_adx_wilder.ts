/** Average Directional Index with the smoothing that its inventor used. */
import { indexModules } from '../objects/kinds'
import { indexDataMap } from '../state/engine'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { meanUpTo, nextSmoothed, recursiveSeries } from './shared/averages'
import { directionalMoves, effectivePeriod, percent } from './shared/directionalMoves'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'
import { drawHorizontalsLine } from './shared/painters'

/**
 * Computes a smoothed average. It starts from the mean of the `period` - 1 oldest values. Only newer values get an
 * average. With `previousAverage`, it continues from there instead, and returns only the newest average.
 */
function smooth(values: readonly number[], period: number, previousAverage?: number): number[] {
  if (previousAverage !== undefined) return [nextSmoothed(values[0], previousAverage, period)]

  const newerCount = Math.max(values.length - period + 1, 0)
  const oldestMean = meanUpTo(values, values.length - 1, period - 1)
  // Computed from the oldest value on. Only there, `average` is undefined.
  return recursiveSeries(newerCount, (k, average) => nextSmoothed(values[k], average ?? oldestMean, period))
}

/** Computes the ADX line, an average of the strengths of the trend. `previousAdx` works as in `smooth`. */
function averageStrengths(strengths: readonly number[], period: number, previousAdx?: number): number[] {
  // There are no oldest values from whose mean the average can start.
  if (period <= 1) return []
  if (previousAdx !== undefined) return smooth(strengths, period, previousAdx)
  // The line begins two bars later than it could: the oldest strength isn't used, and the oldest average isn't shown.
  const usedStrengths = strengths.slice(0, -1)
  const averages = smooth(usedStrengths, period)
  return averages.slice(0, -1)
}

const baseIndicator = indicator({
  compute(bars, settings: { period: number }, previous) {
    const period = effectivePeriod(settings.period)
    const moves = directionalMoves(bars)
    const trueRanges = moves.map(({ trueRange }) => trueRange)
    const rises = moves.map(({ up }) => up)
    const falls = moves.map(({ down }) => down)

    const ExtATRBuffer = smooth(trueRanges, period, previous?.ExtATRBuffer)
    const ExtPDSBuffer = smooth(rises, period, previous?.ExtPDSBuffer)
    const ExtNDSBuffer = smooth(falls, period, previous?.ExtNDSBuffer)
    const pdi = ExtPDSBuffer.map((up, k) => percent(up, ExtATRBuffer[k]))
    const ndi = ExtNDSBuffer.map((down, k) => percent(down, ExtATRBuffer[k]))

    const strengths = pdi.map((up, k) => percent(Math.abs(up - ndi[k]), up + ndi[k]))
    const adx = averageStrengths(strengths, period, previous?.adx)
    return { adx, pdi, ndi, ExtATRBuffer, ExtPDSBuffer, ExtNDSBuffer }
  },
  barsPerUpdate: () => 2,
  title: ({ period }) => `ADXW(${period})`,
  plots: [line('adx', 'adxWilder'), line('pdi', 'addDl'), line('ndi', 'minusDl')],
  endCountsValues: true,
})

export const index_trend_adx_wilder: typeof baseIndicator = {
  ...baseIndicator,
  draw(ctx, panel, obj, firstIndex, lastIndex) {
    // The lines for rises and falls are only shown together with the ADX line.
    if (indexDataMap[obj.name]?.adx.length) baseIndicator.draw(ctx, panel, obj, firstIndex, lastIndex)
    else drawHorizontalsLine(ctx, obj)
  },
}

indexModules.register([T.INDEX_TREND_ADX_WILDER], index_trend_adx_wilder)
