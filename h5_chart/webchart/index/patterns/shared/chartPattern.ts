/**
 * Creates the indicators that show chart patterns. They search for patterns among the swings of the price, paint them
 * over the candles, and show a message when live bars complete a new one. Each pattern defines which swings it consists
 * of, how a new match is added to the stored ones, and how it looks.
 */
import { getYaxisValue } from '../../../axes/priceScale'
import { webChart_getXInPanelByTimeStamp } from '../../../axes/viewport'
import { getValueFromIndexObj } from '../../../objects/indicatorOptions'
import type { IndexModule } from '../../../objects/kinds'
import { indexDataMap } from '../../../state/engine'
import type { _PanelParam, DrawObj, IndexData, Point, TopLeftTextItem } from '../../../state/records'
import { indexNewDataType } from '../../../vocabulary/enumerations'
import {
  patternSettings,
  webchart_commonGetNewPointCalcList,
  webchart_commonNewCreateChartIndexDialog,
} from '../../shared/patternPoints'
import { barsToCompute } from '../../shared/series'
import {
  calcZigZag,
  webchart_zigzag_calcNewPoint_count,
  type ZigZagOptions,
  type ZigZagPoint,
} from '../../shared/zigzag'
import { hitTestFigures, type PatternFigure, paintFigures } from './figure'

type Swings = readonly ZigZagPoint[]
/** Successive swings, oldest first. */
export type SwingRun = Swings

/** A pattern that has been found on the chart. */
export interface ChartPatternMatch {
  /** The swings of the pattern, oldest first. Some patterns add other points after the swings. */
  readonly points: SwingRun
  /** Name of the pattern or of its variant, such as "double-top". */
  readonly type?: string
  /** The number of swings. Only set for triangles and wedges. */
  readonly times?: number
  /** The limits with which the pattern was found. */
  readonly option?: Readonly<Record<string, unknown>>
}

/**
 * Returns the runs with `minSwings` to `maxSwings` of the given swings, which are newest first. With `newestOnly`, some
 * patterns are only found if they end with the newest swing.
 */
export type ListRuns = (
  swings: Swings,
  lengths: Readonly<Record<'minSwings' | 'maxSwings', number>>,
  newestOnly: boolean,
) => SwingRun[]

/**
 * Adds the matches of a live update to the stored ones. `found` has at least one match, in the order of `listRuns`. If
 * the result is `isNew`, the user gets a message.
 */
export type MergeMatches = (
  stored: readonly ChartPatternMatch[],
  found: readonly ChartPatternMatch[],
) => { matches: ChartPatternMatch[]; isNew: boolean }

export interface ChartPattern<Limits> {
  /** Returns the title, such as "Double Top". In the legend, the settings follow it without a space. */
  title(type: number): string
  readonly minSwings: number
  /**
   * Maximum number of swings in a pattern. Live updates, and searches without the setting `checkHistory`, only use this
   * many of the newest swings.
   */
  readonly maxSwings: number
  /** The limits for each quality level, from tolerant to strict. */
  readonly quality: readonly Limits[]
  /** Lists the runs of swings that may be the pattern, in the order in which matches are stored. */
  readonly listRuns: ListRuns
  /** Returns the match if a run of swings is the pattern. */
  matchRun(run: SwingRun, limits: Limits, type: number): ChartPatternMatch | undefined
  /**
   * Returns the part of a run by which two matches are compared. Two runs with the same compared swings are the same
   * pattern, even if their breakouts differ. Default: the whole run.
   */
  comparedSwings?(run: SwingRun): SwingRun
  readonly merge: MergeMatches
  /** Returns the shapes of a pattern. `positions` are those of its points, in px. */
  createFigure(positions: readonly Point[], type: number): PatternFigure
}

/** Copies points. Lists can't share points, because each new bar increases the indexes in every list. */
const copyPoints = (points: Swings): ZigZagPoint[] => points.map((point) => ({ ...point }))
const copyMatches = (matches: readonly ChartPatternMatch[]): ChartPatternMatch[] =>
  matches.map((match) => ({ ...match, points: copyPoints(match.points) }))

/** Moves all matches one bar into the past. Call when a new bar has been added. */
export function __oldPointXIdxHdnale(matches: readonly ChartPatternMatch[]): void {
  for (const point of matches.flatMap(({ points }) => points)) point.x += 1
}

/** Moves the results of an indicator one bar into the past. Call when a new bar has been added. */
function shiftResults(data: IndexData): void {
  data.end = (data.end ?? 0) + 1
  // 0 stays 0, so that the results include the new bar, too.
  if (data.begin) data.begin += 1
  __oldPointXIdxHdnale(data.points)
}

/** Returns the x of a swing, or NaN if the chart doesn't have its bar. */
const xOf = ({ s: time = Number.NaN }: ZigZagPoint, panel: _PanelParam): number =>
  Number(webChart_getXInPanelByTimeStamp(time, panel))

