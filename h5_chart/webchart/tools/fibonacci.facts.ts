/** Fibonacci tools. */
import type { DrawObj } from '../state/records'
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

/** Room for the texts beside the levels, which lie at any price. */
const besideLevels = { x: 300, y: Number.POSITIVE_INFINITY }
const reach = ({ extendLeft, extendRight }: DrawObj) => (extendLeft || extendRight ? undefined : besideLevels)

describeTools([T.FIBONACCI_RETRACEMENT_LEVELS], { points: 2, isAlwaysVisible: true, reach })
describeTools([T.FIBONACCI_EXTENSION], { points: 3, isAlwaysVisible: true, reach })
describeTools([T.FIBONACCI_TIME_CYCLE, T.FIBONACCI_ARC, T.FIBONACCI_ANGLES, T.FIBONACCI_CIRCLES, T.FIBONACCI_SPIRAL], {
  points: 2,
  isAlwaysVisible: true,
})
describeTools([T.FIBONACCI_CHANNELS, T.FIBONACCI_TREND_TIME, T.FIBONACCI_WEDGE, T.PITCHFAN], {
  points: 3,
  isAlwaysVisible: true,
})
