/*
 * Mounts single widgets in a real browser and drives them with clicks, simulated touches and
 * composed keyboard input, because the results depend on layout, focus and scrolling. `mount`
 * plays the parent: it holds the props in a reactive `state`, writes two-way updates back to it
 * and records events. Vue renders later, so the tests wait with `nextTick` after a change, and
 * poll where the layout needs longer. Each test starts with a new Pinia store.
 */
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
import LabelledIcon from './LabelledIcon.vue'
import lineSetting from './lineSetting.vue'
import moveTools from './moveTools.vue'
import NumberField from './NumberField.vue'
import numberInput from './numberInput.vue'
import selector from './selector.vue'
import tooltip from './tooltip.vue'

/**
 * Each call of `mount` replaces this with the cleanup of its own app. Until then it does nothing,
 * so `afterEach` can call it in any case.
 */
let unmount = () => {}
beforeEach(() => setActivePinia(createPinia()))
afterEach(() => {
  unmount()
  // Also removes sheets that are still closing.
  document.body.replaceChildren()
})

/**
 * Mounts a component. Its updates of two-way props change `state`; its events in `eventNames` are recorded in `events`.
 */
function mount<Values extends Record<string, unknown>>(
  widget: Component,
  values: Values,
  eventNames = ['Change'],
  content?: () => unknown,
) {
  // A copy, so that assignments to `state` don't change objects that several tests or rounds
  // share, such as `levelLine`. Nested objects and arrays are still shared.
  const state = reactive({ ...values }) as Values & Record<string, unknown>
  const events: unknown[][] = []
  const record =
    (name: string) =>
    (...args: unknown[]) =>
      events.push([name, ...args])
  // Only props named in `values` get an update listener, so a test has to pass a two-way prop at
  // the start to see its changes.
  const updates = Object.fromEntries(
    Object.keys(values).map((name) => [
      `onUpdate:${name}`,
      (value: unknown) => Object.assign(state, { [name]: value }),
    ]),
  )
  const listeners = Object.fromEntries(eventNames.map((name) => [`on${name}`, record(name)]))
  // The render function reads all of `state`, so a later assignment to it renders the widget
  // again, as a parent's change would.
  const app = createApp(() => h(widget, { ...state, ...updates, ...listeners }, content))
  const container = document.body.appendChild(document.createElement('div'))
  app.mount(container)
  unmount = () => {
    app.unmount()
    container.remove()
  }
  return { state, events }
}

const find = <Type extends HTMLElement>(selector: string) => document.querySelector<Type>(selector)!

/** Drags a finger down by `distance` px, starting near the upper edge of an element. */
function dragDown(touched: Element, distance: number, ms = 200): void {
  const { left, top, width } = touched.getBoundingClientRect()
  // The finger starts inside the window even if scrolling has moved the upper edge of the element
  // above it. The default duration of 200 ms is longer than the 130 ms of a flick, so only the
  // distance can close the sheet then.
  const [x, y] = [left + width / 2, Math.max(top, 0) + 20]
  const finger = touchAt(x, y)
  finger.moveTo(x, y + distance, ms)
  finger.lift(0)
}
const waitUntilOpen = () =>
  expect.poll(() => Math.round(find('.sheet').getBoundingClientRect().bottom)).toBe(innerHeight)

