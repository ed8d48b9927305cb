/**
 * Tests of the built page in Chromium 69. Functions and styles that this old browser lacks must not make a control
 * unusable or move it out of reach.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import postcss, { type Rule } from 'postcss'
import { expect, type TestContext, test, vi } from 'vitest'
import { opacityBackground, swatchBackground } from '../h5_chart/app/widgets/swatch'
import { embedLtr, embedRtl } from '../h5_chart/webchart/vocabulary/directionMarks'
import { chartAddress } from '../standin/host/address'
import { startStandin } from '../standin/standin'
import { call, signedInUser } from '../standin/testing'
import { gold, installMarketClock } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { TouchInput } from './gestures'
import { canRunOldWebView, OldWebView } from './oldWebView'

declare const window: ChartWindow

/** Opens the chart page in full screen, with gold. */
async function openChart({ onTestFinished }: TestContext) {
  // A fixed time on a Wednesday, so that results don't depend on the day on which the tests run.
  const standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20) })
  // Each cleanup is registered as soon as its resource exists, so it also runs if a later step of
  // the setup fails.
  onTestFinished(standin.close)
  const view = await OldWebView.open()
  onTestFinished(() => view.close())
  const touch = new TouchInput(view)

  /**
   * Returns the centre of a control. Waits until a tap there would hit the control, then until sheets have stopped
   * moving and order buttons accept taps.
   */
  async function centreOf(selector: string) {
    const findCentre = (controlSelector: string) => {
      const control = document.querySelector(controlSelector)!
      // `nearest` scrolls only as far as needed, and not at all if the control is already in view.
      control.scrollIntoView({ block: 'nearest', inline: 'nearest' })
      const { left, top, width, height } = control.getBoundingClientRect()
      const centre = { x: left + width / 2, y: top + height / 2 }
      // A tap may land on a child of the control, such as its icon, so that counts as a hit.
      // Something that covers the control doesn't.
      return { centre, isHit: control.contains(document.elementFromPoint(centre.x, centre.y)) }
    }
    await expect.poll(() => view.evaluate(findCentre, selector)).toMatchObject({ isHit: true })
    await new Promise((done) => setTimeout(done, 700))
    // Measured again after the wait, because the first position may be from the middle of a
    // movement.
    return (await view.evaluate(findCentre, selector)).centre
  }
  const tap = async (selector: string) => touch.tap(await centreOf(selector))

  const { clock, control } = standin
  await view.addInitScript(installMarketClock, { now: clock.now(), readAt: Date.now(), speed: clock.speed })
  // Removes `ResizeObserver`, because old iPhones lack it.
  await view.addInitScript((name) => void Reflect.deleteProperty(window, name), 'ResizeObserver')
  await view.send('Page.navigate', {
    url: chartAddress(standin.address, { ...signedInUser, query: { fullType: '1' } }),
  })
  // The functions that a host calls appear only when the page's scripts have run, so calling
  // `openChart` directly after the navigation could fail.
  await vi.waitUntil(() => view.evaluate(() => Boolean(window.getHasDialog)), 10_000)
  const stock = JSON.stringify(control.stock({ symbolId: gold, kline: 1 }))
  await view.evaluate((json) => window.openChart(json), stock)
  return { standin, view, touch, centreOf, tap }
}

test.runIf(canRunOldWebView)(
  'in Chromium 69, one tap places an order, and a long sheet opens, scrolls and closes',
  async (context) => {
    const { standin, view, touch, centreOf, tap } = await openChart(context)

    const query = { accountId: signedInUser.account!.id, orderStatus: 2 }
    const countOrders = async () => (await call(standin, signedInUser, 'GET /trade/order/list', query)).data.length
    const previousCount = await countOrders()
    await tap('.quick-trade input')
    // Typed character by character, with a comma as the decimal sign. The extra decimal is cut
    // off, not rounded: 0,057 becomes 0.05, not 0.06.
    for (const text of '0,057') await view.send('Input.dispatchKeyEvent', { type: 'char', text })
    await view.evaluate(() => (document.activeElement as HTMLElement).blur())
    const lots = () => document.querySelector<HTMLInputElement>('.quick-trade input')!.value
    expect(await view.evaluate(lots)).toBe('0.05')
    await centreOf('.buy > button')
    // Order buttons ignore taps until the user has had time to see them.
    await new Promise((done) => setTimeout(done, 700))
    await tap('.buy > button')
    // Exactly one more, so a tap that was handled twice would fail here as well.
    await expect.poll(countOrders).toBe(previousCount + 1)

    await tap('[aria-label="Indicators"]')
    const { x, y } = await centreOf('.sheet .list')
    const end = { x, y: y - 200 }
    await touch.swipe([{ x, y }, end], 200)
    const scrollTop = () => view.evaluate(() => document.querySelector('.sheet .list')!.scrollTop)
    // The finger moves up by 200 pixels. Half of that is enough, as part of a swipe may be used up
    // before scrolling starts.
    await expect.poll(scrollTop).toBeGreaterThan(100)
    await tap('.sheet-head > .tap')

    await tap('[aria-label="More"]')
    await centreOf('.sheet .switch')
    const switchLayout = () => {
      const control = document.querySelector('.sheet .switch')!
      const [icon, name] = control.parentElement!.children
      const { left, right } = getComputedStyle(control, '::before')
      const [iconBox, nameBox] = [icon, name].map((element) => element.getBoundingClientRect())
      // Works in both directions: the difference for the wrong order is negative, so the larger
      // one is the real distance between icon and name.
      const gap = Math.max(nameBox.left - iconBox.right, iconBox.left - nameBox.right)
      return { isOn: control.getAttribute('aria-checked'), left, right, gap }
    }
    // The old browser lacks `gap` in flexbox rows and positions such as `inset-inline-start`. The
    // distance of 12 pixels and the mirrored knob must therefore come from styles that it knows.
    expect(await view.evaluate(switchLayout)).toEqual({ isOn: 'true', left: '19px', right: '3px', gap: 12 })
    await view.evaluate(() => document.documentElement.setAttribute('dir', 'rtl'))
    expect(await view.evaluate(switchLayout)).toMatchObject({ left: '3px', right: '19px', gap: 12 })

    // Compared in one object, so that a failure shows script errors and refused requests together.
    expect({ errors: view.errors, refusals: standin.refusals }).toEqual({ errors: [], refusals: [] })
  },
)

