/*
 * Drives the settings sheet and the functions behind it against a real drawing on the chart panel
 * "main". Tests of the sheet put a drawing on that panel, open the sheet, click buttons or type
 * into fields found by their labels, and then compare the drawing with a state taken earlier. Undo
 * and redo go through the history of the same panel, which is how the tests count undo steps.
 * Other tests call the functions for prices, risk, opacity and templates directly, without a
 * sheet. Panels, drawings and sheets are shared by the whole page, so they are cleared after each
 * test.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import {
  _drawObjArray,
  createNewDrawingObj,
  type DrawObj,
  panelPointsMap,
  webChart_ToolType as T,
  undoableState,
  webChart_CreatePanelParam,
  webChart_DrawToolOptions,
  webChart_GetPanelParamByName,
  webChart_OperateHabit,
  webchart_history_center,
} from '../../webchart/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts, makeBars } from '../../webchart/testing/fixtures'
import '../app.css'
import { closeToast, toastShownAt } from '../host/uiKit'
import { clearSheets, openSettings, sheetButton } from '../testing/settingSheet'
import { applyDrawObjectProperty, setDrawingOpacity } from './drawingChange'
import drawingSetting from './drawingSetting.vue'
import { type TemplateEntry, useDrawTemplates } from './drawTemplates'
import { nextStepRatio } from './panels/gann'
import { applyTypedValue, sanitizeAmount, switchRiskMode } from './positionInputs'
import { roundPriceText, sanitizePriceText } from './priceText'

beforeAll(() => {
  startChartPage()
})
// A new store for each test keeps state of one test from reaching the next.
beforeEach(() => setActivePinia(createPinia()))
afterEach(() => {
  clearSheets()
  clearCharts()
})

/**
 * Puts a drawing on the panel "main", the name by which the tests later find the panel and its
 * history. The drawing gets three points whatever its tool needs, at the bars 40, 30 and 20, so
 * their times run backwards.
 */
function addDrawing(type: number): DrawObj {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  // The bars must be there before the points, which take their times from them. The highest index
  // used is 40.
  panelPointsMap.main = makeBars(50)
  const points = [40, 30, 20].map((xIdx) => ({
    x: 100,
    y: 50,
    t: panelPointsMap.main[xIdx].t,
    xIdx,
    yPrice: 100,
    ing: 0,
  }))
  const drawing = Object.assign(createNewDrawingObj(type, panel), { points })
  _drawObjArray.push(drawing)
  return drawing
}

const open = (data: DrawObj) => openSettings(drawingSetting, data)

/**
 * Pairs of name and number: the name fills the test title, and the number selects the tool.
 */
const tools = Object.entries(T).filter(
  ([name, type]) => type >= T.HORIZONTAL_LINE && type <= T.ICON && name !== 'PROJECTION',
)

test.each(tools)(
  'in the settings sheet of %s, "Close" discards a change, and "Save" keeps it as one undo step',
  async (_, type) => {
    const drawing = addDrawing(type)
    // Set before the state is saved, so that it belongs to the state that "Close" and undo have to
    // restore.
    if (type === T.ICON) drawing.draw_icon_bigType = 3
    const savedState = undoableState(drawing)
    // A picture has an opacity instead of a colour.
    const [changeSetting, changedText] =
      type === T.IMAGE ? [() => typeInto('Transparency', '42'), '"alpha":42'] : [chooseColour, '#4caf50']
    await open(drawing)
    // Keys of translations start with "chart.", so this finds a label that shows its key instead
    // of a text.
    expect(document.querySelector('.van-popup')?.textContent).not.toContain('chart.')
    await changeSetting()
    // The drawing changes while the sheet is still open. "Close" therefore has to put the old
    // values back, not just skip saving.
    expect(JSON.stringify(drawing)).toContain(changedText)
    sheetButton('Close').click()
    await nextTick()
    expect(undoableState(drawing)).toEqual(savedState)

    await open(drawing)
    await changeSetting()
    sheetButton('Save').click()
    await nextTick()
    expect(JSON.stringify(drawing)).toContain(changedText)
    // "Save" also writes the change to the options of the tool, beyond this one drawing.
    expect(JSON.stringify(webChart_DrawToolOptions[type])).toContain(changedText)
    // A single undo must lead back to the saved state. If "Save" recorded two steps, half of the
    // change would remain here.
    webchart_history_center.cancel('main')
    expect(undoableState(drawing)).toEqual(savedState)
    webchart_history_center.redo('main')
    expect(JSON.stringify(drawing)).toContain(changedText)
  },
)

