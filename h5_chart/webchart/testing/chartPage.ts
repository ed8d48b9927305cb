/** Creates the chart container and starts the engine in it, for tests that need the whole page. */
import '../engine.css'
import { webChart_init } from '../input/start'

/** Call once per test file, because a started engine can't be stopped. */
export function startChartPage(width = 390): HTMLElement {
  document.body.innerHTML = `<div style="width: ${width}px; height: 700px"><div id="web-chart-container"></div></div>`
  document.body.style.margin = '0'
  webChart_init()
  return document.getElementById('web-chart-container')!
}
