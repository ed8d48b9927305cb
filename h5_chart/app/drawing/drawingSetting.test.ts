import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import {
  _drawObjArray,
  contentOf,
  createNewDrawingObj,
  type DrawObj,
  panelPointsMap,
  webChart_ToolType as T,
  webChart_CreatePanelParam,
  webChart_DrawToolOptions,
  webChart_GetPanelParamByName,
  webchart_history_center,
} from '../../webchart/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts, makeBars } from '../../webchart/testing/fixtures'
import '../app.css'
import { closeToast, toastShownAt } from '../host/uiKit'
import { clearSheets, openSettings, sheetButton } from '../testing/settingSheet'
import { applyDrawObjectProperty, fadeDrawing } from './drawingChange'
import drawingSetting from './drawingSetting.vue'
import { type TemplateEntry, useDrawTemplates } from './drawTemplates'
import { nextStep } from './panels/gann'
import { cleanAmount, switchRisk, takePlanned } from './positionInputs'
import { cleanPriceText, roundPriceText } from './priceText'

beforeAll(() => {
  startChartPage()
})
beforeEach(() => setActivePinia(createPinia()))
afterEach(() => {
  clearSheets()
  clearCharts()
})

function addDrawing(type: number): DrawObj {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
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

const tools = Object.entries(T).filter(
  ([name, type]) => type >= T.HORIZONTAL_LINE && type <= T.ICON && name !== 'PROJECTION',
)

test.each(tools)('settings of %s change it at once; only "Save" keeps them, as one step', async (_, type) => {
  const drawing = addDrawing(type)
  if (type === T.ICON) drawing.draw_icon_bigType = 3
  const before = contentOf(drawing)
  /** A picture has no colour, but an opacity. */
  const [change, changed] =
    type === T.IMAGE ? [() => typeInto('Transparency', '42'), '"alpha":42'] : [pickColour, '#4caf50']
  await open(drawing)
  expect(document.querySelector('.van-popup')?.textContent).not.toContain('chart.')
  await change()
  expect(JSON.stringify(drawing)).toContain(changed)
  sheetButton('Close').click()
  await nextTick()
  expect(contentOf(drawing)).toEqual(before)

  await open(drawing)
  await change()
  sheetButton('Save').click()
  await nextTick()
  expect(JSON.stringify(drawing)).toContain(changed)
  expect(JSON.stringify(webChart_DrawToolOptions[type])).toContain(changed)
  webchart_history_center.cancel('main')
  expect(contentOf(drawing)).toEqual(before)
  webchart_history_center.redo('main')
  expect(JSON.stringify(drawing)).toContain(changed)
})

async function pickColour(): Promise<void> {
  sheetButton('Customize').click()
  await nextTick()
  await nextTick()
  sheetButton('#4caf50').click()
  await nextTick()
}
async function typeInto(label: string, text: string): Promise<void> {
  const field = document.querySelector<HTMLInputElement>(`input[aria-label="${label}"]`)!
  field.value = text
  for (const type of ['input', 'change', 'blur']) {
    field.dispatchEvent(new Event(type))
    await nextTick()
  }
}

test('a colour that is dragged in the edit bar is one redraw until the frame ends, and one step for undo', () => {
  const drawing = addDrawing(T.SLASH)
  const ctx = webChart_GetPanelParamByName('main')!.offscreenCanvas.getContext('2d')!
  const clear = vi.spyOn(ctx, 'clearRect')
  const before = drawing.lineColor
  applyDrawObjectProperty(drawing, 'lineColor', '#111111ff')
  const oneRedraw = clear.mock.calls.length
  for (const colour of ['#222222ff', '#333333ff']) applyDrawObjectProperty(drawing, 'lineColor', colour)
  expect(clear).toHaveBeenCalledTimes(oneRedraw)
  webchart_history_center.cancel('main')
  expect(drawing.lineColor).toBe(before)
  webchart_history_center.redo('main')
  expect(drawing.lineColor).toBe('#333333ff')
})

test('another opacity leaves each line of a drawing in many colours its own colour', () => {
  const drawing = addDrawing(T.FIBONACCI_RETRACEMENT_LEVELS)
  const colours = (): string[] => drawing.lineList.map(({ lineColor }: { lineColor: string }) => lineColor)
  const before = colours()
  expect(new Set(before).size).toBeGreaterThan(3)
  fadeDrawing(drawing, 50)
  expect(colours()).toEqual(before.map((colour) => `${colour.slice(0, 7)}80`))
  expect(drawing.lineColor).toBe('multiple')
  webchart_history_center.cancel('main')
  expect(colours()).toEqual(before)
})

test('the colour of a note in the edit bar is that of its pin, too, whatever that had before', () => {
  const drawing = addDrawing(T.NOTE)
  drawing.iconColor = '#0000ffff'
  applyDrawObjectProperty(drawing, 'lineColor', '#111111ff')
  expect(drawing.iconColor).toBe('#111111ff')
  webchart_history_center.cancel('main')
  expect(drawing.iconColor).toBe('#0000ffff')
})

test('a level takes no text for its ratio that is no number', async () => {
  const drawing = addDrawing(T.FIBONACCI_RETRACEMENT_LEVELS)
  await open(drawing)
  const ratio = () => [
    document.querySelector<HTMLInputElement>('input[aria-label="Ratio"]')?.value,
    String(drawing.lineList[0].ratio),
  ]
  const before = ratio()
  for (const text of ['abc', '1e999', '']) {
    await typeInto('Ratio', text)
    expect(ratio()).toEqual(before)
  }
  await typeInto('Ratio', '-0.5')
  expect(ratio()).toEqual(['-0.5', '-0.5'])
})

test('pitchforks know when their levels differ, and the Gann box which step comes next', async () => {
  const drawing = addDrawing(T.SCHIFF_PITCHFORK)
  await open(drawing)
  const pick = async (picker: Element, colour: string) => {
    ;(picker as HTMLElement).click()
    await nextTick()
    await nextTick()
    sheetButton(colour).click()
    // Its sheet is still on its way down.
    await expect.poll(() => sheetButton(colour)).toBeUndefined()
  }
  const pickers = [...document.querySelectorAll('.van-popup [aria-label="Customize"]:not(:disabled)')]
  await pick(pickers.at(-1)!, '#4caf50')
  expect([
    drawing.lineColor,
    new Set(drawing.steps.map(({ lineColor }: { lineColor: string }) => lineColor)).size,
  ]).toEqual(['#4caf50ff', 1])
  await pick(pickers[1], '#f44336')
  expect(drawing.lineColor).toBe('multiple')

  const steps = (...values: number[]) => nextStep(values.map((val) => ({ val })))
  expect([steps(), steps(0, 0.25, 0.382), steps(0.3), steps(0, 1)]).toEqual([0, 0.5, 0, 1])
})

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
  [T.LONG_POSITION, 'risk', cleanAmount('.5'), { risk: '0.50' }, [100, 100, 101, 99]],
  [T.LONG_POSITION, 'acountSize', '1.2.3', { acountSize: 1000 }, [100, 100, 101, 99]],
  // Its comma has become a point.
  [T.LONG_POSITION, 'acountSize', '25.000', { acountSize: 25_000 }, [100, 100, 101, 99]],
  [T.LONG_POSITION, 'profitPrice', '102.125', { profitPrice: '102.13' }, [100, 100, 102.13, 99]],
] as const)('in a position %i, %s %s keeps every price on its side', (type, field, typed, values, prices) => {
  const isLong = type === T.LONG_POSITION
  const levels = {
    entryPrice: '100.00',
    profitPrice: isLong ? '101.00' : '99.00',
    stopPrice: isLong ? '99.00' : '101.00',
  }
  const points = [100, 100, 101, 99].map((yPrice) => ({ yPrice }))
  const plan = Object.assign(createNewDrawingObj(type), { ...levels, points, acountSize: 1000, risk: 25 })
  takePlanned(plan, field, typed, 2)
  expect(plan).toMatchObject(values)
  expect(plan.points.map(({ yPrice }) => yPrice)).toEqual(prices)
})

