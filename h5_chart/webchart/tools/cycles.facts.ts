/** Cycles. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'

/** px around a point. */
const handle = 50

describeTools([T.CYCLIC_PERIODIC_LINE], {
  points: 2,
  isAlwaysVisible: true,
  // From the first point on in the direction of the second.
  bounds(_lines, [start, end]) {
    const goesRight = end?.x > start.x
    return {
      left: goesRight ? start.x - handle : Number.NEGATIVE_INFINITY,
      top: Number.NEGATIVE_INFINITY,
      right: goesRight ? Number.POSITIVE_INFINITY : start.x + handle,
      bottom: Number.POSITIVE_INFINITY,
    }
  },
})
describeTools([T.TIME_CYCLES], {
  points: 2,
  isAlwaysVisible: true,
  // Half circles on the price of the first point.
  bounds: (_cycles, [start, end]) =>
    end && boundsAround([start], Number.POSITIVE_INFINITY, Math.abs(end.x - start.x) / 2 + handle),
})
describeTools([T.SINE_LINE], {
  points: 2,
  isAlwaysVisible: true,
  // The wave runs between the heights of its points, handles included.
  bounds: (_wave, places) => boundsAround(places, Number.POSITIVE_INFINITY, handle),
})