/**
 * Opens the first colour picker and clicks a swatch. The picker needs two ticks before its
 * swatches can be found. The drawing stores the colour with an opacity, as "#4caf50ff", so callers
 * look for "#4caf50" as a part of the text.
 */
async function chooseColour(): Promise<void> {
  sheetButton('Customize').click()
  await nextTick()
  await nextTick()
  sheetButton('#4caf50').click()
  await nextTick()
}
/**
 * Sends the events that a browser sends when a user types and leaves the field, with a tick after
 * each so that Vue can update the field in between. If several fields have the label, the first
 * one is used. An unknown label makes the test fail with an error.
 */
async function typeInto(label: string, text: string): Promise<void> {
  const field = document.querySelector<HTMLInputElement>(`input[aria-label="${label}"]`)!
  field.value = text
  for (const type of ['input', 'change', 'blur']) {
    field.dispatchEvent(new Event(type))
    await nextTick()
  }
}

test('dragging a colour in the edit toolbar causes one redraw per frame, and one undo step', () => {
  const drawing = addDrawing(T.SLASH)
  // A canvas returns the same context object for each call with the same type, so the spy also
  // sees the calls made by the chart.
  const ctx = webChart_GetPanelParamByName('main')!.offscreenCanvas.getContext('2d')!
  const clearRect = vi.spyOn(ctx, 'clearRect')
  const initialColour = drawing.lineColor
  applyDrawObjectProperty(drawing, 'lineColor', '#111111ff')
  // Counts the calls after the first change. The two changes below follow without a pause, so no
  // new frame can start between them and the count must stay the same.
  const callsPerRedraw = clearRect.mock.calls.length
  for (const colour of ['#222222ff', '#333333ff']) applyDrawObjectProperty(drawing, 'lineColor', colour)
  expect(clearRect).toHaveBeenCalledTimes(callsPerRedraw)
  // One undo goes back past all three colours to the initial one, and one redo returns to the
  // last, "#333333ff".
  webchart_history_center.cancel('main')
  expect(drawing.lineColor).toBe(initialColour)
  webchart_history_center.redo('main')
  expect(drawing.lineColor).toBe('#333333ff')
})

// The pattern for D1 also checks that no time follows the date. That date has to come from the
// third point, because the test moves the other two to June.
test.each([
  { period: 'H1', candleTime: 'Start Time', times: /2023\/06\/05 02:00.*2024\/06\/03 02:00/ },
  { period: 'H1', candleTime: 'End Time', times: /2023\/06\/05 03:00/ },
  { period: 'D1', candleTime: 'Start Time', times: /2024\/01\/10(?! )/ },
])(
  'on $period with "$candleTime", the settings sheet shows the times of points as on the time axis, even if they are months away',
  async ({ period, candleTime, times }) => {
    webChart_OperateHabit.kLineTime = candleTime === 'End Time' ? 2 : 1
    // The setting is global, so it is put back even if an expectation fails.
    onTestFinished(() => {
      webChart_OperateHabit.kLineTime = 1
    })
    const drawing = addDrawing(T.SLASH)
    const panel = webChart_GetPanelParamByName('main')!
    // The offset of -10 hours decides the time for H1: 12:00 UTC is shown as 02:00, or as 03:00
    // for the end of the one-hour candle. The time zone set below would give 00:00 on the next
    // day.
    Object.assign(panel, { period, cur_utc: -10 })
    panel.trading_session.timezone = 'Pacific/Auckland'
    // Months count from 0 in Date.UTC, so 5 is June.
    Object.assign(drawing.points[0], { t: Date.UTC(2023, 5, 5, 12) })
    Object.assign(drawing.points[1], { t: Date.UTC(2024, 5, 3, 12) })
    await open(drawing)
    sheetButton('Coordinates').click()
    await nextTick()
    expect(document.querySelector('.van-popup')?.textContent).toMatch(times)
  },
)

