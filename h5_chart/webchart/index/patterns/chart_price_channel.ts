/** Price channels: highs and lows keep to parallel lines, until the price breaks out. */
import { getStyleFromIndexObj } from '../../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../../objects/kinds'
import { _check_isMouseOnLine } from '../../paint/hit'
import { indexDataMap } from '../../state/engine'
import type { DrawObj, Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import type { ZigZagPoint } from '../shared/zigzag'
import { type ChartPattern, type ChartPatternMatch, chartPattern, placesInView } from './shared/chartPattern'
import { areParallel, breaksOut, getUpAndDown, isStraight, linesAlong, sidesOf, slopeOf } from './shared/sides'
import { runsByLength, wholePatterns } from './shared/swingRuns'

/** How alike the slopes must be, and how far turns may miss their line, as a part of what their side covers. */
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

/** Places in time, as bars back from the newest: the first swing, the last one within the channel, and the breakout. */
function spanOf({ points }: ChartPatternMatch): { first: number; turn: number; end: number } {
  const [turn, end] = points.slice(-2)
  return { first: points[0].x, turn: turn.x, end: end.x }
}

/** A channel that has only broken out further is still the same one, and part of an older one is none. */
const merge: ChartPattern['merge'] = (kept, found) => {
  const newest = found[found.length - 1]
  const { first, turn, end } = spanOf(newest)
  const spans = kept.map(spanOf)
  const isPart = spans.some((old) => old.first > first && old.turn === turn)
  const isKnown = spans.some((old) => old.first >= first && (old.turn === turn || old.end <= end))
  const others = kept.filter((_, k) => !(spans[k].first <= first && spans[k].turn >= turn))
  return { points: isPart ? others : [...others, newest], isNew: !isKnown }
}

const longest = 12

const pattern = chartPattern({
  title: () => 'Price Channel',
  swingCount: longest,
  find(swings, grade) {
    // From each swing the longest channel counts, beginning with the oldest.
    const runs = runsByLength(swings, longest, 7).sort((a, b) => b[0].x - a[0].x)
    return wholePatterns(runs, (points) => (isChannel(points, qualityRange[grade]) ? { points } : undefined))
  },
  merge,
  figure(places) {
    const { lines, corners } = linesAlong(places.slice(0, -1))
    return { paintedLines: lines, band: corners }
  },
})

/** Channels are also known by their swings alone. */
function listGroups({ name }: DrawObj): void {
  const data = indexDataMap[name]
  if (data) data.pointGroupList = data.points.map(({ points }: ChartPatternMatch) => points)
}

export const index_chart_price_channel: IndexModule = {
  ...pattern,

  calc(obj, firstIndex, width) {
    pattern.calc?.(obj, firstIndex, width)
    listGroups(obj)
  },

  calcNewData(obj, kind, detail) {
    pattern.calcNewData?.(obj, kind, detail)
    listGroups(obj)
  },

  /** The way of the price can be touched, and the chords of both sides; not what lies between. */
  isMouseIn(x, y, obj, panel) {
    const { lineWidth = 1 } = getStyleFromIndexObj(obj).line
    const isNear = ([from, to]: readonly Point[]) => _check_isMouseOnLine(x, y, from.x, from.y, to.x, to.y, lineWidth)
    return placesInView(obj, panel).some((way) => {
      const legs = way.slice(1).map((to, k) => [way[k], to])
      const chords = sidesOf(way.slice(0, -1)).map((side) => [side[0], side[side.length - 1]])
      return [...legs, ...chords].some(isNear)
    })
  },
}

indexModules.register([T.INDEX_CHART_PRICE_CHANNEL], index_chart_price_channel)