test('an open sheet is counted as a popup, and closes when the user drags it down far enough', async () => {
  const main = useMainStore()
  const tallContent = () => h('p', { style: 'height: 900px' }, 'content')
  const { state, events } = mount(
    bottomPopup,
    { show: true, fixH: true, height: '500px' },
    ['Open', 'Close'],
    tallContent,
  )
  await nextTick()
  expect([main.popupCount, events]).toEqual([1, [['Open']]])
  const [sheet, body] = [find('.sheet'), find('.sheet-body')]

  // A drag on content that has been scrolled only scrolls it, and the sheet stays. A drag on
  // the header moves the sheet.
  await waitUntilOpen()
  // With `scrollTop` above 0, `dragSheet` returns before it moves the sheet, so not even 150 px
  // close it.
  body.scrollTop = 100
  dragDown(body, 150)
  expect([state.show, sheet.style.transform]).toEqual([true, ''])
  body.scrollTop = 0
  // In a sheet 500 px high, a drag has to exceed 0.2 * 500 = 100 px. 70 px in 200 ms are too short
  // for that and too slow for a flick.
  dragDown(body, 70)
  expect(state.show).toBe(true)
  // The same 70 px in 100 ms are a flick: more than 60 px in less than 130 ms.
  dragDown(body, 70, 100)
  expect(state.show).toBe(false)
  await nextTick()

  state.show = true
  await nextTick()
  await waitUntilOpen()
  find('.sheet-body').scrollTop = 100
  // The content is scrolled, which rules out a flick, but a touch on the header still drags the
  // sheet, and 150 px are far enough.
  dragDown(find('.sheet-head'), 150)
  expect(state.show).toBe(false)
  await nextTick()
  // Two openings and two closings make four events.
  expect([main.popupCount, events.length]).toEqual([0, 4])
})

test('if the touched element is removed during a drag, the sheet returns to its place after the next drag', async () => {
  mount(bottomPopup, { show: true }, [], () => h('p', { style: 'height: 300px' }, 'content'))
  await waitUntilOpen()
  const [sheet, content] = [find('.sheet'), find('.sheet p')]
  const { left, top } = content.getBoundingClientRect()
  const finger = touchAt(left + 20, top + 20)
  finger.moveTo(left + 20, top + 50, 200)
  expect(sheet.style.transform).toBe('translateY(30px)')
  // Touch events go to the element where the touch began. Once it is out of the document, they no
  // longer reach the sheet, so the end of this drag is missed.
  content.remove()
  finger.lift()
  // The new touch first ends the old drag. Otherwise `startDrag` would save `translateY(30px)` as
  // the sheet's own transform and restore that. 5 px are too few to close the sheet.
  dragDown(find('.sheet-head'), 5)
  expect(sheet.style.transform).toBe('')
})

test('the user’s back gesture closes a sheet, and a sheet that was closed or removed no longer counts as an open popup', async () => {
  const main = useMainStore()
  const { state } = mount(bottomPopup, { show: true }, [])
  eventBus.emit('closePopup')
  await nextTick()
  expect([state.show, main.popupCount]).toEqual([false, 0])
  state.show = true
  await nextTick()
  expect(main.popupCount).toBe(1)
  // The sheet is removed while it is open, without being closed first. The count has to drop at
  // once, as there is no `nextTick` before the check.
  unmount()
  expect(main.popupCount).toBe(0)
})

test('a floating toolbar stays inside the chart when the phone is rotated, and moves back when it is rotated again', async () => {
  mount(moveTools, { modelValue: { left: 300, top: 20 } }, [], () => 'Tools')
  const toolbar = find('.holder')
  const chart = toolbar.parentElement!
  // The last row repeats the first to show that the wanted left of 300 outlives the narrow chart,
  // where the toolbar is pushed back to the right edge.
  for (const [width, left] of [
    [800, 300],
    [200, 200 - toolbar.offsetWidth],
    [800, 300],
  ]) {
    // The relative position makes the chart the element from which `offsetLeft` and `offsetTop`
    // are measured.
    chart.style.cssText = `position: relative; width: ${width}px; height: 100px`
    await expect.poll(() => [toolbar.offsetLeft, toolbar.offsetTop]).toEqual([left, 20])
  }
})

