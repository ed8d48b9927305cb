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

/** The level that follows `count` others. Its last two fields are for the desktop, which opens the same saved charts. */
export const levelLineStyle = (count: number): IndexLevelLine & { types: string[]; edit: true } => ({
  lineColor: colours[Math.min(count, colours.length - 1)],
  lineStyle: webChart_LineType.SOLID,
  lineWidth: 1,
  value: '0.00',
  types: ['color', 'line', 'input'],
  edit: true,
})
