/*
 * Mounts the replay history with a stubbed `tradeApi`, then checks its list, chart and empty state
 * through the rendered page. Each test calls `show`, and then polls the document, because
 * rendering, scrolling and the dialog take effect later. The tests need real layout, since they
 * scroll the list and tap the canvas at measured positions. The hooks give each test its own
 * stores, and remove its app, page content and stubs.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import '../app.css'
import { hScroll } from '../directives'
import { tradeApi } from '../net/tradeApi'
import type { ReviewEntry } from '../replayRecords'
import { useReplayStore } from '../stores/replay'
import { ReplayMode } from '../tables/replay'
import replayHistory from './replayHistory.vue'

const day = 86_400_000
const start = Date.UTC(2025, 0, 1)

/** Finished replays, the newest first. Every third one has trades. The newest one has a loss of 12.50. */
const reviews = Array.from({ length: 45 }, (_, i): ReviewEntry => {
  // Falls by a day per entry: entry 0 is created 45 days after `start`, entry 44 one day after it.
  const createdTime = start + (45 - i) * day
  return {
    reviewId: 100 + i,
    reviewMode: i % 9 === 0 ? ReplayMode.EXAM : ReplayMode.DRILL,
    uniqueCode: `Symbol ${i}`,
    startTime: start,
    endTime: start + day,
    createdTime,
    finishTime: createdTime + 7_200_000,
    period: i % 9 === 0 ? 12 : null,
    profitLoss: i === 0 ? -12.5 : i,
    profitLossCurrency: 'USD',
    transactionsNum: i % 3 === 0 ? 2 : 0,
    winRate: 0.5,
  }
})

const queryAll = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]
const names = () => queryAll('.sheet-body .words > bdi').map(({ textContent }) => textContent)
const deleteButtons = () => queryAll('.sheet-body [aria-label="Delete"]')
/**
 * Empty while no details are shown, so a test can also wait for them to disappear.
 */
const detailsText = () => document.querySelector('figure dl')?.textContent ?? ''

let unmount = () => {}
function show(pageDatas: ReviewEntry[]): void {
  // Returns the whole list in one response, so the steps of 20 rows come from the component, not
  // from paged requests.
  vi.spyOn(tradeApi, 'getInfoList').mockResolvedValue({ pageDatas, totalCount: pageDatas.length })
  vi.spyOn(tradeApi, 'delReplayHistory').mockResolvedValue()
  const app = createApp(() => h(replayHistory, { show: true })).directive('hScroll', hScroll)
  // This element is never attached to the document, so the queries find only what the component
  // renders outside it.
  app.mount(document.createElement('div'))
  unmount = () => app.unmount()
}
beforeEach(() => {
  // The app doesn't install Pinia itself, so the component's stores come from this active
  // instance. It must be set before the first store is used.
  setActivePinia(createPinia())
  useReplayStore().setReplayMode(ReplayMode.DRILL)
})
afterEach(() => {
  unmount()
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

test('the replay history shows more replays when the user scrolls, and removes a deleted one without another request', async () => {
  show(reviews)
  await expect.poll(() => deleteButtons().length).toBe(20)
  expect(queryAll('.sheet-body .words')[0].textContent).toMatch(/Replay Time.*Replay Results.*-12\.50 USD/)
  const scrollDown = () => document.querySelector('.sheet-body')?.scrollTo({ top: 1e6 })
  scrollDown()
  await expect.poll(() => deleteButtons().length).toBe(40)
  deleteButtons()[0].click()
  const confirmButton = () => document.querySelector<HTMLElement>('.van-dialog__confirm')
  await expect.poll(confirmButton).not.toBeNull()
  confirmButton()?.click()
  // The comma keeps "Symbol 1" from also matching "Symbol 10".
  await expect.poll(() => names()[0]).toContain('Symbol 1,')
  // The next replay moves up, so that the list doesn't become too short to scroll.
  expect(names()[39]).toContain('Symbol 40,')
  scrollDown()
  await expect.poll(() => deleteButtons().length).toBe(44)
  // Distinct names prove that the last step neither repeats a row nor skips one after the
  // deletion: 45 - 1 = 44.
  expect(new Set(names()).size).toBe(44)
  expect(tradeApi.getInfoList).toHaveBeenCalledOnce()
})

test('the chart of the replay history shows the last five replays with trades, scrolls to older ones, and shows details after a tap', async () => {
  show(reviews)
  await expect.poll(() => deleteButtons().length).toBe(20)
  const canvas = document.querySelector('canvas')!
  await expect.poll(() => canvas.width).toBe(Math.round(canvas.clientWidth * devicePixelRatio))
  const { left, top, width } = canvas.getBoundingClientRect()
  const pointAt = (fraction: number) => ({ clientX: left + fraction * width, clientY: top + 50, bubbles: true })
  const tap = (fraction: number) => canvas.dispatchEvent(new MouseEvent('click', pointAt(fraction)))

  // Replays with trades are 0, 3, 6, 9, 12 and so on up to 42. The first five fill the chart with
  // the newest on the right, so 0.8 hits 0, and 0.2 hits 12.
  tap(0.8)
  await expect.poll(detailsText).toContain('Symbol 0')
  // The exam covers a year, and took two hours.
  for (const text of ['-12.50 USD', '1 years', '2.0 h', '50.00%']) expect(detailsText()).toContain(text)
  tap(0.2)
  await expect.poll(detailsText).toContain('Symbol 12')

  canvas.dispatchEvent(new PointerEvent('pointerdown', pointAt(0.2)))
  // Drags by 2.8 chart widths. The 15 replays with trades fill three widths, so this reaches the
  // oldest, 42.
  canvas.dispatchEvent(new PointerEvent('pointermove', pointAt(3)))
  canvas.dispatchEvent(new PointerEvent('pointerup', pointAt(3)))
  await expect.poll(detailsText).toBe('')
  // A scripted click brings no pointer events, so the press that begins a new gesture after the
  // drag is sent separately.
  canvas.dispatchEvent(new PointerEvent('pointerdown', pointAt(0.2)))
  tap(0.2)
  await expect.poll(detailsText).toContain('Symbol 42')
  document.querySelector<HTMLElement>('.sheet-body .row')!.click()
  await expect.poll(detailsText).toBe('')
})

test('the replay history shows a message to users without finished replays', async () => {
  show([])
  await expect.poll(() => document.querySelector('.sheet-body')?.textContent).toContain('No data')
})