test('a tip stays on the screen when the phone is rotated, even if its anchor has moved', async () => {
  mount(tooltip, { show: true, text: 'Tap here' }, [], () => 'Menu')
  const left = () => find('.layer').getBoundingClientRect().left
  await expect.poll(left).toBe(0)
  // This shifts the anchor without any resize, so the test sends the event itself. The layer has
  // to return to 0, because `computeTipLayout` counts from the left edge of the window.
  find('.anchor').style.marginInlineStart = '300px'
  window.dispatchEvent(new Event('resize'))
  await expect.poll(left).toBe(0)

  // In a narrower window, the text of the tip stays in one line.
  const bubble = find('.bubble')
  // The width is taken before the window shrinks. A tip that wrapped its text would become
  // narrower than this.
  const { offsetWidth } = bubble
  await page.viewport(320, 700)
  onTestFinished(() => page.viewport(390, 700))
  const fits = () => bubble.getBoundingClientRect().right <= 320
  await expect.poll(() => [fits(), bubble.offsetWidth]).toEqual([true, offsetWidth])
})

test.each(['ltr', 'rtl'])(
  'an Arabic tip is next to its arrow, also in a parent element with the direction %s',
  async (direction) => {
    useMainStore().lang = 'ar'
    document.documentElement.dir = 'rtl'
    onTestFinished(() => document.documentElement.removeAttribute('dir'))
    mount(tooltip, { show: true, text: 'Tap here' }, [], () => 'Menu')
    Object.assign(find('.anchor').style, { direction, position: 'absolute', left: '40px' })
    window.dispatchEvent(new Event('resize'))
    const isAtArrow = () => {
      const [bubble, arrow, anchor] = ['.bubble', '.arrow', '.anchor'].map((part) => find(part).getBoundingClientRect())
      // The arrow has to lie within the bubble, and its centre, 8 px from its left edge, less than
      // 40 px from the anchor's left edge.
      return bubble.left < arrow.left && arrow.right < bubble.right && Math.abs(arrow.left + 8 - anchor.left) < 40
    }
    await expect.poll(isAtArrow).toBe(true)
  },
)

test('a Chinese label below an icon stays in one line', () => {
  document.documentElement.lang = 'zh-CN'
  onTestFinished(() => document.documentElement.removeAttribute('lang'))
  const heights = ['跳转', '锁定所有'].map((label) => {
    mount(LabelledIcon, { icon: 'lock', label })
    // The label mounted first is still in the document during the second round, so the last match
    // is the new one.
    const key = [...document.querySelectorAll<HTMLElement>('.key')].at(-1)!
    // Chinese text may break between characters, so at this width a label that is allowed to wrap
    // would get a line for each character and be higher.
    key.style.inlineSize = 'min-content'
    return key.offsetHeight
  })
  expect(heights[1]).toBe(heights[0])
})

test('a number field keeps its number within its limits, and on a multiple of its step', async () => {
  const { state, events } = mount(numberInput, { modelValue: '2', step: 0.5, max: 3, isEmpty: false, defaultModel: 1 })
  const input = find<HTMLInputElement>('.number-input input')
  const [minus, plus] = document.querySelectorAll<HTMLElement>('.number-input button')
  // The text arrives through the model while the field has the focus. Leaving the field then
  // settles it.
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
  expect([await press(plus), await press(plus), await press(plus), await press(minus)]).toEqual([
    '2.5',
    '3.0',
    '3.0',
    '2.5',
  ])
  // The press at the limit, which leaves 3.0 as it is, is reported too.
  expect(events.length).toBe(4)
  // Numbers between two steps go towards zero: 2.9 becomes 2.5 and -2.9 becomes -2.5. An empty
  // text or 'x' brings back the last number.
  expect([await type('7'), await type('2.9'), await type('-2.9'), await type(''), await type('x')]).toEqual([
    '3.0',
    '2.5',
    '-2.5',
    '-2.5',
    '-2.5',
  ])
  state.modelValue = ''
  await nextTick()
  // An empty field takes the default of 1 as it is, without adding the step of 0.5.
  expect(await press(plus)).toBe('1.0')
})

/**
 * `\D` also matches full-width digits such as '１', so a text that gets here before its digits are
 * converted would end up empty.
 */
