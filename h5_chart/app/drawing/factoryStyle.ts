/** What "Reset" gives a drawing: its tool's factory defaults, but its own text and icon. */
import { _webchart_obj_copy, type DrawObj, webChart_DrawToolOptionsDefault } from '../../webchart/engine'
import { DrawToolType as D } from '../tables/drawTools'

/** A style never brings a text of its own to these. */
export const textTools: readonly number[] = [
  D.TEXT,
  D.ANCHORED_TEXT,
  D.NOTE,
  D.ANCHORED_NOTE,
  D.CALLOUT,
  D.COMMENT,
  D.SIGNPOST,
]
const iconFields = ['draw_icon_bigType', 'draw_icon_key', 'draw_icon_canChangeColor', 'draw_icon_key_id']
/** Emoji, sticker, icon. */
const iconSizes: Readonly<Record<number, number>> = { 1: 40, 2: 120, 3: 48 }

export function factoryStyle({ type, draw_icon_bigType }: DrawObj): Partial<DrawObj> {
  const style: Record<string, unknown> = _webchart_obj_copy(webChart_DrawToolOptionsDefault[type] ?? {}, true)
  if (textTools.includes(type)) Reflect.deleteProperty(style, 'value')
  if (type === D.ICON) {
    for (const field of iconFields) Reflect.deleteProperty(style, field)
    style.draw_icon_size = iconSizes[draw_icon_bigType] ?? style.draw_icon_size
  }
  return style
}
