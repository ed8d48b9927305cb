/** Shapes, curves, marks and strokes. */
import { describeTools, type ToolFacts } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsWithin } from './shared/bounds'

/** px for a handle, a wide brush, and the slot in which a brush point stands. */
const room = 100
const bounds: ToolFacts['bounds'] = (_shape, places) => boundsWithin(places, room)

describeTools([T.RECTANGLE], { points: 2 })
describeTools([T.TRIANGLE], { points: 3 })
// These reach beyond their points, and must not vanish from the edge of the chart before they have left it.
describeTools([T.ARROW_MARK_UP, T.ARROW_MARK_DOWN, T.FLAG_MARK], { isAlwaysVisible: true })
describeTools([T.ARROW_MARKER], { points: 2, isAlwaysVisible: true })
describeTools([T.CIRCLE, T.CURVE, T.DOUBLE_CURVE], { points: 2, isAlwaysVisible: true, bounds })
describeTools([T.ROTATED_RECTANGLE, T.OVAL, T.ARC], { points: 3, isAlwaysVisible: true, bounds })
describeTools([T.POLYGON], { points: 0, canBeClosed: true })
describeTools([T.FREE_LINE_DRAWING, T.HIGHLIGHTER], { points: 0, isAlwaysVisible: true, isStroke: true, bounds })
