/** Tests jumps to a time, whatever the service returns, and the button that leads back to the newest bars. */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  type _PanelParam,
  noDataType,
  panelPointsMap,
  webChart_CreateKLineDrawObj,
  webChart_CreatePanelParam,
  webChart_refresh_now,
  webChartSetTradingSession,
} from '../../webchart/engine'
import { isReplacingBars } from '../../webchart/panels/overlays'
import { parentBoxInfoMap } from '../../webchart/state/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { ApiError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import type { KLineColumns } from '../records'
import { useChartStore } from '../stores/chart'
import { TermsState } from '../stores/panelData'
import { useVarietyStore } from '../stores/variety'
import { useChartController } from './controller'
import { Direction, SubCode, useKLineLoader } from './historyLoader'

/**
 * Half past the hour, so that rounding down and up differ: the H1 bar around this time begins at
 * 12:00 and ends at 13:00.
 */
const now = Date.UTC(2024, 0, 10, 12, 30)
const hour = 3_600_000
const nextTask = (ms = 0) => new Promise((done) => setTimeout(done, ms))

startChartPage()
let panel: _PanelParam
let controller: ReturnType<typeof useChartController>

beforeEach(() => {
  setActivePinia(createPinia())
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: '7' }, period: 'H1' })
  webChart_CreateKLineDrawObj(panel)
  panelPointsMap.main = makeBars(300)
  webChart_refresh_now(panel)
  const { panelData } = useChartStore()
  // Describes a chart that has already loaded its 300 bars. The count must match the bars in
  // `panelPointsMap.main`, because no request runs before the jump.
  Object.assign(panelData, {
    panelName: 'main',
    init: true,
    contractTerms: TermsState.known,
    initLoaded: true,
    dataCount: 300,
  })
  useVarietyStore().stock = { symbolId: '7', time: now }
  controller = useChartController(useKLineLoader().getStockData, () => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  clearCharts()
})

type BarsResponse = () => Promise<KLineColumns>
/**
 * Returns a function, so the error only arises when a request is made. A promise that was rejected
 * in advance could be reported as unhandled.
 */
const rejectWith = (subCode: string) => async () => {
  throw new ApiError('500', subCode, '')
}

/** Returns a response with 300 bars. The newest one contains `time`. */
function barsUpTo(time: number): KLineColumns {
  const bars = makeBars(300, Math.floor(time / hour) * hour)
  // Times are divided by 1000, because the response has seconds where the bars have milliseconds.
  // Prices and volumes keep the unit 1.
  const column = (key: 't' | 'te' | 'o' | 'h' | 'l' | 'c' | 'v', unit = 1) => bars.map((bar) => bar[key] / unit)
  const prices = { o: column('o'), h: column('h'), l: column('l'), c: column('c'), v: column('v') }
  return { t: column('t', 1000), te: column('te', 1000), ...prices } as unknown as KLineColumns
}

function mockBars(newer: BarsResponse, older?: BarsResponse): void {
  // A jump asks for older bars first, and for newer ones only if that request is rejected. Without
  // `older`, the first request succeeds with bars up to the requested time. A rejected promise
  // from `older` is passed on, because `??` only replaces a missing one.
  vi.spyOn(quotesApi, 'getOrvKLineData').mockImplementation(async ({ type, beginTimestamp }) =>
    type === Direction.newer ? newer() : (older?.() ?? barsUpTo(Number(beginTimestamp))),
  )
}

test.each([
  ['a failed request for older bars', '', noDataType.failed],
  ['a response without older bars', SubCode.noData, noDataType.noBars],
])(
  'while a jump loads, the old bars are faded; if it finds no bars, the message fits the reason: %s',
  async (_, subCode, reason) => {
    const fadings: boolean[] = []
    // This runs on the second request, when the old bars must still be faded. The single entry
    // expected in `fadings` also proves that newer bars are requested only once.
    mockBars(() => {
      fadings.push(isReplacingBars(panel))
      return rejectWith(SubCode.noData)()
    }, rejectWith(subCode))
    controller.kLineJump(now)
    // `kLineJump` returns nothing to await, so the test polls until a reason is set.
    await expect.poll(() => parentBoxInfoMap.main.noDataType).not.toBe(noDataType.none)
    await nextTask()
    expect([parentBoxInfoMap.main.noDataType, fadings]).toEqual([reason, [true]])
  },
)

test('the to-newest button is shown as soon as there are newer bars, even before they are loaded', async () => {
  const tradingDay = [{ open: 0, close: 1300 }]
  webChartSetTradingSession('main', Array(7).fill(tradingDay), [], 0, 'UTC', false)
  // Some symbols still have quotes after the close.
  useVarietyStore().stock.time = now + hour
  // Newer bars never arrive, so the button can't depend on them.
  mockBars(() => new Promise(() => {}))
  const button = document.querySelector<HTMLElement>('.to-new')!
  const isShownAfter = async (time: number) => {
    controller.kLineJump(time)
    // The newest bar has the index 0. For 12:30, its end must be 13:00.
    await expect.poll(() => panelPointsMap.main[0].te).toBe(Math.ceil(time / hour) * hour)
    await nextTask(200)
    return button.style.display !== 'none'
  }
  // The jumps run one after the other on the same chart. The first ends at the newest bar,
  // although the last quote is from 13:30. The second goes back 1000 hours, so newer bars must
  // exist.
  expect([await isShownAfter(now), await isShownAfter(now - 1000 * hour)]).toEqual([false, true])
})
