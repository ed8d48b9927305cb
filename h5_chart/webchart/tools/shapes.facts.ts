/** Shapes, curves, marks and strokes. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

describeTools([T.RECTANGLE], { points: 2 })
describeTools([T.TRIANGLE], { points: 3 })
// These reach beyond their points, and must not vanish from the edge of the chart before they have left it.
describeTools([T.ARROW_MARK_UP, T.ARROW_MARK_DOWN, T.FLAG_MARK], { isAlwaysVisible: true })
describeTools([T.ARROW_MARKER, T.CIRCLE, T.CURVE, T.DOUBLE_CURVE], { points: 2, isAlwaysVisible: true })
describeTools([T.ROTATED_RECTANGLE, T.OVAL, T.ARC], { points: 3, isAlwaysVisible: true })
describeTools([T.POLYGON], { points: 0, canBeClosed: true })
describeTools([T.FREE_LINE_DRAWING, T.HIGHLIGHTER], { points: 0, isAlwaysVisible: true, isStroke: true })
