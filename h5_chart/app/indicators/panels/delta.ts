/** The settings of the volume delta (VD) and of the cumulative volume delta (CVD): their candles and their levels. */
import { checkboxRow, colourPicker, dashPicker, group, row, select, widthPicker } from '../../drawing/styleRows'
import { t } from '../../locales/translator'
import { normalizeLevel, sanitizeLevel } from '../numberInputs'
import type { IndicatorPanel } from './panel'

const anchorPeriods = [
  ['M1', 'chart.mouch_minu'],
  ['H1', 'chart.mouch_hour'],
  ['D1', 'chart.shortday'],
  ['W1', 'chart.mouch_week'],
  ['MN1', 'chart.mouch_month'],
] as const

export const profilesDelta: IndicatorPanel = {
  option: ({ name }) => [
    group(
      t('chart.inputs'),
      // Only the cumulative delta (CVD) has an anchor period. Its sum starts at 0 in each anchor period.
      ...(name === 'CVD'
        ? [
            row(
              t('chart.anchor_period'),
              select(
                'anchorPeriod',
                anchorPeriods.map(([value, label]) => ({ value, label: t(label, { x: 1 }) })),
              ),
            ),
          ]
        : []),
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
      ...(horizontals ?? []).map(({ label }, i) => {
        const path = `horizontals.${i}`
        return checkboxRow(
          `${path}.show`,
          t(label ?? ''),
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
      }),
    ),
  ],
}
