/** Tests of lists that a user has on all devices (favourite tools, templates and periods) while requests fail. */
import { expect, test } from 'vitest'
import { call, signedInUser } from '../standin/testing'
import { users } from '../standin/users'
import { activateTool, ChartPage, gold } from './chartPage'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

let chart: ChartPage

setUpFixtures()

const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
async function openChart(): Promise<void> {
  chart = await ChartPage.open(browser, standin, { ...signedInUser, query: { fullType: '1' } })
  await chart.waitForBars()
}

test('a favourite tool added while requests fail is merged with those of other phones, and isn’t given to the next user', async () => {
  // Calls the service directly for the same user, so the open page doesn't learn of the change
  // until it loads the list again.
  const starOnOtherPhone = (...drawTool: number[]) =>
    call(standin, signedInUser, 'POST /quotes/syncLine/postUseChartConfig', { drawTool })
  const serverFavourites = async (user = signedInUser.user) =>
    (await call(standin, { user }, 'GET /quotes/syncLine/getUseChartConfig')).data.drawTool
  const visibleFavourites = async () => (await chart.storeState<{ collectDrawList: number[] }>('chart')).collectDrawList
  const [horizontal, vertical, trendline, circle] = [6, 7, 9, 74]

  await starOnOtherPhone(horizontal, vertical)
  // The page can't load the list, so the user adds a favourite without the page knowing those on
  // the server.
  standin.control.fail({ path: 'getUseChartConfig', status: 503 })
  await openChart()
  await button('Drawing').tap()
  await button('Shapes').tap()
  const row = chart.page.locator('.side-row').filter({ hasText: 'Circle' })
  await row.getByRole('button', { name: 'Favorites' }).tap()
  await button('Close').last().tap()
  await chart.page.locator('.holder').getByRole('button', { name: 'Circle' }).waitFor()

  // Requests still fail during the reload, so the circle can come only from what the phone has
  // stored.
  await chart.page.reload()
  await chart.openSymbol(gold)
  expect(await visibleFavourites()).toContain(circle)
  // The other phone now drops the vertical line and adds the trend line. The merged list must be
  // 6, 9, 74: the latest list of the server with the circle added. If the page sent its own older
  // list, 7 would return or 9 would be lost.
  await starOnOtherPhone(horizontal, trendline)
  standin.control.calm()
  await expect.poll(() => serverFavourites()).toEqual([horizontal, trendline, circle])
  await expect.poll(visibleFavourites).toEqual([horizontal, trendline, circle])

  const [, { uid, token }] = users
  await chart.call('login', JSON.stringify({ uid, token }))
  await expect.poll(() => serverFavourites(users[1])).toEqual(await visibleFavourites())
  // The circle belongs to the first user. It would appear here if the stored change were applied
  // to whoever signs in next.
  expect(await visibleFavourites()).not.toContain(circle)
})

test('the bar of favourite tools keeps its new position after a restart, even if the server doesn’t know the position yet', async () => {
  const serverPosition = async () =>
    (await call(standin, signedInUser, 'GET /quotes/syncLine/getUseChartConfig')).data.showDrawTool
  const visiblePosition = async () =>
    (await chart.storeState<{ setting: { showDrawTool: number } }>('chart')).setting.showDrawTool
  const restart = async () => {
    // The wait is registered before the reload, because the response could otherwise arrive
    // unnoticed. It is awaited before the position is read, so that an older position from the
    // server has had its chance to replace the stored one.
    const settingsLoaded = chart.page.waitForResponse(/getUseChartConfig/)
    await chart.page.reload()
    await chart.openSymbol(gold)
    await settingsLoaded
    await chart.waitForBars()
  }
  // Gives the server a known start: position 0 and one favourite. Adding a second favourite must
  // then change the position to 1.
  await call(standin, signedInUser, 'POST /quotes/syncLine/postUseChartConfig', { showDrawTool: 0, drawTool: [6] })
  await openChart()
  await expect.poll(visiblePosition).toBe(0)
  await button('Drawing').tap()
  await button('Shapes').tap()
  const row = chart.page.locator('.side-row').filter({ hasText: 'Circle' })
  await row.getByRole('button', { name: 'Favorites' }).tap()
  await expect.poll(visiblePosition).toBe(1)
  await restart()
  await expect.poll(serverPosition).toBe(1)
  expect(await visiblePosition()).toBe(1)

  // The path matches loading and saving alike, so position 2 exists only on the phone while the
  // server keeps 1.
  standin.control.fail({ path: 'syncLine', status: 503 })
  await button('Drawing').tap()
  await chart.page.getByText('Favorites Bar').tap()
  await chart.page.getByText('Vertical', { exact: true }).tap()
  await expect.poll(visiblePosition).toBe(2)
  // The service works again before the restart, so the page receives the outdated position 1. It
  // must keep 2 and send it to the server.
  standin.control.calm()
  await restart()
  await expect.poll(serverPosition).toBe(2)
  expect(await visiblePosition()).toBe(2)
})

