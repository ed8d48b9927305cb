/**
 * Marks candlestick patterns on a chart. One indicator shows all patterns, and each pattern has an indicator of its
 * own. Above each bar that matches a pattern, there is a circle with a letter. A touch on the circle explains the
 * pattern. A match on live bars is announced in a message.
 */
import { initYAxis } from '../axes/indicatorAxis'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { getElementsFrom } from '../bars/barStore'
import { emptyRange, includeInRange } from '../bars/valueRange'
import { getStyleFromIndexObj } from '../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { engine, indexDataMap } from '../state/engine'
import type { DrawObj, KLinePoint, Point, TopLeftTextItem } from '../state/records'
import { indexNewDataType } from '../vocabulary/enumerations'
import { webChart_IndexOptions } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { hideIntroduce, showPatternNote } from './shared/candleIntroduction'
import { barsPerCheck, type CandleMatch, findCandlePatterns, getCandleObj } from './shared/candlePatterns'
import { patternSettings, webchart_commonNewCreateChartIndexDialog } from './shared/patternPoints'
import { barsToCompute } from './shared/series'

interface CandlePatternMark extends CandleMatch {
  /** Index and high of the bar. */
  x: number
  readonly y: number
  /** Position in the stack of marks above the same bar. Begins with 1. */
  readonly index: number
}

interface MarkPosition extends Point {
  readonly indexType: number
}

/** Returns the marks of the bar at `barIndex`. `bars` begins with that bar and continues with older ones. */
function marksOf(obj: DrawObj, bars: readonly KLinePoint[], barIndex: number): CandlePatternMark[] {
  const { formType, quality } = patternSettings(obj)
  const matches = findCandlePatterns(bars, formType, quality)
  return matches.map((match, k) => ({ ...match, x: barIndex, y: bars[0].h, index: k + 1 }))
}

/**
 * Whether the full calculation has already checked a bar. The full calculation includes the newest bar if that has
 * closed, such as the last bar before a weekend. If the device's clock is fast, it may have included a bar that was
 * still open. The prices of that bar have changed since, so it must be checked again.
 */
function isAlreadyChecked(bar: KLinePoint, lastChecked: KLinePoint | undefined): boolean {
  if (!lastChecked || bar.t > lastChecked.t) return false
  if (bar.t < lastChecked.t) return true
  const { o, h, l, c } = lastChecked
  return bar.o === o && bar.h === h && bar.l === l && bar.c === c
}

/**
 * Returns the marks of all closed bars, or only those of the newest closed bar if the setting `checkHistory` is off.
 * `bars` are newest first, and `begin` is the index of the first one.
 */
function findMarks(obj: DrawObj, bars: readonly KLinePoint[], begin: number, newestClosed: number) {
  const marks: CandlePatternMark[] = []
  // The history is checked from its second oldest bar, because all patterns need an earlier bar.
  const oldestChecked = patternSettings(obj).checkHistory ? bars.length - 2 : newestClosed
  for (let i = oldestChecked; i >= newestClosed; i--)
    marks.push(...marksOf(obj, bars.slice(i, i + barsPerCheck), begin + i))
  return marks
}

function paintMark(ctx: CanvasRenderingContext2D, { x, y }: Point, colour: string): void {
  ctx.fillStyle = colour
  ctx.beginPath()
  ctx.arc(x, y, index_candle.radius, 0, 2 * Math.PI)
  ctx.fill()
  ctx.fillStyle = 'white'
  ctx.fillText('P', x, y + 1)
}

const legendOf = ({ type }: DrawObj): TopLeftTextItem[] => [
  { text: getCandleObj(type)?.name ?? 'All Candlestick Patterns', color: '' },
]

