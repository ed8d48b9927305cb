/** The developers' test figure. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType } from '../vocabulary/toolTypes'

// Records for the test figure's tool type that it is never dragged.
describeTools([webChart_ToolType.TEST_THREE_POINTS_TO_LINE], { isNeverDragged: true })
