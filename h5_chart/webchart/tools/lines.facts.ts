/** Lines. */
import type { DrawObj } from '../state/records'
import { describeTools, priceTagsAtPoints, priceTagsOnWish, type Reach } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

/** px around a point for its handle and an arrow, and for the box that tells of the line. */
const [handle, infoBox] = [50, 500]

/** Its price tags show from afar, and an angle line keeps its length on the screen. */
function reachOfLine(line: DrawObj): Reach | undefined {
  if (line.extendLeft || line.extendRight) return undefined
  const around = (line.alwaysShowInfo || line.points[0]?.ing ? infoBox : handle) + (line.distance ?? 0)
  return { x: line.priceLabel ? Number.POSITIVE_INFINITY : around, y: around }
}

const always = { isAlwaysVisible: true }
const onOnePrice = { ...always, tagsPrice: true, priceTags: priceTagsAtPoints }
const alongPrice = { ...onOnePrice, reach: () => ({ x: Number.POSITIVE_INFINITY, y: handle }) }

describeTools([T.HORIZONTAL_LINE], { ...alongPrice, needsNoTime: true })
describeTools([T.VERTICAL_LINE], { isInAllPanels: true, tagsTime: true })
describeTools([T.CROSS_LINE], { ...onOnePrice, tagsTime: true })
describeTools([T.H_RAY], alongPrice)
describeTools([T.SLASH, T.RAY, T.INFO_LINE, T.EXTENDED_LINE, T.TREND_ANGLE], {
  ...always,
  points: 2,
  reach: reachOfLine,
  priceTags: priceTagsOnWish,
})
describeTools([T.ARROW], { points: 2, priceTags: priceTagsOnWish })
describeTools([T.PATH, T.POLYLINE], { points: 0, canBeClosed: true })
