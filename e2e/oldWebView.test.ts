/** The built page on an old phone: what its browser doesn't know must neither shut a control nor put it out of reach. */
import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import postcss, { type Rule } from 'postcss'
import { expect, type TestContext, test, vi } from 'vitest'
import { opacityGround, swatchGround } from '../h5_chart/app/widgets/swatch'
import { fromLeft, fromRight } from '../h5_chart/webchart/vocabulary/directionMarks'
import { chartAddress } from '../standin/host/address'
import { startStandin } from '../standin/standin'
import { call, trader } from '../standin/testing'
import { followClock, gold } from './chartPage'
import { Hand } from './gestures'
import { OldWebView, runsHere } from './oldWebView'

/** Gold, in full screen. */
async function openChart({ onTestFinished }: TestContext) {
  const standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20) })
  onTestFinished(standin.close)
  const view = await OldWebView.open()
  onTestFinished(() => view.close())
  const hand = new Hand(view)

  /** Where a finger hits a control. The sheets need a moment to stand, and traders to see what they buy. */
  async function placeOf(selector: string) {
    const find = (selected: string) => {
      const control = document.querySelector(selected)!
      control.scrollIntoView({ block: 'nearest', inline: 'nearest' })
      const { left, top, width, height } = control.getBoundingClientRect()
      const place = { x: left + width / 2, y: top + height / 2 }
      return { place, isHit: control.contains(document.elementFromPoint(place.x, place.y)) }
    }
    await expect.poll(() => view.evaluate(find, selector)).toMatchObject({ isHit: true })
    await new Promise((seen) => setTimeout(seen, 700))
    return (await view.evaluate(find, selector)).place
  }
  const tap = async (selector: string) => hand.tap(await placeOf(selector))

  const { clock, control } = standin
  await view.addInitScript(followClock, { now: clock.now(), readAt: Date.now(), speed: clock.speed })
  // Old iPhones don't have it either.
  await view.addInitScript((name) => void delete Object(window)[name], 'ResizeObserver')
  await view.send('Page.navigate', { url: chartAddress(standin.address, { ...trader, more: { fullType: '1' } }) })
  await vi.waitUntil(() => view.evaluate(() => 'getHasDialog' in window), 10_000)
  const stock = JSON.stringify(control.stock({ symbolId: gold, kline: 1 }))
  await view.evaluate((json) => Object(window).openChart(json), stock)
  return { standin, view, hand, placeOf, tap }
}

test.runIf(runsHere)('in Chromium 69, one tap buys, and a long sheet opens, scrolls and closes', async (context) => {
  const { standin, view, hand, placeOf, tap } = await openChart(context)

  const query = { accountId: trader.account!.id, orderStatus: 2 }
  const orders = async () => (await call(standin, trader, 'GET /trade/order/list', query)).data.length
  const before = await orders()
  await tap('.quick-trade input')
  for (const text of '0,057') await view.send('Input.dispatchKeyEvent', { type: 'char', text })
  await view.evaluate(() => (document.activeElement as HTMLElement).blur())
  const lots = () => document.querySelector<HTMLInputElement>('.quick-trade input')!.value
  expect(await view.evaluate(lots)).toBe('0.05')
  await placeOf('.buy > button')
  // What costs money counts once the trader has had the time to see it.
  await new Promise((seen) => setTimeout(seen, 700))
  await tap('.buy > button')
  await expect.poll(orders).toBe(before + 1)

  await tap('[aria-label="Indicators"]')
  const { x, y } = await placeOf('.sheet .list')
  const up = { x, y: y - 200 }
  await hand.swipe([{ x, y }, up], 200)
  const scrolled = () => view.evaluate(() => document.querySelector('.sheet .list')!.scrollTop)
  await expect.poll(scrolled).toBeGreaterThan(100)
  await tap('.sheet-head > .tap')

  await tap('[aria-label="More"]')
  await placeOf('.sheet .switch')
  const row = () => {
    const control = document.querySelector('.sheet .switch')!
    const [icon, name] = control.parentElement!.children
    const { left, right } = getComputedStyle(control, '::before')
    const [before, after] = [icon, name].map((one) => one.getBoundingClientRect())
    const gap = Math.max(after.left - before.right, before.left - after.right)
    return { isOn: control.getAttribute('aria-checked'), left, right, gap }
  }
  expect(await view.evaluate(row)).toEqual({ isOn: 'true', left: '19px', right: '3px', gap: 12 })
  await view.evaluate(() => document.documentElement.setAttribute('dir', 'rtl'))
  expect(await view.evaluate(row)).toMatchObject({ left: '3px', right: '19px', gap: 12 })

  expect({ errors: view.errors, refusals: standin.refusals }).toEqual({ errors: [], refusals: [] })
})

