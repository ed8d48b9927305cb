/** The settings of the volume-weighted average price: its anchor period, its bands, and the style of its lines. */
import { ApplyToList, PeriodList } from '../../../webchart/engine'
import { checkboxRow, colourPicker, dashPicker, group, row, select } from '../../drawing/styleRows'
import { t } from '../../locales/translator'
import { translateOptions } from '../translateOptions'
import type { IndicatorPanel } from './panel'

/**
 * The fields of a `lineList` entry that the style tab reads. `label` is a text key for `t`, not
 * the text to show.
 */
interface BandPart {
  readonly label: string
  readonly type: string
}

/**
 * Drops the minus too, so "-1.5" becomes "1.5".
 */
const sanitizeDecimal = (text: string) => text.replace(/[^\d.]/g, '')
/**
 * Keeps a minus only as the very first character typed: "-1-2" becomes "-12", and "1.5" becomes
 * "15".
 */
const sanitizeInteger = (text: string) => text.replace(/[^\d-]|(?!^)-/g, '')

export const profilesVWAP: IndicatorPanel = {
  // `computedType` selects the unit beside all three multipliers: "%" for 1, otherwise the text
  // for a multiple.
  option: ({ computedType }) => [
    group(
      t('chart.inputs'),
      row(t('chart.anchor_period'), select('periodMode', translateOptions(PeriodList))),
      row(t('chart.base_price'), select('applyTo', translateOptions(ApplyToList))),
      row(t('chart.deviation'), { kind: 'text', path: 'shift', sanitize: sanitizeInteger }),
      checkboxRow('showPriceLabel', t('chart.priceLabel')),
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
        checkboxRow(`externLine.${i}.show`, `${t('chart.bands_multiplier')} #${i + 1}`, {
          kind: 'text',
          path: `externLine.${i}.value`,
          sanitize: sanitizeDecimal,
          unit: computedType === 1 ? '%' : t('chart.multiple'),
        }),
      ),
    ),
  ],
  styleList: ({ lineList }) => {
    // Without a list, only the row of the VWAP line remains.
    const bandParts: readonly BandPart[] = Array.isArray(lineList) ? lineList : []
    return [
      group(
        t('chart.style'),
        row(t('chart.VWAP'), colourPicker('baseLine.lineColor'), dashPicker('baseLine.lineStyle')),
        // Each band has three parts: an upper line, a lower line, and the fill between them.
        ...bandParts.map(({ label, type }, i) => {
          // The index is part of the settings path, so filtering or sorting the parts before this
          // step would make rows edit the wrong entries.
          const path = `lineList.${i}`
          // Relies on the three parts of a band being adjacent: indexes 0 to 2 give #1, and index
          // 4 gives floor(4 / 3) + 1 = #2.
          const bandNumber = Math.floor(i / 3) + 1
          return checkboxRow(
            `${path}.show`,
            `${t(label)} #${bandNumber}`,
            colourPicker(`${path}.lineColor`),
            type === 'line' && dashPicker(`${path}.lineStyle`),
          )
        }),
      ),
    ]
  },
}