test('templates and periods that couldn’t be loaded at the start appear as soon as the service responds', async () => {
  // The same object is sent and later expected in the state of the page, so its field names must
  // be those of the service.
  const customPeriod = { peiod: 0, periodNum: 7 }
  await call(standin, signedInUser, 'POST /quotes/syncLine/postUserPeriod', customPeriod)
  // Only GET requests of these lists fail.
  standin.control.fail({ path: 'GET /quotes/syncLine', status: 503 })
  await openChart()
  await button('More').tap()
  await chart.page.getByText('Templates', { exact: true }).tap()
  await chart.page.getByText('Please try again.').waitFor()
  // The template appears where the user is about to tap the retry button. Such a tap must not apply the template.
  const accidentalTap = chart.page.evaluate(
    () =>
      new Promise<void>((done) => {
        // The observer runs right after the change of the page and before it is painted, so the
        // click comes at the earliest possible moment. It disconnects before clicking, so that
        // later changes can't cause a second click.
        new MutationObserver((_, observer) => {
          const template = document.querySelector<HTMLElement>('.sheet .entry button')
          if (!template) return
          observer.disconnect()
          template.click()
          done()
        }).observe(document.body, { childList: true, subtree: true })
      }),
  )
  // The promise above isn't awaited until the service responds again, because the observer must
  // already be watching when the template arrives.
  standin.control.calm()
  await accidentalTap
  const template = chart.page.getByText('Momentum', { exact: true })
  // The template must still be there for this deliberate tap. Had the early click applied it, the
  // template would have disappeared.
  await chart.tapWhenReady(template)
  await template.waitFor({ state: 'detached' })
  const periods = async () => (await chart.storeState<{ periodList: object[] }>('chart')).periodList
  await expect.poll(periods).toContainEqual(expect.objectContaining(customPeriod))
})

test('if the service refuses a change of the periods, the page shows the changes that another phone has made', async () => {
  chart = await ChartPage.open(browser, standin, signedInUser)
  await chart.waitForBars()
  await chart.page.locator('.quick-bar .more').tap()
  await button('Add Timeframe').tap()
  // The other phone adds M7 after this page has loaded its periods, so the page doesn't know of
  // it.
  await call(standin, signedInUser, 'POST /quotes/syncLine/postUserPeriod', { peiod: 0, periodNum: 7 })
  standin.control.fail({ path: 'postUserPeriod', times: 1 })
  const countField = chart.page.getByRole('textbox', { name: 'Timeframe' })
  await countField.fill('7')
  await button('Done').tap()
  // The page's own request was refused, so M7 can appear only if the page loads the list again.
  await button('M7').waitFor()

  await button('Close').last().tap()
  await countField.waitFor({ state: 'hidden' })
  const { data } = await call(standin, signedInUser, 'GET /quotes/syncLine/getUserPeriod')
  // The service deletes a period by its id, which only its own list contains.
  const { id: idList } = data.find(({ name }: { name: string }) => name === 'M7')
  await call(standin, signedInUser, 'DELETE /quotes/syncLine/deleteUserPeriod', { idList })
  // M7 is already gone from the server when the page tries to delete it and is refused. The button
  // disappears only if the page takes over the current list.
  standin.control.fail({ path: 'deleteUserPeriod', times: 1 })
  await button('Edit').tap()
  await button('M7').tap()
  await button('M7').waitFor({ state: 'detached' })
})

test('a new drawing template replaces one of the same name from another phone only after confirmation', async () => {
  const trendline = 9
  const templates = async () =>
    (await call(standin, signedInUser, 'GET /quotes/syncLine/getUserDrawTemplate', { type: trendline })).data
  const name = 'Trendline Templates1'
  // While the templates can't be loaded, the page can't know whether the name is taken, so saving
  // must end in an error instead of a replacement.
  standin.control.fail({ path: 'getUserDrawTemplate', status: 503 })
  await openChart()
  const touch = await TouchInput.create(chart.page)
  await activateTool(chart.page, trendline)
  for (const point of [
    { x: 80, y: 500 },
    { x: 220, y: 420 },
  ]) {
    // Two taps complete the line, after which its toolbar is used to save the template.
    await touch.tap(point)
  }
  const editToolbar = chart.page.locator('.edit-tools')
  const saveTemplate = async () => {
    await editToolbar.getByRole('button').first().tap()
    await chart.page.getByText('Save as Template...').tap()
    await chart.page.locator('.sheet textarea').fill(name)
    await button('Done').tap()
  }
  await saveTemplate()
  await chart.page.getByText('Network Error').waitFor()

  const otherTemplate = { name, type: trendline, content: '{"lineWidth":4}' }
  await call(standin, signedInUser, 'POST /quotes/syncLine/postUserDrawTemplate', otherTemplate)
  standin.control.calm()
  // The dialog is still open with the name filled in, so this tap repeats the failed attempt. This
  // time the list loads and contains the other phone's template.
  await button('Done').tap()
  const question = chart.page.getByText(/already have a template/)
  await question.waitFor()
  // The phone's back gesture closes the dialog without replacing the template.
  await chart.call('getHasDialog')
  await question.waitFor({ state: 'hidden' })
  expect(await templates()).toMatchObject([otherTemplate])
  await saveTemplate()
  await question.waitFor()
  await button('Confirm').tap()
  await chart.page.getByText('Saved').waitFor()
  // Matching an array also compares its length, so the old template must have been replaced and
  // not joined by a second one. The other phone's content has no `lineColor`, so finding it proves
  // that the new content was saved.
  expect(await templates()).toMatchObject([{ name, content: expect.stringContaining('lineColor') }])
})
