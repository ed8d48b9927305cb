/** Small charts for the engine's tests: simple bars, and panels without a page. */
import { seededRandom } from '../../../standin/market/random'
import { webChart_initPanelParamConfig } from '../panels/panelParam'
import { _drawObjArray, panelPointsMap, parentBoxInfoMap, webChartPanelArray } from '../state/engine'
import type { _PanelParam, KLinePoint } from '../state/records'
import { type IndexNewDataType, indexNewDataType } from '../vocabulary/enumerations'

/**
 * Creates `count` bars, newest first. The newest one starts at `newestTime`; each lasts `barMs` ms. The prices are
 * the same for every call.
 */
export function makeBars(count: number, newestTime = Date.UTC(2024, 0, 10, 12), barMs = 3_600_000): KLinePoint[] {
  return Array.from({ length: count }, (_, i) => {
    const priceAt = (age: number) => 100 + 10 * Math.sin(age / 9) + 3 * Math.cos(age / 2)
    const [o, c] = [priceAt(i + 1), priceAt(i)]
    const t = newestTime - i * barMs
    return {
      t,
      te: t + barMs,
      o,
      c,
      h: Math.max(o, c) + 1,
      l: Math.min(o, c) - 1,
      v: 100 + (i % 7),
      cha: c - o,
      char: (c - o) / o,
    }
  })
}

/** Creates bars with trends, swings and changing volume, newest first. The result is the same for every call. */
export function volatileBars(count: number): KLinePoint[] {
  const random = seededRandom(7)
  const randomOffset = () => random() - 0.5
  let price = 100
  return makeBars(count)
    .reverse()
    .map((bar) => {
      const o = price
      price += 3 * randomOffset() + (bar.c - bar.o) / 3
      const [h, l] = [Math.max(o, price) + Math.abs(randomOffset()), Math.min(o, price) - Math.abs(randomOffset())]
      return { ...bar, o, c: price, h, l, v: Math.round(100 + 150 * Math.abs(price - o) + 100 * randomOffset()) }
    })
    .reverse()
}

/** Creates bars that move from each given price to the next in 15 steps. The newest bar has the last price. */
export function barsThrough(...prices: number[]): KLinePoint[] {
  const closes = prices.slice(1).flatMap((toPrice, k) => {
    const fromPrice = prices[k]
    return Array.from({ length: 15 }, (_, i) => fromPrice + ((toPrice - fromPrice) * (i + 1)) / 15)
  })
  return makeBars(closes.length).map((bar, k) => {
    const c = closes[closes.length - 1 - k]
    return { ...bar, o: c, c, h: c + 0.1, l: c - 0.1 }
  })
}

/** Changes the newest bar of the panel "main" to a price, or adds a new bar with this price. */
export function setNewestPrice(price: number, updateType: IndexNewDataType): KLinePoint {
  const bars = panelPointsMap.main
  const isNewBar = updateType === indexNewDataType.ADD
  const t = isNewBar ? bars[0].te : bars[0].t
  const bar = { ...bars[0], t, te: t + 3_600_000, o: price, c: price, h: price + 0.1, l: price - 0.1 }
  bars.splice(0, isNewBar ? 0 : 1, bar)
  return bar
}

/**
 * Registers a main panel with its bars. The panel has a size of 390 × 300 px, its own canvas and a price axis of 40 px.
 */
export function addPanel(name: string, bars: KLinePoint[] = [], panelOptions: Partial<_PanelParam> = {}): _PanelParam {
  const panel = webChart_initPanelParamConfig(name, { width: 390, height: 300, ...panelOptions })
  panel.offscreenCanvas = document.createElement('canvas')
  panel.canvasWrap = document.createElement('div')
  webChartPanelArray.push(panel)
  panelPointsMap[name] = bars
  return panel
}

/** Removes all panels, series and objects. */
export function clearCharts(): void {
  webChartPanelArray.length = 0
  _drawObjArray.length = 0
  for (const name of Object.keys(panelPointsMap)) delete panelPointsMap[name]
  for (const [name, box] of Object.entries(parentBoxInfoMap)) {
    box.el.remove()
    delete parentBoxInfoMap[name]
  }
}
