/*
 * Checks the factory and the applied options, and how a saved style gets from a drawing into the
 * applied ones. The last test writes to the shared applied table, so the checks of its initial
 * values come before it.
 */
import { expect, test } from 'vitest'
import {
  type LevelLine,
  webChart_DrawToolOptions,
  webChart_DrawToolOptionsDefault,
  webChart_modifyDrawToolOption,
} from './drawToolOptions'
import { isDrawType, webChart_ToolType as T } from './toolTypes'

test('every drawing tool has default options', () => {
  const tools = Object.values(T).filter((type) => type > T.MAGIC && isDrawType({ type }))
  // Objects list integer keys in ascending order, so the tool types must ascend too, with
  // `SUPERPOSITION` last.
  expect(Object.keys(webChart_DrawToolOptionsDefault).map(Number)).toEqual([...tools, T.SUPERPOSITION])
})

test('the options for new drawings contain all default values, except those that JSON can’t represent', () => {
  expect(Object.keys(webChart_DrawToolOptions[T.ANCHORED_VWAP].dataRemember as object)).toEqual([
    'dataK',
    'data',
    'dataHold',
  ])
  expect(webChart_DrawToolOptions[T.IMAGE]).toEqual({ alpha: 100 })
  const arc = webChart_DrawToolOptions[T.FIBONACCI_ARC].lineList as LevelLine[]
  expect([arc.length, arc[0].ratio, arc[10].ratio]).toEqual([11, 0.236, 4.618])
})

test('saving a style keeps the look of a drawing, but not its lock, text and screen position', () => {
  const drawing = { lock: true, value: 'x', textColor: '#123456', absolutePoints: [{ x: 5, y: 5 }], name: 'tool_1' }
  const row = webChart_modifyDrawToolOption(T.ANCHORED_TEXT, drawing)
  expect(row).toBe(webChart_DrawToolOptions[T.ANCHORED_TEXT])
  expect(row).toMatchObject({ lock: false, value: '', textColor: '#123456', absolutePoints: [] })
  // Only fields that the tool's row already has are copied, which drops `name`.
  expect(row).not.toHaveProperty('name')
  expect(webChart_DrawToolOptionsDefault[T.ANCHORED_TEXT].textColor).not.toBe('#123456')

  const levels = [{ ratio: 0.5, selected: false }]
  webChart_modifyDrawToolOption(T.FIBONACCI_ARC, { lineList: levels })
  // Changing the array after saving proves that the row holds a deep copy, not the drawing's own
  // levels.
  levels[0].selected = true
  expect(webChart_DrawToolOptions[T.FIBONACCI_ARC].lineList).toEqual([{ ratio: 0.5, selected: false }])
})
