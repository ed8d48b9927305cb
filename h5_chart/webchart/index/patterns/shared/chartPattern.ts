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
import type { _PanelParam, DrawObj, Point, TopLeftTextItem } from '../../../state/records'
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

/** A pattern that has been found on the chart. */
export interface ChartPatternMatch {
  /** The swings of the pattern, oldest first. Some patterns add other points after the swings. */
  readonly points: readonly ZigZagPoint[]
  /** Name of the pattern or of its variant, such as "double-top". */
  readonly type?: string
  /** The number of swings. Only set for triangles and wedges. */
  readonly times?: number
  /** The limits with which the pattern was found. */
  readonly option?: Readonly<Record<string, unknown>>
}

export interface ChartPattern {
  /** Returns the title, such as "Double Top". In the legend, the settings follow it without a space. */
  title(type: number): string
  /**
   * Maximum number of swings in a pattern. Live updates, and searches without the setting `checkHistory`, only use this
   * many of the newest swings.
   */
  readonly swingCount: number
  /**
   * Finds the patterns among `swings`, which are newest first. The matches are stored in the returned order. `grade` is
   * the quality level, from 0 (tolerant) to 2 (strict). With `newestOnly`, triangles and wedges are only found if they
   * end with the newest swing.
   */
  find(swings: readonly ZigZagPoint[], grade: number, obj: DrawObj, newestOnly: boolean): ChartPatternMatch[]
  /**
   * Adds the matches of a live update to the stored ones. There is at least one in `found`. If the result is `isNew`,
   * the user gets a message.
   */
  merge(
    stored: readonly ChartPatternMatch[],
    found: readonly ChartPatternMatch[],
  ): { matches: ChartPatternMatch[]; isNew: boolean }
  /** Returns the shapes of a pattern, or undefined if it can't be shown. `positions` are those of its points, in px. */
  createFigure(positions: readonly Point[], type: number): PatternFigure | undefined
}

/** Copies points. Lists can't share points, because each new bar increases the indexes in every list. */
const copyPoints = (points: readonly ZigZagPoint[]): ZigZagPoint[] => points.map((point) => ({ ...point }))
const copyMatches = (matches: readonly ChartPatternMatch[]): ChartPatternMatch[] =>
  matches.map((match) => ({ ...match, points: copyPoints(match.points) }))

/** Moves all matches one bar into the past. Call when a new bar has been added. */
export function __oldPointXIdxHdnale(matches: readonly ChartPatternMatch[]): void {
  for (const point of matches.flatMap(({ points }) => points)) point.x += 1
}

/**
 * Returns the positions of the points of each pattern in view. The view is widened on both sides by the width of the
 * pattern, because its lines may continue beyond the points.
 */
export function positionsInView(obj: DrawObj, panel: _PanelParam): Point[][] {
  const matches: readonly ChartPatternMatch[] = indexDataMap[obj.name]?.points ?? []
  // Returns NaN if the chart doesn't have the bar. The pattern then counts as out of view.
  const xOf = ({ s: time = Number.NaN }: ZigZagPoint) => Number(webChart_getXInPanelByTimeStamp(time, panel))
  const isInView = ({ points }: ChartPatternMatch) => {
    const [startX, endX] = [xOf(points[0]), xOf(points[points.length - 1])]
    const margin = endX - startX
    return startX - margin < panel.width && endX + margin > 0
  }
  return matches
    .filter(isInView)
    .map(({ points }) => points.map((point) => ({ x: xOf(point), y: getYaxisValue(point.value, panel) })))
}

/** Returns the legend: the title, and the settings that decide which swings are found. */
export function patternLegend(title: string, obj: DrawObj): TopLeftTextItem[] {
  const { depth, deviation, backstep } = getValueFromIndexObj<ZigZagOptions>(obj)
  return [{ text: `${title}(${depth},${deviation},${backstep})`, color: '' }]
}

export function createChartPattern(pattern: ChartPattern): IndexModule {
  const legendOf = (obj: DrawObj) => patternLegend(pattern.title(obj.type), obj)

  return {
    calc(obj, firstIndex, canvasWidth) {
      const { begin, bars } = barsToCompute(obj, firstIndex, canvasWidth)
      const { quality, checkHistory } = patternSettings(obj)
      const swings = calcZigZag(obj, bars, begin)
      const newestSwings = swings.slice(0, pattern.swingCount)
      const data = {
        begin,
        end: begin + bars.length,
        points: [] as ChartPatternMatch[],
        calcZigPointList: copyPoints(swings.slice(0, webchart_zigzag_calcNewPoint_count)),
        rangeZigPointList: copyPoints(newestSwings),
        _top_left_TextArr: legendOf(obj),
      }
      indexDataMap[obj.name] = data
      data.points = copyMatches(pattern.find(checkHistory ? swings : newestSwings, quality, obj, !checkHistory))
    },

    calcNewData(obj, changeType) {
      const data = indexDataMap[obj.name]
      if (!data) return
      if (changeType === indexNewDataType.ADD) {
        data.end = (data.end ?? 0) + 1
        if (data.begin) data.begin += 1
        __oldPointXIdxHdnale(data.points)
      }
      // Only results that include the newest bar can get new patterns.
      if (data.begin) return
      const { forbid, list } = webchart_commonGetNewPointCalcList(obj, changeType)
      if (forbid) return
      const found = pattern.find(list, patternSettings(obj).quality, obj, true)
      if (found.length === 0) return
      const { matches, isNew } = pattern.merge(data.points, copyMatches(found))
      data.points = matches
      if (isNew) webchart_commonNewCreateChartIndexDialog(obj)
    },

    draw(ctx, panel, obj) {
      paintFigures(
        ctx,
        obj,
        positionsInView(obj, panel).flatMap((positions) => pattern.createFigure(positions, obj.type) ?? []),
      )
    },

    isMouseIn: hitTestFigures,

    calcCurrentMouseItem(obj) {
      const data = indexDataMap[obj.name]
      if (data) data._top_left_TextArr = legendOf(obj)
    },
  }
}
