/**
 * The rows of the footprint settings: one function for the tab with the parameters, and one for the tab with the style.
 */
import { type FootprintOptions, footprintLayout } from '../../webchart/engine'
import {
  type Control,
  checkboxRow,
  colourPicker,
  group,
  optionButtons,
  row,
  type StyleGroup,
  select,
  wholeNumberField,
} from '../drawing/styleRows'
import { t } from '../locales/translator'

/**
 * The rows depend on the options passed in, so the groups must be created again when `lineType`
 * changes: "Auto" offers the ATR length, other values a fixed height in points.
 */
export function footprintParameterGroups({ lineType }: FootprintOptions): StyleGroup[] {
  const heightOptions = [
    { value: 'Auto', label: t('chart.asATR') },
    { value: 'Manual', label: t('chart.byPoints') },
  ]
  const layoutOptions = [
    { value: footprintLayout.SELL_AND_BUY, label: 'Sell&Buy' },
    { value: footprintLayout.DELTA, label: 'Delta' },
    { value: footprintLayout.TOTAL, label: 'Total' },
  ]
  // The translation is meant for a number and its unit. With an empty number only the unit
  // remains, and `trim` removes the space left beside it.
  const pointsUnit = t('chart.point', { x: '' }).trim()
  return [
    group(
      t('chart.rows'),
      row(t('chart.rows'), optionButtons('lineType', heightOptions)),
      lineType === 'Auto'
        ? row('ATR', wholeNumberField('ATRLength', 1, 1000))
        : row(t('chart.heightTop'), wholeNumberField('tick', 1, 1000, pointsUnit)),
      row(t('chart.type'), select('type', layoutOptions)),
    ),
  ]
}

/**
 * Both `type` and `isGradient` decide which colours can be edited, so these groups, too, must be
 * created again after a change to either.
 */
export function footprintStyleGroups({ type, isGradient }: FootprintOptions): StyleGroup[] {
  const backgroundPickers = (name: 'buy' | 'sell' | 'sum'): Control[] => {
    // The control's name is a path into the options. For "buy" this is `buyBg`, or with a gradient
    // the four shades `buyBgs.0` to `buyBgs.3`.
    if (!isGradient) return [colourPicker(`${name}Bg`)]
    return [0, 1, 2, 3].map((shadeIndex) => colourPicker(`${name}Bgs.${shadeIndex}`))
  }
  // A total has no separate sides: the first row then edits the `sum` colours, and the second row
  // becomes `false` instead of a row.
  const isTotal = type === footprintLayout.TOTAL
  return [
    group(
      t('chart.background'),
      row(t('chart.buyBackgroundLayout'), ...backgroundPickers(isTotal ? 'sum' : 'buy')),
      !isTotal && row(t('chart.sellBackgroundLayout'), ...backgroundPickers('sell')),
    ),
    group(
      t('chart.volume'),
      checkboxRow('isVolumnPoint', t('chart.valueArea'), wholeNumberField('volumnPoint', 1, 100, '%')),
      checkboxRow('showPOC', 'POC', colourPicker('pocColor')),
      checkboxRow('showBoard', t('chart.displayVolumeValue')),
    ),
    group(
      t('chart.imbalance'),
      // The minimum is 100 %, because both sides could count as the stronger one with a lower value.
      row(t('chart.imbalance'), wholeNumberField('imbalanceMultiple', 100, 10_000, '%')),
      checkboxRow(
        'imbalanceHighLight',
        t('chart.highlight'),
        colourPicker('buyImbalanceColor'),
        colourPicker('sellImbalanceColor'),
      ),
      checkboxRow('showImbalance', t('chart.imbalanceStack'), wholeNumberField('imbalanceSize', 1, 100)),
    ),
  ]
}
