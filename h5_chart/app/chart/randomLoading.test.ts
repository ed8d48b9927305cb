/**
 * Whatever comes in the middle of another one's loading: the chart never shows bars that aren't its own, and in the end what its trader
 * wanted last, whole. Each history is made from a number, and is the same each time.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { lastTick } from '../../../standin/market/market'
import type { Unit } from '../../../standin/market/slots'
import { symbolById } from '../../../standin/market/symbols'
import { standardPage } from '../../../standin/services/bars'
import { quoteOf } from '../../../standin/services/quotes'
import {
  panelPointsMap,
  webChart_msgType,
  webChart_refresh_now,
  webChart_SetMainPanelXOffset,
  webChart_TryNeedMoreData,
} from '../../webchart/engine'
import { clearCharts } from '../../webchart/testing/fixtures'
import { eventBus } from '../eventBus'
import { ApiError, noAnswer } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import type { Stock } from '../records'
import { useReplayController } from '../replay/controller'
import { currentPanel, useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { lookedAt, Terms } from '../stores/panelData'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { Adjustment, FullType } from '../tables/chartSettings'
import { services, startLivePage } from '../testing/livePage'

const hour = 3_600_000
const symbols = ['5701', '5702', '5601']
const periods = ['M1', 'M5', 'H1']
const answers = ['known', 'known', 'empty', 'lost', 'refused']
/** ms after a step; the services take 700. */
const pauses = [0, 100, 400, 800, 3000]
const calm = { ...services }

let controller: ReturnType<typeof startLivePage>['controller']
let replays: ReturnType<typeof useReplayController>

beforeAll(() => {
  const page = startLivePage(Date.UTC(2026, 2, 18, 14, 20))
  controller = page.controller
  replays = useReplayController(page.loader)
  useMainStore().uid = '1'
  vi.spyOn(quotesApi, 'getStockKLineTimeRange').mockResolvedValue([])
  vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockResolvedValue({ symbolId: '' })
})
afterAll(() => {
  clearCharts()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

function randomFrom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return state / 2 ** 31
  }
}

interface Wish {
  symbolId: string
  period: string
  adjustment: number
  /** Nothing for the newest bars. */
  time?: number
}

/** What may happen, and what the trader wants to see from then on. */
function stepsFor(wish: Wish, pick: <Item>(list: readonly Item[]) => Item): Record<string, () => unknown> {
  const variety = useVarietyStore()
  const want = (next: Partial<Wish>) => Object.assign(wish, { time: undefined }, next)
  const onLiveChart = (step: () => unknown) => () => !useReplayStore().isReplay && step()
  return {
    open() {
      const stock = { symbolId: pick(symbols), close: '7', time: Date.now() }
      replays.quitReplay()
      useChartStore().resetPanelData()
      variety.updateStock({}, { isChange: true })
      variety.updateStock(stock, { isChange: true })
      controller.createPanelParam()
      // In full screen, it opens as it was left.
      const { period, adjustment } = currentPanel()!
      want({ symbolId: stock.symbolId, period, adjustment })
    },
    symbol: onLiveChart(() => {
      const symbolId = pick(symbols)
      if (symbolId === wish.symbolId) return
      controller.changeStock({ symbolId })
      // The one before may still be there.
      want({ symbolId, adjustment: variety.isOnChart() ? currentPanel()!.adjustment : Adjustment.NONE })
    }),
    period: onLiveChart(() => controller.changePeriod({ name: want({ period: pick(periods) }).period })),
    date: onLiveChart(() => {
      const time = Date.now() - pick([30, 100, 400]) * hour
      want({ time })
      controller.kLineJump(time)
    }),
    newest: onLiveChart(() => {
      const isThere = controller.onChartMsg(webChart_msgType.SCROLL_TO_NEW)
      if (!isThere) want({})
    }),
    adjustment: onLiveChart(() => {
      wish.adjustment = pick([Adjustment.NONE, Adjustment.FORWARD])
      controller.changeAdjustment(wish.adjustment)
    }),
    account: () => variety.changeAccount(true),
    replay: () => (useReplayStore().isReplay ? replays.quitReplay() : replays.openReplay()),
    older: onLiveChart(() => {
      const { panelData } = useChartStore()
      const panel = currentPanel()
      // Until they have come, it moves the bars before.
      if (!panel || panelData.dataCount === 0) return
      webChart_SetMainPanelXOffset(panel, panel.xOffset + 100 * panel.wItem)
      webChart_refresh_now(panel)
      webChart_TryNeedMoreData(panel)
      want({ time: lookedAt(panelData)?.time })
    }),
    retry: () => document.querySelector<HTMLElement>('.no-data button')?.click(),
    reconnection: () => eventBus.emit('tick_socket_opened'),
    reload: () => eventBus.emit('reloadChart'),
  }
}

