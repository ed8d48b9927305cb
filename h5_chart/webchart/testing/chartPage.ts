/** A page with the chart container in which the engine has started, for tests of what stands on the page. */
import '../engine.css'
import { webChart_init } from '../input/start'

/** Once for a test file: a started engine stays for the life of its page. */
export function startChartPage(width = 390): HTMLElement {
  document.body.innerHTML = `<div style="width: ${width}px; height: 700px"><div id="web-chart-container"></div></div>`
  document.body.style.margin = '0'
  webChart_init()
  return document.getElementById('web-chart-container')!
}
