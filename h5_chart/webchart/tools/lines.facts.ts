/** Lines. */
import { describeTools, priceTagsAtPoints, priceTagsOnWish } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

const always = { isAlwaysVisible: true }
const onOnePrice = { ...always, tagsPrice: true, priceTags: priceTagsAtPoints }

describeTools([T.HORIZONTAL_LINE], { ...onOnePrice, needsNoTime: true })
describeTools([T.VERTICAL_LINE], { isInAllPanels: true, tagsTime: true })
describeTools([T.CROSS_LINE], { ...onOnePrice, tagsTime: true })
describeTools([T.H_RAY], onOnePrice)
describeTools([T.SLASH, T.RAY, T.INFO_LINE, T.EXTENDED_LINE, T.TREND_ANGLE], {
  ...always,
  points: 2,
  priceTags: priceTagsOnWish,
})
describeTools([T.ARROW], { points: 2, priceTags: priceTagsOnWish })
describeTools([T.PATH, T.POLYLINE], { points: 0, canBeClosed: true })