/** The newest of them are the market's for the symbol and period that the chart has, and none is wanting. */
function expectOwnBars(what: string): void {
  const chart = useChartStore()
  const panel = currentPanel()
  if (!panel?.stock || chart.panelData.dataCount === 0 || useReplayStore().isReplay) return
  const size = 300
  const shown = panelPointsMap[panel.name].slice(0, size).map(({ t }) => t)
  const { peiod, periodNum } = chart.getPeriodByName(panel.period)
  const period = peiod as Unit
  const request = { peiod: period, period, periodNum, size, symbolId: panel.stock.symbolId, type: 0 } as const
  const market = standardPage(request, shown[0] + 1, Date.now()).t.map((time) => time * 1000)
  expect(shown, what).toEqual(market.slice(0, shown.length))
}

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

function tick(): void {
  const { stock, updateStock } = useVarietyStore()
  const symbol = symbolById(stock.symbolId!)!
  const news = lastTick(symbol, Date.now())
  if (news) updateStock({ ...quoteOf(symbol, news), time: news.time }, { isTick: true })
}

const seeds = Array.from({ length: 40 }, (_, i) => i + 1)

test.each(seeds)('history %i: the chart comes to what its trader wanted last', async (seed) => {
  const random = randomFrom(seed)
  vi.spyOn(Math, 'random').mockImplementation(random)
  const pick = <Item>(list: readonly Item[]): Item => list[Math.floor(random() * list.length)]
  const history: string[] = []
  const told = () => history.join(' ')
  services.answerWithTerms = (terms: Stock) => {
    const answer = pick(answers)
    history.push(`(${answer})`)
    if (answer === 'lost') throw noAnswer()
    if (answer === 'refused') throw new ApiError('1', '', '')
    return answer === 'known' ? terms : undefined
  }
  services.troubleWithBars = () => (random() < 0.1 ? noAnswer() : undefined)
  const wish: Wish = { symbolId: '', period: '', adjustment: Adjustment.NONE }
  const steps = stepsFor(wish, pick)
  useChartStore().toggleChartFull(FullType.NONE, false)
  steps.open()
  for (let i = 0; i < 12; i++) {
    const name = pick(Object.keys(steps))
    history.push(name)
    steps[name]()
    expectOwnBars(told())
    await pass(pick(pauses))
    tick()
    expectOwnBars(told())
  }
  Object.assign(services, calm)
  replays.quitReplay()
  await pass(40_000)
  const { panelData } = useChartStore()
  const canRetry = document.querySelector('.no-data button') !== null
  expect(panelData.dataCount > 0 || canRetry, `${told()}: no bars, and no word of it`).toBe(true)
  steps.retry()
  await pass(10_000)
  // No tick has made the last ones.
  const askedAt = Date.now()
  eventBus.emit('barsMissed')
  await pass(10_000)
  const panel = currentPanel()!
  expect(panelData, told()).toMatchObject({ terms: Terms.known, loading: false, initLoaded: true })
  const { symbolId, period, adjustment, time } = wish
  expect([panel.stock?.symbolId, panel.period, panel.adjustment], told()).toEqual([symbolId, period, adjustment])
  expectOwnBars(told())
  const middle = lookedAt(panelData)?.time
  if (time === undefined) {
    expect(middle, told()).toBe(undefined)
    expect(panelPointsMap[panel.name][0].te, told()).toBeGreaterThan(askedAt)
  } else {
    // The market may have been closed then.
    expect(Math.abs(Number(middle) - time), told()).toBeLessThan(60 * hour)
  }
})

test('bars that one account is refused come with the next one', async () => {
  const steps = stepsFor({ symbolId: '', period: '', adjustment: Adjustment.NONE }, ([first]) => first)
  steps.open()
  await pass(5000)
  services.troubleWithBars = () => new ApiError('1', '', '')
  steps.period()
  await pass(5000)
  const { panelData } = useChartStore()
  expect(panelData.dataCount).toBe(0)
  Object.assign(services, calm)
  steps.account()
  await pass(5000)
  expect(panelData.dataCount).toBeGreaterThan(0)
})
