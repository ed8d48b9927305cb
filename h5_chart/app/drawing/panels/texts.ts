/** Style panels of texts, notes and icons. */
import { t } from '../../locales/translator'
import { DrawToolType as D } from '../../tables/drawTools'
import {
  checkboxRow,
  colourPicker,
  group,
  letterButton,
  type Option,
  row,
  type StylePanel,
  type StyleRow,
  select,
  wholeNumberField,
  widthPicker,
} from '../styleRows'
import { boldAndItalicButtons, fontSize } from './shared'

/**
 * `placeholderKey` is a translation key, not the text itself. A drawing without one gets the
 * general prompt `chart.type_text`.
 */
const textAreaRow = (path: string, placeholderKey: string | undefined): StyleRow => ({
  kind: 'area',
  path,
  placeholder: t(placeholderKey ?? 'chart.type_text'),
})
/** The value of `draw_icon_bigType` for icons. The user can change their colour, but not that of emoji and stickers. */
const iconCategory = 3

/**
 * The row for the icon colour appears only if the drawing has such a colour. `Boolean` is needed
 * because `withoutMissingParts` removes nothing but `false`: an undefined or empty `iconColor`
 * would otherwise stay in the group as if it were a row.
 */
export const textSetting: StylePanel = ({ type, iconColor, placeHolder }) => {
  // A callout can change the width of its border, but has no fields for line spacing and margin.
  // The other tools with this panel have those two fields, each from 0 to 32, and no width picker.
  const isCallout = type === D.CALLOUT
  return [
    group(
      t('chart.customStyle'),
      Boolean(iconColor) && row(t('chart.tag'), colourPicker('iconColor')),
      row(
        undefined,
        colourPicker('textColor'),
        fontSize('fontSize'),
        ...boldAndItalicButtons('Bold', 'Italic'),
        letterButton('Underline', 'U'),
      ),
      textAreaRow('value', placeHolder),
    ),
    group(
      t('chart.appearance'),
      checkboxRow('showBg', t('chart.background'), colourPicker('fillColor')),
      checkboxRow('showBorder', t('chart.border'), colourPicker('lineColor'), isCallout && widthPicker('lineWidth')),
      !isCallout && row(t('chart.lineSpace'), wholeNumberField('lineSpace', 0, 32)),
      !isCallout && row(t('chart.margin'), wholeNumberField('paddingSize', 0, 32)),
    ),
  ]
}

/**
 * A signpost has buttons for bold and italic but no appearance group, and a price label has no
 * text area. The empty array matters: spreading `false` in its place would throw an error, whereas
 * a `false` group or row is simply left out.
 */
export const commentSetting: StylePanel = ({ type, placeHolder }) => [
  group(
    t('chart.customStyle'),
    row(
      undefined,
      colourPicker('textColor'),
      fontSize('fontSize'),
      ...(type === D.SIGNPOST ? boldAndItalicButtons('Bold', 'Italic') : []),
    ),
    type !== D.PRICE_LABEL && textAreaRow('value', placeHolder),
  ),
  type !== D.SIGNPOST &&
    group(
      t('chart.appearance'),
      row(t('chart.background'), colourPicker('fillColor')),
      row(t('chart.border'), colourPicker('lineColor')),
    ),
]

/**
 * These strings are the stored values. The options from `sideOptions` store numbers for similar
 * labels, so the two can't be exchanged.
 */
const verticalOptions = (): Option[] => [
  { value: 'top', label: t('chart.position_top') },
  { value: 'center', label: t('chart.position_middle') },
  { value: 'bottom', label: t('chart.position_bottom') },
]
/**
 * Shares the value `center` and its label with the vertical options; only the two ends differ.
 */
const horizontalOptions = (): Option[] => [
  { value: 'left', label: t('chart.position_left') },
  { value: 'center', label: t('chart.position_middle') },
  { value: 'right', label: t('chart.position_right') },
]

/**
 * The label and the comment have separate text styles: `textColor` and `Bold` belong to the label,
 * `commentColor` and `commentBold` to the comment. Note that `lineColor` is the border of the
 * label, while `borderColor` is the colour of the note's line. Turning off `commentchecked`
 * disables only the controls in its own row; the text area and the alignment stay enabled.
 */
export const priceNoteSetting: StylePanel = ({ placeHolder }) => [
  group(
    t('chart.customStyle'),
    row(
      t('chart.labelText'),
      colourPicker('textColor'),
      fontSize('fontSize'),
      ...boldAndItalicButtons('Bold', 'Italic'),
    ),
    row(t('chart.labelBackground'), colourPicker('fillColor')),
    row(t('chart.labelBorder'), colourPicker('lineColor')),
    row(t('chart.noteLineColor'), colourPicker('borderColor')),
  ),
  group(
    t('chart.textStyle'),
    checkboxRow(
      'commentchecked',
      '',
      colourPicker('commentColor'),
      fontSize('commentSize'),
      ...boldAndItalicButtons('commentBold', 'commentItalic'),
    ),
    textAreaRow('comment', placeHolder),
    // The names of these two settings are interchanged: the first one is the vertical position, the second one
    // the horizontal position.
    row(
      t('chart.textAlignment'),
      select('horizontallyAligned', verticalOptions()),
      select('verticallyAligned', horizontalOptions()),
    ),
  ),
]

/**
 * Other categories get an empty panel. The comparison is strict, so the category must be the
 * number 3, not the text "3".
 */
export const emoji: StylePanel = ({ draw_icon_bigType }) =>
  draw_icon_bigType === iconCategory
    ? [group(t('chart.appearance'), row(t('chart.noteLineColor'), colourPicker('fillColor')))]
    : []
