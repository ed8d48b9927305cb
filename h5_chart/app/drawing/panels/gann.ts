/** Style panels of the Gann tools. */
import { _webChart_getRandomKey, primaryColor } from '../../../webchart/engine'
import { t } from '../../locales/translator'
import { DrawToolType as D } from '../../tables/drawTools'
import { choice, group, type Level, row, type StylePanel, ticked } from '../styleRows'
import { background, shown, sides } from './shared'

const ladder = [0, 0.25, 0.382, 0.5, 0.618, 0.75, 1]

/** The step after the largest one on the ladder; a step of another value starts it anew. */
export function nextStep(steps: readonly Level[]): number {
  if (steps.length === 0) return 0
  const largest = Math.max(...steps.map(({ val }) => Number(val)))
  return largest >= 1 ? 1 : (ladder[ladder.indexOf(largest) + 1] ?? 0)
}

function addStep(steps: readonly Level[]): Level[] {
  const line = { lineColor: primaryColor, lineWidth: 1, lineStyle: 1 }
  const added = { select: true, val: nextStep(steps), key: _webChart_getRandomKey(), ...line }
  return [...steps, added].sort((a, b) => Number(a.val) - Number(b.val))
}
const boxSteps = (path: string, name: string) =>
  ({ kind: 'levels', path, name, on: 'select', ratio: 'val', add: addStep }) as const

export const ganenBox: StylePanel = () => {
  const [left, right, top, , bottom] = sides()
  const places = { left, right, top, bottom }
  return [
    group(t('chart.appearance'), {
      kind: 'lists',
      lists: [boxSteps('priceSteps', t('chart.priceRatio')), boxSteps('timeSteps', t('chart.timeRatio'))],
    }),
    group(t('chart.tag'), ...Object.entries(places).map(([side, { label }]) => ticked(`labels.${side}.select`, label))),
    background('opacity'),
  ]
}

const labels = () => group(t('chart.tag'), row(undefined, choice('showLabel', shown())))

export const ganenAngleLine: StylePanel = () => [
  group(t('chart.appearance'), { kind: 'levels', path: 'steps', on: 'select', label: 'val' }),
  labels(),
  background('opacity'),
]

const squareLines = (path: string, name: string) =>
  ({ kind: 'levels', path, name, on: 'select', label: 'text' }) as const

export const ganenSquare: StylePanel = ({ type }) => [
  group(t('chart.appearance'), {
    kind: 'lists',
    lists: [
      squareLines('lines', t('chart.tool_line_horizontal')),
      squareLines('angles', t('chart.angleLine')),
      squareLines('circles', t('chart.circulararc')),
    ],
  }),
  ...(type === D.GANN_SQUARE_FIXED ? [] : [labels()]),
  background('opacity'),
]
