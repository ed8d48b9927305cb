/** Cycles. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround } from './bounds'

describeTools([T.CYCLIC_PERIODIC_LINE, T.TIME_CYCLES], { points: 2, isAlwaysVisible: true })
describeTools([T.SINE_LINE], {
  points: 2,
  isAlwaysVisible: true,
  // The wave runs between the heights of its points, handles included.
  bounds: (_wave, places) => boundsAround(places, Number.POSITIVE_INFINITY, 50),
})
