/**
 * Picks and applies the style of a drawing, for templates and for "Reset". The style doesn't include what belongs to a
 * single drawing, such as its text or its prices.
 */
import {
  _webchart_obj_copy,
  type DrawObj,
  nonStyleOptionsOf,
  webChart_DrawToolOptionsDefault,
} from '../../webchart/engine'
import { omitKeys } from '../storage'
import { DrawToolType as D } from '../tables/drawTools'

/** The default sizes of emoji, stickers and icons, by `draw_icon_bigType`. */
const iconSizes: Readonly<Record<number, number>> = { 1: 40, 2: 120, 3: 48 }

/** Returns only the fields that belong to the style of a tool. */
export const styleFieldsOf = (type: number, fields: object): Partial<DrawObj> =>
  omitKeys(fields, Object.keys(nonStyleOptionsOf(type)))

/**
 * Applies a style to a drawing, or to its edited settings. If the style changes the mode of copied bars, also deletes
 * their computed shape, so that it is computed again.
 */
export function applyStyle(target: DrawObj, style: Partial<DrawObj>): void {
  const changesMode = 'mode' in style && style.mode !== target.mode
  if (changesMode) target.barsInfo = []
  Object.assign(target, style)
}

export function defaultStyleOf({ type, draw_icon_bigType }: DrawObj): Partial<DrawObj> {
  const style = styleFieldsOf(type, _webchart_obj_copy(webChart_DrawToolOptionsDefault[type] ?? {}, true))
  if (type === D.ICON) style.draw_icon_size = iconSizes[draw_icon_bigType] ?? style.draw_icon_size
  return style
}
