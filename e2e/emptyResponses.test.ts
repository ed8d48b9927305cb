/** What a service has none of, it may answer with nothing, in whatever form: a screen is empty then, or says what it lacks. */
import { expect, test } from 'vitest'
import { type User, users } from '../standin/users'
import { phone } from './browser'
import { ChartPage, gold } from './chartPage'
import { browser, setStage, standin } from './fixtures'

setStage()

const profiles = [1201, 1202, 1203, 1204, 1205, 1206, 1207, 1208, 1209, 1210]
const volumeCalls = [
  'customCycle/getCountByYear',
  'customCycle/getVolDistInfo',
  'customCycle/batchGetVolDistInfo',
  'customCycle/batchTimePriceOpportunity',
  'volKLine/vol',
  'volKLine/volFp',
]

test('no screen is a dead end, whatever form the nothing has that services answer with', async () => {
  const context = await browser.newContext(phone)
  let nothing: unknown
  /** All others answer with nothing. */
  let answering = /postOrvKline/
  const asked = new Set<string>()
  await context.route(/\/(account|customer|quotes|review|symbol|trade)\//, (route) => {
    const url = route.request().url()
    asked.add(new URL(url).pathname.replace('/quotes/', ''))
    return answering.test(url) ? route.continue() : route.fulfill({ json: { code: '0', data: nothing } })
  })
  const chart = await ChartPage.open(context, standin, { more: { fullType: '1' } })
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
  const isClosed = () => expect.poll(() => sheet.count()).toBe(0)
  const close = async () => {
    await chart.emit('closePopup')
    await isClosed()
  }
  const showsSymbol = async (name: string) => {
    await page.locator('.legend .symbol', { hasText: name }).waitFor()
    await chart.isLoaded()
  }
  /** Opens a screen that has nothing to show. */
  const isEmpty = async (open: () => Promise<void>) => {
    await open()
    await sheet.getByText('No data').waitFor()
    await close()
  }

  const goThrough = async ({ uid, token, accounts: [{ id: acctId, bindId, token: orvToken }] }: User) => {
    answering = /postOrvKline/
    asked.clear()
    // What the page asks for at its start, it asks for again.
    await chart.call('login', JSON.stringify({ uid, token, acctId, bindId, orvToken }))
    await chart.openSymbol(gold)
    await showsSymbol('XAU')
    await isEmpty(async () => {
      await page.locator('.legend .symbol').tap()
      await sheet.getByText('Watchlist').tap()
    })
    await isEmpty(async () => {
      await page.getByLabel('More').tap()
      await page.getByText('Templates', { exact: true }).tap()
    })
    await isEmpty(() => chart.showEvents(4))

    await page.getByLabel('More').tap()
    await page.locator('.sheet .key', { hasText: 'Share Chart' }).tap()
    await page.getByRole('switch', { name: 'Share Chart' }).tap()
    await expect.poll(() => asked.has('syncLine/v2/postUserSyncLine')).toBe(true)
    // A link without the chart's address would lead nowhere.
    expect(await sheet.getByText('sid=').count()).toBe(0)
    await close()

    // Its market's hours tell where a day begins.
    answering = /postOrvKline|trade\/symbol/
    await chart.openSymbol('5601')
    await showsSymbol('EUR')
    await chart.addIndicators(...profiles)
    await chart.emit('changeKLineStyle', 5)
    await expect.poll(() => volumeCalls.filter((call) => !asked.has(call))).toEqual([])
    await page.evaluate(() => Object(window).webChart_DeleteDrawIndex(Object(window).webChartPanelArray[0].name))
    await chart.emit('changeKLineStyle', 2)

    await chart.askScreen('toReplay')
    await says('Unable to load the specification')
    answering = /postOrvKline|symbol\/rate/
    await chart.choosePeriod('M15')
    await chart.tapSeen(page.getByText('Got it'))
    await isReady()
    await tool.locator('.mode').tap()
    await sheet.getByText('Random').tap()
    await sheet.getByText('Confirm').tap()
    await isClosed()
    await isReady()
    await isEmpty(() => fromMenu('Replay History'))
    await isEmpty(() => fromMenu('Specialized Training'))
    await isEmpty(() => chart.emit('replay_showRankingList', null))
    await tool.getByLabel('Start Replay').tap()
    await says('Unable to start the replay')

    answering = /postOrvKline|symbol\/rate|addViewInfo|getClassicForm|getInfoList/
    await fromMenu('Specialized Training')
    await sheet.getByText('Classic Patterns').tap()
    await sheet.locator('article').getByText('Replay', { exact: true }).first().tap()
    await says('Unable to load')
    await close()
    await tool.getByLabel('Start Replay').tap()
    await tool.getByLabel('Pause Replay').waitFor()
    await chart.tapSeen(tool.getByLabel('Stop Replay'))
    await sheet.getByText('Please try again').waitFor()
    await close()
    await fromMenu('Replay History')
    await chart.tapSeen(sheet.getByText('Open Chart').first())
    // The same words may still be there from before.
    await expect.poll(() => asked.has('/review/getOrderListByReviewId')).toBe(true)
    await says('Unable to load')
    // Without any trades there is still the account.
    const review = { pageDatas: nothing, attach: { balance: 5 } }
    await page.route(/getOrderListByReviewId/, (route) => route.fulfill({ json: { code: '0', data: review } }), {
      times: 1,
    })
    await fromMenu('Replay History')
    await chart.tapSeen(sheet.getByText('Open Chart').first())
    await expect.poll(() => chart.store('replay')).toMatchObject({ replayUserSetting: { balance: 5 } })
    await chart.call('getHasDialog')
    await tool.waitFor({ state: 'detached' })
  }

  for (const [i, form] of [null, {}, []].entries()) {
    nothing = form
    await goThrough(users[i]).catch((cause) => {
      throw new Error(`Where services answer with ${JSON.stringify(form)}`, { cause })
    })
  }
})