test.runIf(canRunOldWebView)(
  'in Chromium 69, the settings of a drawing don’t overlap on a small phone',
  async (context) => {
    const { view, touch, centreOf, tap } = await openChart(context)
    // Closes the tip that appears on the first visit.
    await tap('#web-chart-container')
    await view.evaluate(() => window.webChart_SetCurrentToolType(9))
    await vi.waitUntil(() => view.evaluate(() => window._curDrawingToolType === 9), 10_000)
    // Places two points diagonally around the centre, 120 pixels apart in each direction.
    for (const offset of [-60, 60]) {
      const { x, y } = await centreOf('#web-chart-container')
      await touch.tap({ x: x + offset, y: y + offset })
    }
    await tap('.edit-tools [aria-label="Settings"]')
    // The screen shrinks only now, after the drawing has been made on the normal size.
    await view.send('Emulation.setDeviceMetricsOverride', {
      width: 320,
      height: 640,
      deviceScaleFactor: 2,
      mobile: true,
    })
    /** Counts the controls that overlap the name above them, and the fields whose number is cut off. */
    const countFaults = () => {
      // A name overlaps its controls if its bottom is below their top.
      const isOverlapping = (strip: Element) =>
        strip.previousElementSibling!.getBoundingClientRect().bottom > strip.getBoundingClientRect().top
      const strips = Array.from(document.querySelectorAll('.sheet .row-name + .strip')).filter(isOverlapping)
      const fields = Array.from(document.querySelectorAll<HTMLInputElement>('.sheet .field input'))
      // One pixel is allowed for the caret.
      return strips.length + fields.filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth + 1).length
    }
    await centreOf('.sheet .strip')
    expect(await view.evaluate(countFaults)).toBe(0)
    /** Returns the margin after the last item of a row that wraps. A margin there would make the row wrap too early. */
    const endMargin = (dir: string) => {
      document.documentElement.setAttribute('dir', dir)
      const { marginLeft, marginRight } = getComputedStyle(document.querySelector('.sheet .row.tight > :last-child')!)
      return dir === 'rtl' ? marginLeft : marginRight
    }
    // Right-to-left is measured first, so the page is back in left-to-right for the checks that
    // follow.
    expect([await view.evaluate(endMargin, 'rtl'), await view.evaluate(endMargin, 'ltr')]).toEqual(['0px', '0px'])
    await tap('.sheet .tabs > :last-child')
    await centreOf('.sheet .range')
    expect(await view.evaluate(countFaults)).toBe(0)
  },
)

test.runIf(canRunOldWebView)('in Chromium 69, sorting a long list keeps the order of equal items', async (context) => {
  const { view } = await openChart(context)
  // The sort of this browser keeps the order only in lists of up to 10 items, so a list of 20
  // shows whether the page makes up for that.
  const numbers = Array.from({ length: 20 }, (_, i) => i)
  expect(await view.evaluate((items) => items.sort(() => 0), numbers)).toEqual(numbers)
})

