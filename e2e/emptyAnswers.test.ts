/** What a service has none of, it may answer with nothing, in whatever form: a screen is empty then, or says what it lacks. */
import { expect, test } from 'vitest'
import { trader } from '../standin/testing'
import { phone } from './browser'
import { ChartPage } from './chartPage'
import { browser, setStage, standin } from './stage'

setStage()

// Each inner array is a list of arguments, so the last case passes an empty array and not a
// missing argument.
test.each([[null], [{}], [[]]])('no screen is a dead end when services answer with %j', async (nothing) => {
  const context = await browser.newContext(phone)
  /** All others answer with nothing. */
  let answering = /postOrvKline/
  // The handler reads `answering` at each request, so assigning another pattern lets more services
  // through without a new route. It is set before the page opens and thus covers the first
  // requests too.
  await context.route(/\/(account|customer|quotes|review|symbol|trade)\//, (route) =>
    answering.test(route.request().url()) ? route.continue() : route.fulfill({ json: { code: '0', data: nothing } }),
  )
  const chart = await ChartPage.open(context, standin, { ...trader, more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars(500)
  const sheet = page.locator('.sheet')
  const tool = page.locator('.replay-tool')
  const fromMenu = async (name: string) => {
    await tool.getByLabel('More').tap()
    await page.locator('.option', { hasText: name }).tap()
  }
  const isReady = () => expect.poll(() => chart.store('replay')).toMatchObject({ replayState: 1 })
  const says = (text: string) => page.getByText(text).first().waitFor()
  // Waits until the sheet is gone, because the next step could otherwise find the text of the old
  // one.
  const close = async () => {
    await chart.emit('closePopup')
    await sheet.waitFor({ state: 'detached' })
  }
  /** Opens a screen that has nothing to show. */
  const isEmpty = async (open: () => Promise<void>) => {
    await open()
    await sheet.getByText('No data').waitFor()
    await close()
  }

  await isEmpty(async () => {
    await page.locator('.legend .symbol').tap()
    await sheet.getByText('Watchlist').tap()
  })
  await isEmpty(async () => {
    await page.getByLabel('More').tap()
    await page.getByText('Templates', { exact: true }).tap()
  })
  await isEmpty(() => chart.showEvents(4))

  await chart.askScreen('toReplay')
  await says('Unable to load the specification')
  // With the rate available, the replay can get ready. Choosing another period makes the chart
  // load again after the failure above.
  answering = /postOrvKline|symbol\/rate/
  await chart.choosePeriod('M15')
  await chart.tapSeen(page.getByText('Got it'))
  await isReady()
  await tool.locator('.mode').tap()
  await sheet.getByText('Random').tap()
  await sheet.getByText('Confirm').tap()
  await sheet.waitFor({ state: 'detached' })
  await isReady()
  await isEmpty(() => fromMenu('Replay History'))
  await isEmpty(() => fromMenu('Specialized Training'))
  await isEmpty(() => chart.emit('replay_showRankingList', null))
  await tool.getByLabel('Start Replay').tap()
  await says('Unable to start the replay')

  // Now a replay can be started and listed, but its result and its orders still come back with
  // nothing. The steps below therefore get further than before and fail later.
  answering = /postOrvKline|symbol\/rate|addViewInfo|getClassicForm|getInfoList/
  await fromMenu('Specialized Training')
  await sheet.getByText('Classic Patterns').tap()
  await sheet.locator('article').getByText('Replay', { exact: true }).first().tap()
  await says('Unable to load')
  await close()
  await tool.getByLabel('Start Replay').tap()
  // The pause button shows that the replay is running, so the failure below belongs to stopping
  // it.
  await tool.getByLabel('Pause Replay').waitFor()
  await chart.tapSeen(tool.getByLabel('Stop Replay'))
  await sheet.getByText('Please try again').waitFor()
  await close()
  await fromMenu('Replay History')
  await sheet.getByText('Open Chart').first().tap()
  await says('Unable to load')
  // Without any trades there is still the account.
  const review = { pageDatas: nothing, attach: { balance: 5 } }
  // A route of the page takes precedence over one of the context, so this answer replaces the
  // empty one for the orders.
  await page.route(/getOrderListByReviewId/, (route) => route.fulfill({ json: { code: '0', data: review } }))
  await fromMenu('Replay History')
  await sheet.getByText('Open Chart').first().tap()
  // The balance has to arrive in the store even though the list of trades is `null`, an object or
  // an empty array.
  await expect.poll(() => chart.store('replay')).toMatchObject({ replayUserSetting: { balance: 5 } })
})
