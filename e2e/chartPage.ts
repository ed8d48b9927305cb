/**
 * Opens the chart page as a host does, at the time of the stand-in's market, and reads and controls its chart. Used by
 * the end-to-end tests and the gallery.
 */
import type { Browser, BrowserContext, Locator, Page, Request } from 'playwright'
import { expect } from 'vitest'
import type { PageEvents } from '../h5_chart/app/eventBus'
import { type ChartUrlOptions, chartAddress } from '../standin/host/address'
import type { Unit } from '../standin/market/slots'
import { standardBars } from '../standin/services/bars'
import type { Standin } from '../standin/standin'
import { phoneOptions } from './browser'
import type { ChartWindow, HostFunctions } from './chartWindow'

declare const window: ChartWindow

/** Symbol id of gold. */
export const gold = '5625'

/** A bar: start time in ms, then open, high, low and close price. */
type Bar = readonly [number, number, number, number, number]

export class ChartPage {
  private constructor(
    readonly page: Page,
    private readonly standin: Standin,
    /** Messages of uncaught errors in the page's scripts. */
    readonly errors: readonly string[],
  ) {}

  /** Opens the page, and a symbol in it. `address` replaces the usual URL. `clockLagMs` sets the page's clock back. */
  static async open(
    browser: Browser | BrowserContext,
    standin: Standin,
    {
      symbolId = gold,
      address,
      clockLagMs = 0,
      ...urlOptions
    }: ChartUrlOptions & { symbolId?: string; address?: string; clockLagMs?: number } = {},
  ): Promise<ChartPage> {
    const page = await ('newContext' in browser ? browser.newPage(phoneOptions) : browser.newPage())
    const errors: string[] = []
    page.on('pageerror', (error) => errors.push(error.message))
    preventUnhandledRejections(page)
    await page.addInitScript(installMarketClock, {
      now: standin.clock.now() - clockLagMs,
      readAt: Date.now(),
      speed: standin.clock.speed,
    })
    await page.goto(address ?? chartAddress(standin.address, urlOptions))
    await page.waitForFunction(() => window.getHasDialog)
    const chart = new ChartPage(page, standin, errors)
    await chart.openSymbol(symbolId)
    return chart
  }

  async openSymbol(symbolId: string): Promise<void> {
    await this.call('openChart', JSON.stringify(this.standin.control.stock({ symbolId, kline: 1 })))
  }

  /** Taps `control` once it accepts taps: order buttons ignore taps until the user has had time to read them. */
  async tapWhenReady(control: Locator): Promise<void> {
    await control.waitFor()
    await this.waitForOrderButtons()
    await control.tap()
  }

  /** Waits until all order buttons accept taps. */
  async waitForOrderButtons(): Promise<void> {
    await this.page.waitForTimeout(700)
    // On a busy machine, the page may need more time to enable the buttons.
    await this.page.locator('button[aria-disabled]').first().waitFor({ state: 'detached' })
  }

  /** Calls a function that the page offers to the host. */
  call(functionName: keyof HostFunctions, json?: string): Promise<void> {
    return this.page.evaluate(([name, argument]) => void window[name](argument), [functionName, json] as const)
  }

  /** Sends an event on the page's event bus. */
  emit<Event extends keyof PageEvents>(event: Event, ...args: PageEvents[Event]): Promise<void> {
    const values: unknown[] = args
    // `Reflect.apply` doesn't check the types, because TypeScript can't match the arguments with their event here.
    return this.page.evaluate(
      ([name, eventArgs]) => void Reflect.apply(window.eventBus.emit, window.eventBus, [name, ...eventArgs]),
      [event, values] as const,
    )
  }

