/** Gann tools. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

describeTools([T.GANN_BOX, T.GANN_ANGLE_LINE, T.GANN_SQUARE], { points: 2 })
describeTools([T.GANN_SQUARE_FIXED], { points: 2, isAlwaysVisible: true })