const keepDigits = (text: string) => text.replace(/\D/g, '')
test.each([
  ['NumberField', NumberField, { modelValue: '3', sanitize: keepDigits, normalize: keepDigits }, '14'],
  ['Field', Field, { modelValue: '3', number: true }, '14'],
  ['numberInput', numberInput, { modelValue: '3' }, '14'],
  ['stepper', stepper, { modelValue: '3', min: 1, max: 100, step: 1 }, '14'],
  ['alphaPicker', alphaPicker, { modelValue: 3 }, 14],
] as const)(
  '%s accepts digits that a Japanese keyboard composes, also if the user leaves the field before they are committed',
  async (_, field, values, expectedValue) => {
    const { state } = mount(field, { ...values })
    const input = find<HTMLInputElement>('input:not([type="range"])')
    // The first round commits the composition before the field loses the focus, the second leaves
    // the field in the middle of it.
    for (const isCommitted of [true, false]) {
      // Goes back to 3, so that the 14 of the first round can't make the second one pass.
      Object.assign(state, values)
      await nextTick()
      input.focus()
      // With the old number selected, the composed text replaces it instead of being added to it.
      input.select()
      for (const text of ['１', '１４'])
        await cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
      // During the composition the field has to keep the full-width digits as they were typed.
      // They are converted only in the model.
      expect(input.value).toBe('１４')
      if (isCommitted) await cdp().send('Input.insertText', { text: '１４' })
      input.blur()
      await nextTick()
      expect(state.modelValue).toBe(expectedValue)
    }
  },
)

test.each([
  ['Field', Field, { modelValue: '1', number: true }],
  ['numberInput', numberInput, { modelValue: '1', label: 'Price' }],
  ['stepper', stepper, { modelValue: '1', min: 0, max: 1e6, step: 0.01 }],
] as const)(
  '%s shows a long number in a smaller font if it doesn’t fit, and keeps its width',
  async (_, field, values) => {
    document.documentElement.style.fontSize = '130%'
    await page.viewport(600, 700)
    onTestFinished(async () => {
      document.documentElement.removeAttribute('style')
      await page.viewport(390, 700)
    })
    const { state } = mount<{ modelValue: string }>(field, { ...values })
    const input = find<HTMLInputElement>('input')
    const size = () => getComputedStyle(input).fontSize
    const fits = () => input.scrollWidth <= input.clientWidth
    // Both are measured with the short number '1', as the reference for the checks below.
    const [normalSize, { width }] = [size(), input.getBoundingClientRect()]
    state.modelValue = '102469.19'
    await nextTick()
    expect([fits(), input.getBoundingClientRect().width]).toEqual([true, width])
    // The phone is rotated.
    await page.viewport(240, 700)
    // The resize is handled some time after the viewport has changed, so this check polls, unlike
    // the one after the new number.
    await expect.poll(fits).toBe(true)
    expect(size()).not.toBe(normalSize)
    state.modelValue = '1'
    await nextTick()
    expect(size()).toBe(normalSize)
  },
)

test('a selector that allows several choices stays open after a tap, and changes its array in place', async () => {
  const options = ['a', 'b', 'c'].map((value) => ({ value, label: value.toUpperCase() }))
  const { state, events } = mount(selector, { modelValue: ['a'], options, multiple: true })
  find('[role="combobox"]').click()
  await nextTick()
  const choices = document.querySelectorAll<HTMLElement>('[role="option"]')
  // The two taps turn ['a'] into ['a', 'c'] and then into ['c']. No render happens between them,
  // so the second already has to see the result of the first.
  choices[2].click()
  choices[0].click()
  await nextTick()
  expect([state.modelValue, events.at(-1)]).toEqual([['c'], ['Change', [options[2]]]])
  expect(document.querySelectorAll('[role="option"]').length).toBe(3)
  eventBus.emit('closePopup')
  await nextTick()
  expect(document.querySelectorAll('[role="option"]').length).toBe(0)
})

