/*
 * Checks, with real taps, typing and key events in a browser, how the text field of a text drawing
 * opens, saves, grows, moves and closes. Taps create a drawing and open a textarea over the chart.
 * Its input events write to the drawing's `value`, and the closing sends a save message that
 * `handleMessage` records. The chart, the undo history and the selection live in module-level
 * state, so each test gets a new panel and everything is cleared after it.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { webchart_history_center } from '../../history/log'
import { webChart_CreatePanelParam } from '../../panels/boxes'
import { webChart_SetCurrentToolType } from '../../panels/currentTool'
import '../../panels/undoObjects'
import { plotArea } from '../../paint/geometry'
import type { HitRect } from '../../paint/hit'
import { webChart_refresh_now } from '../../render/frameLoop'
import { _drawObjArray, engine, panelPointsMap } from '../../state/engine'
import { type MsgHandler, webChart_registerMsgHandler } from '../../state/messages'
import type { _PanelParam, DrawObj } from '../../state/records'
import { startChartPage } from '../../testing/chartPage'
import { clearCharts, makeBars } from '../../testing/fixtures'
import { tapAt } from '../../testing/touches'
import { webChart_DrawObjStatus, webChart_msgType } from '../../vocabulary/enumerations'
import { page } from '../../vocabulary/page'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import '../all'
import { removeEditText } from './textEditor'

let panel: _PanelParam
const handleMessage = vi.fn<MsgHandler>()
/**
 * Resolves in a later task, after the promise callbacks that are already queued.
 */
const nextTask = () => new Promise((done) => setTimeout(done))
const findField = () => document.querySelector<HTMLTextAreaElement>('.edit-div-layer')
const saveCount = () => handleMessage.mock.calls.filter(([type]) => type === webChart_msgType.TOOL_DRAW_CUD).length

beforeAll(() => {
  startChartPage()
  webChart_registerMsgHandler('test', handleMessage)
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // All keys but one are returned unchanged, so no texts of a real language are needed.
  page.t = (key) => (key === 'chart.type_text' ? 'Text' : key)
})
beforeEach(() => {
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' } })
  panelPointsMap.main = makeBars(500)
  webChart_refresh_now(panel)
})
afterEach(() => {
  // The field is closed first, while its drawing and panel still exist. Tests may have closed it
  // already, as another call does nothing more.
  removeEditText()
  clearCharts()
  webchart_history_center.cleanAll()
  // The engine outlives a test. A selection left here would change what the first tap of the next
  // test does.
  Object.assign(engine, { _curDrawingObj: null, _prevClickedDrawObjName: null, _prev_selected_drawobj: null })
})

/** Adds a drawing with a text by taps, and returns the drawing and the open text field. */
function addText(type: number = T.TEXT, x = 100, y = 100): { drawing: DrawObj; field: HTMLTextAreaElement } {
  webChart_SetCurrentToolType(type)
  tapAt(x, y)
  // A callout has two points, so it needs another tap before its field opens. From (280, 200), the
  // second point is at (340, 260).
  if (type === T.CALLOUT) tapAt(x + 60, y + 60)
  return { drawing: _drawObjArray.at(-1)!, field: findField()! }
}

// Each row has a way to close the editor and the status expected afterwards: only the tap
// elsewhere also deselects the drawing.
test.each([
  ['a tap on the chart', webChart_DrawObjStatus.normal, () => tapAt(250, 200)],
  [
    'the Escape key',
    webChart_DrawObjStatus.be_selected,
    () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' })),
  ],
  ['closing the keyboard', webChart_DrawObjStatus.be_selected, () => findField()!.blur()],
])(
  'the text editor is closed by %s, which saves the text once, without an undo step of its own',
  async (_name, status, closeEditor) => {
    const { drawing, field } = addText()
    expect(document.activeElement).toBe(field)
    await userEvent.type(field, 'Held twice')
    // Saves caused by the typing must arrive before `mockClear`, or they would be counted as saves
    // of the closing.
    await nextTask()
    expect(saveCount()).toBeGreaterThan(1)
    handleMessage.mockClear()
    closeEditor()
    // The editor is already closed here, and closing it again must not add a second save.
    removeEditText()
    await nextTask()
    expect([findField(), saveCount()]).toEqual([null, 1])
    expect(drawing).toMatchObject({ value: 'Held twice', isEditing: false, status })
    // One undo step removes the whole drawing instead of only emptying it, so the text belongs to
    // the step that created it. Redo must bring back the final text, too.
    webchart_history_center.cancel('main')
    expect(_drawObjArray).not.toContain(drawing)
    webchart_history_center.redo('main')
    expect(_drawObjArray.at(-1)).toMatchObject({ type: T.TEXT, value: 'Held twice' })
  },
)

