/** Small charts for the engine's tests: bars with a plain course, and panels that need no page. */
import { chanceFrom } from '../../../standin/market/random'
import { webChart_initPanelParamConfig } from '../panels/panelParam'
import { _drawObjArray, panelPointsMap, parentBoxInfoMap, webChartPanelArray } from '../state/engine'
import type { _PanelParam, KLinePoint } from '../state/records'
import { type IndexNewDataType, indexNewDataType } from '../vocabulary/enumerations'

/** `count` bars, newest first; the newest starts at `newest`, each lasts `length` ms. Prices walk up and down in a fixed way. */
export function makeBars(count: number, newest = Date.UTC(2024, 0, 10, 12), length = 3_600_000): KLinePoint[] {
  return Array.from({ length: count }, (_, i) => {
    const price = (age: number) => 100 + 10 * Math.sin(age / 9) + 3 * Math.cos(age / 2)
    const [o, c] = [price(i + 1), price(i)]
    const t = newest - i * length
    return {
      t,
      te: t + length,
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

/** Bars of a market with trends, swings and changing volume, newest first; the same at every call. */
export function unquietBars(count: number): KLinePoint[] {
  const from0 = chanceFrom(7)
  const chance = () => from0() - 0.5
  let price = 100
  return makeBars(count)
    .reverse()
    .map((bar) => {
      const o = price
      price += 3 * chance() + (bar.c - bar.o) / 3
      const [h, l] = [Math.max(o, price) + Math.abs(chance()), Math.min(o, price) - Math.abs(chance())]
      return { ...bar, o, c: price, h, l, v: Math.round(100 + 150 * Math.abs(price - o) + 100 * chance()) }
    })
    .reverse()
}

/** Bars whose middle goes from one price to the next, 15 bars each; the last turn is the newest bar. */
export function walkingBars(...turns: number[]): KLinePoint[] {
  const middles = turns.slice(1).flatMap((to, k) => {
    const from = turns[k]
    return Array.from({ length: 15 }, (_, i) => from + ((to - from) * (i + 1)) / 15)
  })
  return makeBars(middles.length).map((bar, k) => {
    const c = middles[middles.length - 1 - k]
    return { ...bar, o: c, c, h: c + 0.1, l: c - 0.1 }
  })
}

/** The newest bar of the panel "main" changes, or another one follows it. */
export function moveTo(price: number, kind: IndexNewDataType): KLinePoint {
  const bars = panelPointsMap.main
  const isNew = kind === indexNewDataType.ADD
  const t = isNew ? bars[0].te : bars[0].t
  const bar = { ...bars[0], t, te: t + 3_600_000, o: price, c: price, h: price + 0.1, l: price - 0.1 }
  bars.splice(0, isNew ? 0 : 1, bar)
  return bar
}

/** Registers a main panel with a canvas of its own, 390 × 300 with a 40 px price axis, and its bars. */
export function addPanel(name: string, bars: KLinePoint[] = [], data: Partial<_PanelParam> = {}): _PanelParam {
  const panel = webChart_initPanelParamConfig(name, { width: 390, height: 300, ...data })
  panel.offscreenCanvas = document.createElement('canvas')
  panel.canvasWrap = document.createElement('div')
  webChartPanelArray.push(panel)
  panelPointsMap[name] = bars
  return panel
}

/** Takes every panel, series and object away again. */
export function clearCharts(): void {
  webChartPanelArray.length = 0
  _drawObjArray.length = 0
  for (const name of Object.keys(panelPointsMap)) delete panelPointsMap[name]
  for (const [name, box] of Object.entries(parentBoxInfoMap)) {
    box.el.remove()
    delete parentBoxInfoMap[name]
  }
}
