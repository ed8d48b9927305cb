/** The chart page as a host shows it, in the stand-in market's time, and what a test asks of its chart. */
import type { Browser, BrowserContext, Locator, Page, Request } from 'playwright'
import { expect } from 'vitest'
import { chartAddress, type Visit } from '../standin/host/address'
import type { Unit } from '../standin/market/slots'
import { standardPage } from '../standin/services/bars'
import type { Standin } from '../standin/standin'
import { phone } from './browser'

export const gold = '5625'

/** Start (ms), open, high, low, close. */
type Bar = readonly [number, number, number, number, number]

export class ChartPage {
  private constructor(
    readonly page: Page,
    private readonly standin: Standin,
    /** What went wrong in the page's own scripts. */
    readonly errors: readonly string[],
  ) {}

  /** Opens the page, and in it a symbol. An address may be given in place of the usual one, and a clock that is behind, ms. */
  static async open(
    browser: Browser | BrowserContext,
    standin: Standin,
    {
      symbolId = gold,
      address,
      behind = 0,
      ...visit
    }: Visit & { symbolId?: string; address?: string; behind?: number } = {},
  ): Promise<ChartPage> {
    const page = await ('newContext' in browser ? browser.newPage(phone) : browser.newPage())
    const errors: string[] = []
    page.on('pageerror', (error) => errors.push(error.message))
    hearLate(page)
    await page.addInitScript(followClock, {
      now: standin.clock.now() - behind,
      readAt: Date.now(),
      speed: standin.clock.speed,
    })
    await page.goto(address ?? chartAddress(standin.address, visit))
    await page.waitForFunction(() => 'getHasDialog' in window)
    const chart = new ChartPage(page, standin, errors)
    await chart.openSymbol(symbolId)
    return chart
  }

  async openSymbol(symbolId: string): Promise<void> {
    await this.call('openChart', JSON.stringify(this.standin.control.stock({ symbolId, kline: 1 })))
  }

  /** Taps what costs money, as one who has had the time to see it: sooner, a tap doesn't count. */
  async tapSeen(control: Locator): Promise<void> {
    await control.waitFor()
    await this.isRead()
    await control.tap()
  }

  /** What costs money has been seen, and takes a tap. */
  async isRead(): Promise<void> {
    await this.page.waitForTimeout(700)
    // On a busy machine the page is late to show it.
    await this.page.locator('button[aria-disabled]').first().waitFor({ state: 'detached' })
  }

  /** Calls what the page has put on `window`. */
  call(name: string, ...values: unknown[]): Promise<unknown> {
    return this.page.evaluate(
      ([hook, given]) => void Object(window)[hook as string](...(given as unknown[])),
      [name, values],
    )
  }

  emit(event: string, ...values: unknown[]): Promise<void> {
    return this.page.evaluate(([name, given]) => void Object(window).eventBus.emit(name, ...(given as unknown[])), [
      event,
      values,
    ] as const)
  }

