/** Shapes, curves, marks and strokes. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

describeTools([T.ARROW_MARKER, T.RECTANGLE, T.CURVE, T.DOUBLE_CURVE], { points: 2 })
describeTools([T.CIRCLE], { points: 2, isAlwaysVisible: true })
describeTools([T.TRIANGLE, T.ARC], { points: 3 })
// They reach as far to one side of their axis as to the other, where they have no point.
describeTools([T.ROTATED_RECTANGLE, T.OVAL], { points: 3, isAlwaysVisible: true })
describeTools([T.POLYGON], { points: 0, canBeClosed: true })
describeTools([T.FREE_LINE_DRAWING, T.HIGHLIGHTER], { points: 0, isAlwaysVisible: true, isStroke: true })
