/** The style panels by name, and which tools each serves. A new tool's panel is a few lines in the file of its family. */
import { DrawToolType as D } from '../tables/chartObjects'
import { fibonacciRetract } from './panels/fibonacci'
import { lineOblique, lineStraight } from './panels/lines'
import type { StylePanel } from './styleRows'

const panels: readonly (readonly [panel: StylePanel, ...tools: readonly number[]])[] = [
  [
    lineStraight,
    D.LINE_HORIZONTAL,
    D.LINE_VERTICAL,
    D.LINE_CROSS,
    D.LINE_H_RAY,
    D.FORM_ABCD,
    D.FORM_THREE,
    D.CHANNEL_CIRCULATION,
    D.SINE_LINE,
    D.PATH,
    D.SHAPE_BROKEN_LINE,
    D.SHAPE_CURVE_LINE,
    D.SHAPE_DOUBLE_CURVE,
    D.LINE_FREEDOM,
    D.HIGHLIGHTER,
  ],
  [lineOblique, D.LINE_OBLIQUE, D.LINE_RAY, D.LINE_INFO, D.LINE_EXTENDED, D.LINE_ANGLE, D.ARROW],
  [fibonacciRetract, D.FIBONACCI_CALLBACK, D.FIBONACCI_EXTEND, D.FIBONACCI_CHANNEL],
]

export const stylePanelOf = (type: number): StylePanel | undefined =>
  panels.find(([, ...tools]) => tools.includes(type))?.[0]