test('changing the opacity of a drawing with several colours keeps the colour of each line', () => {
  const drawing = addDrawing(T.FIBONACCI_RETRACEMENT_LEVELS)
  const getColours = (): string[] => drawing.lineList.map(({ lineColor }: { lineColor: string }) => lineColor)
  const initialColours = getColours()
  // With fewer colours, the test couldn't tell kept colours from one colour applied to all lines.
  expect(new Set(initialColours).size).toBeGreaterThan(3)
  setDrawingOpacity(drawing, 50)
  // The first seven characters are "#" and the six colour digits. An opacity of 50% is 127.5 of
  // 255, rounded to 128, which is 80 in hexadecimal.
  expect(getColours()).toEqual(initialColours.map((colour) => `${colour.slice(0, 7)}80`))
  expect(drawing.lineColor).toBe('multiple')
  webchart_history_center.cancel('main')
  expect(getColours()).toEqual(initialColours)
})

test('changing the colour of a note also changes the colour of its pin', () => {
  const drawing = addDrawing(T.NOTE)
  // Gives the pin a colour of its own, to show that undo restores this one and doesn't copy the
  // colour of the line.
  drawing.iconColor = '#0000ffff'
  applyDrawObjectProperty(drawing, 'lineColor', '#111111ff')
  expect(drawing.iconColor).toBe('#111111ff')
  webchart_history_center.cancel('main')
  expect(drawing.iconColor).toBe('#0000ffff')
})

test('the ratio of a level stays the same if the typed text is not a number', async () => {
  const drawing = addDrawing(T.FIBONACCI_RETRACEMENT_LEVELS)
  await open(drawing)
  // Reads both the field and the drawing, because a rejected text must leave neither of them
  // changed.
  const getRatio = () => [
    document.querySelector<HTMLInputElement>('input[aria-label="Ratio"]')?.value,
    String(drawing.lineList[0].ratio),
  ]
  const initialRatio = getRatio()
  // Each text fails in its own way: Number gives NaN for "abc", Infinity for "1e999", and 0 for
  // the empty text, which would pass as a valid ratio.
  for (const text of ['abc', '1e999', '']) {
    await typeInto('Ratio', text)
    expect(getRatio()).toEqual(initialRatio)
  }
  await typeInto('Ratio', '-0.5')
  expect(getRatio()).toEqual(['-0.5', '-0.5'])
})

test('the colour of a pitchfork is set to "multiple" if its levels have different colours', async () => {
  const drawing = addDrawing(T.SCHIFF_PITCHFORK)
  await open(drawing)
  // Waiting at the end matters for the next call: while the old picker is still closing, its
  // swatch would be found instead of the one in the new picker.
  const chooseColourIn = async (picker: Element, colour: string) => {
    ;(picker as HTMLElement).click()
    await nextTick()
    await nextTick()
    sheetButton(colour).click()
    // Waits until the sheet of the colour picker has disappeared.
    await expect.poll(() => sheetButton(colour)).toBeUndefined()
  }
  const pickers = [...document.querySelectorAll('.van-popup [aria-label="Customize"]:not(:disabled)')]
  // The last picker colours all levels at once, so one distinct colour remains among the steps.
  // The second picker then changes a single level, and the common colour becomes "multiple".
  await chooseColourIn(pickers.at(-1)!, '#4caf50')
  expect([
    drawing.lineColor,
    new Set(drawing.steps.map(({ lineColor }: { lineColor: string }) => lineColor)).size,
  ]).toEqual(['#4caf50ff', 1])
  await chooseColourIn(pickers[1], '#f44336')
  expect(drawing.lineColor).toBe('multiple')
})

test('a new step in a Gann box gets the next ratio', () => {
  const nextRatioAfter = (...values: number[]) => nextStepRatio(values.map((val) => ({ val })))
  expect([nextRatioAfter(), nextRatioAfter(0, 0.25, 0.382), nextRatioAfter(0.3), nextRatioAfter(0, 1)]).toEqual([
    0, 0.5, 0, 1,
  ])
})

