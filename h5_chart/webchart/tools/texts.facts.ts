/** Texts, notes, pictures and icons. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

const written = { isAlwaysVisible: true, hasEditor: true }

describeTools([T.TEXT, T.COMMENT, T.SIGNPOST], written)
describeTools([T.ANCHORED_TEXT], { ...written, needsNoTime: true })
describeTools([T.CALLOUT], { ...written, points: 2 })
describeTools([T.PRICE_NOTE], { points: 2 })
describeTools([T.ANCHORED_NOTE], { isAlwaysVisible: true, needsNoTime: true })
describeTools([T.NOTE, T.PRICE_LABEL, T.IMAGE, T.ICON], { isAlwaysVisible: true })
