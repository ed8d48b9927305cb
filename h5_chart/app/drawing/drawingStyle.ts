/** What templates, "Reset" among them, bring to a drawing: a look, and nothing of another drawing's own. */
import { _webchart_obj_copy, type DrawObj, ownOptionsOf, webChart_DrawToolOptionsDefault } from '../../webchart/engine'
import { omitKeys } from '../storage'
import { DrawToolType as D } from '../tables/drawTools'

/** Emoji, sticker, icon. */
const iconSizes: Readonly<Record<number, number>> = { 1: 40, 2: 120, 3: 48 }

export const styleAmong = (type: number, fields: object): Partial<DrawObj> =>
  omitKeys(fields, Object.keys(ownOptionsOf(type)))

/** Bars that are copied in another mode are laid out anew. */
export const giveStyle = (target: DrawObj, style: Partial<DrawObj>): DrawObj =>
  Object.assign(target, 'mode' in style && style.mode !== target.mode && { barsInfo: [] }, style)

export function factoryStyle({ type, draw_icon_bigType }: DrawObj): Partial<DrawObj> {
  const style = styleAmong(type, _webchart_obj_copy(webChart_DrawToolOptionsDefault[type] ?? {}, true))
  if (type === D.ICON) style.draw_icon_size = iconSizes[draw_icon_bigType] ?? style.draw_icon_size
  return style
}
