/** Fibonacci tools. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

describeTools(
  [
    T.FIBONACCI_RETRACEMENT_LEVELS,
    T.FIBONACCI_TIME_CYCLE,
    T.FIBONACCI_ARC,
    T.FIBONACCI_ANGLES,
    T.FIBONACCI_CIRCLES,
    T.FIBONACCI_SPIRAL,
  ],
  { points: 2, isAlwaysVisible: true },
)
describeTools([T.FIBONACCI_EXTENSION, T.FIBONACCI_CHANNELS, T.FIBONACCI_TREND_TIME, T.FIBONACCI_WEDGE, T.PITCHFAN], {
  points: 3,
  isAlwaysVisible: true,
})
