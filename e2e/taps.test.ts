/** What a tap means when the page changes under the finger: what the trader saw, and quick taps each count. */
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { users } from '../standin/users'
import { ChartPage } from './chartPage'
import { Hand } from './hand'
import { browser, setStage, standin } from './stage'

let chart: ChartPage
let hand: Hand
setStage()

async function open(more?: Record<string, string>): Promise<void> {
  const [user] = users
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], more })
  await chart.hasBars()
  hand = await Hand.on(chart.page)
  // The tips of a first visit go.
  await hand.tap({ x: 200, y: 600 })
}

const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
const middleOf = async (control: Locator) => {
  const { x, y, width, height } = (await control.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}
/** Whoever has seen what is there taps no sooner. */
const look = () => chart.page.waitForTimeout(600)

const trendLine = 9
const lines = () =>
  chart.page.evaluate(
    (tool) => Object(window)._drawObjArray.filter(({ type }: { type: number }) => type === tool).length,
    trendLine,
  )
async function draw(...points: readonly (readonly [x: number, y: number])[]): Promise<void> {
  await chart.page.evaluate((tool) => Object(window).webChart_SetCurrentToolType(tool), trendLine)
  await chart.page.waitForFunction((tool) => Object(window)._curDrawingToolType === tool, trendLine)
  for (const [x, y] of points) await hand.tap({ x, y })
  await chart.page.locator('.edit-tools').waitFor()
}

test('a tap that lets a drawing go presses nothing of the header that comes back under the finger', async () => {
  await open({ fullType: '1' })
  const { page } = chart
  const head = page.locator('.legend .head')
  const places = await Promise.all((await head.getByRole('button').all()).map(middleOf))
  expect(places.length).toBeGreaterThan(4)
  const isStarred = async () =>
    (await chart.store<{ stock: { selected?: boolean } }>('variety')).stock.selected === true
  await draw([80, 400], [200, 450])
  for (const place of places) {
    await head.waitFor({ state: 'detached' })
    await hand.tap(place)
    await head.waitFor()
    await look()
    expect([await lines(), await page.locator('.sheet').count(), await isStarred()]).toEqual([1, 0, false])
    // The drawing is selected again.
    await hand.tap({ x: 140, y: 425 })
  }
  await hand.tap(places[0])
  await look()
  await button('Undo').tap()
  expect(await lines()).toBe(0)
})

test('the second half of a double tap presses neither what has come nor what has been uncovered', async () => {
  await open({ fullType: '1' })
  const { page } = chart
  // It passes where the bar of a drawing stands, with the bin at its end.
  await draw([270, 330], [325, 110])
  const bin = await middleOf(page.locator('.edit-tools .remove'))
  const onLine = { x: 270 + ((330 - bin.y) / 220) * 55, y: bin.y }
  for (const astray of [0, 12]) {
    await hand.tap({ x: 100, y: 600 })
    await page.locator('.edit-tools').waitFor({ state: 'detached' })
    await look()
    await hand.tap(onLine)
    await page.waitForTimeout(100)
    await hand.tap({ x: onLine.x + astray, y: onLine.y })
    await look()
    expect([await lines(), await page.locator('.edit-tools').count()], `${astray} px astray`).toEqual([1, 1])
  }
  await page.locator('.edit-tools .remove').tap()
  expect(await lines()).toBe(0)
  await chart.close()

  await open()
  const period = async () => (await chart.store<{ currentPeriod: { name: string } }>('chart')).currentPeriod.name
  const before = await period()
  // A busy phone tells the page late of the finger.
  for (const [gap, busy] of [
    [60, 0],
    [300, 0],
    [200, 600],
  ]) {
    await chart.page.locator('.quick-bar .more').tap()
    const close = chart.page.locator('.sheet').getByLabel('Close').first()
    await close.waitFor()
    await look()
    const place = await middleOf(close)
    await hand.tap(place)
    await chart.page.waitForTimeout(gap)
    const work = chart.page.evaluate((ms) => {
      for (const end = performance.now() + ms; performance.now() < end; );
    }, busy)
    await hand.tap(place)
    await work
    await look()
    expect([await period(), await chart.page.locator('.sheet').count()], `${gap} ms`).toEqual([before, 0])
  }
})

test('quick taps all count: on a key, also one that changes its meaning, on a wheel that turns under them, on a label, and without a finger', async () => {
  await open({ fullType: '1' })
  const { page } = chart
  for (let i = 0; i < 5; i++) {
    await draw([80, 300 + 50 * i], [200, 320 + 50 * i])
    await hand.tap({ x: 300, y: 650 })
    await page.locator('.edit-tools').waitFor({ state: 'detached' })
  }
  const tapOften = async (place: { x: number; y: number }, times: number) => {
    for (let i = 0; i < times; i++) {
      await hand.tap(place)
      await page.waitForTimeout(160)
    }
  }
  expect(await lines()).toBe(5)
  await tapOften(await middleOf(button('Undo')), 5)
  expect(await lines()).toBe(0)

  await button('More').tap()
  await page.getByText('Move to', { exact: true }).tap()
  const days = page.locator('.van-picker-column').nth(2)
  const day = async () => Number(await days.locator('.van-picker-column__item--selected').textContent())
  const before = await day()
  await look()
  const { x, y } = await middleOf(days)
  const close = page.locator('.sheet-head > .tap')
  await tapOften({ x, y: y - 44 }, 4)
  expect(await day()).toBe(before - 4)
  await close.tap()

  await page.locator('.legend .symbol').tap()
  const search = page.getByRole('textbox', { name: 'Search' })
  await search.waitFor()
  await look()
  await search.blur()
  await hand.tap(await middleOf(page.locator('.sheet label .icon')))
  expect(await search.evaluate((field) => field === document.activeElement)).toBe(true)

  // A screen reader closes what has come under a finger.
  await close.tap()
  await page.locator('.sheet').waitFor({ state: 'detached' })
  hand.put({ x: 200, y: 600 })
  await page.waitForTimeout(100)
  await chart.emit('showSearchStock')
  await close.evaluate((close: HTMLElement) => close.click())
  await page.locator('.sheet').waitFor({ state: 'detached' })
  await hand.lift()

  await chart.askScreen('toReplay')
  const replayKey = page.locator('.replay-tool .now')
  await page.locator('.replay-tool .now:enabled').waitFor()
  await look()
  await replayKey.tap()
  await button('Pause Replay').waitFor()
  await look()
  await tapOften(await middleOf(replayKey), 5)
  expect(await replayKey.getAttribute('aria-label')).toBe('Start Replay')
})

test('a drag begins where a tap has just closed a sheet, and a finger on a shut BUY opens nothing beside it', async () => {
  await open({ fullType: '1' })
  const { page } = chart
  const offset = () => page.evaluate(() => Object(window).webChartPanelArray[0].xOffset as number)
  await button('More').tap()
  const close = page.locator('.sheet').getByLabel('Close').first()
  await close.waitFor()
  await look()
  const place = await middleOf(close)
  const before = await offset()
  await hand.tap(place)
  await page.locator('.sheet').waitFor({ state: 'detached' })
  await hand.swipe([place, { x: place.x + 150, y: place.y }], 200, 100)
  expect(await offset()).toBe(before + 150)

  const buy = button('BUY')
  const { x, y, width, height } = (await buy.boundingBox())!
  // As wide as a thumb: the browser looks for a control under all of it.
  const thumb = { x: x + width / 2, y: y + height - 4, radiusX: 14, radiusY: 14 }
  await chart.tapSeen(buy)
  await expect.poll(() => buy.isDisabled()).toBe(true)
  await hand.tap(thumb)
  await look()
  expect(await page.locator('.sheet').count()).toBe(0)
  await hand.tap({ ...thumb, y: y + height + 16 })
  await page.locator('.sheet').waitFor()
})
