/** Chart patterns and Elliott waves that the user draws. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

// Three waves in a row have four points, since the start of the first wave counts too.
describeTools([T.ABCD_PATTERN, T.ELLIOTT_CORRECTIVE_WAVE_ABC, T.ELLIOTT_DOUBLE_COMBINATION_WAVE_WXY], { points: 4 })
describeTools([T.TRIANGULAR_STATE], { points: 4, isAlwaysVisible: true })
describeTools([T.XABCD_PATTERN, T.SAIF_FORM], { points: 5 })
// By the same count, five waves in a row need six points.
describeTools([T.ELLIOTT_IMPULSIVE_WAVE_12345, T.ELLIOTT_TRIANGLE_ABCDE, T.ELLIOTT_TRIPLET_WAVE_WXYXZ], { points: 6 })
describeTools([T.HEAD_AND_SHOULDERS_PATTERN, T.THREE_DRIVE_FORM], { points: 7 })