  /** Returns the state of a Pinia store. */
  storeState<State>(name: string): Promise<State> {
    return this.page.evaluate((id) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      return JSON.parse(JSON.stringify($pinia.state.value[id]))
    }, name)
  }

  /** Selects a period, as a tap in the period bar does. */
  choosePeriod = (name: string) => this.callScreen('selectPeriod', { name })

  /** Calls a function that a component exposes to its parent, such as `selectPeriod` of the chart's screen. */
  callScreen(functionName: string, ...args: unknown[]): Promise<void> {
    return this.page.evaluate(
      ([name, values]) => {
        interface VirtualNode {
          children?: VirtualNode[] | null
          component?: { subTree: VirtualNode; exposed?: Record<string, (...args: unknown[]) => void> }
        }
        const nodesBelow = ({ children, component }: VirtualNode): VirtualNode[] =>
          [...(Array.isArray(children) ? children : []), ...(component ? [component.subTree] : [])].flatMap((node) => [
            node,
            ...nodesBelow(node),
          ])
        const screenNode = nodesBelow(Object(document.querySelector('#app'))._vnode).find(
          ({ component }) => component?.exposed?.[name],
        )
        screenNode?.component?.exposed?.[name](...values)
      },
      [functionName, args] as const,
    )
  }

  /** Shows or hides the grid, and lets the engine record the change, as hosts do. */
  toggleGrid(): Promise<void> {
    return this.page.evaluate(() => {
      const { webChartPanelArray, webChartRecordNewOperation } = window
      const [panel] = webChartPanelArray
      panel.coodGrid_visibility = !panel.coodGrid_visibility
      webChartRecordNewOperation()
    })
  }

  /** Returns the bars of the current chart, newest first. */
  bars(): Promise<Bar[]> {
    return this.page.evaluate(() => {
      const { panelPointsMap } = window
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      const bars = panelPointsMap[$pinia.state.value.chart.panelData.panelName] ?? []
      return bars.map(({ t, o, h, l, c }): Bar => [t, o, h, l, c])
    })
  }

  /** Waits until the chart has at least `count` bars. */
  async waitForBars(count = 100): Promise<void> {
    await expect.poll(async () => (await this.bars()).length).toBeGreaterThanOrEqual(count)
  }

  /** Waits until the chart has its first batch of bars, and no request for bars is pending. */
  async waitUntilLoaded(): Promise<void> {
    await expect
      .poll(() => this.storeState<object>('chart'))
      .toMatchObject({ panelData: { loading: false, initLoaded: true } })
  }

  /** Adds indicators, as the indicator picker does. Waits for their code, which loads after the first candles. */
  async addIndicators(...types: number[]): Promise<void> {
    await this.page.waitForFunction(() => window.index_trend_ma)
    await this.page.evaluate((typeCodes) => {
      const { webChartPanelArray, createIndicator, webChart_NewIndexType } = window
      for (const type of typeCodes) webChart_NewIndexType(createIndicator(type), webChartPanelArray[0])
    }, types)
  }

  /** Returns the newest `barCount` bars of the market, newest first. Each bar covers `unitCount` units. */
  marketBars(unit: Unit, unitCount: number, barCount: number, symbolId = gold): Bar[] {
    const marketTime = this.standin.clock.now()
    const request = { peiod: unit, period: unit, periodNum: unitCount, size: barCount, symbolId, type: 0 } as const
    const { t, o, h, l, c } = standardBars(request, marketTime, marketTime)
    const msPerTimeUnit = unit === -2 ? 1 : 1000
    return t.map(
      (start, i) => [start * msPerTimeUnit, ...[o, h, l, c].map((column) => Number(column[i]))] as unknown as Bar,
    )
  }

  /** Expects that the closed bars on the chart are those of the market, none missing or repeated. */
  async expectMarketBars(unit: Unit, unitCount: number, symbolId = gold): Promise<void> {
    const [, ...closedBars] = await this.bars()
    const marketBars = this.marketBars(unit, unitCount, Math.min(closedBars.length + 3, 1000), symbolId)
    const firstMatchIndex = marketBars.findIndex(([t]) => t === closedBars[0][0])
    expect(firstMatchIndex).toBeGreaterThanOrEqual(0)
    expect(firstMatchIndex).toBeLessThanOrEqual(2)
    const expectedBars = marketBars.slice(firstMatchIndex)
    expect(closedBars.slice(0, expectedBars.length)).toEqual(expectedBars.slice(0, closedBars.length))
  }

  /** Opens the list of events, as a tap on an event marker does. */
  openEventList(type: number): Promise<void> {
    const marker = {
      type,
      subType: [1, 2, 3],
      sTime: this.standin.clock.now() - 3_600_000,
      eTime: this.standin.clock.now(),
    }
    return this.page.evaluate((data) => {
      const { webChart_sendMsg, webChart_msgType } = window
      webChart_sendMsg(webChart_msgType.SHOW_EVENT_DIALOG, { event: { data } })
    }, marker)
  }

  panelName = async () => (await this.storeState<{ panelData: { panelName: string } }>('chart')).panelData.panelName

  /** Scrolls `barCount` bars towards the past, as a long swipe does. */
  scrollBack(barCount: number): Promise<void> {
    return this.page.evaluate((count) => {
      const [panel] = window.webChartPanelArray
      window.webChart_SetMainPanelXOffset(panel, panel.xOffset + count * panel.wItem)
      window.webChart_refresh_now(panel)
      window.webChart_TryNeedMoreData(panel)
    }, barCount)
  }

  /**
   * Returns a set of the pending requests whose URLs match `urlPattern`. The set changes when requests start and end.
   * Requests that started before this call aren't included.
   */
  trackPendingRequests(urlPattern: RegExp): ReadonlySet<Request> {
    const pending = new Set<Request>()
    this.page.on('request', (request) => urlPattern.test(request.url()) && pending.add(request))
    for (const event of ['requestfinished', 'requestfailed'] as const) {
      this.page.on(event as 'requestfinished', (request) => pending.delete(request))
    }
    return pending
  }

  /** Returns the time in the middle of the visible range. */
  middleTime(): Promise<number> {
    return this.page.evaluate(() => {
      const [panel] = window.webChartPanelArray
      return window.webChart_getTimeStampByXInPanel((panel.width - panel.y_axis.width) / 2, panel).s
    })
  }

  /** Returns the user's saved charts from the page's store. */
  async savedCharts() {
    interface SavedChart {
      shareId?: string
      panelInfo: { period: string; stock: { symbolId: string } }
    }
    const { panelList } = await this.storeState<{ panelList: SavedChart[] }>('chart')
    return panelList.map((record) => ({
      record,
      period: record.panelInfo.period,
      symbolId: record.panelInfo.stock.symbolId,
    }))
  }

  /** Returns the size of the page's JavaScript heap in bytes, and the number of its elements. */
  async memoryUsage() {
    const session = await this.page.context().newCDPSession(this.page)
    await session.send('HeapProfiler.collectGarbage')
    const { usedSize: heapSize } = await session.send('Runtime.getHeapUsage')
    return { heapSize, nodeCount: await this.page.evaluate(() => document.querySelectorAll('*').length) }
  }

  close = () => this.page.close()
}