test('a risk is read as it is written there', () => {
  const plan = createNewDrawingObj(T.LONG_POSITION)
  const read = (riskMode: number, typed: string, decimals: number) => {
    Object.assign(plan, { riskMode, points: [] })
    takePlanned(plan, 'risk', typed, decimals)
    return plan.risk
  }
  expect([read(1, '1.125', 2), read(2, '1.500', 2), read(2, '14.330', 3)]).toEqual(['1.13', '1500.00', '14.33'])
})

test('a risk stays as large as it is, in per cent or as an amount', () => {
  const plan = Object.assign(createNewDrawingObj(T.LONG_POSITION), { acountSize: 5000, risk: '2.50', riskMode: 1 })
  // Also the one that is chosen already can be tapped.
  for (const [mode, risk] of [
    [1, 2.5],
    [2, 125],
    [2, 125],
    [1, 2.5],
  ]) {
    switchRisk(plan, mode, 2)
    expect([plan.riskMode, Number(plan.risk)]).toEqual([mode, risk])
  }
})

test('a field shows what counts, also when what was typed changes nothing', async () => {
  const drawing = addDrawing(T.LINEAR_REGRESSION_CHANNEL)
  await open(drawing)
  const type = async (field: HTMLInputElement, text: string) => {
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
    field.dispatchEvent(new Event('change'))
    await nextTick()
    return field.value
  }
  const fields = () => [...document.querySelectorAll<HTMLInputElement>('.van-popup input.num')]
  const [upper] = fields()
  // Many keypads have a comma for the point, and Arabic ones digits of their own.
  expect(await type(upper, '١٫٥')).toBe('1.5')
  for (const typed of ['1,23', '1.234', '-']) expect(await type(upper, typed)).toBe('1.23')
  expect(drawing.topOffset.val).toBe('1.23')
  sheetButton('Coordinates').click()
  await nextTick()
  const price = fields().at(-1)!
  const pasted = ['2,741.50', '2.741,50', '2741,5', '2 741.5']
  for (const text of pasted)
    expect([await type(price, '1'), await type(price, text)], text).toEqual(['1.00', '2741.50'])
  for (const text of ['2,741', '2741.50 – 2750', '1.234.567', 'Rp1.234.567', '12.03.2026', '.'])
    expect(await type(price, text), text).toBe('2741.50')
  expect(drawing.points.at(-1)?.yPrice).toBe('2741.50')
  /** Sign by sign, as the field shows it. */
  const press = async (text: string) => {
    price.value = ''
    for (const sign of text) {
      price.value += sign
      price.dispatchEvent(new Event('input'))
      await nextTick()
    }
    return type(price, price.value)
  }
  for (const [text, figure] of [
    ['1.2.3', '1.23'],
    ['12.5.', '12.50'],
    ['155.829.', '155.83'],
    ['.65', '0.65'],
  ])
    expect([await type(price, text), await press(text)], text).toEqual([figure, figure])
  expect(await press('1.234.567')).toBe('0.65')
  // The whole part is deleted, and written anew.
  price.value = '.39'
  price.dispatchEvent(new Event('input'))
  await nextTick()
  expect(price.value).toBe('.39')
  sheetButton('Visibility').click()
  await nextTick()
  const [, hours] = fields().slice(4)
  expect([await type(hours, '100'), await type(hours, '0'), await type(hours, '12')]).toEqual(['24', '1', '12'])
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
])('a typed price %s with %i decimals is %s', (typed, decimals, price) => {
  expect(roundPriceText(typed, decimals)).toBe(price)
})