  /** A store's state. */
  store<State>(name: string): Promise<State> {
    return this.page.evaluate((id) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      return JSON.parse(JSON.stringify($pinia.state.value[id]))
    }, name)
  }

  /** Chooses a period as the period bar does. */
  choosePeriod = (name: string) => this.askScreen('selectPeriod', { name })

  /** Calls what the chart's screen offers to the bars around it. */
  askScreen(operation: string, ...values: unknown[]): Promise<void> {
    return this.page.evaluate(
      ([name, given]) => {
        interface Node {
          children?: Node[] | null
          component?: { subTree: Node; exposed?: Record<string, (...given: unknown[]) => void> }
        }
        const nodesIn = ({ children, component }: Node): Node[] =>
          [...(Array.isArray(children) ? children : []), ...(component ? [component.subTree] : [])].flatMap((node) => [
            node,
            ...nodesIn(node),
          ])
        const screen = nodesIn(Object(document.querySelector('#app'))._vnode).find(
          ({ component }) => component?.exposed?.[name],
        )
        screen?.component?.exposed?.[name](...given)
      },
      [operation, values] as const,
    )
  }

  /** Shows the chart without its grid, or with it again, as a host does that then tells of it. */
  switchGrid(): Promise<void> {
    return this.page.evaluate(() => {
      const { webChartPanelArray, webChartRecordNewOperation } = Object(window)
      const [panel] = webChartPanelArray
      panel.coodGrid_visibility = !panel.coodGrid_visibility
      webChartRecordNewOperation()
    })
  }

  /** The bars of the open chart, newest first. */
  bars(): Promise<Bar[]> {
    return this.page.evaluate(() => {
      const { panelPointsMap } = Object(window)
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      const points = panelPointsMap[$pinia.state.value.chart.panelData.panelName] ?? []
      return points.map(({ t, o, h, l, c }: Record<string, number>) => [t, o, h, l, c].map(Number))
    })
  }

  async hasBars(count = 100): Promise<void> {
    await expect.poll(async () => (await this.bars()).length).toBeGreaterThanOrEqual(count)
  }

  /** Its first page is there, and no other is on its way. */
  async isLoaded(): Promise<void> {
    await expect
      .poll(() => this.store<object>('chart'))
      .toMatchObject({ panelData: { loading: false, initLoaded: true } })
  }

  /** As the indicator picker does. Their code comes after the first candles. */
  async addIndicators(...kinds: number[]): Promise<void> {
    await this.page.waitForFunction(() => 'index_trend_ma' in window)
    await this.page.evaluate((codes) => {
      const { webChartPanelArray, createIndicator, webChart_NewIndexType } = Object(window)
      for (const code of codes) webChart_NewIndexType(createIndicator(code), webChartPanelArray[0])
    }, kinds)
  }

  /** The same number of bars, as the market has them now. */
  marketBars(unit: Unit, count: number, size: number, symbolId = gold): Bar[] {
    const now = this.standin.clock.now()
    const request = { peiod: unit, period: unit, periodNum: count, size, symbolId, type: 0 } as const
    const { t, o, h, l, c } = standardPage(request, now, now)
    const factor = unit === -2 ? 1 : 1000
    return t.map((start, i) => [start * factor, ...[o, h, l, c].map((column) => Number(column[i]))] as unknown as Bar)
  }

  /** The closed bars must be the market's, each once and none missing. */
  async expectMarketBars(unit: Unit, count: number, symbolId = gold): Promise<void> {
    const [, ...closed] = await this.bars()
    const market = this.marketBars(unit, count, Math.min(closed.length + 3, 1000), symbolId)
    const start = market.findIndex(([t]) => t === closed[0][0])
    expect(start).toBeGreaterThanOrEqual(0)
    expect(start).toBeLessThanOrEqual(2)
    const compared = market.slice(start)
    expect(closed.slice(0, compared.length)).toEqual(compared.slice(0, closed.length))
  }

  /** Opens the list of events as a tap on their marker does. */
  showEvents(type: number): Promise<void> {
    const mark = {
      type,
      subType: [1, 2, 3],
      sTime: this.standin.clock.now() - 3_600_000,
      eTime: this.standin.clock.now(),
    }
    return this.page.evaluate((data) => {
      const { webChart_sendMsg, webChart_msgType } = Object(window)
      webChart_sendMsg(webChart_msgType.SHOW_EVENT_DIALOG, { event: { data } })
    }, mark)
  }

  panelName = async () => (await this.store<{ panelData: { panelName: string } }>('chart')).panelData.panelName

  /** Moves the view by so many bars towards the past, as a long swipe does. */
  scrollBack(bars: number): Promise<void> {
    return this.page.evaluate((count) => {
      const engine = Object(window)
      const [panel] = engine.webChartPanelArray
      engine.webChart_SetMainPanelXOffset(panel, panel.xOffset + count * panel.wItem)
      engine.webChart_refresh_now(panel)
      engine.webChart_TryNeedMoreData(panel)
    }, bars)
  }

  /** The requests from now on that are on their way. */
  awaitedAnswers(address: RegExp): ReadonlySet<Request> {
    const awaited = new Set<Request>()
    this.page.on('request', (request) => address.test(request.url()) && awaited.add(request))
    for (const end of ['requestfinished', 'requestfailed'] as const) {
      this.page.on(end as 'requestfinished', (request) => awaited.delete(request))
    }
    return awaited
  }

  /** The time in the middle of the view. */
  middleTime(): Promise<number> {
    return this.page.evaluate(() => {
      const engine = Object(window)
      const [panel] = engine.webChartPanelArray
      return engine.webChart_getTimeStampByXInPanel((panel.width - panel.y_axis.width) / 2, panel).s
    })
  }

  /** The user's saved charts, as the page has them. */
  async savedCharts() {
    interface Saved {
      shareId?: string
      panelInfo: { period: string; stock: { symbolId: string } }
    }
    const { panelList } = await this.store<{ panelList: Saved[] }>('chart')
    return panelList.map((record) => ({
      record,
      period: record.panelInfo.period,
      symbolId: record.panelInfo.stock.symbolId,
    }))
  }

  /** Elements on the page, and bytes that its scripts keep. */
  async memory() {
    const browser = await this.page.context().newCDPSession(this.page)
    await browser.send('HeapProfiler.collectGarbage')
    const { usedSize: heap } = await browser.send('Runtime.getHeapUsage')
    return { heap, nodes: await this.page.evaluate(() => document.querySelectorAll('*').length) }
  }

  close = () => this.page.close()
}

/** Takes a drawing tool in hand. Settles once its code has come, and the next tap draws. */
export async function takeTool(page: Page, tool: number): Promise<void> {
  await page.evaluate((type) => Object(window).webChart_SetCurrentToolType(type), tool)
  await page.waitForFunction((type) => Object(window)._curDrawingToolType === type, tool)
}

/** A test that fails before it comes to await an answer leaves the page's end unheard, and that would fail its retry, too. */
function hearLate(page: Page): void {
  for (const name of ['waitForRequest', 'waitForResponse'] as const) {
    const wait = page[name].bind(page) as (...given: unknown[]) => Promise<unknown>
    const waitSafely = (...given: unknown[]) => {
      const awaited = wait(...given)
      awaited.catch(() => {})
      return awaited
    }
    Object.assign(page, { [name]: waitSafely })
  }
}

/** Runs in the page before anything else: its clock is the market's. */
export function followClock({ now, readAt, speed }: { now: number; readAt: number; speed: number }): void {
  const RealDate = Date
  const marketTime = () => Math.floor(now + (RealDate.now() - readAt) * speed)
  window.Date = new Proxy(RealDate, {
    construct: (_, values) => new RealDate(...((values.length > 0 ? values : [marketTime()]) as [number])),
    get: (_, name) => (name === 'now' ? marketTime : Reflect.get(RealDate, name)),
  })
}
