/** Groups, rows, controls and options that several style panels have in common. */
import { t } from '../../locales/translator'
import { fontSizeOptions } from '../../tables/chartSettings'
import {
  type Control,
  checkboxRow,
  colourPicker,
  group,
  letterButton,
  type Option,
  type Optional,
  opacitySlider,
  type StyleGroup,
  type StyleRow,
  select,
} from '../styleRows'

/** Creates the group for a drawing's background: a checkbox with a slider for the opacity at `path`, and other rows. */
export const backgroundGroup = (path: string, ...otherRows: readonly Optional<StyleRow>[]): StyleGroup =>
  group(t('chart.bgControl'), checkboxRow('showBg', t('chart.background'), opacitySlider(path)), ...otherRows)

export const fillRow = (): StyleRow => checkboxRow('showBg', t('chart.background'), colourPicker('fillColor'))

const fontSizes = fontSizeOptions.map(({ value }) => ({ value, label: String(value) }))
export const fontSize = (path: string): Control => select(path, fontSizes)
export const boldAndItalicButtons = (boldPath: string, italicPath: string): Control[] => [
  letterButton(boldPath, 'B'),
  letterButton(italicPath, 'I'),
]

/** Options for the side of a label. */
export const sideOptions = () => ({
  left: { value: 1, label: t('chart.position_left') },
  right: { value: 2, label: t('chart.position_right') },
  top: { value: 3, label: t('chart.position_top') },
  middle: { value: 4, label: t('chart.position_middle') },
  bottom: { value: 5, label: t('chart.position_bottom') },
})

export const visibilityOptions = (): Option[] => [
  { value: true, label: t('chart.visible') },
  { value: false, label: t('chart.hide') },
]
