/** Positions, forecasts and copied bars. */

import type { DrawObj, Point } from '../state/records'
import { type AxisTag, type Bounds, describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'

/** Target, entry and stop, once the first paint has made them. */
function positionTags({ points, showPriceLabel, topColor, entryColor, bottomColor }: DrawObj): AxisTag[] | undefined {
  if (points.length < 4 || !(showPriceLabel || points[0].ing)) return undefined
  return [
    { y: points[2].y, fillColor: topColor },
    { y: points[0].y, fillColor: entryColor },
    { y: points[3].y, fillColor: bottomColor },
  ]
}

/** Letters of the longest line that tells of a plan. */
const planLength = 80

/** Its tags on the price axis show from afar. */
function boundsOfPosition(position: DrawObj, places: readonly Point[]): Bounds | undefined {
  const { showPriceLabel, fontSize = 12 } = position
  if (places.length < 4) return undefined
  return boundsAround(places, showPriceLabel ? Number.POSITIVE_INFINITY : planLength * fontSize, 10 * fontSize)
}

describeTools([T.LONG_POSITION, T.SHORT_POSITION], {
  isAlwaysVisible: true,
  bounds: boundsOfPosition,
  priceTags: positionTags,
  movesPriceTags: true,
})
describeTools([T.FORECAST], { points: 2 })
describeTools([T.BARS_PATTERN], { points: 2, needsBars: true })
describeTools([T.GHOST_FEED], { points: 0, canBeClosed: true })
describeTools([T.PROJECTION], { points: 3 })
