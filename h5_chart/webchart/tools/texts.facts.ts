/** Texts, notes, pictures and icons. */
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

const written = { isAlwaysVisible: true, hasEditor: true }

describeTools([T.TEXT, T.ANCHORED_TEXT, T.COMMENT, T.SIGNPOST], written)
describeTools([T.CALLOUT], { ...written, points: 2 })
describeTools([T.PRICE_NOTE], { points: 2 })
describeTools([T.NOTE, T.ANCHORED_NOTE, T.PRICE_LABEL, T.IMAGE, T.ICON], { isAlwaysVisible: true })