/** Activates a drawing tool. Resolves once the tool's code has loaded, so that the next tap draws. */
export async function activateTool(page: Page, toolType: number): Promise<void> {
  await page.evaluate((type) => window.webChart_SetCurrentToolType(type), toolType)
  await page.waitForFunction((type) => window._curDrawingToolType === type, toolType)
}

/**
 * Handles rejections of `waitForRequest` and `waitForResponse`. Otherwise, a test that fails before it awaits one of
 * them leaves an unhandled rejection when its page closes, and its retry fails, too.
 */
function preventUnhandledRejections(page: Page): void {
  for (const name of ['waitForRequest', 'waitForResponse'] as const) {
    const wait = page[name].bind(page) as (...args: unknown[]) => Promise<unknown>
    const waitSafely = (...args: unknown[]) => {
      const result = wait(...args)
      result.catch(() => {})
      return result
    }
    Object.assign(page, { [name]: waitSafely })
  }
}

/**
 * Sets the page's clock to the time of the market. `readAt` is the real time at which `now` was read. Must run in the
 * page before all other scripts.
 */
export function installMarketClock({ now, readAt, speed }: { now: number; readAt: number; speed: number }): void {
  const RealDate = Date
  const marketTime = () => Math.floor(now + (RealDate.now() - readAt) * speed)
  window.Date = new Proxy(RealDate, {
    construct: (_, values) => new RealDate(...((values.length > 0 ? values : [marketTime()]) as [number])),
    get: (_, name) => (name === 'now' ? marketTime : Reflect.get(RealDate, name)),
  })
}
