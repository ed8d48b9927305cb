/** What the footprint's settings offer, as data: how high the rows are and what they show, and how they look. */
import { type FootprintOptions, footprintLayout } from '../../webchart/engine'
import {
  type Control,
  choice,
  colour,
  group,
  row,
  type StyleGroup,
  type StyleRow,
  select,
  ticked,
  wholeNumber,
} from '../drawing/styleRows'
import { t } from '../locales/translator'

export function footprintRows({ lineType }: FootprintOptions): StyleGroup[] {
  const height = [
    { value: 'Auto', label: t('chart.asATR') },
    { value: 'Manual', label: t('chart.byPoints') },
  ]
  const layouts = [
    { value: footprintLayout.SELL_AND_BUY, label: 'Sell&Buy' },
    { value: footprintLayout.DELTA, label: 'Delta' },
    { value: footprintLayout.TOTAL, label: 'Total' },
  ]
  const points = t('chart.point', { x: '' }).trim()
  return [
    group(
      t('chart.rows'),
      row(t('chart.rows'), choice('lineType', height)),
      lineType === 'Auto'
        ? row('ATR', wholeNumber('ATRLength', 1, 1000))
        : row(t('chart.heightTop'), wholeNumber('tick', 1, 1000, points)),
      row(t('chart.type'), select('type', layouts)),
    ),
  ]
}

export function footprintLook({ type, isGradient }: FootprintOptions): StyleGroup[] {
  const colours = (name: 'buy' | 'sell' | 'sum'): Control[] =>
    isGradient ? [0, 1, 2, 3].map((shade) => colour(`${name}Bgs.${shade}`)) : [colour(`${name}Bg`)]
  const [buy, sell] = [t('chart.buyBackgroundLayout'), t('chart.sellBackgroundLayout')]
  const grounds: StyleRow[] =
    type === footprintLayout.TOTAL
      ? [row(buy, ...colours('sum'))]
      : [row(buy, ...colours('buy')), row(sell, ...colours('sell'))]
  return [
    group(t('chart.background'), ...grounds),
    group(
      t('chart.volume'),
      ticked('isVolumnPoint', t('chart.valueArea'), wholeNumber('volumnPoint', 1, 100, '%')),
      ticked('showPOC', 'POC', colour('pocColor')),
      ticked('showBoard', t('chart.displayVolumeValue')),
    ),
    group(
      t('chart.imbalance'),
      // Below 100 % both sides would be the stronger one.
      row(t('chart.imbalance'), wholeNumber('imbalanceMultiple', 100, 10_000, '%')),
      ticked('imbalanceHighLight', t('chart.highlight'), colour('buyImbalanceColor'), colour('sellImbalanceColor')),
      ticked('showImbalance', t('chart.imbalanceStack'), wholeNumber('imbalanceSize', 1, 100)),
    ),
  ]
}