test('a tap on a selected text opens the text editor again, with the caret at the end', async () => {
  const { drawing, field } = addText()
  await userEvent.type(field, 'Held')
  tapAt(250, 200)
  const { x, y } = drawing.points[0]
  // The first tap only selects the drawing, and the second one opens the editor.
  tapAt(x + 20, y + 10)
  expect(findField()).toBeNull()
  tapAt(x + 20, y + 10)
  expect(findField()).toMatchObject({ value: 'Held', selectionStart: 4 })
  // A touch in the text field neither closes the field nor drags the drawing.
  tapAt(x + 20, y + 10)
  expect([findField()?.value, engine._curEditDrawObj]).toEqual(['Held', null])
})

/**
 * Covers an empty text, wrapping, trailing spaces, empty lines, right-to-left script, text without
 * spaces, and emojis that consist of several joined characters.
 */
const texts = [
  '',
  'Held twice',
  'A resistance that has held since spring, on a falling volume: break-out or not?',
  'a  b   ',
  'line\n\nline\n',
  'قناة صاعدة منذ شهرين وما زالت قائمة حتى الآن',
  '支撑位在这里已经守住了两次，成交量正在下降',
  '👩‍👩‍👧🚀📈'.repeat(6),
]

test.each([T.TEXT, T.ANCHORED_TEXT, T.COMMENT, T.CALLOUT, T.SIGNPOST])(
  'the text field of tool %i shows any text without scrolling',
  (type) => {
    const { drawing, field } = addText(type)
    for (const text of texts) {
      field.value = text
      // Setting `value` from a script fires no event, so the editor has to be told.
      field.dispatchEvent(new InputEvent('input'))
      const { scrollWidth, clientWidth, scrollHeight, clientHeight } = field
      // The scroll size is never below the client size, so equal values mean that nothing
      // overflows. The text is included to identify it in a failure.
      expect([text, scrollWidth, scrollHeight]).toEqual([text, clientWidth, clientHeight])
      expect(drawing.value).toBe(text)
    }
  },
)

test('a text field near the border of the plot stays inside, and moves with the chart', () => {
  const { drawing, field } = addText(T.TEXT, 300, 240)
  const { t } = drawing.points[0]
  field.value = 'A resistance that has held since spring'
  field.dispatchEvent(new InputEvent('input'))
  const plot = field.parentElement!.getBoundingClientRect()
  const { right, bottom } = field.getBoundingClientRect()
  expect(right).toBeLessThanOrEqual(plot.right)
  expect(bottom).toBeLessThanOrEqual(plot.bottom)
  panel.xOffset -= 260
  webChart_refresh_now(panel)
  expect(field.getBoundingClientRect().right).toBeLessThan(right - 50)
  // Now the field is outside the panel. Its text isn't moved to a visible bar: it is only as far away from its original
  // bar as the field was moved to fit into the plot.
  panel.xOffset -= 600
  webChart_refresh_now(panel)
  removeEditText()
  // Counts 3,600,000 as one bar: a point whose `t` is 7,200,000 earlier has moved by 2 bars. The
  // result is positive for a move to the left.
  const movedBars = (Number(t) - Number(drawing.points[0].t)) / 3_600_000
  expect(movedBars * panel.wItem).toBeGreaterThan(0)
  // The chart has scrolled by 260 + 600 = 860 px, so a text that was moved to a visible bar would
  // exceed this limit.
  expect(movedBars * panel.wItem).toBeLessThan(300)
})

test.each([T.TEXT, T.ANCHORED_TEXT, T.COMMENT, T.CALLOUT])(
  'a text of tool %i stays completely visible after it was edited, and keeps its line breaks if the price axis gets wider',
  (type) => {
    const { drawing, field } = addText(type, 280, 200)
    field.value = 'A resistance that has held since spring'
    field.dispatchEvent(new InputEvent('input'))
    // Looks up the last hit shape at each call, because a repaint can record new ones.
    const boxOf = () => drawing.assistSelect.at(-1) as HitRect
    const plot = plotArea(panel)
    if (type === T.CALLOUT) expect(boxOf().x + boxOf().width).toBeLessThanOrEqual(plot.right)
    removeEditText()
    const { x, y, width, height } = boxOf()
    // The hit area of a text is a little larger than its box.
    expect(x + width).toBeLessThanOrEqual(plot.right + 16)
    expect(y + height).toBeLessThanOrEqual(plot.bottom + 16)
    panel.y_axis.width += 15
    webChart_refresh_now(panel)
    // The same height means the same number of lines. `styleForPanel` subtracts a constant 88 px
    // for the axis, so the 15 px added here don't change the maximum width.
    expect(boxOf().height).toBe(height)
  },
)

test('a saved chart can only set the style of its text, and no other CSS properties of the text field', () => {
  const { drawing, field } = addText(T.COMMENT)
  expect(getComputedStyle(field).borderRadius).toBe('20px 20px 20px 2px')
  // If these values were joined into a CSS text, the part after each semicolon would become a
  // declaration of its own.
  Object.assign(drawing, { textColor: 'red; position: fixed', fillColor: '#fff; width: 9999px' })
  webChart_refresh_now(panel)
  expect(getComputedStyle(field).position).toBe('absolute')
})
