/** Style panels of channels and pitchforks. */
import { t } from '../../locales/translator'
import { drawToolLabel } from '../../tables/drawTools'
import {
  type Control,
  colour,
  dashes,
  free,
  group,
  line,
  row,
  type StylePanel,
  select,
  ticked,
  width,
} from '../styleRows'
import { background, boldAndItalic, fill, fontSize } from './shared'

const extended = () =>
  group(
    t('chart.extendMode'),
    ticked('extendLeft', t('chart.towardsLeft')),
    ticked('extendRight', t('chart.towardsRight')),
  )

export const equidistantChannel: StylePanel = () => [
  group(
    t('chart.appearance'),
    row(
      t('chart.type_channel'),
      colour('channel.lineColor'),
      colour('fillColor'),
      width('channel.lineWidth'),
      dashes('channel.lineStyle'),
    ),
    line(t('chart.midThroug'), 'mid'),
  ),
  extended(),
]

const deviation = /^-?\d*\.?\d{0,2}$/
const offset = (path: string): Control => ({
  kind: 'text',
  path,
  clean: (text) => (deviation.test(text) ? text : text.slice(0, -1)),
})

export const lineRegressionChannel: StylePanel = () => [
  group(
    t('chart.appearance'),
    line(t('chart.topThroungh'), 'topChannel'),
    line(t('chart.bottomThroungh'), 'bottomChannel'),
    line(t('chart.midThroug'), 'midChannel'),
    row(t('chart.Upperdeviation'), offset('topOffset.val')),
    row(t('chart.Lowerdeviation'), offset('bottomOffset.val')),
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
  extended(),
  background('opacity'),
]

export const flatTopBottom: StylePanel = (drawing) => [
  group(
    drawToolLabel(drawing) ?? '',
    line(t('chart.type_line')),
    ticked('extendLeft', t('chart.extendLeftLine')),
    ticked('extendRight', t('chart.extendRightLine')),
    ticked(
      'priceSelect',
      t('chart.price'),
      colour('priceColor'),
      free(fontSize('priceFontSize')),
      ...boldAndItalic('priceFontWeight', 'priceFontItalic'),
    ),
    fill(),
  ),
]

export const andrewsChannel: StylePanel = () => [
  group(
    t('chart.appearance'),
    ticked('extendLine', t('chart.tool_line_extended')),
    line(t('chart.midThroug'), 'channel', 'channel.select'),
    { kind: 'levels', path: 'steps', on: 'select', ratio: 'val', mixes: true },
    row(t('chart.useOneColor'), { kind: 'oneColour', path: 'lineColor', levels: 'steps' }),
  ),
  background('opacity'),
]