test('a formula in the options of a selector reads from left to right, also in Arabic', async () => {
  document.documentElement.dir = 'rtl'
  onTestFinished(() => document.documentElement.removeAttribute('dir'))
  mount(selector, { modelValue: 5, options: [{ value: 5, label: '(H+L)/2' }] })
  find('[role="combobox"]').click()
  await nextTick()
  for (const part of ['.chosen', '[role="option"]']) {
    const texts = document.createTreeWalker(find(part), NodeFilter.SHOW_TEXT)
    // Stops at the first text node that holds more than white space. The walker stays there, and
    // `leftOf` measures its letters.
    while (!texts.nextNode()?.textContent?.trim());
    const leftOf = (letter: number) => {
      const range = document.createRange()
      range.setStart(texts.currentNode, letter)
      range.setEnd(texts.currentNode, letter + 1)
      return range.getBoundingClientRect().left
    }
    // Letter 0 is the opening bracket and letter 6 the final 2. Laid out from right to left, the 2
    // would be on the left of the bracket.
    expect(leftOf(6), part).toBeGreaterThan(leftOf(0))
  }
})

test.each([
  ['#2864ff80', false, '#00000080'],
  ['rgba(40, 100, 255, 0.5)', true, 'rgba(0, 0, 0, 0.5)'],
  ['multiple', false, '#000000ff'],
])(
  'the colour picker keeps the opacity of %s, and writes the new colour in the requested format',
  async (modelValue, toRgb, expectedText) => {
    const { state, events } = mount(colorPicker, { modelValue, toRgb })
    find('[aria-label="Customize"]').click()
    await nextTick()
    await nextTick()
    find('[aria-label="#000000"]').click()
    await nextTick()
    // The opacity 80 or 0.5 is kept, and 'multiple', which has none, gives the opaque ff. A single
    // event shows that opening the custom colours changes nothing yet.
    expect([state.modelValue, events]).toEqual([expectedText, [['Change', expectedText]]])
  },
)

test('the opacity field accepts only digits, and 100 at most', async () => {
  const { state } = mount(alphaPicker, { modelValue: 40 })
  const field = find<HTMLInputElement>('input.num')
  const type = async (text: string) => {
    field.focus()
    field.value = text
    // Setting `value` in a script fires no event, so the test sends the one that typing would
    // cause.
    field.dispatchEvent(new Event('input'))
    await nextTick()
    field.blur()
    await nextTick()
    return [state.modelValue, field.value]
  }
  // The model holds a plain number and the field adds the percent sign. The empty text restores
  // the 100 that the row before has left.
  expect([await type('٧٥'), await type('1a5'), await type('250'), await type('')]).toEqual([
    [75, '75%'],
    [15, '15%'],
    [100, '100%'],
    [100, '100%'],
  ])
})

const levelLine = { ratio: 0.5, check: false, data: { lineColor: '#ff0000', lineWidth: 2 } }

test('a line setting shows pickers only for the properties that its line has', () => {
  mount(lineSetting, levelLine)
  const pickers = () =>
    [...document.querySelectorAll<HTMLButtonElement>('.strip > button')].map((picker) => picker.disabled)
  // The line's data has a colour and a width, hence two pickers. Both are disabled while `check`
  // is false.
  expect(pickers()).toEqual([true, true])
})

test('a line setting restores a ratio that the user has emptied', async () => {
  const { state, events } = mount(lineSetting, { ...levelLine, check: true })
  const field = find<HTMLInputElement>('input.num')
  const type = async (text: string) => {
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
    field.dispatchEvent(new Event('change'))
    await nextTick()
    return [state.ratio, field.value, events.length]
  }
  // Emptying the field reports nothing and brings 0.5 back. '0' is a real value and must not be
  // taken for an empty one.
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
])(
  'in a parent element with the direction %s and the style “%s”, a number is aligned like text',
  (dir, style, side) => {
    // No widget is mounted here: the alignment comes from the style sheet alone. A number with the
    // class `column` is on the right in each case, whatever its parent says.
    document.body.innerHTML = `<div dir="${dir}" style="${style}"><p class="num">-1.5</p><p class="num column">2</p></div>`
    const sides = Array.from(document.querySelectorAll('.num'), (number) => getComputedStyle(number).textAlign)
    expect(sides).toEqual([side, 'right'])
  },
)
