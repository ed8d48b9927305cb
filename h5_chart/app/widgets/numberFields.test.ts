/*
 * Simulates taps and typing in an input of class `num` and checks its selection, caret and text.
 * The import registers listeners on the document, so a fresh field per test and bubbling events
 * are enough. The selection is repeated in a later task, so the tap tests wait for one before they
 * read it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import './numberFields'

let field: HTMLInputElement
beforeEach(() => {
  field = Object.assign(document.createElement('input'), { className: 'num', value: '0.01' })
  document.body.append(field)
})
afterEach(() => field.remove())

/** Simulates a tap on an iPhone, which sets the caret after the click event. */
function tap(caret: number): void {
  // Must come before `focus()`, because a tap counts as the first one only if the field isn't
  // focused at mousedown.
  field.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
  field.focus()
  field.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  field.setSelectionRange(caret, caret)
}
const nextTask = () => new Promise((done) => setTimeout(done))
const selection = () => [field.selectionStart, field.selectionEnd]

test('the first tap into a field selects its number, and a second tap sets the caret', async () => {
  tap(2)
  await nextTask()
  expect(selection()).toEqual([0, 4])
  tap(1)
  await nextTask()
  expect(selection()).toEqual([1, 1])
})

test('the first tap into a field doesn’t select a number that the user types right afterwards', async () => {
  tap(2)
  // Setting the value moves the caret to its end, 1. The delayed selection is skipped, because the
  // text is no longer "0.01".
  field.value = '2'
  await nextTask()
  expect(selection()).toEqual([1, 1])
})

test('a typed comma becomes a decimal point, Arabic digits become 0 to 9, and a pasted comma stays', () => {
  const enter = (value: string, caret: number, data: string) => {
    field.value = value
    field.setSelectionRange(caret, caret)
    field.dispatchEvent(new InputEvent('input', { data, bubbles: true }))
    return [field.value, field.selectionStart]
  }
  expect(enter('155,', 4, ',')).toEqual(['155.', 4])
  expect(enter('155,829', 4, ',')).toEqual(['155.829', 4])
  expect(enter('155，829', 4, '，')).toEqual(['155.829', 4])
  expect(enter('1٢567', 2, '٢')).toEqual(['12567', 2])
  expect(enter('2,741', 5, '2,741')).toEqual(['2,741', 5])
})
