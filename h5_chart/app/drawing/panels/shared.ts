/** Rows that the panels of several families show alike. */
import { t } from '../../locales/translator'
import { fontSizeOptions } from '../../tables/chartSettings'
import {
  type Control,
  colour,
  group,
  letter,
  type Option,
  opacity,
  type StyleGroup,
  type StyleRow,
  select,
  ticked,
} from '../styleRows'

/** The ground behind a drawing, with its opacity. */
export const background = (path: string, ...more: readonly StyleRow[]): StyleGroup =>
  group(t('chart.bgControl'), ticked('showBg', t('chart.background'), opacity(path)), ...more)

/** The ground of a shape, with its colour. */
export const fill = (): StyleRow => ticked('showBg', t('chart.background'), colour('fillColor'))

const sizes = fontSizeOptions.map(({ value }) => ({ value, label: String(value) }))
export const fontSize = (path: string): Control => select(path, sizes)
export const boldAndItalic = (bold: string, italic: string): Control[] => [letter(bold, 'B'), letter(italic, 'I')]

/** Where a label stands, by the codes that drawings keep: left, right, top, middle, bottom. */
export const sides = (): Option[] =>
  ['left', 'right', 'top', 'middle', 'bottom'].map((side, i) => ({ value: i + 1, label: t(`chart.position_${side}`) }))

/** Whether labels show. */
export const shown = (): Option[] => [
  { value: true, label: t('chart.visible') },
  { value: false, label: t('chart.hide') },
]
