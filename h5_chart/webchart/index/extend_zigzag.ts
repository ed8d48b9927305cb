/** ZigZag: straight lines between the swing highs and lows of the price. */
import { initYAxis } from '../axes/indicatorAxis'
import { emptyRange, includeInRange } from '../bars/valueRange'
import { getStyleFromIndexObj, getValueFromIndexObj } from '../objects/indicatorOptions'
import { type IndexModule, indexModules } from '../objects/kinds'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { polylineSegments } from '../paint/segments'
import { indexDataMap, objSelAssistMap } from '../state/engine'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { indexNewDataType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { paintIndicatorHandles, webchart_resetLineStyle } from './shared/painters'
import { barsToCompute, hitTestShapes, legendValue, positionOf } from './shared/series'
import { calcZigZag, updateZigZag, type ZigZagOptions, type ZigZagPoint } from './shared/zigzag'

/**
 * Gives an empty list until `calc` has stored a result, so painting and hit tests need no check of
 * their own.
 */
const swingsOf = (obj: DrawObj): ZigZagPoint[] => indexDataMap[obj.name]?.array ?? []

const titleOf = (obj: DrawObj) => {
  const { depth, deviation, backstep } = getValueFromIndexObj<ZigZagOptions>(obj)
  return { text: `ZigZag(${Number(depth)},${Number(deviation)},${Number(backstep)})`, color: '' }
}

/** Returns the positions of the swings in the panel, newest first. */
const swingPositionsOf = (obj: DrawObj, panel: _PanelParam, yAxisPanel: _PanelParam): Point[] =>
  swingsOf(obj).map(({ x, value }) => positionOf({ x, y: value }, panel, yAxisPanel))

/** Hosts call `calcZigZag` through this module. */
export const index_extend_zigzag: IndexModule & { readonly calcZigZag: typeof calcZigZag } = {
  calcZigZag,

  calc(obj, firstIndex, canvasWidth) {
    const { begin, bars } = barsToCompute(obj, firstIndex, canvasWidth)
    // `begin` is passed along so that the swings get indices counted from the newest bar of the
    // chart, not from the start of `bars`.
    const array = calcZigZag(obj, bars, begin)
    indexDataMap[obj.name] = { begin, end: begin + bars.length, array, _top_left_TextArr: [titleOf(obj)] }
  },

  calcNewData(obj, changeType) {
    const data = indexDataMap[obj.name]
    if (!data) return
    const { begin = 0, end = 0 } = data
    // Bar indices count back from the newest bar.
    const includesNewestBar = begin === 0
    if (changeType === indexNewDataType.ADD) {
      // Each bar is now one place further from the newest, so a swing at 15 moves to 16. This must
      // happen before `updateZigZag`, or old and new swings would be counted from different bars.
      for (const point of swingsOf(obj)) point.x += 1
      // A range from 0 to 90 becomes 0 to 91 and takes in the new bar. A range from 40 to 130
      // becomes 41 to 131 and keeps its bars.
      data.begin = includesNewestBar ? 0 : begin + 1
      data.end = end + 1
    }
    // A range of older bars doesn't contain the bar that changed, so the shifted indices are all
    // it needs.
    if (!includesNewestBar) return
    const updatedSwings = updateZigZag(obj, data.end ?? 0)
    // An empty result leaves the present line in place.
    if (updatedSwings.length > 0) data.array = updatedSwings
    // The next hit test records the new lines.
    delete objSelAssistMap[obj.name]
  },

  draw(ctx, panel, obj) {
    const range = emptyRange()
    for (const { value } of swingsOf(obj)) includeInRange(range, value)
    const yAxisPanel = initYAxis(obj, panel, range.max, range.min)
    if (!yAxisPanel) return

    const positions = swingPositionsOf(obj, panel, yAxisPanel)
    const { lineColor, lineWidth = 1, lineStyle } = getStyleFromIndexObj(obj).line
    setContext(ctx, { strokeStyle: lineColor, lineWidth })
    setLineStyle(ctx, lineStyle, lineWidth)
    ctx.beginPath()
    // Runs from the oldest swing to the newest. On a new path the first `lineTo` only sets the
    // start, so no `moveTo` is needed.
    for (let i = positions.length - 1; i >= 0; i--) ctx.lineTo(positions[i].x, positions[i].y)
    ctx.stroke()
    webchart_resetLineStyle(ctx)
    paintIndicatorHandles(ctx, obj, positions)
  },

  isMouseIn: (x, y, obj, panel) =>
    hitTestShapes(x, y, obj, panel, (yAxisPanel) => polylineSegments(swingPositionsOf(obj, panel, yAxisPanel))),

  calcCurrentMouseItem(obj, index) {
    const data = indexDataMap[obj.name]
    if (!data) return
    // Only a bar with a swing has a value. Between swings the legend shows N/A, although the line
    // passes there.
    const swing = swingsOf(obj).find(({ x }) => x === index)
    const { lineColor } = getStyleFromIndexObj(obj).line
    data._top_left_TextArr = [titleOf(obj), legendValue(obj, swing?.value, lineColor)]
  },
}

indexModules.register([T.INDEX_EXTEND_ZIGZAG], index_extend_zigzag)
