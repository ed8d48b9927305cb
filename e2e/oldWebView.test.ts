/** The built page on an old phone: what its browser doesn't know must neither shut a control nor put it out of reach. */
import { expect, test, vi } from 'vitest'
import { chartAddress } from '../standin/host/address'
import { startStandin } from '../standin/standin'
import { call, trader } from '../standin/testing'
import { followClock, gold } from './chartPage'
import { Hand } from './hand'
import { OldWebView, runsHere } from './oldWebView'

test.runIf(runsHere)(
  'in Chromium 75, one tap buys, and a long sheet opens, scrolls and closes',
  async ({ onTestFinished }) => {
    const standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20) })
    onTestFinished(standin.close)
    const view = await OldWebView.open()
    onTestFinished(() => view.close())
    const hand = new Hand(view)

    /** Where a finger hits a control. The sheets need a moment to stand, and traders to see what they buy. */
    async function placeOf(selector: string) {
      const find = (selected: string) => {
        const control = document.querySelector(selected)!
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

    const query = { accountId: trader.account!.id, orderStatus: 2 }
    const orders = async () => (await call(standin, trader, 'GET /trade/order/list', query)).data.length
    const before = await orders()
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
      const gap = name.getBoundingClientRect().left - icon.getBoundingClientRect().right
      return { isOn: control.getAttribute('aria-checked'), left, right, gap }
    }
    expect(await view.evaluate(row)).toEqual({ isOn: 'true', left: '19px', right: '3px', gap: 12 })
    await view.evaluate(() => document.documentElement.setAttribute('dir', 'rtl'))
    expect(await view.evaluate(row)).toMatchObject({ left: '3px', right: '19px' })

    expect({ errors: view.errors, refusals: standin.refusals }).toEqual({ errors: [], refusals: [] })
  },
)
