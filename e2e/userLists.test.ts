/** What a user has on every device stays whole on a bad line: favourites, templates and periods. */
import { expect, test } from 'vitest'
import { call, trader } from '../standin/testing'
import { users } from '../standin/users'
import { ChartPage, gold, takeTool } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

let chart: ChartPage

setStage()

const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
async function openChart(): Promise<void> {
  chart = await ChartPage.open(browser, standin, { ...trader, more: { fullType: '1' } })
  await chart.hasBars()
}

test('a star set on a bad line joins what other phones have starred, also after a restart, and is nobody else’s', async () => {
  const starElsewhere = (...drawTool: number[]) =>
    call(standin, trader, 'POST /quotes/syncLine/postUseChartConfig', { drawTool })
  const onServer = async (user = trader.user) =>
    (await call(standin, { user }, 'GET /quotes/syncLine/getUseChartConfig')).data.drawTool
  const shown = async () => (await chart.store<{ collectDrawList: number[] }>('chart')).collectDrawList
  const [horizontal, vertical, trendline, circle] = [6, 7, 9, 74]

  await starElsewhere(horizontal, vertical)
  standin.control.fail({ path: 'getUseChartConfig', status: 503 })
  await openChart()
  await button('Drawing').tap()
  await button('Shapes').tap()
  const row = chart.page.locator('.side-row').filter({ hasText: 'Circle' })
  await row.getByRole('button', { name: 'Favorites' }).tap()
  await button('Close').last().tap()
  await chart.page.locator('.holder').getByRole('button', { name: 'Circle' }).waitFor()

  await chart.page.reload()
  await chart.openSymbol(gold)
  expect(await shown()).toContain(circle)
  await starElsewhere(horizontal, trendline)
  standin.control.calm()
  await expect.poll(() => onServer()).toEqual([horizontal, trendline, circle])
  await expect.poll(shown).toEqual([horizontal, trendline, circle])

  const [, { uid, token }] = users
  await chart.call('login', JSON.stringify({ uid, token }))
  await expect.poll(() => onServer(users[1])).toEqual(await shown())
  expect(await shown()).not.toContain(circle)
})

test('the bar of favourite tools stays as it was last chosen here until the server knows it', async () => {
  const onServer = async () => (await call(standin, trader, 'GET /quotes/syncLine/getUseChartConfig')).data.showDrawTool
  const shown = async () => (await chart.store<{ setting: { showDrawTool: number } }>('chart')).setting.showDrawTool
  const restart = async () => {
    const asked = chart.page.waitForResponse(/getUseChartConfig/)
    await chart.page.reload()
    await chart.openSymbol(gold)
    await asked
    await chart.hasBars()
  }
  await call(standin, trader, 'POST /quotes/syncLine/postUseChartConfig', { showDrawTool: 0, drawTool: [6] })
  await openChart()
  await expect.poll(shown).toBe(0)
  await button('Drawing').tap()
  await button('Shapes').tap()
  const row = chart.page.locator('.side-row').filter({ hasText: 'Circle' })
  await row.getByRole('button', { name: 'Favorites' }).tap()
  await expect.poll(shown).toBe(1)
  await restart()
  await expect.poll(onServer).toBe(1)
  expect(await shown()).toBe(1)

  standin.control.fail({ path: 'syncLine', status: 503 })
  await button('Drawing').tap()
  await chart.page.getByText('Favorites Bar').tap()
  await chart.page.getByText('Vertical', { exact: true }).tap()
  await expect.poll(shown).toBe(2)
  standin.control.calm()
  await restart()
  await expect.poll(onServer).toBe(2)
  expect(await shown()).toBe(2)
})

test('what the service had no word of at the start comes as soon as it answers', async () => {
  const own = { peiod: 0, periodNum: 7 }
  await call(standin, trader, 'POST /quotes/syncLine/postUserPeriod', own)
  standin.control.fail({ path: 'GET /quotes/syncLine', status: 503 })
  await openChart()
  await button('More').tap()
  await chart.page.getByText('Templates', { exact: true }).tap()
  await chart.page.getByText('Please try again.').waitFor()
  // It comes where a finger is about to ask again.
  const blindTap = chart.page.evaluate(
    () =>
      new Promise<void>((done) => {
        new MutationObserver((_, list) => {
          const template = document.querySelector<HTMLElement>('.sheet .entry button')
          if (!template) return
          list.disconnect()
          template.click()
          done()
        }).observe(document.body, { childList: true, subtree: true })
      }),
  )
  standin.control.calm()
  await blindTap
  const template = chart.page.getByText('Momentum', { exact: true })
  await chart.tapSeen(template)
  await template.waitFor({ state: 'detached' })
  const periods = async () => (await chart.store<{ periodList: object[] }>('chart')).periodList
  await expect.poll(periods).toContainEqual(expect.objectContaining(own))
})

test('a timeframe that another phone has made or deleted is here, or gone, once the service refuses the same', async () => {
  chart = await ChartPage.open(browser, standin, trader)
  await chart.hasBars()
  await chart.page.locator('.quick-bar .more').tap()
  await button('Add Timeframe').tap()
  await call(standin, trader, 'POST /quotes/syncLine/postUserPeriod', { peiod: 0, periodNum: 7 })
  standin.control.fail({ path: 'postUserPeriod', times: 1 })
  const count = chart.page.getByRole('textbox', { name: 'Timeframe' })
  await count.fill('7')
  await button('Done').tap()
  await button('M7').waitFor()

  await button('Close').last().tap()
  await count.waitFor({ state: 'hidden' })
  const { data } = await call(standin, trader, 'GET /quotes/syncLine/getUserPeriod')
  const { id: idList } = data.find(({ name }: { name: string }) => name === 'M7')
  await call(standin, trader, 'DELETE /quotes/syncLine/deleteUserPeriod', { idList })
  standin.control.fail({ path: 'deleteUserPeriod', times: 1 })
  await button('Edit').tap()
  await button('M7').tap()
  await button('M7').waitFor({ state: 'detached' })
})

test('a new template of a drawing replaces none of another phone unasked, and waits for the list of them', async () => {
  const trendline = 9
  const templates = async () =>
    (await call(standin, trader, 'GET /quotes/syncLine/getUserDrawTemplate', { type: trendline })).data
  const name = 'Trendline Templates1'
  standin.control.fail({ path: 'getUserDrawTemplate', status: 503 })
  await openChart()
  const hand = await Hand.on(chart.page)
  await takeTool(chart.page, trendline)
  for (const place of [
    { x: 80, y: 500 },
    { x: 220, y: 420 },
  ]) {
    await hand.tap(place)
  }
  const bar = chart.page.locator('.edit-tools')
  const save = async () => {
    await bar.getByRole('button').first().tap()
    await chart.page.getByText('Save as Template...').tap()
    await chart.page.locator('.sheet textarea').fill(name)
    await button('Done').tap()
  }
  await save()
  await chart.page.getByText('Network Error').waitFor()

  const made = { name, type: trendline, content: '{"lineWidth":4}' }
  await call(standin, trader, 'POST /quotes/syncLine/postUserDrawTemplate', made)
  standin.control.calm()
  await button('Done').tap()
  const question = chart.page.getByText(/already have a template/)
  await question.waitFor()
  // The phone's back gesture is no answer.
  await chart.call('getHasDialog')
  await question.waitFor({ state: 'hidden' })
  expect(await templates()).toMatchObject([made])
  await save()
  await question.waitFor()
  await button('Confirm').tap()
  await chart.page.getByText('Saved').waitFor()
  expect(await templates()).toMatchObject([{ name, content: expect.stringContaining('lineColor') }])
})
