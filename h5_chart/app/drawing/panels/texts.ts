/** Style panels of texts, notes and icons. */
import { t } from '../../locales/translator'
import { DrawToolType as D } from '../../tables/drawTools'
import {
  colour,
  group,
  letter,
  type Option,
  row,
  type StylePanel,
  type StyleRow,
  select,
  ticked,
  wholeNumber,
  width,
} from '../styleRows'
import { boldAndItalic, fontSize } from './shared'

const area = (path: string, placeHolder: string | undefined): StyleRow => ({
  kind: 'area',
  path,
  placeholder: t(placeHolder ?? 'chart.type_text'),
})
const filledIcon = 3

export const textSetting: StylePanel = ({ type, iconColor, placeHolder }) => {
  const isCallout = type === D.CALLOUT
  return [
    group(
      t('chart.customStyle'),
      ...(iconColor ? [row(t('chart.tag'), colour('iconColor'))] : []),
      row(
        undefined,
        colour('textColor'),
        fontSize('fontSize'),
        ...boldAndItalic('Bold', 'Italic'),
        letter('Underline', 'U'),
      ),
      area('value', placeHolder),
    ),
    group(
      t('chart.appearance'),
      ticked('showBg', t('chart.background'), colour('fillColor')),
      ticked('showBorder', t('chart.border'), colour('lineColor'), ...(isCallout ? [width('lineWidth')] : [])),
      ...(isCallout
        ? []
        : [
            row(t('chart.lineSpace'), wholeNumber('lineSpace', 0, 32)),
            row(t('chart.margin'), wholeNumber('paddingSize', 0, 32)),
          ]),
    ),
  ]
}

export const commentSetting: StylePanel = ({ type, placeHolder }) => [
  group(
    t('chart.customStyle'),
    row(
      undefined,
      colour('textColor'),
      fontSize('fontSize'),
      ...(type === D.SIGNPOST ? boldAndItalic('Bold', 'Italic') : []),
    ),
    ...(type === D.PRICE_LABEL ? [] : [area('value', placeHolder)]),
  ),
  ...(type === D.SIGNPOST
    ? []
    : [
        group(
          t('chart.appearance'),
          row(t('chart.background'), colour('fillColor')),
          row(t('chart.border'), colour('lineColor')),
        ),
      ]),
]

const places = (...names: readonly string[]): Option[] =>
  names.map((value) => ({ value, label: t(`chart.position_${value === 'center' ? 'middle' : value}`) }))

export const priceNoteSetting: StylePanel = ({ placeHolder }) => [
  group(
    t('chart.customStyle'),
    row(t('chart.labelText'), colour('textColor'), fontSize('fontSize'), ...boldAndItalic('Bold', 'Italic')),
    row(t('chart.labelBackground'), colour('fillColor')),
    row(t('chart.labelBorder'), colour('lineColor')),
    row(t('chart.noteLineColor'), colour('borderColor')),
  ),
  group(
    t('chart.textStyle'),
    ticked(
      'commentchecked',
      '',
      colour('commentColor'),
      fontSize('commentSize'),
      ...boldAndItalic('commentBold', 'commentItalic'),
    ),
    area('comment', placeHolder),
    // Stored crosswise: the first is the height, the second the side.
    row(
      t('chart.textAlignment'),
      select('horizontallyAligned', places('top', 'center', 'bottom')),
      select('verticallyAligned', places('left', 'center', 'right')),
    ),
  ),
]

export const emoji: StylePanel = ({ draw_icon_bigType }) =>
  draw_icon_bigType === filledIcon
    ? [group(t('chart.appearance'), row(t('chart.noteLineColor'), colour('fillColor')))]
    : []
