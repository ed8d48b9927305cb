/**
 * Tests the page with services that respond without data: with null, an empty object or an empty list. Each screen is
 * empty then, or says what is missing.
 */
import { expect, test } from 'vitest'
import { type User, users } from '../standin/users'
import { phoneOptions } from './browser'
import { ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'

declare const window: ChartWindow

setUpFixtures()

const profileTypes = [1201, 1202, 1203, 1204, 1205, 1206, 1207, 1208, 1209, 1210]
const volumePaths = [
  'customCycle/getCountByYear',
  'customCycle/getVolDistInfo',
  'customCycle/batchGetVolDistInfo',
  'customCycle/batchTimePriceOpportunity',
  'volKLine/vol',
  'volKLine/volFp',
]

test('all screens stay usable when services respond with null, an empty object or an empty list', async () => {
  const context = await browser.newContext(phoneOptions)
  let emptyData: unknown
  /** Requests to these URLs get the stand-in's response. All other requests get `emptyData`. */
  let answeredUrls = /postOrvKline/
  const requestedPaths = new Set<string>()
  await context.route(/\/(account|customer|quotes|review|symbol|trade)\//, (route) => {
    const url = route.request().url()
    requestedPaths.add(new URL(url).pathname.replace('/quotes/', ''))
    return answeredUrls.test(url) ? route.continue() : route.fulfill({ json: { code: '0', data: emptyData } })
  })
  const chart = await ChartPage.open(context, standin, { query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars(500)
  const sheet = page.locator('.sheet')
  const toolbar = page.locator('.replay-tool')
  const chooseFromMenu = async (name: string) => {
    await toolbar.getByLabel('More').tap()
    await page.locator('.option', { hasText: name }).tap()
  }
  const waitForReplay = () => expect.poll(() => chart.storeState('replay')).toMatchObject({ replayState: 1 })
  const waitForText = (text: string) => page.getByText(text).first().waitFor()
  const waitUntilSheetIsClosed = () => expect.poll(() => sheet.count()).toBe(0)
  const closeSheet = async () => {
    await chart.emit('closePopup')
    await waitUntilSheetIsClosed()
  }
  const waitForSymbol = async (name: string) => {
    await page.locator('.legend .symbol', { hasText: name }).waitFor()
    await chart.waitUntilLoaded()
  }
  /** Expects that `open` opens a screen without data, and closes it. */
  const expectEmptyScreen = async (open: () => Promise<void>) => {
    await open()
    await sheet.getByText('No data').waitFor()
    await closeSheet()
  }

  const testScreens = async ({ uid, token, accounts: [{ id: acctId, bindId, token: orvToken }] }: User) => {
    answeredUrls = /postOrvKline/
    requestedPaths.clear()
    // When a user signs in and a symbol opens, the page repeats the requests that it has sent at its start.
    await chart.call('login', JSON.stringify({ uid, token, acctId, bindId, orvToken }))
    await chart.openSymbol(gold)
    await waitForSymbol('XAU')
    await expectEmptyScreen(async () => {
      await page.locator('.legend .symbol').tap()
      await sheet.getByText('Watchlist').tap()
    })
    await expectEmptyScreen(async () => {
      await page.getByLabel('More').tap()
      await page.getByText('Templates', { exact: true }).tap()
    })
    await expectEmptyScreen(() => chart.openEventList(4))

    await page.getByLabel('More').tap()
    await page.locator('.sheet .key', { hasText: 'Share Chart' }).tap()
    await page.getByRole('switch', { name: 'Share Chart' }).tap()
    await expect.poll(() => requestedPaths.has('syncLine/v2/postUserSyncLine')).toBe(true)
    // Without the share id from the response, a link would lead nowhere.
    expect(await sheet.getByText('sid=').count()).toBe(0)
    await closeSheet()

    // Lets the stand-in return the euro's trading hours, because they define when a day begins.
    answeredUrls = /postOrvKline|trade\/symbol/
    await chart.openSymbol('5601')
    await waitForSymbol('EUR')
    await chart.addIndicators(...profileTypes)
    await chart.emit('changeKLineStyle', 5)
    await expect.poll(() => volumePaths.filter((path) => !requestedPaths.has(path))).toEqual([])
    await page.evaluate(() => window.webChart_DeleteDrawIndex(window.webChartPanelArray[0].name))
    await chart.emit('changeKLineStyle', 2)

    await chart.callScreen('toReplay')
    await waitForText('Unable to load the specification')
    answeredUrls = /postOrvKline|symbol\/rate/
    await chart.choosePeriod('M15')
    await chart.tapWhenReady(page.getByText('Got it'))
    await waitForReplay()
    await toolbar.locator('.mode').tap()
    await sheet.getByText('Random').tap()
    await sheet.getByText('Confirm').tap()
    await waitUntilSheetIsClosed()
    await waitForReplay()
    await expectEmptyScreen(() => chooseFromMenu('Replay History'))
    await expectEmptyScreen(() => chooseFromMenu('Specialized Training'))
    await expectEmptyScreen(() => chart.emit('replay_showRankingList', null))
    await toolbar.getByLabel('Start Replay').tap()
    await waitForText('Unable to start the replay')

    answeredUrls = /postOrvKline|symbol\/rate|addViewInfo|getClassicForm|getInfoList/
    await chooseFromMenu('Specialized Training')
    await sheet.getByText('Classic Patterns').tap()
    await sheet.locator('article').getByText('Replay', { exact: true }).first().tap()
    await waitForText('Unable to load')
    await closeSheet()
    await toolbar.getByLabel('Start Replay').tap()
    await toolbar.getByLabel('Pause Replay').waitFor()
    await chart.tapWhenReady(toolbar.getByLabel('Stop Replay'))
    await sheet.getByText('Please try again').waitFor()
    await closeSheet()
    await chooseFromMenu('Replay History')
    await chart.tapWhenReady(sheet.getByText('Open Chart').first())
    // Waits for the request, because the same text may still be visible from the previous failure.
    await expect.poll(() => requestedPaths.has('/review/getOrderListByReviewId')).toBe(true)
    await waitForText('Unable to load')
    // A replay without trades still has an account balance.
    const emptyReplay = { pageDatas: emptyData, attach: { balance: 5 } }
    await page.route(/getOrderListByReviewId/, (route) => route.fulfill({ json: { code: '0', data: emptyReplay } }), {
      times: 1,
    })
    await chooseFromMenu('Replay History')
    await chart.tapWhenReady(sheet.getByText('Open Chart').first())
    await expect.poll(() => chart.storeState('replay')).toMatchObject({ replayUserSetting: { balance: 5 } })
    await chart.call('getHasDialog')
    await toolbar.waitFor({ state: 'detached' })
  }

  for (const [i, emptyValue] of [null, {}, []].entries()) {
    emptyData = emptyValue
    await testScreens(users[i]).catch((cause) => {
      throw new Error(`Services responded with ${JSON.stringify(emptyValue)}`, { cause })
    })
  }
})