test('a price field takes one minus in front, digits and one point', () => {
  expect(['-1-2.3.4x', '.5', '007', '0.7'].map(cleanPriceText)).toEqual(['-12.34', '.5', '07', '0.7'])
})

/** Chooses an entry of the template menu for a drawing. */
function choose(entry: TemplateEntry, drawing: DrawObj): void {
  const menu = createApp({
    setup() {
      useDrawTemplates(() => drawing).drawTempChange(entry, drawing)
      return () => null
    },
  })
  menu.use(createPinia()).mount(document.createElement('div'))
  menu.unmount()
}

test.each([['{"lineColor'], ['null'], ['"red"']])(
  'a template that holds %s leaves the drawing as it is, and says so',
  async (content) => {
    const drawing = addDrawing(T.SLASH)
    const before = contentOf(drawing)
    const start = performance.now()
    choose({ id: 1, name: 'Mine', type: T.SLASH, content }, drawing)
    expect(contentOf(drawing)).toEqual(before)
    await expect.poll(() => document.querySelector('.van-toast')?.textContent).toBe('Operation failed')
    expect(toastShownAt, 'notices wait for the toast').toBeGreaterThanOrEqual(start)
    await closeToast(true)
  },
)

const plan = {
  lotSize: '0.5',
  entryPrice: '100.00',
  profitPrice: '101.00',
  stopPrice: '99.00',
  profitTicks: 100,
  stopTicks: 100,
}
const picture = {
  draw_icon_bigType: 2,
  draw_icon_key: 'smile',
  draw_icon_canChangeColor: 0,
  draw_icon_key_id: 'icon_1',
}

