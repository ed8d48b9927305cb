/** Style panels of the Gann tools. */
import { _webChart_getRandomKey, primaryColor } from '../../../webchart/engine'
import { t } from '../../locales/translator'
import { DrawToolType as D } from '../../tables/drawTools'
import { checkboxRow, group, type Level, optionButtons, row, type StylePanel } from '../styleRows'
import { backgroundGroup, visibilityOptions } from './shared'

/**
 * Must stay in ascending order and end with 1, because the next ratio is found by going one
 * position further.
 */
const gannRatios = [0, 0.25, 0.382, 0.5, 0.618, 0.75, 1]

/**
 * Returns the ratio of a new step: the next one in `gannRatios` after the largest step, but never more than 1. Returns
 * 0 if the largest step is below 1 and isn't in that list.
 */
export function nextStepRatio(steps: readonly Level[]): number {
  if (steps.length === 0) return 0
  // Converts the values first, as a ratio may be stored as text.
  const largestRatio = Math.max(...steps.map(({ val }) => Number(val)))
  // Comes before the search, so that the position after the found one is still inside the list.
  if (largestRatio >= 1) return 1
  const index = gannRatios.indexOf(largestRatio)
  // For a largest ratio of 0.382, the index is 2 and the result 0.5. A largest ratio of 0.3 isn't
  // found and gives 0.
  return index === -1 ? 0 : gannRatios[index + 1]
}

function withNewStep(steps: readonly Level[]): Level[] {
  const lineStyle = { lineColor: primaryColor, lineWidth: 1, lineStyle: 1 }
  const newStep = { select: true, val: nextStepRatio(steps), key: _webChart_getRandomKey(), ...lineStyle }
  // Sorts the new array, not the one passed in. The sorting matters when the new step isn't the
  // largest: after a single step of 0.3, the new step 0 comes first.
  return [...steps, newStep].sort((a, b) => Number(a.val) - Number(b.val))
}
const stepList = (path: string, name: string) =>
  ({ kind: 'levels', path, name, visibleField: 'select', ratioField: 'val', withNewLevel: withNewStep }) as const

/**
 * Price and time have separate lists of steps, so adding a step to one leaves the other alone.
 */
export const ganenBox: StylePanel = () => [
  group(t('chart.appearance'), {
    kind: 'lists',
    lists: [stepList('priceSteps', t('chart.priceRatio')), stepList('timeSteps', t('chart.timeRatio'))],
  }),
  group(
    t('chart.tag'),
    checkboxRow('labels.left.select', t('chart.position_left')),
    checkboxRow('labels.right.select', t('chart.position_right')),
    checkboxRow('labels.top.select', t('chart.position_top')),
    checkboxRow('labels.bottom.select', t('chart.position_bottom')),
  ),
  backgroundGroup('opacity'),
]

const labelGroup = () => group(t('chart.tag'), row(undefined, optionButtons('showLabel', visibilityOptions())))

/**
 * The steps are named by "val" as a label, not as an editable ratio, and the row has no function
 * for adding one.
 */
export const ganenAngleLine: StylePanel = () => [
  group(t('chart.appearance'), { kind: 'levels', path: 'steps', visibleField: 'select', labelField: 'val' }),
  labelGroup(),
  backgroundGroup('opacity'),
]

const lineList = (path: string, name: string) =>
  ({ kind: 'levels', path, name, visibleField: 'select', labelField: 'text' }) as const

/**
 * The fixed square has no choice for labels. Its condition gives false in place of the group.
 */
export const ganenSquare: StylePanel = ({ type }) => [
  group(t('chart.appearance'), {
    kind: 'lists',
    lists: [
      lineList('lines', t('chart.tool_line_horizontal')),
      lineList('angles', t('chart.angleLine')),
      lineList('circles', t('chart.circulararc')),
    ],
  }),
  type !== D.GANN_SQUARE_FIXED && labelGroup(),
  backgroundGroup('opacity'),
]
