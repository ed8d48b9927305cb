/**
 * Candlestick patterns as an indicator, one for all of them and one for each: a lettered circle stands over every bar that is
 * a hit. A touch on it explains the pattern, and a hit on live bars is announced.
 */
import { initYAxis } from '../axes/indicatorAxis'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { getElementsFrom } from '../bars/barStore'
import { emptyRange, widenRange } from '../bars/valueRange'
import { getStyleFromIndexObj } from '../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { engine, indexDataMap } from '../state/engine'
import type { DrawObj, KLinePoint, Point, TopLeftTextItem } from '../state/records'
import { indexNewDataType } from '../vocabulary/enumerations'
import { webChart_IndexOptions } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { hideIntroduce, showIntroduce } from './shared/candleIntroduction'
import { barsToJudge, type CandleHit, candleHits, getCandleObj } from './shared/candlePatterns'
import { patternSettings, webchart_commonNewCreateChartIndexDialog } from './shared/patternPoints'
import { barsToCompute } from './shared/series'

interface CandlePatternMark extends CandleHit {
  /** The bar's index and its high. */
  x: number
  readonly y: number
  /** From 1: marks of the same bar stand on each other. */
  readonly index: number
}

interface MarkPlace extends Point {
  readonly indexType: number
}

/** `bars` from the judged one, which has the index `x`, into the past. */
function marksOf(obj: DrawObj, bars: readonly KLinePoint[], x: number): CandlePatternMark[] {
  const { formType, quality } = patternSettings(obj)
  return candleHits(bars, formType, quality).map((hit, k) => ({ ...hit, x, y: bars[0].h, index: k + 1 }))
}

/**
 * Before a weekend, the newest bar was complete already when all were judged. By a phone's fast clock it only seemed so: then
 * its prices have moved since.
 */
function isJudged(bar: KLinePoint, judged: KLinePoint | undefined): boolean {
  if (!judged || bar.t > judged.t) return false
  return bar.t < judged.t || (['o', 'h', 'l', 'c'] as const).every((price) => bar[price] === judged[price])
}

const titleOf = ({ type }: DrawObj): TopLeftTextItem[] => [
  { text: getCandleObj(type)?.name ?? 'All Candlestick Patterns', color: '' },
]

export const index_candle: IndexModule & { readonly radius: number; hideIntroduce(): void } = {
  radius: 8,
  hideIntroduce,

  calc(obj, firstIndex, width) {
    const { begin, bars } = barsToCompute(obj, firstIndex, width)
    const newest = bars[0]?.te <= Date.now() ? 0 : 1
    const oldest = patternSettings(obj).checkHistory ? bars.length - 2 : newest
    const array: CandlePatternMark[] = []
    for (let i = oldest; i >= newest; i--) array.push(...marksOf(obj, bars.slice(i, i + barsToJudge), begin + i))
    indexDataMap[obj.name] = {
      ...{ begin, end: begin + bars.length, array },
      judged: bars[newest] && { ...bars[newest] },
      _top_left_TextArr: titleOf(obj),
    }
  },

  calcNewData(obj, type) {
    const data = indexDataMap[obj.name]
    if (!data || type !== indexNewDataType.ADD) return
    const marks: CandlePatternMark[] = data.array
    for (const mark of marks) mark.x += 1
    data.end = (data.end ?? 0) + 1
    if (data.begin) {
      data.begin += 1
      return
    }
    // A replay adds whole bars; a live bar is complete when the next one opens.
    const index = engine.webChart_ReplayMode ? 0 : 1
    const bars = getElementsFrom(obj.belong ?? '', index, index + barsToJudge)
    if (bars.length === 0 || isJudged(bars[0], data.judged)) return
    data.judged = { ...bars[0] }
    const found = marksOf(obj, bars, index)
    data.array = [...marks.filter(({ x }) => x !== index), ...found]
    for (const { indexType } of found) {
      const { label, name } = webChart_IndexOptions[indexType]
      webchart_commonNewCreateChartIndexDialog({ belong: obj.belong, strandOption: { label, name } })
    }
  },

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    const marks: CandlePatternMark[] = indexDataMap[obj.name].array
    const visible = marks.filter(({ x }) => x >= firstIndex && x <= lastIndex)
    const range = emptyRange()
    for (const { y } of visible) widenRange(range, y)
    const scalePanel = initYAxis(obj, panel, range.max, range.min)
    const places: MarkPlace[] = []
    obj.assistSelect = places
    if (!scalePanel) return

    const { radius } = index_candle
    const { long, short } = getStyleFromIndexObj(obj)
    ctx.save()
    setContext(ctx, { font: '12px Arial', textAlign: 'center', textBaseline: 'middle' })
    for (const { x: bar, y: high, index, type, indexType } of visible) {
      const x = getXValueByIdx(bar, panel)
      const y = getYaxisValue(high, scalePanel) - index * (2 * radius + 4)
      ctx.fillStyle = (type === 1 ? long : short).lineColor
      ctx.beginPath()
      ctx.arc(x, y, radius, 0, 2 * Math.PI)
      ctx.fill()
      ctx.fillStyle = 'white'
      ctx.fillText('P', x, y + 1)
      places.push({ x, y, indexType })
    }
    ctx.restore()
  },

  isMouseIn(x, y, obj, panel) {
    const places = obj.assistSelect as MarkPlace[]
    const hit = places.find((place) => Math.hypot(x - place.x, y - place.y) <= index_candle.radius)
    if (!hit) return false
    showIntroduce(hit.indexType, { x: hit.x + panel.x, y: hit.y + panel.y })
    return true
  },

  calcCurrentMouseItem(obj) {
    indexDataMap[obj.name]._top_left_TextArr = titleOf(obj)
  },
}

indexModules.register(
  Object.values(T).filter((type) => type >= T.INDEX_CANDLE && type <= T.INDEX_CANDLE_GAP),
  index_candle,
)