// Columns: tool, edited field, typed text, expected fields, expected prices of the points. With
// two decimals a tick is 0.01, so 150 ticks above 100 give 101.50. A target of 99 in a long
// position is on the wrong side and ends one tick above the entry, at 100.01. An entry of 101.5 in
// a short position stops one tick below its stop, at 100.99, which leaves 199 ticks to the target
// at 99.
test.each([
  [T.LONG_POSITION, 'profitTicks', '150', { profitPrice: '101.50' }, [100, 100, 101.5, 99]],
  [T.LONG_POSITION, 'profitPrice', '99', { profitPrice: '100.01', profitTicks: 1 }, [100, 100, 100.01, 99]],
  [T.LONG_POSITION, 'stopPrice', '100', { stopPrice: '99.99', stopTicks: 1 }, [100, 100, 101, 99.99]],
  [
    T.SHORT_POSITION,
    'entryPrice',
    '101.5',
    { entryPrice: '100.99', profitTicks: 199, stopTicks: 1 },
    [100.99, 100.99, 101, 99],
  ],
  [T.LONG_POSITION, 'risk', '0', { risk: '0.00' }, [100, 100, 101, 99]],
  [T.LONG_POSITION, 'risk', sanitizeAmount('.5'), { risk: '0.50' }, [100, 100, 101, 99]],
  [T.LONG_POSITION, 'acountSize', '1.2.3', { acountSize: 1000 }, [100, 100, 101, 99]],
  // The user typed "25,000". The field has replaced the comma by a point.
  [T.LONG_POSITION, 'acountSize', '25.000', { acountSize: 25_000 }, [100, 100, 101, 99]],
  [T.LONG_POSITION, 'profitPrice', '102.125', { profitPrice: '102.13' }, [100, 100, 102.13, 99]],
] as const)(
  'in a position (tool %i), setting %s to %s keeps target and stop on their sides of the entry price',
  (type, field, typed, expectedFields, expectedPointPrices) => {
    const isLong = type === T.LONG_POSITION
    const prices = {
      entryPrice: '100.00',
      profitPrice: isLong ? '101.00' : '99.00',
      stopPrice: isLong ? '99.00' : '101.00',
    }
    // The first two points hold the entry price, the third the upper price and the fourth the
    // lower. In a long position these are target and stop, in a short one stop and target.
    const points = [100, 100, 101, 99].map((yPrice) => ({ yPrice }))
    const position = Object.assign(createNewDrawingObj(type), { ...prices, points, acountSize: 1000, risk: 25 })
    applyTypedValue(position, field, typed, 2)
    expect(position).toMatchObject(expectedFields)
    expect(position.points.map(({ yPrice }) => yPrice)).toEqual(expectedPointPrices)
  },
)

test('a typed risk of "1.500" means 1500, except if the risk is a percentage, or if prices have three decimals', () => {
  const position = createNewDrawingObj(T.LONG_POSITION)
  // Mode 1 is a percentage and mode 2 an amount. A point before three digits separates thousands
  // only in an amount whose prices don't have three decimals themselves: "1.500" becomes 1500.00,
  // but "14.330" stays 14.33.
  const applyRisk = (riskMode: number, typed: string, decimals: number) => {
    Object.assign(position, { riskMode, points: [] })
    applyTypedValue(position, 'risk', typed, decimals)
    return position.risk
  }
  expect([applyRisk(1, '1.125', 2), applyRisk(2, '1.500', 2), applyRisk(2, '14.330', 3)]).toEqual([
    '1.13',
    '1500.00',
    '14.33',
  ])
})

test('switching between percent and amount keeps the size of the risk', () => {
  // 2.5% of 5000 is 125, and 125 of 5000 is 2.5% again. Choosing mode 2 twice must not convert the
  // 125 a second time.
  const position = Object.assign(createNewDrawingObj(T.LONG_POSITION), { acountSize: 5000, risk: '2.50', riskMode: 1 })
  // The third entry chooses the current mode again.
  for (const [mode, risk] of [
    [1, 2.5],
    [2, 125],
    [2, 125],
    [1, 2.5],
  ]) {
    switchRiskMode(position, mode, 2)
    expect([position.riskMode, Number(position.risk)]).toEqual([mode, risk])
  }
})

