/** Where a trader who moves to a time ends up, whatever the services answer, and the way back to the newest bars. */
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
import { isFaded } from '../../webchart/panels/overlays'
import { parentBoxInfoMap } from '../../webchart/state/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { ApiError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import type { KLineColumns } from '../records'
import { useChartStore } from '../stores/chart'
import { Terms } from '../stores/panelData'
import { useVarietyStore } from '../stores/variety'
import { useChartController } from './controller'
import { Direction, SubCode, useKLineLoader } from './historyLoader'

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
  Object.assign(panelData, { panelName: 'main', init: true, terms: Terms.known, initLoaded: true, dataCount: 300 })
  useVarietyStore().stock = { symbolId: '7', time: now }
  controller = useChartController(useKLineLoader().getStockData, () => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  clearCharts()
})

type Answer = () => Promise<KLineColumns>
const refuse = (subCode: string) => async () => {
  throw new ApiError('500', subCode, '')
}

/** 300 bars up to a time. */
function pageUpTo(time: number): KLineColumns {
  const bars = makeBars(300, Math.floor(time / hour) * hour)
  const column = (key: 't' | 'te' | 'o' | 'h' | 'l' | 'c' | 'v', unit = 1) => bars.map((bar) => bar[key] / unit)
  const prices = { o: column('o'), h: column('h'), l: column('l'), c: column('c'), v: column('v') }
  return { t: column('t', 1000), te: column('te', 1000), ...prices } as unknown as KLineColumns
}

function answer(newer: Answer, older?: Answer): void {
  vi.spyOn(quotesApi, 'getOrvKLineData').mockImplementation(async ({ type, beginTimestamp }) =>
    type === Direction.newer ? newer() : (older?.() ?? pageUpTo(Number(beginTimestamp))),
  )
}

test.each([
  ['a failure', '', noDataType.failed],
  ['no older bars', SubCode.noData, noDataType.noBars],
])(
  'after %s, and when nothing is later, the chart tells which; until then the bars before stay faded',
  async (_, subCode, told) => {
    const looks: boolean[] = []
    answer(() => {
      looks.push(isFaded(panel))
      return refuse(SubCode.noData)()
    }, refuse(subCode))
    controller.kLineJump(now)
    await expect.poll(() => parentBoxInfoMap.main.noDataType).not.toBe(noDataType.none)
    await nextTask()
    expect([parentBoxInfoMap.main.noDataType, looks]).toEqual([told, [true]])
  },
)

test('the key to the newest bar shows as soon as there are newer ones, also before their page comes', async () => {
  const tradingDay = [{ open: 0, close: 1300 }]
  webChartSetTradingSession('main', Array(7).fill(tradingDay), [], 0, 'UTC', false)
  // Some symbols are quoted after the close.
  useVarietyStore().stock.time = now + hour
  answer(() => new Promise(() => {}))
  const key = document.querySelector<HTMLElement>('.to-new')!
  const isShownAfter = async (time: number) => {
    controller.kLineJump(time)
    await expect.poll(() => panelPointsMap.main[0].te).toBe(Math.ceil(time / hour) * hour)
    await nextTask(200)
    return key.style.display !== 'none'
  }
  expect([await isShownAfter(now), await isShownAfter(now - 1000 * hour)]).toEqual([false, true])
})
