/** Price channels: highs and lows follow two parallel lines until the price breaks out. */
import { getStyleFromIndexObj } from '../../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../../objects/kinds'
import { _check_isMouseOnLine } from '../../paint/hit'
import { indexDataMap } from '../../state/engine'
import type { DrawObj, Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import type { ZigZagPoint } from '../shared/zigzag'
import { type ChartPattern, type ChartPatternMatch, createChartPattern, positionsInView } from './shared/chartPattern'
import { areParallel, breaksOut, fitTrendLines, getUpAndDown, isStraight, sidesOf, slopeOf } from './shared/sides'
import { findDistinctPatterns, runsByLength } from './shared/swingRuns'

/**
 * `slopeRaito` is the minimum ratio between the slopes of the channel's two lines, which is 1 for equal slopes.
 * `diffStep` is the maximum distance of a high (or low) from the line through all highs (or lows), as a
 * fraction of their price range.
 */
const qualityRange = [
  { slopeRaito: 0.8, diffStep: 0.1 },
  { slopeRaito: 0.85, diffStep: 0.05 },
  { slopeRaito: 0.9, diffStep: 0.03 },
] as const

function isChannel(points: readonly ZigZagPoint[], { slopeRaito, diffStep }: (typeof qualityRange)[number]): boolean {
  if (!breaksOut(points)) return false
  const { upArr, downArr } = getUpAndDown(points.slice(0, -1))
  return (
    areParallel(slopeOf(upArr), slopeOf(downArr), slopeRaito) &&
    isStraight(upArr, diffStep) &&
    isStraight(downArr, diffStep)
  )
}

/** Returns the bar indexes of a channel's first swing, of the last swing within the channel, and of the breakout. */
function spanOf({ points }: ChartPatternMatch): { firstIndex: number; lastSwing: number; breakout: number } {
  const [lastSwing, breakout] = points.slice(-2)
  return { firstIndex: points[0].x, lastSwing: lastSwing.x, breakout: breakout.x }
}

/**
 * Adds the newest channel, and removes stored channels that are a part of it. Doesn't add a channel that is itself
 * a part of a stored one. If only the breakout of a stored channel has continued, the newest channel replaces it,
 * but doesn't count as new.
 */
const merge: ChartPattern['merge'] = (storedChannels, foundChannels) => {
  const newestChannel = foundChannels[foundChannels.length - 1]
  const { firstIndex, lastSwing, breakout } = spanOf(newestChannel)
  const spans = storedChannels.map(spanOf)
  const isPartOfStoredChannel = spans.some((span) => span.firstIndex > firstIndex && span.lastSwing === lastSwing)
  const isKnownChannel = spans.some(
    (span) => span.firstIndex >= firstIndex && (span.lastSwing === lastSwing || span.breakout <= breakout),
  )
  const remaining = storedChannels.filter(
    (_, k) => !(spans[k].firstIndex <= firstIndex && spans[k].lastSwing >= lastSwing),
  )
  return { matches: isPartOfStoredChannel ? remaining : [...remaining, newestChannel], isNew: !isKnownChannel }
}

const maxSwings = 12

const pattern = createChartPattern({
  title: () => 'Price Channel',
  swingCount: maxSwings,
  find(swings, grade) {
    // Checks the oldest runs of swings first. Of the runs that begin with the same swing, the longest comes first.
    const runs = runsByLength(swings, maxSwings, 7).sort((a, b) => b[0].x - a[0].x)
    return findDistinctPatterns(runs, (points) => (isChannel(points, qualityRange[grade]) ? { points } : undefined))
  },
  merge,
  createFigure(positions) {
    const { lines, corners } = fitTrendLines(positions.slice(0, -1))
    return { paintOnlyLines: lines, paintOnlyArea: corners }
  },
})

/** Stores the swings of all channels in `pointGroupList`, one list for each channel. */
function storePointGroups({ name }: DrawObj): void {
  const data = indexDataMap[name]
  if (data) data.pointGroupList = data.points.map(({ points }: ChartPatternMatch) => points)
}

export const index_chart_price_channel: IndexModule = {
  ...pattern,

  calc(obj, firstIndex, canvasWidth) {
    pattern.calc?.(obj, firstIndex, canvasWidth)
    storePointGroups(obj)
  },

  calcNewData(obj, changeType, detail) {
    pattern.calcNewData?.(obj, changeType, detail)
    storePointGroups(obj)
  },

  /**
   * Whether a touch hits the path of the price, or the straight line from the first to the last high (or low) of a
   * channel. The area between these lines can't be hit.
   */
  isMouseIn(x, y, obj, panel) {
    const { lineWidth = 1 } = getStyleFromIndexObj(obj).line
    const isNearSegment = ([from, to]: readonly Point[]) =>
      _check_isMouseOnLine(x, y, from.x, from.y, to.x, to.y, lineWidth)
    return positionsInView(obj, panel).some((positions) => {
      const segments = positions.slice(1).map((to, k) => [positions[k], to])
      const sideLines = sidesOf(positions.slice(0, -1)).map((side) => [side[0], side[side.length - 1]])
      return [...segments, ...sideLines].some(isNearSegment)
    })
  },
}

indexModules.register([T.INDEX_CHART_PRICE_CHANNEL], index_chart_price_channel)