test.runIf(runsHere)(
  'in Chromium 69, the settings of a drawing stand clear of each other on a small phone',
  async (context) => {
    const { view, hand, placeOf, tap } = await openChart(context)
    // The tip of a first visit goes.
    await tap('#web-chart-container')
    await view.evaluate(() => Object(window).webChart_SetCurrentToolType(9))
    await vi.waitUntil(() => view.evaluate(() => Object(window)._curDrawingToolType === 9), 10_000)
    for (const aside of [-60, 60]) {
      const { x, y } = await placeOf('#web-chart-container')
      await hand.tap({ x: x + aside, y: y + aside })
    }
    await tap('.edit-tools [aria-label="Settings"]')
    await view.send('Emulation.setDeviceMetricsOverride', {
      width: 320,
      height: 640,
      deviceScaleFactor: 2,
      mobile: true,
    })
    /** Names that reach into the line under them, and figures that are cut. */
    const faults = () => {
      const isCovering = (strip: Element) =>
        strip.previousElementSibling!.getBoundingClientRect().bottom > strip.getBoundingClientRect().top
      const strips = Array.from(document.querySelectorAll('.sheet .row-name + .strip')).filter(isCovering)
      const fields = Array.from(document.querySelectorAll<HTMLInputElement>('.sheet .field input'))
      // A px is the caret's.
      return strips.length + fields.filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth + 1).length
    }
    await placeOf('.sheet .strip')
    expect(await view.evaluate(faults)).toBe(0)
    /** What the last item of lines that wrap keeps free beside it would make them wrap too soon. */
    const spare = (dir: string) => {
      document.documentElement.setAttribute('dir', dir)
      const { marginLeft, marginRight } = getComputedStyle(document.querySelector('.sheet .row.tight > :last-child')!)
      return dir === 'rtl' ? marginLeft : marginRight
    }
    expect([await view.evaluate(spare, 'rtl'), await view.evaluate(spare, 'ltr')]).toEqual(['0px', '0px'])
    await tap('.sheet .tabs > :last-child')
    await placeOf('.sheet .range')
    expect(await view.evaluate(faults)).toBe(0)
  },
)

test.runIf(runsHere)('Chromium 69 writes figures amid Arabic words from the left', async ({ onTestFinished }) => {
  const view = await OldWebView.open()
  onTestFinished(() => view.close())
  const shown = (text: string) => {
    const line = document.body.appendChild(document.createElement('p'))
    line.dir = 'rtl'
    line.textContent = text
    const range = document.createRange()
    const places = Array.from(text, (sign, i) => {
      range.setStart(line.firstChild!, i)
      range.setEnd(line.firstChild!, i + 1)
      return { sign, left: range.getBoundingClientRect().left }
    })
    const figures = places.filter(({ sign }) => /[\d.-]/.test(sign)).sort((a, b) => a.left - b.left)
    return figures.map(({ sign }) => sign).join('')
  }
  expect(await view.evaluate(shown, `بين ${fromLeft('25 ديسمبر \u200E2026')} و`)).toBe('252026')
  expect(await view.evaluate(shown, `الهدف ${fromRight(`${fromLeft('-1.74')} مليار`)} و`)).toBe('-1.74')
})

/** A browser drops a declaration whole when it doesn't understand a part of it, and a rule with its selector. */
test.runIf(runsHere)(
  'Chromium 69 reads every style but those that the page can do without',
  async ({ onTestFinished }) => {
    const view = await OldWebView.open()
    onTestFinished(() => view.close())
    const folder = fileURLToPath(new URL('../dist/h5_chart/assets/', import.meta.url))
    const files = readdirSync(folder).filter((name) => name.endsWith('.css'))
    const styles = postcss.parse(files.map((name) => readFileSync(folder + name, 'utf8')).join('\n'))

    const variables = new Map<string, string>()
    styles.walkDecls(/^--/, ({ prop, value }) => void variables.set(prop, value))
    const filled = (value: string): string => {
      const next = value.replace(
        /var\((--[\w-]+)(?:,([^()]*))?\)/g,
        (whole, name, other) => variables.get(name) ?? other ?? whole,
      )
      return next === value ? value : filled(next)
    }
    const asked = [swatchGround('#2962ff66'), swatchGround('multiple'), opacityGround('red', false)].map((value) => ({
      selector: 'inline',
      prop: 'background',
      value,
    }))
    styles.walkAtRules(/^(container|font-face|keyframes)$/, (rule) => void rule.remove())
    styles.walkDecls(/^(?!--)/, ({ prop, value, parent }) => {
      const selector = (parent as Rule).selector.replace(/\[data-v-\w+\]/g, '')
      asked.push({ selector, prop, value: filled(value) })
    })
    const isRead = await view.evaluate(
      (all) =>
        all.map(({ selector, prop, value }) => {
          try {
            document.querySelector(selector)
          } catch {
            return false
          }
          return CSS.supports(prop, value)
        }),
      asked,
    )

    // Some are written twice, once as older browsers know them.
    const nameOf = ({ selector, prop }: (typeof asked)[number]) => `${selector} ${prop.replace(/^-webkit-/, '')}`
    const read = new Set(asked.filter((_, i) => isRead[i]).map(nameOf))
    const spare = /^\.van-|:has\(| (color-scheme|container-type|hyphens|overflow-wrap|scrollbar-width|touch-callout)$/
    const unread = new Set(asked.map(nameOf).filter((name) => !read.has(name) && !spare.test(name)))
    expect([...unread].sort()).toEqual([
      // Texts of the larger size that the user has set, an arrow's place in its key, and where Japanese lines break.
      '.groups>button font-size',
      '.kinds padding-inline-start',
      ':root:lang(ja) word-break',
    ])
  },
)
