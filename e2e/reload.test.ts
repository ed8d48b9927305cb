/** The host has the chart loaded anew, after a while away. */
import { expect, test } from 'vitest'
import { startStandin } from '../standin/standin'
import { launchBrowser } from './browser'
import { ChartPage } from './chartPage'

// The failure is injected only once the first load has settled, so the error can come only from
// the requested reload. Nothing here asks for a second reload: recovery must come from the page's
// own retry.
test("a chart that can't be loaded anew keeps its bars, says so, and tries again", async ({ onTestFinished }) => {
  const browser = await launchBrowser()
  const standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20) })
  onTestFinished(() => Promise.all([browser.close(), standin.close()]).then(() => {}))
  const chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  await chart.hasBars()
  const [newest] = await chart.bars()
  const data = async () =>
    (await chart.store<{ panelData: { dataCount: number; loading: boolean } }>('chart')).panelData
  // The view may still be waiting for an older page.
  await expect.poll(data).toMatchObject({ loading: false })
  standin.control.fail({ status: 500, path: 'postOrvKline' })
  await chart.call('reloadChart')
  await chart.page.locator('.van-toast').getByText('Unable to load').waitFor()
  expect((await chart.bars()).length).toBeGreaterThanOrEqual(100)
  // Bars come newest first. The time taken before the reload proves that the old bars survived.
  expect((await chart.bars()).map(([time]) => time)).toContain(newest[0])
  // The wait starts before `calm`, because the page may retry at once and its first good answer
  // would otherwise be missed.
  const answered = chart.page.waitForResponse((answer) => answer.url().includes('postOrvKline') && answer.ok())
  standin.control.calm()
  await answered
  await expect.poll(data).toMatchObject({ loading: false, dataCount: 500 })
  expect(chart.errors).toEqual([])
})
