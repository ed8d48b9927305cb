/** Gann tools. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

describeTools([T.GANN_BOX, T.GANN_SQUARE], { points: 2 })
// The rays of a fan, and a square that is larger than the distance of its points, show when those have left the view.
describeTools([T.GANN_ANGLE_LINE, T.GANN_SQUARE_FIXED], { points: 2, isAlwaysVisible: true })
