/** Price channels: highs and lows follow two parallel lines until the price breaks out. */
import { getStyleFromIndexObj } from '../../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../../objects/kinds'
import { _check_isMouseOnLine, type HitSegment } from '../../paint/hit'
import { polylineSegments } from '../../paint/segments'
import { indexDataMap } from '../../state/engine'
import type { DrawObj, Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { createChartPattern, type MergeMatches, positionsInView, type SwingRun } from './shared/chartPattern'
import {
  areParallel,
  breaksOut,
  fitTrendLines,
  getUpAndDown,
  isStraight,
  sidesOf,
  slopeOf,
  withoutBreakout,
} from './shared/sides'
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
  const { upArr: highs, downArr: lows } = getUpAndDown(withoutBreakout(run))
  const haveSameSlope = areParallel(slopeOf(highs), slopeOf(lows), slopeRaito)
  return haveSameSlope && isStraight(highs, diffStep) && isStraight(lows, diffStep)
}

/**
 * Returns when a channel begins and ends, and when the price then breaks out of it. Later times are greater: they are
 * bar indexes with a minus, because bar indexes count back from the newest bar.
 */
function spanOf({ points }: { points: SwingRun }): { start: number; end: number; breakout: number } {
  const [lastSwing, breakout] = points.slice(-2)
  return { start: -points[0].x, end: -lastSwing.x, breakout: -breakout.x }
}

/**
 * Adds the newest channel, and removes stored channels within it. If the newest channel is only the end of a stored
 * one, it isn't added.
 */
const merge: MergeMatches = (storedChannels, foundChannels) => {
  // `foundChannels` are oldest first.
  const newestChannel = foundChannels[foundChannels.length - 1]
  const newest = spanOf(newestChannel)
  const remaining = storedChannels.filter((channel) => {
    const { start, end } = spanOf(channel)
    const isWithinNewest = start >= newest.start && end <= newest.end
    return !isWithinNewest
  })

  const storedSpans = storedChannels.map(spanOf)
  const isEndOfStored = storedSpans.some(({ start, end }) => start < newest.start && end === newest.end)
  if (isEndOfStored) return { matches: remaining, isNew: false }

  // The user already got a message if a stored channel has the same swings, or includes the newest one.
  const isKnown = storedSpans.some(({ start, end, breakout }) => {
    const hasSameSwings = start === newest.start && end === newest.end
    const includesNewest = start <= newest.start && breakout >= newest.breakout
    return hasSameSwings || includesNewest
  })
  return { matches: [...remaining, newestChannel], isNew: !isKnown }
}

const pattern = createChartPattern({
  title: () => 'Price Channel',
  minSwings: 7,
  maxSwings: 12,
  quality: qualityRange,
  /** The oldest runs come first. Of the runs that begin with the same swing, the longest comes first. */
  listRuns: (swings, lengths) => runsOldestFirst(swings, lengths).sort((a, b) => b[0].x - a[0].x),
  matchRun: (run, limits) => (isChannel(run, limits) ? { points: run } : undefined),
  merge,
  createFigure(positions) {
    const { lines, area } = fitTrendLines(withoutBreakout(positions))
    return { lines, paintOnlyArea: area }
  },
})

/**
 * Returns the path of the price, and two straight lines: from the first to the last high, and the same for the lows.
 */
function hitLinesOf(path: readonly Point[]): (readonly Point[])[] {
  const { firstSide, secondSide } = sidesOf(withoutBreakout(path))
  const sideLines = [firstSide, secondSide].map((side) => [side[0], side[side.length - 1]])
  return [path, ...sideLines]
}

/** Stores the swings of all channels in `pointGroupList`, one list for each channel. */
function storePointGroups({ name }: DrawObj): void {
  const data = indexDataMap[name]
  if (data) data.pointGroupList = data.points.map(({ points }: { points: SwingRun }) => points)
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
    const isHit = ([from, to]: HitSegment) => _check_isMouseOnLine(x, y, from.x, from.y, to.x, to.y, lineWidth)
    return positionsInView(obj, panel).some((path) => hitLinesOf(path).flatMap(polylineSegments).some(isHit))
  },
}

indexModules.register([T.INDEX_CHART_PRICE_CHANNEL], index_chart_price_channel)
