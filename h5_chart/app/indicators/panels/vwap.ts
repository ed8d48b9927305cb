/** The settings of the volume-weighted average price: from when it runs, its bands, and how they look. */
import { ApplyToList, PeriodList } from '../../../webchart/engine'
import { colour, dashes, group, row, select, ticked } from '../../drawing/styleRows'
import { t } from '../../locales/translator'
import { choicesOf } from '../translateOptions'
import type { IndicatorPanel } from './panel'

interface LabelledPart {
  readonly label: string
  readonly type: string
}

const digits = (text: string) => text.replace(/[^\d.]/g, '')
const wholeNumber = (text: string) => text.replace(/[^\d-]|(?!^)-/g, '')

export const profilesVWAP: IndicatorPanel = {
  option: ({ computedType }) => [
    group(
      t('chart.inputs'),
      row(t('chart.anchor_period'), select('periodMode', choicesOf(PeriodList))),
      row(t('chart.base_price'), select('applyTo', choicesOf(ApplyToList))),
      row(t('chart.deviation'), { kind: 'text', path: 'shift', clean: wholeNumber }),
      ticked('showPriceLabel', t('chart.priceLabel')),
    ),
    group(
      t('chart.bands_calculation_mode'),
      row(
        t('chart.bands_calculation'),
        select('computedType', [
          { value: 2, label: t('chart.StandardDeviation') },
          { value: 1, label: t('chart.Percentage') },
        ]),
      ),
      ...[0, 1, 2].map((i) =>
        ticked(`externLine.${i}.show`, `${t('chart.bands_multiplier')} #${i + 1}`, {
          kind: 'text',
          path: `externLine.${i}.value`,
          clean: digits,
          unit: computedType === 1 ? '%' : t('chart.multiple'),
        }),
      ),
    ),
  ],
  styleList: ({ lineList }) => {
    const parts: readonly LabelledPart[] = Array.isArray(lineList) ? lineList : []
    return [
      group(
        t('chart.style'),
        row(t('chart.VWAP'), colour('baseLine.lineColor'), dashes('baseLine.lineStyle')),
        // Three for each band.
        ...parts.map(({ label, type }, i) => {
          const path = `lineList.${i}`
          const controls = [colour(`${path}.lineColor`), ...(type === 'line' ? [dashes(`${path}.lineStyle`)] : [])]
          return ticked(`${path}.show`, `${t(label)} #${Math.floor(i / 3) + 1}`, ...controls)
        }),
      ),
    ]
  },
}
