import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { cdp, page } from 'vitest/browser'
import { type Component, createApp, h, nextTick, reactive } from 'vue'
import { touchAt } from '../../webchart/testing/touches'
import '../app.css'
import { eventBus } from '../eventBus'
import stepper from '../orders/stepper.vue'
import { useMainStore } from '../stores/main'
import alphaPicker from './alphaPicker.vue'
import bottomPopup from './bottomPopup.vue'
import colorPicker from './colorPicker.vue'
import Field from './Field.vue'
import KeyFace from './LabelledIcon.vue'
import lineSetting from './lineSetting.vue'
import moveTools from './moveTools.vue'
import FigureField from './NumberField.vue'
import numberInput from './numberInput.vue'
import selector from './selector.vue'
import tooltip from './tooltip.vue'

let unmount = () => {}
beforeEach(() => setActivePinia(createPinia()))
afterEach(() => {
  unmount()
  // Sheets that are still on their way down.
  document.body.replaceChildren()
})

/** Shows a widget. What it updates comes back into the given values; its other events are noted by their names. */
function show<Values extends Record<string, unknown>>(
  widget: Component,
  values: Values,
  noted = ['Change'],
  content?: () => unknown,
) {
  const state = reactive({ ...values }) as Values & Record<string, unknown>
  const events: unknown[][] = []
  const note =
    (name: string) =>
    (...given: unknown[]) =>
      events.push([name, ...given])
  const updates = Object.fromEntries(
    Object.keys(values).map((name) => [
      `onUpdate:${name}`,
      (value: unknown) => Object.assign(state, { [name]: value }),
    ]),
  )
  const listeners = Object.fromEntries(noted.map((name) => [`on${name}`, note(name)]))
  const app = createApp(() => h(widget, { ...state, ...updates, ...listeners }, content))
  const place = document.body.appendChild(document.createElement('div'))
  app.mount(place)
  unmount = () => {
    app.unmount()
    place.remove()
  }
  return { state, events }
}

const find = <Type extends HTMLElement>(selector: string) => document.querySelector<Type>(selector)!

/** One finger down the sheet by so many px, from the middle of what it touches. */
function pull(touched: Element, distance: number, ms = 200): void {
  const { left, top, width } = touched.getBoundingClientRect()
  const [x, y] = [left + width / 2, Math.max(top, 0) + 20]
  const finger = touchAt(x, y)
  finger.moveTo(x, y + distance, ms)
  finger.lift(0)
}
const hasRisen = () => expect.poll(() => Math.round(find('.sheet').getBoundingClientRect().bottom)).toBe(innerHeight)

test('a sheet counts while it is open, follows the finger, and closes when it is pulled low enough', async () => {
  const main = useMainStore()
  const tall = () => h('p', { style: 'height: 900px' }, 'content')
  const { state, events } = show(bottomPopup, { show: true, fixH: true, height: '500px' }, ['Open', 'Close'], tall)
  await nextTick()
  expect([main.popupCount, events]).toEqual([1, [['Open']]])
  const [sheet, body] = [find('.sheet'), find('.sheet-body')]

  // Content that has scrolled scrolls on; the sheet stays. Its head drags it all the same.
  await hasRisen()
  body.scrollTop = 100
  pull(body, 150)
  expect([state.show, sheet.style.transform]).toEqual([true, ''])
  body.scrollTop = 0
  pull(body, 70)
  expect(state.show).toBe(true)
  pull(body, 70, 100)
  expect(state.show).toBe(false)
  await nextTick()

  state.show = true
  await nextTick()
  await hasRisen()
  find('.sheet-body').scrollTop = 100
  pull(find('.sheet-head'), 150)
  expect(state.show).toBe(false)
  await nextTick()
  expect([main.popupCount, events.length]).toEqual([0, 4])
})

test('a sheet closes when the host goes back, and one taken away while open is no longer counted', async () => {
  const main = useMainStore()
  const { state } = show(bottomPopup, { show: true }, [])
  eventBus.emit('closePopup')
  await nextTick()
  expect([state.show, main.popupCount]).toEqual([false, 0])
  state.show = true
  await nextTick()
  expect(main.popupCount).toBe(1)
  unmount()
  expect(main.popupCount).toBe(0)
})

test('what floats over the chart is pulled back into it when the phone is turned, and returns', async () => {
  show(moveTools, { modelValue: { left: 300, top: 20 } }, [], () => 'Tools')
  const holder = find('.holder')
  const area = holder.parentElement!
  for (const [width, place] of [
    [800, 300],
    [200, 200 - holder.offsetWidth],
    [800, 300],
  ]) {
    area.style.cssText = `position: relative; width: ${width}px; height: 100px`
    await expect.poll(() => [holder.offsetLeft, holder.offsetTop]).toEqual([place, 20])
  }
})

