/**
 * What all chart patterns share: they are sought among the swings of the price, kept with the bars they stand on, painted over
 * the candles, and announced when live bars complete one. A kind tells which swings make one, how a new one joins those
 * before it, and its figure.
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
import { isOnFigures, type PatternFigure, paintFigures } from './figure'

/** A pattern that was found. */
export interface ChartPatternMatch {
  /** Its swings, oldest first. A kind may add places of its own. */
  readonly points: readonly ZigZagPoint[]
  /** Which form of its kind it is. */
  readonly type?: string
  /** The number of its swings, in kinds that try several. */
  readonly times?: number
  /** The limits that it keeps to. */
  readonly option?: Readonly<Record<string, unknown>>
}

export interface ChartPattern {
  /** "Double Top"; the settings follow at once. */
  title(type: number): string
  /** A pattern is made of no more swings. Live bars, and a search without history, see only so many. */
  readonly swingCount: number
  /**
   * The patterns among some swings, which come newest first, in the order in which they are kept. `newestOnly` is for kinds
   * that look at runs of several lengths: of each length, the newest run alone counts.
   */
  find(swings: readonly ZigZagPoint[], quality: number, obj: DrawObj, newestOnly: boolean): ChartPatternMatch[]
  /** What is kept after live bars gave `found`, which is never empty, and whether the trader hears of it. */
  merge(
    kept: readonly ChartPatternMatch[],
    found: readonly ChartPatternMatch[],
  ): { points: ChartPatternMatch[]; isNew: boolean }
  /** How a pattern looks whose points stand at these places. Without a figure it isn't shown. */
  figure(places: readonly Point[], type: number): PatternFigure | undefined
}

/** Every new bar moves all places by one, so nobody may share them. */
const copiesOf = (points: readonly ZigZagPoint[]): ZigZagPoint[] => points.map((point) => ({ ...point }))
const withOwnPoints = (finds: readonly ChartPatternMatch[]): ChartPatternMatch[] =>
  finds.map((find) => ({ ...find, points: copiesOf(find.points) }))

/** A new bar has come: all that was found lies one bar further back. */
export function __oldPointXIdxHdnale(finds: readonly ChartPatternMatch[]): void {
  for (const point of finds.flatMap(({ points }) => points)) point.x += 1
}

/** Where the points of each pattern in view stand, with room at both sides for lines that go on beyond them. */
export function placesInView(obj: DrawObj, panel: _PanelParam): Point[][] {
  const finds: readonly ChartPatternMatch[] = indexDataMap[obj.name]?.points ?? []
  // Not a number for a bar that the chart doesn't have: such a pattern is never in view.
  const xOf = ({ s = Number.NaN }: ZigZagPoint) => Number(webChart_getXInPanelByTimeStamp(s, panel))
  const isInView = ({ points }: ChartPatternMatch) => {
    const [from, to] = [xOf(points[0]), xOf(points[points.length - 1])]
    const room = to - from
    return from - room < panel.width && to + room > 0
  }
  return finds
    .filter(isInView)
    .map(({ points }) => points.map((point) => ({ x: xOf(point), y: getYaxisValue(point.value, panel) })))
}

/** The title, and which swings of the price are seen. */
export function patternLegend(title: string, obj: DrawObj): TopLeftTextItem[] {
  const { depth, deviation, backstep } = getValueFromIndexObj<ZigZagOptions>(obj)
  return [{ text: `${title}(${depth},${deviation},${backstep})`, color: '' }]
}

export function chartPattern(kind: ChartPattern): IndexModule {
  const legendOf = (obj: DrawObj) => patternLegend(kind.title(obj.type), obj)

  return {
    calc(obj, firstIndex, width) {
      const { begin, bars } = barsToCompute(obj, firstIndex, width)
      const { quality, checkHistory } = patternSettings(obj)
      const swings = calcZigZag(obj, bars, begin)
      const newest = swings.slice(0, kind.swingCount)
      const data = {
        begin,
        end: begin + bars.length,
        points: [] as ChartPatternMatch[],
        calcZigPointList: copiesOf(swings.slice(0, webchart_zigzag_calcNewPoint_count)),
        rangeZigPointList: copiesOf(newest),
        _top_left_TextArr: legendOf(obj),
      }
      indexDataMap[obj.name] = data
      data.points = withOwnPoints(kind.find(checkHistory ? swings : newest, quality, obj, !checkHistory))
    },

    calcNewData(obj, type) {
      const data = indexDataMap[obj.name]
      if (!data) return
      if (type === indexNewDataType.ADD) {
        data.end = (data.end ?? 0) + 1
        if (data.begin) data.begin += 1
        __oldPointXIdxHdnale(data.points)
      }
      // Results that lie wholly in the past only grow older.
      if (data.begin) return
      const { forbid, list } = webchart_commonGetNewPointCalcList(obj, type)
      if (forbid) return
      const found = kind.find(list, patternSettings(obj).quality, obj, true)
      if (found.length === 0) return
      const { points, isNew } = kind.merge(data.points, withOwnPoints(found))
      data.points = points
      if (isNew) webchart_commonNewCreateChartIndexDialog(obj)
    },

    draw(ctx, panel, obj) {
      paintFigures(
        ctx,
        obj,
        placesInView(obj, panel).flatMap((places) => kind.figure(places, obj.type) ?? []),
      )
    },

    isMouseIn: isOnFigures,

    calcCurrentMouseItem(obj) {
      const data = indexDataMap[obj.name]
      if (data) data._top_left_TextArr = legendOf(obj)
    },
  }
}
