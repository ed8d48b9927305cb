/** Lines. */
import type { DrawObj, Point } from '../state/records'
import { type Bounds, describeTools, priceTagsAtPoints, priceTagsOnWish } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround, boundsOfRays } from './shared/bounds'

/** px around a point for its handle and an arrow, and for the box that tells of the line. */
const [handle, infoBox] = [50, 500]

/** Its price tags show from afar, and an angle line keeps its length on the screen. */
function boundsOfLine(line: DrawObj, places: readonly Point[], width: number): Bounds {
  const around = (line.alwaysShowInfo || line.points[0]?.ing ? infoBox : handle) + (line.distance ?? 0)
  const box = boundsAround(places, line.priceLabel ? Number.POSITIVE_INFINITY : around, around)
  const [start, end] = places
  if (!end || !(line.extendLeft || line.extendRight)) return box
  const rays: [Point, Point][] = []
  if (line.extendLeft) rays.push([end, start])
  if (line.extendRight) rays.push([start, end])
  return boundsOfRays(rays, box, width)
}

const always = { isAlwaysVisible: true }
const onOnePrice = { ...always, tagsPrice: true, priceTags: priceTagsAtPoints }
const alongPrice = {
  ...onOnePrice,
  bounds: (_line: DrawObj, places: readonly Point[]) => boundsAround(places, Number.POSITIVE_INFINITY, handle),
}

describeTools([T.HORIZONTAL_LINE], { ...alongPrice, needsNoTime: true })
describeTools([T.VERTICAL_LINE], { isInAllPanels: true, tagsTime: true })
describeTools([T.CROSS_LINE], { ...onOnePrice, tagsTime: true })
describeTools([T.H_RAY], alongPrice)
describeTools([T.SLASH, T.RAY, T.INFO_LINE, T.EXTENDED_LINE, T.TREND_ANGLE], {
  ...always,
  points: 2,
  bounds: boundsOfLine,
  priceTags: priceTagsOnWish,
})
describeTools([T.ARROW], { points: 2, priceTags: priceTagsOnWish })
describeTools([T.PATH, T.POLYLINE], { points: 0, canBeClosed: true })
