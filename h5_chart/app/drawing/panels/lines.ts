/** Style panels of the lines. */
import { t } from '../../locales/translator'
import { DrawToolType as D, drawToolLabel } from '../../tables/drawTools'
import { group, line, row, type StylePanel, select, ticked } from '../styleRows'

const patterns: readonly number[] = [D.FORM_ABCD, D.FORM_THREE]

export const lineStraight: StylePanel = (drawing) => [
  group(
    t('chart.appearance'),
    line(patterns.includes(drawing.type) ? t('chart.type_line') : (drawToolLabel(drawing) ?? '')),
  ),
]

export const lineOblique: StylePanel = (drawing) => [
  group(
    t('chart.appearance'),
    line(drawToolLabel(drawing) ?? ''),
    ticked('extendLeft', t('chart.extendLeftLine')),
    ticked('extendRight', t('chart.extendRightLine')),
    ticked('showCenter', t('chart.centerPoint')),
    ticked('priceLabel', t('chart.priceLabel')),
  ),
  group(
    t('chart.staticData'),
    ticked('showPriceRange', t('chart.priceRange')),
    ticked('showPercent', t('chart.percentageChange')),
    ticked('showPoints', t('chart.pointsChange')),
    ticked('showKLineRange', t('chart.kLineRange')),
    ...(drawing.type === D.LINE_ANGLE
      ? []
      : [
          ticked('showTimeRange', t('chart.timeDateRange')),
          ticked('showDistance', t('chart.distance')),
          ticked('showAngle', t('chart.angle')),
        ]),
    ticked('alwaysShowInfo', t('chart.alwayshowstaticMsg')),
    row(
      t('chart.infoPosition'),
      select('position', [
        { value: 1, label: t('chart.infoLeft') },
        { value: 2, label: t('chart.infoCentre') },
        { value: 3, label: t('chart.infoRight') },
        { value: 4, label: t('chart.auto') },
      ]),
    ),
  ),
]