export const index_candle: IndexModule & { readonly radius: number; hideIntroduce(): void } = {
  radius: 8,
  hideIntroduce,

  calc(obj, firstIndex, canvasWidth) {
    const { begin, bars } = barsToCompute(obj, firstIndex, canvasWidth)
    // `bars` are newest first. The newest one may still be open.
    const newestClosedIndex = bars[0]?.te <= Date.now() ? 0 : 1
    const newestClosedBar = bars[newestClosedIndex]
    indexDataMap[obj.name] = {
      begin,
      end: begin + bars.length,
      array: findMarks(obj, bars, begin, newestClosedIndex),
      lastChecked: newestClosedBar && { ...newestClosedBar },
      _top_left_TextArr: legendOf(obj),
    }
  },

  calcNewData(obj, changeType) {
    const data = indexDataMap[obj.name]
    if (!data || changeType !== indexNewDataType.ADD) return
    const marks: CandlePatternMark[] = data.array
    // Bar indexes count back from the newest bar, so a new bar increases all of them.
    for (const mark of marks) mark.x += 1
    const { begin = 0, end = 0 } = data
    data.end = end + 1
    // `begin` is the index of the newest bar in the results. It isn't 0 while the user looks at older bars.
    const includesNewestBar = begin === 0
    if (!includesNewestBar) {
      data.begin = begin + 1
      return
    }

    // In a replay, each new bar is complete. A live bar is complete when the next one opens.
    const closedIndex = engine.webChart_ReplayMode ? 0 : 1
    const bars = getElementsFrom(obj.belong ?? '', closedIndex, closedIndex + barsPerCheck)
    const closedBar = bars[0]
    if (!closedBar || isAlreadyChecked(closedBar, data.lastChecked)) return

    // Marks only of the closed bar. The older `bars` are needed to recognize its patterns.
    const addedMarks = marksOf(obj, bars, closedIndex)
    // Removes marks of the closed bar that were computed while it was still open.
    const otherMarks = marks.filter(({ x }) => x !== closedIndex)
    data.lastChecked = { ...closedBar }
    data.array = [...otherMarks, ...addedMarks]
    for (const { indexType } of addedMarks) {
      const { label, name } = webChart_IndexOptions[indexType]
      webchart_commonNewCreateChartIndexDialog({ belong: obj.belong, strandOption: { label, name } })
    }
  },

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    const marks: CandlePatternMark[] = indexDataMap[obj.name].array
    const visibleMarks = marks.filter(({ x }) => x >= firstIndex && x <= lastIndex)
    const priceRange = emptyRange()
    for (const { y } of visibleMarks) includeInRange(priceRange, y)
    const yAxisPanel = initYAxis(obj, panel, priceRange.max, priceRange.min)
    // For hit tests.
    const positions: MarkPosition[] = []
    obj.assistSelect = positions
    if (!yAxisPanel) return

    const { long, short } = getStyleFromIndexObj(obj)
    const markDistance = 2 * index_candle.radius + 4
    ctx.save()
    setContext(ctx, { font: '12px Arial', textAlign: 'center', textBaseline: 'middle' })
    for (const mark of visibleMarks) {
      const x = getXValueByIdx(mark.x, panel)
      // The marks of a bar are stacked above its high.
      const y = getYaxisValue(mark.y, yAxisPanel) - mark.index * markDistance
      // 1 is a bullish pattern.
      const { lineColor } = mark.type === 1 ? long : short
      paintMark(ctx, { x, y }, lineColor)
      positions.push({ x, y, indexType: mark.indexType })
    }
    ctx.restore()
  },

  isMouseIn(x, y, obj, panel) {
    const positions = obj.assistSelect as MarkPosition[]
    const hit = positions.find((mark) => Math.hypot(x - mark.x, y - mark.y) <= index_candle.radius)
    if (!hit) return false
    showPatternNote(hit.indexType, { x: hit.x + panel.x, y: hit.y + panel.y })
    return true
  },

  calcCurrentMouseItem(obj) {
    indexDataMap[obj.name]._top_left_TextArr = legendOf(obj)
  },
}

indexModules.register(
  Object.values(T).filter((type) => type >= T.INDEX_CANDLE && type <= T.INDEX_CANDLE_GAP),
  index_candle,
)