test('a tip stays on the screen when the phone is turned and its anchor moves', async () => {
  show(tooltip, { show: true, text: 'Tap here' }, [], () => 'Menu')
  const left = () => find('.layer').getBoundingClientRect().left
  await expect.poll(left).toBe(0)
  find('.anchor').style.marginInlineStart = '300px'
  window.dispatchEvent(new Event('resize'))
  await expect.poll(left).toBe(0)

  // On a narrower window it keeps its line.
  const bubble = find('.bubble')
  const { offsetWidth } = bubble
  await page.viewport(320, 700)
  onTestFinished(() => page.viewport(390, 700))
  const fits = () => bubble.getBoundingClientRect().right <= 320
  await expect.poll(() => [fits(), bubble.offsetWidth]).toEqual([true, offsetWidth])
})

test.each(['ltr', 'rtl'])('in Arabic a tip stands where its arrow is, also in a %s place', async (direction) => {
  useMainStore().lang = 'ar'
  document.documentElement.dir = 'rtl'
  onTestFinished(() => document.documentElement.removeAttribute('dir'))
  show(tooltip, { show: true, text: 'Tap here' }, [], () => 'Menu')
  Object.assign(find('.anchor').style, { direction, position: 'absolute', left: '40px' })
  window.dispatchEvent(new Event('resize'))
  const isAtArrow = () => {
    const [bubble, arrow, anchor] = ['.bubble', '.arrow', '.anchor'].map((part) => find(part).getBoundingClientRect())
    return bubble.left < arrow.left && arrow.right < bubble.right && Math.abs(arrow.left + 8 - anchor.left) < 40
  }
  await expect.poll(isAtArrow).toBe(true)
})

test('a Chinese name under an icon stays in one line', () => {
  document.documentElement.lang = 'zh-CN'
  onTestFinished(() => document.documentElement.removeAttribute('lang'))
  const heights = ['跳转', '锁定所有'].map((label) => {
    show(KeyFace, { icon: 'lock', label })
    const key = [...document.querySelectorAll<HTMLElement>('.key')].at(-1)!
    key.style.inlineSize = 'min-content'
    return key.offsetHeight
  })
  expect(heights[1]).toBe(heights[0])
})

test('a number keeps to its bounds and its step', async () => {
  const { state, events } = show(numberInput, { modelValue: '2', step: 0.5, max: 3, isEmpty: false, defaultModel: 1 })
  const input = find<HTMLInputElement>('.number-input input')
  const [less, more] = document.querySelectorAll<HTMLElement>('.number-input button')
  const type = async (text: string) => {
    input.focus()
    state.modelValue = text
    await nextTick()
    input.blur()
    await nextTick()
    return state.modelValue
  }
  const press = async (button: HTMLElement) => {
    button.click()
    await nextTick()
    return state.modelValue
  }
  expect([await press(more), await press(more), await press(more), await press(less)]).toEqual([
    '2.5',
    '3.0',
    '3.0',
    '2.5',
  ])
  expect(events.length).toBe(4)
  expect([await type('7'), await type('2.9'), await type('-2.9'), await type(''), await type('x')]).toEqual([
    '3.0',
    '2.5',
    '-2.5',
    '-2.5',
    '-2.5',
  ])
  state.modelValue = ''
  await nextTick()
  expect(await press(more)).toBe('1.0')
})

const keepDigits = (text: string) => text.replace(/\D/g, '')
test.each([
  ['FigureField', FigureField, { modelValue: '3', clean: keepDigits, settle: keepDigits }, '14'],
  ['Field', Field, { modelValue: '3', number: true }, '14'],
  ['numberInput', numberInput, { modelValue: '3' }, '14'],
  ['stepper', stepper, { modelValue: '3', min: 1, max: 100, step: 1 }, '14'],
  ['alphaPicker', alphaPicker, { modelValue: 3 }, 14],
] as const)(
  'digits that a Japanese keyboard composes count, also when the field is left in between: %s',
  async (_, field, values, figure) => {
    const { state } = show(field, { ...values })
    const input = find<HTMLInputElement>('input:not([type="range"])')
    for (const isCommitted of [true, false]) {
      Object.assign(state, values)
      await nextTick()
      input.focus()
      input.select()
      for (const text of ['１', '１４'])
        await cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
      expect(input.value).toBe('１４')
      if (isCommitted) await cdp().send('Input.insertText', { text: '１４' })
      input.blur()
      await nextTick()
      expect(state.modelValue).toBe(figure)
    }
  },
)

