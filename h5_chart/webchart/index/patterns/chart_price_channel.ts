/** Price channels: highs and lows follow two parallel lines until the price breaks out. */
import { getStyleFromIndexObj } from '../../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../../objects/kinds'
import { _check_isMouseOnLine } from '../../paint/hit'
import { indexDataMap } from '../../state/engine'
import type { DrawObj, Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import {
  type ChartPatternMatch,
  createChartPattern,
  type ListRuns,
  type MergeMatches,
  positionsInView,
  type SwingRun,
} from './shared/chartPattern'
import { areParallel, breaksOut, fitTrendLines, getUpAndDown, isStraight, sidesOf, slopeOf } from './shared/sides'
import { runsOldestFirst } from './shared/swingRuns'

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

function isChannel(run: SwingRun, { slopeRaito, diffStep }: (typeof qualityRange)[number]): boolean {
  if (!breaksOut(run)) return false
  const { upArr: highs, downArr: lows } = getUpAndDown(run.slice(0, -1))
  return (
    areParallel(slopeOf(highs), slopeOf(lows), slopeRaito) && isStraight(highs, diffStep) && isStraight(lows, diffStep)
  )
}

/**
 * Returns the bar indexes of a channel's first swing, of the last swing within the channel, and of the breakout. They
 * count back from the newest bar, so an earlier swing has a higher index.
 */
function spanOf({ points }: ChartPatternMatch): { first: number; last: number; breakout: number } {
  const [lastSwing, breakout] = points.slice(-2)
  return { first: points[0].x, last: lastSwing.x, breakout: breakout.x }
}

/**
 * Adds the newest channel, and removes stored channels that are a part of it. Doesn't add a channel that is itself
 * a part of a stored one. If only the breakout of a stored channel has continued, the newest channel replaces it,
 * but doesn't count as new.
 */
const merge: MergeMatches = (storedChannels, foundChannels) => {
  const newestChannel = foundChannels[foundChannels.length - 1]
  const newest = spanOf(newestChannel)
  let isPartOfStoredChannel = false
  let isNew = true
  const matches: ChartPatternMatch[] = []
  for (const channel of storedChannels) {
    const stored = spanOf(channel)
    const startsEarlier = stored.first > newest.first
    const startsLater = stored.first < newest.first
    const hasSameEnd = stored.last === newest.last
    if (startsEarlier && hasSameEnd) isPartOfStoredChannel = true
    if (!startsLater && (hasSameEnd || stored.breakout <= newest.breakout)) isNew = false

    const isPartOfNewest = !startsEarlier && stored.last >= newest.last
    if (!isPartOfNewest) matches.push(channel)
  }
  if (!isPartOfStoredChannel) matches.push(newestChannel)
  return { matches, isNew }
}

/** Returns the oldest runs of swings first. Of the runs that begin with the same swing, the longest comes first. */
const runsByStart: ListRuns = (swings, lengths, newestOnly) => {
  const runs = runsOldestFirst(swings, lengths, newestOnly)
  return runs.sort((a, b) => b[0].x - a[0].x)
}

const pattern = createChartPattern({
  title: () => 'Price Channel',
  minSwings: 7,
  maxSwings: 12,
  quality: qualityRange,
  listRuns: runsByStart,
  matchRun: (run, limits) => (isChannel(run, limits) ? { points: run } : undefined),
  merge,
  createFigure(positions) {
    const { lines, corners } = fitTrendLines(positions.slice(0, -1))
    return { paintOnlyLines: lines, paintOnlyArea: corners }
  },
})

/**
 * Returns the path of the price, and two straight lines: from the first to the last high, and the same for the lows.
 */
function hitLinesOf(path: readonly Point[]): (readonly Point[])[] {
  const { firstSide, secondSide } = sidesOf(path.slice(0, -1))
  const firstLine = [firstSide[0], firstSide[firstSide.length - 1]]
  const secondLine = [secondSide[0], secondSide[secondSide.length - 1]]
  return [path, firstLine, secondLine]
}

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

  /** Whether a touch hits a line of a channel. The area between the lines can't be hit. */
  isMouseIn(x, y, obj, panel) {
    const { lineWidth = 1 } = getStyleFromIndexObj(obj).line
    const isHit = (line: readonly Point[]) =>
      line.some((to, k) => {
        const from = line[k - 1]
        return from && _check_isMouseOnLine(x, y, from.x, from.y, to.x, to.y, lineWidth)
      })
    return positionsInView(obj, panel).some((path) => hitLinesOf(path).some(isHit))
  },
}

indexModules.register([T.INDEX_CHART_PRICE_CHANNEL], index_chart_price_channel)
