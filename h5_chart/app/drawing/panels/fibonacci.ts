/** Style panels of the Fibonacci tools. */
import { opacity_num } from '../../../webchart/engine'
import { t } from '../../locales/translator'
import { DrawToolType as D } from '../../tables/drawTools'
import { choice, group, type Level, line, row, type StylePanel, type StyleRow, ticked } from '../styleRows'
import { background, sides } from './shared'

const levels: StyleRow = {
  kind: 'levels',
  path: 'lineList',
  on: 'selected',
  ratio: 'ratio',
  add: (list) => [...list, { selected: true, ratio: 1, lineColor: '#2962ff', lineWidth: 2, lineStyle: 1 }],
}
const trend = () => line(t('chart.tendency'), 'tendency', 'showTendency')

export const fibonacciRetract: StylePanel = ({ type }) => {
  const isChannel = type === D.FIBONACCI_CHANNEL
  return [
    group(t('chart.appearance'), ...(isChannel ? [] : [trend()]), levels),
    group(
      t('chart.tag'),
      ticked('showRatio', t('chart.ratio')),
      ticked('showPrice', t('chart.price')),
      row(t('chart.position'), choice('textPosition', sides().slice(0, 2))),
    ),
    group(
      t('chart.extendMode'),
      ticked('extendLeft', t('chart.towardsLeft')),
      ticked('extendRight', t('chart.towardsRight')),
    ),
    background('fillAlpha', ...(isChannel ? [] : [ticked('overturn', t('chart.overturn'))])),
  ]
}

const zones: readonly number[] = [D.FIBONACCI_TIME, D.FIBONACCI_TREND_TIME]
const curved: readonly number[] = [D.FIBONACCI_WEDGE, D.FIBONACCI_CIRCLES]

export const fibonacciTime: StylePanel = ({ type }) => {
  const [left, right, top, middle, bottom] = sides()
  return [
    group(t('chart.appearance'), type === D.PITCHFAN ? line(t('chart.tendency'), 'tendency') : trend(), levels),
    ...(zones.includes(type)
      ? [
          group(
            t('chart.tag'),
            row(undefined, choice('textAlign', [left, middle, right])),
            row(undefined, choice('textPosition', [top, middle, bottom])),
          ),
        ]
      : []),
    background('fillAlpha'),
    ...(curved.includes(type) ? [group(t('chart.tag'), ticked('showHorizontalPosition', t('chart.tag')))] : []),
  ]
}

const green = [23, 199, 132].join(', ')
const addedAngle = (): Level => ({
  selected: true,
  value: 1,
  lineColor: `rgb(${green})`,
  lineWidth: 2,
  lineStyle: 1,
  fillColor: `rgba(${green}, ${opacity_num})`,
})
const angles = (path: string, name: string) =>
  ({
    kind: 'levels',
    path,
    name,
    on: 'selected',
    ratio: 'value',
    add: (list: readonly Level[]) => [...list, addedAngle()],
  }) as const

export const fibonacciAngles: StylePanel = () => [
  group(t('chart.appearance'), line(t('chart.grid'), 'grid', 'showGridLine'), {
    kind: 'lists',
    lists: [angles('priceLevels', t('chart.priceRatio')), angles('timeLevels', t('chart.timeRatio'))],
  }),
  group(
    t('chart.tag'),
    ...sides()
      .slice(0, 3)
      .map(({ label }, i) => ticked(`labelOptions.${i}.value`, label)),
    ticked('labelOptions.3.value', t('chart.position_bottom')),
  ),
  background('opacity', ticked('fanshou', t('chart.overturn'))),
]

export const fibonacciSpiral: StylePanel = () => [
  group(t('chart.lineStyle'), line(t('chart.noteLineColor'))),
  group(t('chart.directionRotation'), ticked('isClockwise', t('chart.counterclockwise'))),
]
