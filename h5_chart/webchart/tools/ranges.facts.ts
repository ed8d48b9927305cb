/** Ranges, the measure and the zoom box. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

describeTools([T.DATE_RANGE, T.PRICE_RANGE, T.DATE_PRICE_RANGE], { points: 2 })
// They are gone with the next touch.
describeTools([T.MEASURE, T.ZOOMIN], { points: 2, isNeverHit: true, isNeverDragged: true })
