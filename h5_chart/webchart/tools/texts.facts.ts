/** Texts, notes, pictures and icons. */
import type { DrawObj, Point } from '../state/records'
import { type Bounds, describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'

/** Letters of a placeholder. */
const hintLength = 40

/** No text is wider or higher than its letters side by side, or under each other. */
function boundsOfText(text: DrawObj, places: readonly Point[]): Bounds | undefined {
  const { value, fontSize = 12, lineSpace = 0, fixed, isEditing } = text
  if (fixed || isEditing) return undefined
  const around = 150 + 1.5 * (value?.trim().length || hintLength) * (fontSize + lineSpace)
  return boundsAround(places, around, around)
}

const written = { isAlwaysVisible: true, hasEditor: true, bounds: boundsOfText }

describeTools([T.TEXT, T.COMMENT], written)
// Its stem stands at the bar, wherever the text is.
describeTools([T.SIGNPOST], { isAlwaysVisible: true, hasEditor: true })
describeTools([T.ANCHORED_TEXT], { ...written, needsNoTime: true })
describeTools([T.CALLOUT], { ...written, points: 2 })
describeTools([T.PRICE_NOTE], { points: 2 })
describeTools([T.ANCHORED_NOTE], { isAlwaysVisible: true, needsNoTime: true })
describeTools([T.PRICE_LABEL], { isAlwaysVisible: true, bounds: boundsOfText })
describeTools([T.NOTE, T.IMAGE, T.ICON], { isAlwaysVisible: true })
