/** The horizontal levels that a user adds to an indicator. */
import { type IndexLevelLine, webChart_LineType } from '../../webchart/engine'

export const maxLevels = 64

const colours = [
  '#979797',
  '#ff4d4f',
  '#ffa940',
  '#ffdf3d',
  '#a0d911',
  '#1bcf3b',
  '#13c2c2',
  '#1890ff',
  '#722ed1',
  '#f759ab',
  '#ff4d4f',
]

/**
 * Returns the initial value and style of a new level. `levelCount` is the number of levels before it. The desktop app
 * opens the same saved charts, and needs the fields `types` and `edit`.
 */
export const levelLineStyle = (levelCount: number): IndexLevelLine & { types: string[]; edit: true } => ({
  lineColor: colours[Math.min(levelCount, colours.length - 1)],
  lineStyle: webChart_LineType.SOLID,
  lineWidth: 1,
  value: '0.00',
  types: ['color', 'line', 'input'],
  edit: true,
})