test.each<[name: string, type: number, own: object, look: object]>([
  ['the prices, points and lots of a position', T.LONG_POSITION, plan, { acountSize: 5000, risk: 2 }],
  ['those of one for selling', T.SHORT_POSITION, plan, { acountSize: 5000, risk: 2 }],
  [
    'the place of an anchored text',
    T.ANCHORED_TEXT,
    { value: 'Buy', absolutePoints: [{ x: 9, y: 9 }] },
    { fontSize: 30 },
  ],
  ['the picture of an icon', T.ICON, picture, { fillColor: '#123456' }],
  ['the words of a price note', T.PRICE_NOTE, { comment: 'Held twice' }, { fontSize: 30 }],
  ['the lock of a line', T.SLASH, { lock: true }, { lineColor: '#123456' }],
])('%s stay with it, whatever template it takes', (_, type, own, look) => {
  const drawing = Object.assign(addDrawing(type), own)
  const others = Object.fromEntries(
    Object.entries(own).map(([field, value]) => [field, Array.isArray(value) ? [] : '7']),
  )
  const content = JSON.stringify({ ...others, ...look })
  choose({ id: 1, name: 'Saved long ago', type, content }, drawing)
  expect(drawing).toMatchObject({ ...own, ...look })
  choose({ type: 'reset', name: '' }, drawing)
  expect(drawing).toMatchObject(own)
  for (const [field, value] of Object.entries(look)) expect(drawing[field]).not.toBe(value)
})

test('what is typed into a position after "Reset" builds on its own prices', async () => {
  const drawing = Object.assign(addDrawing(T.LONG_POSITION), { ...plan, acountSize: 5000 })
  drawing.points = [100, 100, 101, 99].map((yPrice, i) => ({ ...drawing.points[i % 3], yPrice }))
  await open(drawing)
  sheetButton('Reset').click()
  await nextTick()
  await typeInto('Points', '300')
  expect(drawing).toMatchObject({ acountSize: 1000, entryPrice: '100.00', profitPrice: '103.00', stopPrice: '99.00' })
  expect(drawing.points.map(({ yPrice }) => yPrice)).toEqual([100, 100, 103, 99])
})
