/** Style panels of channels and pitchforks. */
import { t } from '../../locales/translator'
import { drawToolLabel } from '../../tables/drawTools'
import {
  type Control,
  checkboxRow,
  colourPicker,
  dashPicker,
  group,
  independentOfCheckbox,
  lineRow,
  row,
  type StylePanel,
  select,
  widthPicker,
} from '../styleRows'
import { backgroundGroup, boldAndItalicButtons, fillRow, fontSize } from './shared'

/**
 * Built anew for each panel, so that the labels are translated when the panel is created.
 */
const extensionGroup = () =>
  group(
    t('chart.extendMode'),
    checkboxRow('extendLeft', t('chart.towardsLeft')),
    checkboxRow('extendRight', t('chart.towardsRight')),
  )

/**
 * The paths with a point lead into the nested "channel" object, while the fill colour is a field
 * of the drawing itself.
 */
export const equidistantChannel: StylePanel = () => [
  group(
    t('chart.appearance'),
    row(
      t('chart.type_channel'),
      colourPicker('channel.lineColor'),
      colourPicker('fillColor'),
      widthPicker('channel.lineWidth'),
      dashPicker('channel.lineStyle'),
    ),
    lineRow(t('chart.midThroug'), 'mid'),
  ),
  extensionGroup(),
]

/**
 * Also matches unfinished input such as "-", "1." or an empty text, because it is tested while the
 * user is typing. A stricter pattern would delete the minus before a digit could follow.
 */
const deviationPattern = /^-?\d*\.?\d{0,2}$/
const deviationField = (path: string): Control => ({
  kind: 'text',
  path,
  // Drops the character that was just typed if it breaks the pattern: "1.234" becomes "1.23".
  sanitize: (text) => (deviationPattern.test(text) ? text : text.slice(0, -1)),
})

export const lineRegressionChannel: StylePanel = () => [
  group(
    t('chart.appearance'),
    lineRow(t('chart.topThroungh'), 'topChannel'),
    lineRow(t('chart.bottomThroungh'), 'bottomChannel'),
    lineRow(t('chart.midThroug'), 'midChannel'),
    row(t('chart.Upperdeviation'), deviationField('topOffset.val')),
    row(t('chart.Lowerdeviation'), deviationField('bottomOffset.val')),
    row(
      t('chart.dataOrigin'),
      select('dataOrigin', [
        { value: 'o', label: t('chart.openPrice') },
        { value: 'h', label: t('chart.heightPrice') },
        { value: 'l', label: t('chart.lowPrice') },
        { value: 'c', label: t('chart.closePrice') },
      ]),
    ),
  ),
  extensionGroup(),
  backgroundGroup('opacity'),
]

/**
 * Uses the name of the tool as its heading, or an empty one if the tool has no label.
 */
export const flatTopBottom: StylePanel = (drawing) => [
  group(
    drawToolLabel(drawing) ?? '',
    lineRow(t('chart.type_line')),
    checkboxRow('extendLeft', t('chart.extendLeftLine')),
    checkboxRow('extendRight', t('chart.extendRightLine')),
    checkboxRow(
      'priceSelect',
      t('chart.price'),
      colourPicker('priceColor'),
      independentOfCheckbox(fontSize('priceFontSize')),
      ...boldAndItalicButtons('priceFontWeight', 'priceFontItalic'),
    ),
    fillRow(),
  ),
]

/**
 * The list of levels and the row for one colour must name the same "steps". Choosing the common
 * colour writes it to all steps. If one step then gets another colour, "marksMixedColours" makes
 * the "lineColor" of the drawing "multiple".
 */
export const andrewsChannel: StylePanel = () => [
  group(
    t('chart.appearance'),
    checkboxRow('extendLine', t('chart.tool_line_extended')),
    lineRow(t('chart.midThroug'), 'channel', 'channel.select'),
    { kind: 'levels', path: 'steps', visibleField: 'select', ratioField: 'val', marksMixedColours: true },
    row(t('chart.useOneColor'), { kind: 'oneColour', path: 'lineColor', levelsPath: 'steps' }),
  ),
  backgroundGroup('opacity'),
]
