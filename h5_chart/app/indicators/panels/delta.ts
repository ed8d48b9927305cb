/** The settings of the volume delta (VD) and of the cumulative volume delta (CVD): their candles and their levels. */
import { checkboxRow, colourPicker, dashPicker, group, row, select, widthPicker } from '../../drawing/styleRows'
import { t } from '../../locales/translator'
import { normalizeLevel, sanitizeLevel } from '../numberInputs'
import type { IndicatorPanel } from './panel'

const anchorPeriods = () => [
  { value: 'M1', label: t('chart.mouch_minu', { x: 1 }) },
  { value: 'H1', label: t('chart.mouch_hour', { x: 1 }) },
  { value: 'D1', label: t('chart.shortday', { x: 1 }) },
  { value: 'W1', label: t('chart.mouch_week', { x: 1 }) },
  { value: 'MN1', label: t('chart.mouch_month', { x: 1 }) },
]

/** Creates the row of a horizontal level. `path` is the path of its record in the settings. */
const levelRow = (path: string, label: string, decimals: number) =>
  checkboxRow(
    `${path}.show`,
    label,
    colourPicker(`${path}.lineColor`),
    widthPicker(`${path}.lineWidth`),
    dashPicker(`${path}.lineStyle`),
    {
      kind: 'text',
      path: `${path}.value`,
      sanitize: (text) => sanitizeLevel(text, decimals),
      normalize: (text) => normalizeLevel(text, decimals),
    },
  )

export const profilesDelta: IndicatorPanel = {
  option: ({ name }) => [
    group(
      t('chart.inputs'),
      // Only the cumulative delta (CVD) has an anchor period. Its sum starts at 0 in each anchor period.
      name === 'CVD' && row(t('chart.anchor_period'), select('anchorPeriod', anchorPeriods())),
      checkboxRow('volumeDelta', 'Volume Delta'),
    ),
    group(
      t('chart.style'),
      row(t('chart.mainColorUpper'), colourPicker('bodyColorRice')),
      row(t('chart.mainColorDown'), colourPicker('bodyColorFail')),
      row(t('chart.mainLineUpper'), colourPicker('lineColorRice')),
      row(t('chart.mainLineDown'), colourPicker('lineColorFail')),
      row(t('chart.borderColorUpper'), colourPicker('borderColorRice')),
      row(t('chart.borderColorDown'), colourPicker('borderColorFail')),
    ),
  ],
  horizontals: ({ horizontals }, decimals) => [
    group(
      t('chart.horizontalPosition'),
      ...(horizontals ?? []).map(({ label }, i) => levelRow(`horizontals.${i}`, t(label ?? ''), decimals)),
    ),
  ],
}
