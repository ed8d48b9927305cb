/** Cycles. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

describeTools([T.CYCLIC_PERIODIC_LINE, T.TIME_CYCLES, T.SINE_LINE], { points: 2, isAlwaysVisible: true })