/**
 * Whether a pattern is in view. The view is widened on both sides by the width of the pattern, because its lines may
 * continue beyond the points.
 */
function isInView({ points }: ChartPatternMatch, panel: _PanelParam): boolean {
  const startX = xOf(points[0], panel)
  const endX = xOf(points[points.length - 1], panel)
  const patternWidth = endX - startX
  // False if one of the positions is NaN.
  return startX - patternWidth < panel.width && endX + patternWidth > 0
}

/** Returns the positions of the points of each pattern in view. */
export function positionsInView(obj: DrawObj, panel: _PanelParam): Point[][] {
  const matches: readonly ChartPatternMatch[] = indexDataMap[obj.name]?.points ?? []
  const toPosition = (point: ZigZagPoint) => ({ x: xOf(point, panel), y: getYaxisValue(point.value, panel) })
  return matches.filter((match) => isInView(match, panel)).map(({ points }) => points.map(toPosition))
}

/** Returns the legend: the title, and the settings that decide which swings are found. */
export function patternLegend(title: string, obj: DrawObj): TopLeftTextItem[] {
  const { depth, deviation, backstep } = getValueFromIndexObj<ZigZagOptions>(obj)
  return [{ text: `${title}(${depth},${deviation},${backstep})`, color: '' }]
}

/**
 * Returns the runs of `swings` (newest first) that are the pattern. Leaves out a run within an earlier match, because
 * both are parts of the same pattern. For `newestOnly`, see `ListRuns`.
 */
function findMatches<Limits>(pattern: ChartPattern<Limits>, obj: DrawObj, swings: Swings, newestOnly: boolean) {
  const limits = pattern.quality[patternSettings(obj).quality]
  const matches: ChartPatternMatch[] = []
  const matchedRuns: SwingRun[] = []
  for (const run of pattern.listRuns(swings, pattern, newestOnly)) {
    const match = pattern.matchRun(run, limits, obj.type)
    if (!match) continue

    const comparedRun = pattern.comparedSwings?.(run) ?? run
    const firstSwing = comparedRun[0]
    const lastSwing = comparedRun[comparedRun.length - 1]
    const isWithinMatch = matchedRuns.some((matched) => matched.includes(firstSwing) && matched.includes(lastSwing))
    if (isWithinMatch) continue

    matchedRuns.push(comparedRun)
    matches.push(match)
  }
  return copyMatches(matches)
}

/** Creates the indicator module for a chart pattern. */
export function createChartPattern<Limits>(
  pattern: ChartPattern<Limits>,
): IndexModule & { readonly quality: readonly Limits[] } {
  const legendOf = (obj: DrawObj) => patternLegend(pattern.title(obj.type), obj)

  return {
    quality: pattern.quality,

    calc(obj, firstIndex, canvasWidth) {
      const { begin, bars } = barsToCompute(obj, firstIndex, canvasWidth)
      const swings = calcZigZag(obj, bars, begin)
      const newestSwings = swings.slice(0, pattern.maxSwings)
      const newestOnly = !patternSettings(obj).checkHistory
      indexDataMap[obj.name] = {
        begin,
        end: begin + bars.length,
        points: findMatches(pattern, obj, newestOnly ? newestSwings : swings, newestOnly),
        // Live updates change these two lists: see `webchart_commonGetNewPointCalcList`.
        calcZigPointList: copyPoints(swings.slice(0, webchart_zigzag_calcNewPoint_count)),
        rangeZigPointList: copyPoints(newestSwings),
        _top_left_TextArr: legendOf(obj),
      }
    },

    calcNewData(obj, changeType) {
      const data = indexDataMap[obj.name]
      if (!data) return
      if (changeType === indexNewDataType.ADD) shiftResults(data)
      // The results begin with an older bar while the user looks at older bars.
      const includesNewestBar = !data.begin
      if (!includesNewestBar) return

      const { forbid: isUnchanged, list: newestSwings } = webchart_commonGetNewPointCalcList(obj, changeType)
      if (isUnchanged) return
      const newestOnly = true
      const found = findMatches(pattern, obj, newestSwings, newestOnly)
      if (found.length === 0) return

      const { matches, isNew } = pattern.merge(data.points, found)
      data.points = matches
      if (isNew) webchart_commonNewCreateChartIndexDialog(obj)
    },

    draw(ctx, panel, obj) {
      const figures = positionsInView(obj, panel).map((positions) => pattern.createFigure(positions, obj.type))
      paintFigures(ctx, obj, figures)
    },

    isMouseIn: hitTestFigures,

    calcCurrentMouseItem(obj) {
      const data = indexDataMap[obj.name]
      if (data) data._top_left_TextArr = legendOf(obj)
    },
  }
}
