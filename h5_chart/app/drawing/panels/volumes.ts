/** The style panel of the volume profiles. */
import { t } from '../../locales/translator'
import { DrawToolType as D } from '../../tables/drawTools'
import {
  checkboxRow,
  colourPicker,
  dashPicker,
  group,
  independentOfCheckbox,
  row,
  rowsRequiring,
  type StylePanel,
  select,
  wholeNumberField,
  widthPicker,
} from '../styleRows'

/** Creates the row for a line of the profile: an end of the value area (VAH, VAL), or the point of control (POC). */
function profileLineRow(name: string) {
  // Only the style settings use lower case: `VAH` gives `vahLineColor`, `vahLineWidth` and
  // `vahLineStyle`, but its checkbox is `showVAH`.
  const path = `${name.toLowerCase()}Line`
  // The wrappers let the user style a line while it is hidden. Without them, the three pickers
  // would be disabled whenever the checkbox is off.
  return checkboxRow(
    `show${name}`,
    name,
    independentOfCheckbox(colourPicker(`${path}Color`)),
    independentOfCheckbox(widthPicker(`${path}Width`)),
    independentOfCheckbox(dashPicker(`${path}Style`)),
  )
}

/**
 * The rows within `rowsRequiring` are disabled while `showRow` is off. The one for `showNum` also
 * has its own checkbox, so its colour picker depends on both settings. The lines of the profile
 * and the background colour come after that call and stay enabled.
 */
export const volumeProfile: StylePanel = ({ type, layout }) => {
  // The conversion accepts the layout as a number or as text. A missing layout becomes `NaN` and
  // counts as the layout by row.
  const isByPrice = Number(layout) === 1
  // Both layouts edit the same setting, `rowCount`, with the same limits of 1 to 3000. Changing
  // the layout changes only the label and the unit, not the number: 24 stays 24, shown first as a
  // row count and then in points.
  return [
    group(
      t('chart.inputs'),
      row(
        t('chart.common_side_layout'),
        select('layout', [
          { value: 0, label: t('chart.sortByRow') },
          { value: 1, label: t('chart.sortByPrice') },
        ]),
      ),
      row(
        t(isByPrice ? 'chart.priceRace' : 'chart.rowCount'),
        wholeNumberField('rowCount', 1, 3000, isByPrice ? 'points' : undefined),
      ),
      row(t('chart.valueArea'), wholeNumberField('volumnPoint', 0, 100)),
      type === D.FIXED_RANGE_VOLUME_PROFILE && checkboxRow('extendRight', t('chart.expendToRight')),
    ),
    group(
      t('chart.style'),
      checkboxRow('showRow', t('chart.volumeDistributionChart')),
      ...rowsRequiring(
        'showRow',
        checkboxRow('showNum', t('chart.inputNum'), colourPicker('fontColor')),
        row(t('chart.areaWidth'), wholeNumberField('width', 1, 100, '%')),
        row(
          t('chart.direction'),
          select('direction', [
            { value: 'left', label: t('chart.infoLeft') },
            { value: 'right', label: t('chart.infoRight') },
          ]),
        ),
        row(t('chart.valueArea'), colourPicker('valueAreaColor')),
        row(t('chart.disValueArea'), colourPicker('disValueAreaColor')),
      ),
      profileLineRow('VAH'),
      profileLineRow('VAL'),
      profileLineRow('POC'),
      row(t('chart.areaBgColor'), colourPicker('bgFillColor')),
    ),
  ]
}
