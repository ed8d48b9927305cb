/** Style panels of the Fibonacci tools. */
import { opacity_num } from '../../../webchart/engine'
import { t } from '../../locales/translator'
import { DrawToolType as D } from '../../tables/drawTools'
import {
  checkboxRow,
  group,
  type Level,
  lineRow,
  optionButtons,
  row,
  type StylePanel,
  type StyleRow,
} from '../styleRows'
import { backgroundGroup, sideOptions } from './shared'

/**
 * Shared by the panels below whose tools keep their levels in "lineList", with the ratio in
 * "ratio".
 */
const levelsRow: StyleRow = {
  kind: 'levels',
  path: 'lineList',
  visibleField: 'selected',
  ratioField: 'ratio',
  // Returns a new array and leaves the old one as it is. The new level goes to the end with the
  // ratio 1, without sorting.
  withNewLevel: (levels) => [...levels, { selected: true, ratio: 1, lineColor: '#2962ff', lineWidth: 2, lineStyle: 1 }],
}
const trendRow = () => lineRow(t('chart.tendency'), 'tendency', 'showTendency')

/**
 * A channel has neither the trend line nor the checkbox for reversing. For it, the conditions give
 * false in place of a row.
 */
export const fibonacciRetract: StylePanel = ({ type }) => {
  const isChannel = type === D.FIBONACCI_CHANNEL
  const { left, right } = sideOptions()
  return [
    group(t('chart.appearance'), !isChannel && trendRow(), levelsRow),
    group(
      t('chart.tag'),
      checkboxRow('showRatio', t('chart.ratio')),
      checkboxRow('showPrice', t('chart.price')),
      row(t('chart.position'), optionButtons('textPosition', [left, right])),
    ),
    group(
      t('chart.extendMode'),
      checkboxRow('extendLeft', t('chart.towardsLeft')),
      checkboxRow('extendRight', t('chart.towardsRight')),
    ),
    backgroundGroup('fillAlpha', !isChannel && checkboxRow('overturn', t('chart.overturn'))),
  ]
}

const timeTools: readonly number[] = [D.FIBONACCI_TIME, D.FIBONACCI_TREND_TIME]
const curvedTools: readonly number[] = [D.FIBONACCI_WEDGE, D.FIBONACCI_CIRCLES]

/**
 * Here "textAlign" is the horizontal side and "textPosition" the vertical one. In the panel above,
 * "textPosition" holds left or right, so the two meanings must not be mixed up.
 */
export const fibonacciTime: StylePanel = ({ type }) => {
  const { left, right, top, middle, bottom } = sideOptions()
  return [
    group(
      t('chart.appearance'),
      // The trend line of a pitch fan has no checkbox, because it is always visible.
      type === D.PITCHFAN ? lineRow(t('chart.tendency'), 'tendency') : trendRow(),
      levelsRow,
    ),
    timeTools.includes(type) &&
      group(
        t('chart.tag'),
        row(undefined, optionButtons('textAlign', [left, middle, right])),
        row(undefined, optionButtons('textPosition', [top, middle, bottom])),
      ),
    backgroundGroup('fillAlpha'),
    curvedTools.includes(type) && group(t('chart.tag'), checkboxRow('showHorizontalPosition', t('chart.tag'))),
  ]
}

/**
 * Gives "23, 199, 132", which fits into both rgb() and rgba(), so that the line and the fill of a
 * new level have the same green.
 */
const greenRgb = [23, 199, 132].join(', ')
/**
 * Creates a new object per call, so that editing one added level doesn't change another.
 */
const createAngleLevel = (): Level => ({
  selected: true,
  value: 1,
  lineColor: `rgb(${greenRgb})`,
  lineWidth: 2,
  lineStyle: 1,
  fillColor: `rgba(${greenRgb}, ${opacity_num})`,
})
/**
 * These levels keep their ratio in "value" instead of "ratio", so they can't use the row of the
 * other tools.
 */
const angleLevelsRow = (path: string, name: string) =>
  ({
    kind: 'levels',
    path,
    name,
    visibleField: 'selected',
    ratioField: 'value',
    withNewLevel: (levels: readonly Level[]) => [...levels, createAngleLevel()],
  }) as const

/**
 * The numbers in the label paths are positions in the "labelOptions" array, which therefore has to
 * keep the order left, right, top, bottom.
 */
export const fibonacciAngles: StylePanel = () => [
  group(t('chart.appearance'), lineRow(t('chart.grid'), 'grid', 'showGridLine'), {
    kind: 'lists',
    lists: [angleLevelsRow('priceLevels', t('chart.priceRatio')), angleLevelsRow('timeLevels', t('chart.timeRatio'))],
  }),
  group(
    t('chart.tag'),
    checkboxRow('labelOptions.0.value', t('chart.position_left')),
    checkboxRow('labelOptions.1.value', t('chart.position_right')),
    checkboxRow('labelOptions.2.value', t('chart.position_top')),
    checkboxRow('labelOptions.3.value', t('chart.position_bottom')),
  ),
  backgroundGroup('opacity', checkboxRow('fanshou', t('chart.overturn'))),
]

export const fibonacciSpiral: StylePanel = () => [
  group(t('chart.lineStyle'), lineRow(t('chart.noteLineColor'))),
  // The field has the wrong name: if it is true, the spiral turns counterclockwise.
  group(t('chart.directionRotation'), checkboxRow('isClockwise', t('chart.counterclockwise'))),
]
