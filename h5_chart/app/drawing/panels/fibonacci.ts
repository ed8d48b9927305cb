/** Style panels of the Fibonacci tools. */
import { t } from '../../locales/translator'
import { DrawToolType as D } from '../../tables/chartObjects'
import { choice, group, type Level, line, row, type StylePanel, type StyleRow, ticked } from '../styleRows'
import { background } from './shared'

const addedLevel = (): Level => ({ selected: true, ratio: 1, lineColor: '#2962ff', lineWidth: 2, lineStyle: 1 })
const levels: StyleRow = { kind: 'levels', path: 'lineList', tick: 'selected', ratio: 'ratio', added: addedLevel }

export const fibonacciRetract: StylePanel = ({ type }) => {
  const isChannel = type === D.FIBONACCI_CHANNEL
  return [
    group(t('chart.appearance'), ...(isChannel ? [] : [line(t('chart.tendency'), 'tendency', 'showTendency')]), levels),
    group(
      t('chart.tag'),
      ticked('showRatio', t('chart.ratio')),
      ticked('showPrice', t('chart.price')),
      row(
        t('chart.position'),
        choice('textPosition', [
          { value: 1, label: t('chart.position_left') },
          { value: 2, label: t('chart.position_right') },
        ]),
      ),
    ),
    group(
      t('chart.extendMode'),
      ticked('extendLeft', t('chart.towardsLeft')),
      ticked('extendRight', t('chart.towardsRight')),
    ),
    background('fillAlpha', ...(isChannel ? [] : [ticked('overturn', t('chart.overturn'))])),
  ]
}