test.runIf(canRunOldWebView)(
  'Chromium 69 shows numbers in Arabic text from left to right',
  async ({ onTestFinished }) => {
    const view = await OldWebView.open()
    onTestFinished(() => view.close())
    // Finds the order on screen by measuring the left edge of each character and sorting by it,
    // since the text itself keeps its logical order. Positions in the range count UTF-16 units, so
    // the text must not contain characters that take two.
    const digitsAsShown = (text: string) => {
      const paragraph = document.body.appendChild(document.createElement('p'))
      paragraph.dir = 'rtl'
      paragraph.textContent = text
      const range = document.createRange()
      const characters = Array.from(text, (character, i) => {
        range.setStart(paragraph.firstChild!, i)
        range.setEnd(paragraph.firstChild!, i + 1)
        return { character, left: range.getBoundingClientRect().left }
      })
      const digits = characters.filter(({ character }) => /[\d.-]/.test(character)).sort((a, b) => a.left - b.left)
      return digits.map(({ character }) => character).join('')
    }
    // The 25 has to be to the left of 2026, although the month between them is Arabic.
    expect(await view.evaluate(digitsAsShown, `بين ${embedLtr('25 ديسمبر \u200E2026')} و`)).toBe('252026')
    expect(await view.evaluate(digitsAsShown, `الهدف ${embedRtl(`${embedLtr('-1.74')} مليار`)} و`)).toBe('-1.74')
  },
)

/**
 * Checks each declaration by itself, because a browser ignores a whole declaration if it doesn't understand a part of
 * it, and a whole rule if it doesn't understand the selector.
 */
test.runIf(canRunOldWebView)(
  'Chromium 69 supports all styles of the page, except for a few minor ones',
  async ({ onTestFinished }) => {
    const view = await OldWebView.open()
    onTestFinished(() => view.close())
    const folder = fileURLToPath(new URL('../dist/h5_chart/assets/', import.meta.url))
    const files = readdirSync(folder).filter((name) => name.endsWith('.css'))
    const styles = postcss.parse(files.map((name) => readFileSync(folder + name, 'utf8')).join('\n'))

    const variables = new Map<string, string>()
    // The last definition of a variable wins, whatever selector it is under.
    styles.walkDecls(/^--/, ({ prop, value }) => void variables.set(prop, value))
    // Variables have to be replaced first, because `CSS.supports` accepts any value with `var()`
    // in it. The pattern allows no parentheses in a fallback, so `var(--a, var(--b))` is resolved
    // from the inside out, one round per level. Variables must not refer to each other in a
    // circle, or this would never end.
    const resolveVariables = (value: string): string => {
      const resolved = value.replace(
        /var\((--[\w-]+)(?:,([^()]*))?\)/g,
        (match, name, fallback) => variables.get(name) ?? fallback ?? match,
      )
      return resolved === value ? value : resolveVariables(resolved)
    }
    // These backgrounds are made by functions and aren't in the style sheets. `inline` stands in
    // the place of a selector and is valid as one, so it passes the selector check.
    const declarations = [
      swatchBackground('#2962ff66'),
      swatchBackground('multiple'),
      opacityBackground('red', false),
    ].map((value) => ({
      selector: 'inline',
      prop: 'background',
      value,
    }))
    // Has to come before the declarations are collected. Those in fonts have no selector, and
    // steps of animations such as `50%` aren't valid ones for `querySelector`.
    styles.walkAtRules(/^(container|font-face|keyframes)$/, (rule) => void rule.remove())
    styles.walkDecls(/^(?!--)/, ({ prop, value, parent }) => {
      // Removes the generated attributes of components, so that the names in the expected list
      // stay the same from build to build.
      const selector = (parent as Rule).selector.replace(/\[data-v-\w+\]/g, '')
      declarations.push({ selector, prop, value: resolveVariables(value) })
    })
    const areSupported = await view.evaluate(
      (candidates) =>
        candidates.map(({ selector, prop, value }) => {
          try {
            // Only the exception matters: the browser throws one if it can't parse the selector.
            // Whether an element matches is irrelevant.
            document.querySelector(selector)
          } catch {
            return false
          }
          return CSS.supports(prop, value)
        }),
      declarations,
    )

    // Some styles are written twice, once in a form that older browsers understand.
    const nameOf = ({ selector, prop }: (typeof declarations)[number]) => `${selector} ${prop.replace(/^-webkit-/, '')}`
    const supportedNames = new Set(declarations.filter((_, i) => areSupported[i]).map(nameOf))
    const dispensable =
      /^\.van-|:has\(| (color-scheme|container-type|hyphens|overflow-wrap|scrollbar-width|touch-callout)$/
    // A set, because the same selector and property can occur several times.
    const unsupportedNames = new Set(
      declarations.map(nameOf).filter((name) => !supportedNames.has(name) && !dispensable.test(name)),
    )
    expect([...unsupportedNames].sort()).toEqual([
      // Accepted exceptions: the larger text size that the user has set, the position of an arrow in its button, and
      // line breaks in Japanese.
      '.groups>button font-size',
      '.kinds padding-inline-start',
      ':root:lang(ja) word-break',
    ])
  },
)
