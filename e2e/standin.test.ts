import type { Frame, Page } from 'playwright'
import { expect, test } from 'vitest'
import { users } from '../standin/users'
import { browser, setStage, standin } from './stage'

setStage()

/** The host page, once the chart page in its phone has the bridge. */
async function openHost(): Promise<{ host: Page; chart: Frame }> {
  const host = await browser.newPage({ viewport: { width: 1500, height: 950 } })
  await host.goto(standin.address)
  const chart = async () => {
    const frame = host.frames().find((known) => known.url().includes('/chart/'))
    return frame?.evaluate(() => document.readyState === 'complete' && 'env' in window).catch(() => false)
  }
  await expect.poll(chart).toBe(true)
  // The host opens its symbol by itself.
  await host.locator('#talk li.app').filter({ hasText: 'openChart' }).first().waitFor()
  return { host, chart: host.frames().find((known) => known.url().includes('/chart/'))! }
}

test('the host frames the chart page, hears it as an Android and as an iPhone host, and gives it the market’s time', async () => {
  const { host, chart } = await openHost()
  const said = host.locator('#talk li.page')
  expect(await chart.evaluate(() => window.env)).toMatchObject({
    tlApi: standin.address,
    quoteWs: `ws://127.0.0.1:${standin.port}/quov_push`,
    tickWs: `ws://127.0.0.1:${standin.port}`,
  })
  expect(await chart.evaluate(() => new Date().toISOString().slice(0, 13))).toBe('2026-03-18T14')

  await chart.evaluate(() => Object(window).native.addAlarm('{"from":"android"}'))
  await said.filter({ hasText: 'addAlarm' }).filter({ hasText: 'android' }).waitFor()
  await chart.evaluate(() => Object(window).native.chartFullScreen('{"fullType":2}'))
  await host.locator('#phone.turned').waitFor()

  await host.getByText('iPhone', { exact: true }).click()
  await expect.poll(() => chart.evaluate(() => navigator.userAgent).catch(() => '')).toContain('iPhone')
  await chart.evaluate(() => Object(window).webkit.messageHandlers.addAlarm.postMessage('{"from":"iphone"}'))
  await said.filter({ hasText: 'addAlarm' }).filter({ hasText: 'iphone' }).waitFor()
})

test('the host’s levers call the page’s hooks with what they need', async () => {
  const { host, chart } = await openHost()
  await chart.evaluate(() => {
    const calls: [string, unknown][] = []
    const hooks = ['openChart', 'login', 'changeAccount', 'updateData', 'exitChart']
    const entries = hooks.map((name) => [name, (json?: string) => calls.push([name, json && JSON.parse(json)])])
    Object.assign(window, Object.fromEntries(entries), { calls, getHasDialog: () => false })
  })
  await host.getByText('EURUSD').click()
  await host.getByText('Mira', { exact: true }).click()
  await host.getByText('Demo', { exact: true }).click()
  await host.getByText('Red rises', { exact: true }).click()
  await host.getByRole('button', { name: 'Back', exact: true }).click()
  const [{ token, accounts }] = users
  await expect
    .poll(() => chart.evaluate(() => Object(window).calls))
    .toMatchObject([
      ['openChart', { symbolId: '5601', kline: { t: expect.any(Array) } }],
      ['login', { uid: '10001', token }],
      ['changeAccount', { acctId: '880002', bindId: accounts[1].bindId, orvToken: accounts[1].token }],
      ['updateData', { riseColor: '#e63c51', fallColor: '#00a480' }],
      ['exitChart', undefined],
    ])
})
