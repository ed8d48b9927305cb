/** Style panels of lines. */
import { t } from '../../locales/translator'
import { DrawToolType as D, drawToolLabel } from '../../tables/drawTools'
import { checkboxRow, group, lineRow, row, type StylePanel, select } from '../styleRows'

/**
 * For these types `lineStraight` labels the line row with the general text `chart.type_line` and
 * doesn't use the label of the tool.
 */
const patternTools: readonly number[] = [D.FORM_ABCD, D.FORM_THREE]

/**
 * The export name is the key under which `stylePanels.ts` finds this panel, so it must match the
 * panel name in the table of tools. The line row gets no path, which means that it edits the style
 * fields of the drawing itself.
 */
export const lineStraight: StylePanel = (drawing) => {
  const isPattern = patternTools.includes(drawing.type)
  // `drawToolLabel` may give no label, but `lineRow` requires a string, hence the fallback in the
  // return.
  const label = isPattern ? t('chart.type_line') : drawToolLabel(drawing)
  return [group(t('chart.appearance'), lineRow(label ?? ''))]
}

/**
 * For `LINE_ANGLE`, three conditions evaluate to `false` and `group` drops those rows, so the
 * second group has six rows, not nine. The position of the info is stored as a number from 1 to 4.
 */
export const lineOblique: StylePanel = (drawing) => {
  const isAngle = drawing.type === D.LINE_ANGLE
  return [
    group(
      t('chart.appearance'),
      lineRow(drawToolLabel(drawing) ?? ''),
      checkboxRow('extendLeft', t('chart.extendLeftLine')),
      checkboxRow('extendRight', t('chart.extendRightLine')),
      checkboxRow('showCenter', t('chart.centerPoint')),
      checkboxRow('priceLabel', t('chart.priceLabel')),
    ),
    group(
      t('chart.staticData'),
      checkboxRow('showPriceRange', t('chart.priceRange')),
      checkboxRow('showPercent', t('chart.percentageChange')),
      checkboxRow('showPoints', t('chart.pointsChange')),
      checkboxRow('showKLineRange', t('chart.kLineRange')),
      !isAngle && checkboxRow('showTimeRange', t('chart.timeDateRange')),
      !isAngle && checkboxRow('showDistance', t('chart.distance')),
      !isAngle && checkboxRow('showAngle', t('chart.angle')),
      checkboxRow('alwaysShowInfo', t('chart.alwayshowstaticMsg')),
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
}
