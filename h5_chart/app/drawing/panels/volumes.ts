/** The style panel of the volume profiles. */
import { t } from '../../locales/translator'
import { DrawToolType as D } from '../../tables/drawTools'
import {
  colour,
  dashes,
  free,
  group,
  onlyWith,
  row,
  type StylePanel,
  select,
  ticked,
  wholeNumber,
  width,
} from '../styleRows'

const line = (name: string) =>
  ticked(
    `show${name}`,
    name,
    ...[colour, width, dashes].map((control, i) =>
      free(control(`${name.toLowerCase()}Line${['Color', 'Width', 'Style'][i]}`)),
    ),
  )

export const volumeProfile: StylePanel = ({ type, layout }) => {
  const byPrice = Number(layout) === 1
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
        t(byPrice ? 'chart.priceRace' : 'chart.rowCount'),
        wholeNumber('rowCount', 1, 3000, byPrice ? 'points' : undefined),
      ),
      row(t('chart.valueArea'), wholeNumber('volumnPoint', 0, 100)),
      ...(type === D.FIXED_RANGE_VOLUME_PROFILE ? [ticked('extendRight', t('chart.expendToRight'))] : []),
    ),
    group(
      t('chart.style'),
      ticked('showRow', t('chart.volumeDistributionChart')),
      ...onlyWith(
        'showRow',
        ticked('showNum', t('chart.inputNum'), colour('fontColor')),
        row(t('chart.areaWidth'), wholeNumber('width', 1, 100, '%')),
        row(
          t('chart.direction'),
          select('direction', [
            { value: 'left', label: t('chart.infoLeft') },
            { value: 'right', label: t('chart.infoRight') },
          ]),
        ),
        row(t('chart.valueArea'), colour('valueAreaColor')),
        row(t('chart.disValueArea'), colour('disValueAreaColor')),
      ),
      ...['VAH', 'VAL', 'POC'].map(line),
      row(t('chart.areaBgColor'), colour('bgFillColor')),
    ),
  ]
}