test.each([
  ['Field', Field, { modelValue: '1', number: true }],
  ['numberInput', numberInput, { modelValue: '1', label: 'Price' }],
  ['stepper', stepper, { modelValue: '1', min: 0, max: 1e6, step: 0.01 }],
] as const)('a long figure fits its field in large letters, and moves nothing: %s', async (_, field, values) => {
  document.documentElement.style.fontSize = '130%'
  await page.viewport(600, 700)
  onTestFinished(async () => {
    document.documentElement.removeAttribute('style')
    await page.viewport(390, 700)
  })
  const { state } = show<{ modelValue: string }>(field, { ...values })
  const input = find<HTMLInputElement>('input')
  const size = () => getComputedStyle(input).fontSize
  const isWhole = () => input.scrollWidth <= input.clientWidth
  const [usual, { width }] = [size(), input.getBoundingClientRect()]
  state.modelValue = '102469.19'
  await nextTick()
  expect([isWhole(), input.getBoundingClientRect().width]).toEqual([true, width])
  // The phone is turned.
  await page.viewport(240, 700)
  await expect.poll(isWhole).toBe(true)
  expect(size()).not.toBe(usual)
  state.modelValue = '1'
  await nextTick()
  expect(size()).toBe(usual)
})

test('a choice of several stays open, and its list is edited in place', async () => {
  const options = ['a', 'b', 'c'].map((value) => ({ value, label: value.toUpperCase() }))
  const { state, events } = show(selector, { modelValue: ['a'], options, multiple: true })
  find('[role="combobox"]').click()
  await nextTick()
  const choices = document.querySelectorAll<HTMLElement>('[role="option"]')
  choices[2].click()
  choices[0].click()
  await nextTick()
  expect([state.modelValue, events.at(-1)]).toEqual([['c'], ['Change', [options[2]]]])
  expect(document.querySelectorAll('[role="option"]').length).toBe(3)
  eventBus.emit('closePopup')
  await nextTick()
  expect(document.querySelectorAll('[role="option"]').length).toBe(0)
})

test('in Arabic a formula among the choices reads as it is written', async () => {
  document.documentElement.dir = 'rtl'
  onTestFinished(() => document.documentElement.removeAttribute('dir'))
  show(selector, { modelValue: 5, options: [{ value: 5, label: '(H+L)/2' }] })
  find('[role="combobox"]').click()
  await nextTick()
  for (const place of ['.chosen', '[role="option"]']) {
    const texts = document.createTreeWalker(find(place), NodeFilter.SHOW_TEXT)
    while (!texts.nextNode()?.textContent?.trim());
    const leftOf = (letter: number) => {
      const range = document.createRange()
      range.setStart(texts.currentNode, letter)
      range.setEnd(texts.currentNode, letter + 1)
      return range.getBoundingClientRect().left
    }
    expect(leftOf(6), place).toBeGreaterThan(leftOf(0))
  }
})

test.each([
  ['#2864ff80', false, '#00000080'],
  ['rgba(40, 100, 255, 0.5)', true, 'rgba(0, 0, 0, 0.5)'],
  ['multiple', false, '#000000ff'],
])('a colour keeps its opacity and takes the form that its owner wants: %s', async (modelValue, toRgb, written) => {
  const { state, events } = show(colorPicker, { modelValue, toRgb })
  find('[aria-label="Customize"]').click()
  await nextTick()
  await nextTick()
  find('[aria-label="#000000"]').click()
  await nextTick()
  expect([state.modelValue, events]).toEqual([written, [['Change', written]]])
})

test('the opacity field takes digits alone, up to 100', async () => {
  const { state } = show(alphaPicker, { modelValue: 40 })
  const field = find<HTMLInputElement>('input.num')
  const type = async (text: string) => {
    field.focus()
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
    field.blur()
    await nextTick()
    return [state.modelValue, field.value]
  }
  expect([await type('٧٥'), await type('1a5'), await type('250'), await type('')]).toEqual([
    [75, '75%'],
    [15, '15%'],
    [100, '100%'],
    [100, '100%'],
  ])
})

test('a line offers what its record has, and gives an emptied ratio back', async () => {
  const { state, events } = show(lineSetting, {
    ratio: 0.5,
    check: false,
    data: { lineColor: '#ff0000', lineWidth: 2 },
  })
  const pickers = () => [...document.querySelectorAll<HTMLButtonElement>('.strip > button')].map((one) => one.disabled)
  expect(pickers()).toEqual([true, true])
  state.check = true
  await nextTick()
  const field = find<HTMLInputElement>('input.num')
  const type = async (text: string) => {
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
    field.dispatchEvent(new Event('change'))
    await nextTick()
    return [state.ratio, field.value, events.length]
  }
  expect([await type(''), await type('0')]).toEqual([
    [0.5, '0.5', 0],
    ['0', '0', 1],
  ])
})

test.each([
  ['ltr', '', 'left'],
  ['rtl', '', 'right'],
  ['rtl', 'text-align: center', 'center'],
  ['rtl', 'text-align: end', 'left'],
])('a figure stands where the words around it would: %s, %s', (dir, style, side) => {
  document.body.innerHTML = `<div dir="${dir}" style="${style}"><p class="num">-1.5</p><p class="num column">2</p></div>`
  const sides = Array.from(document.querySelectorAll('.num'), (figure) => getComputedStyle(figure).textAlign)
  expect(sides).toEqual([side, 'right'])
})