test('a number field shows the stored value after each input, even if the input changes nothing', async () => {
  const drawing = addDrawing(T.LINEAR_REGRESSION_CHANNEL)
  await open(drawing)
  // Returns what the field shows after the change event, which can differ from the typed text.
  const typeText = async (field: HTMLInputElement, text: string) => {
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
    field.dispatchEvent(new Event('change'))
    await nextTick()
    return field.value
  }
  const getFields = () => [...document.querySelectorAll<HTMLInputElement>('.van-popup input.num')]
  const [upperDeviation] = getFields()
  // Many keypads have a comma instead of a point, and Arabic keypads have digits of their own.
  expect(await typeText(upperDeviation, '١٫٥')).toBe('1.5')
  // All three end at 1.23: the comma becomes a point, the third decimal is cut off, and a lone
  // minus is no number, so the stored value returns.
  for (const typed of ['1,23', '1.234', '-']) expect(await typeText(upperDeviation, typed)).toBe('1.23')
  expect(drawing.topOffset.val).toBe('1.23')
  sheetButton('Coordinates').click()
  await nextTick()
  // The last number field under "Coordinates" is the price of the last point, as the check of the
  // drawing below confirms.
  const priceField = getFields().at(-1)!
  const pasted = ['2,741.50', '2.741,50', '2741,5', '2 741.5']
  // Typing "1" first changes the stored price, so that 2741.50 can't simply be left over from the
  // text before.
  for (const text of pasted)
    expect([await typeText(priceField, '1'), await typeText(priceField, text)], text).toEqual(['1.00', '2741.50'])
  // These texts are ambiguous or no single price. For example, "2,741" could mean 2741 or 2.741.
  // The stored price stays.
  for (const text of ['2,741', '2741.50 – 2750', '1.234.567', 'Rp1.234.567', '12.03.2026', '.'])
    expect(await typeText(priceField, text), text).toBe('2741.50')
  expect(drawing.points.at(-1)?.yPrice).toBe('2741.50')
  /** Types a text character by character. Each character is added to the text that the field shows. */
  const typeCharacters = async (text: string) => {
    priceField.value = ''
    for (const character of text) {
      priceField.value += character
      priceField.dispatchEvent(new Event('input'))
      await nextTick()
    }
    return typeText(priceField, priceField.value)
  }
  // Pasting a text and typing it must give the same price. A further point is ignored, so "1.2.3"
  // becomes 1.23.
  for (const [text, expected] of [
    ['1.2.3', '1.23'],
    ['12.5.', '12.50'],
    ['155.829.', '155.83'],
    ['.65', '0.65'],
  ])
    expect([await typeText(priceField, text), await typeCharacters(text)], text).toEqual([expected, expected])
  // 0.65 is the price left by the last pair above. The text is refused as a whole instead of being
  // cut to 1.23.
  expect(await typeCharacters('1.234.567')).toBe('0.65')
  // The user deletes the digits before the point, to type others. The field must not add a zero.
  priceField.value = '.39'
  // Sends no change event. The zero in front of the point is added when the input is finished, as
  // ".65" shows above.
  priceField.dispatchEvent(new Event('input'))
  await nextTick()
  expect(priceField.value).toBe('.39')
  sheetButton('Visibility').click()
  await nextTick()
  // Skips four number fields. The next two are the minimum and maximum of the entry checked at the
  // end.
  const [, maxHours] = getFields().slice(4)
  // Hours are limited to the range from 1 to 24.
  expect([await typeText(maxHours, '100'), await typeText(maxHours, '0'), await typeText(maxHours, '12')]).toEqual([
    '24',
    '1',
    '12',
  ])
  expect(drawing.periodList[3]).toMatchObject({ min: 1, max: 12 })
})

test.each([
  ['1.005', 2, '1.01'],
  ['1.999', 2, '2.00'],
  ['1.05', 0, '1'],
  ['-2.5', 0, '-3'],
  ['99999999999', 1, '999999999.0'],
  ['', 2, undefined],
  ['-', 2, undefined],
])('the typed price "%s", rounded to %i decimals, is %s', (typed, decimals, price) => {
  expect(roundPriceText(typed, decimals)).toBe(price)
})

test('a price field accepts only digits, one point and a minus at the start', () => {
  // A point at the start stays as typed, without a zero added, so that the user can still put
  // digits before it.
  expect(['-1-2.3.4x', '.5', '007', '0.7'].map(sanitizePriceText)).toEqual(['-12.34', '.5', '07', '0.7'])
})

/** Chooses an entry of a drawing's template menu. */
function chooseTemplate(entry: TemplateEntry, drawing: DrawObj): void {
  // The composable is called within the setup of a small app, so that it runs inside a component
  // as it does in the real menu. The component renders nothing.
  const menu = createApp({
    setup() {
      useDrawTemplates(() => drawing).drawTempChange(entry, drawing)
      return () => null
    },
  })
  menu.use(createPinia()).mount(document.createElement('div'))
  menu.unmount()
}

