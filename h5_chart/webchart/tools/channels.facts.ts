/** Channels and pitchforks. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

describeTools([T.LINEAR_REGRESSION_CHANNEL], { points: 2, isAlwaysVisible: true, needsBars: true })
describeTools(
  [
    T.EQUIDISTANT_CHANNEL,
    T.FLAT_TOP_BOTTOM,
    T.DISJOINT_CHANNEL,
    T.ANDREW_S_BIFURCATION_LINE,
    T.SCHIFF_PITCHFORK,
    T.MODIFIED_SCHIFF_PITCHFORK,
    T.INSIDE_PITCHFORK,
  ],
  { points: 3, isAlwaysVisible: true },
)