// The first text isn't valid JSON. The other two can be parsed, but aren't objects with style
// fields.
test.each([['{"lineColor'], ['null'], ['"red"']])(
  'a template with the content %s changes nothing and shows an error',
  async (content) => {
    const drawing = addDrawing(T.SLASH)
    const initialState = undoableState(drawing)
    // Taken before the template is chosen, so that the time of the toast proves that this case has
    // shown it.
    const start = performance.now()
    chooseTemplate({ id: 1, name: 'Mine', type: T.SLASH, content }, drawing)
    expect(undoableState(drawing)).toEqual(initialState)
    await expect.poll(() => document.querySelector('.van-toast')?.textContent).toBe('Operation failed')
    expect(toastShownAt, 'notices wait for the toast').toBeGreaterThanOrEqual(start)
    await closeToast(true)
  },
)

const positionFields = {
  lotSize: '0.5',
  entryPrice: '100.00',
  profitPrice: '101.00',
  stopPrice: '99.00',
  profitTicks: 100,
  stopTicks: 100,
}
const iconFields = {
  draw_icon_bigType: 2,
  draw_icon_key: 'smile',
  draw_icon_canChangeColor: 0,
  draw_icon_key_id: 'icon_1',
}

// Each row has content, which must survive any template, and style, which a template may replace.
test.each<[name: string, type: number, content: object, style: object]>([
  ['the prices, points and lots of a long position', T.LONG_POSITION, positionFields, { acountSize: 5000, risk: 2 }],
  ['the prices, points and lots of a short position', T.SHORT_POSITION, positionFields, { acountSize: 5000, risk: 2 }],
  [
    'the text and the position of an anchored text',
    T.ANCHORED_TEXT,
    { value: 'Buy', absolutePoints: [{ x: 9, y: 9 }] },
    { fontSize: 30 },
  ],
  ['the picture of an icon', T.ICON, iconFields, { fillColor: '#123456' }],
  ['the text of a price note', T.PRICE_NOTE, { comment: 'Held twice' }, { fontSize: 30 }],
  ['the lock of a line', T.SLASH, { lock: true }, { lineColor: '#123456' }],
])('saved templates and the default template keep %s', (_, type, content, style) => {
  const drawing = Object.assign(addDrawing(type), content)
  // Gives the template different values for the same content fields, as if it had been saved from
  // another drawing. If one of them reached the drawing, the comparison below would fail.
  const otherContent = Object.fromEntries(
    Object.entries(content).map(([field, value]) => [field, Array.isArray(value) ? [] : '7']),
  )
  const templateContent = JSON.stringify({ ...otherContent, ...style })
  chooseTemplate({ id: 1, name: 'Saved long ago', type, content: templateContent }, drawing)
  expect(drawing).toMatchObject({ ...content, ...style })
  chooseTemplate({ type: 'reset', name: '' }, drawing)
  expect(drawing).toMatchObject(content)
  // After the reset, the style must have left the values of the template, while the content is
  // still that of the drawing.
  for (const [field, value] of Object.entries(style)) expect(drawing[field]).not.toBe(value)
})

test('after "Reset" in the settings of a position drawing, typed values are based on the prices of this drawing', async () => {
  const drawing = Object.assign(addDrawing(T.LONG_POSITION), { ...positionFields, acountSize: 5000 })
  // A position needs four points but the drawing has three, so the fourth is based on the first
  // again (3 % 3 is 0).
  drawing.points = [100, 100, 101, 99].map((yPrice, i) => ({ ...drawing.points[i % 3], yPrice }))
  await open(drawing)
  sheetButton('Reset').click()
  await nextTick()
  await typeInto('Points', '300')
  // 300 points of 0.01 above the entry at 100.00 give a target of 103.00. The account size has
  // gone back to its default, but the entry and the stop are still those of this drawing.
  expect(drawing).toMatchObject({ acountSize: 1000, entryPrice: '100.00', profitPrice: '103.00', stopPrice: '99.00' })
  expect(drawing.points.map(({ yPrice }) => yPrice)).toEqual([100, 100, 103, 99])
})
