/**
 * The kinds of indicators and drawings are most of the engine's code, and the first candles need none of them. The page
 * loads them once the candles are on the screen; then what a saved chart holds of them is computed and painted.
 */
import { webChart_CalcAllDrawObj, webChart_CalcAllIndexData } from './objects/indicatorResults'
import { panelPointsMap, webChartPanelArray } from './state/engine'
import { services } from './state/services'
import { webChartPanelType } from './vocabulary/enumerations'

/** Between two attempts, in ms. */
const retryDelay = 1000

type Kinds = typeof import('./lazyModules')
let arrival: Promise<Kinds> | undefined

/** Gives what the files of the kinds export. Until they have come, everyone waits for the same ones. */
export function loadKinds(): Promise<Kinds> {
  arrival ??= load()
  return arrival
}

async function load(): Promise<Kinds> {
  try {
    const kinds = await import('./lazyModules')
    services.lateKinds = undefined
    showWhatWaited()
    return kinds
  } catch (error) {
    console.error('The indicators and drawing tools could not be loaded.', error)
    await new Promise((done) => setTimeout(done, retryDelay))
    return load()
  }
}

function showWhatWaited(): void {
  for (const { name, panel_type } of webChartPanelArray) {
    if (panel_type !== webChartPanelType.main || !panelPointsMap[name]?.length) continue
    webChart_CalcAllIndexData(name, true)
    webChart_CalcAllDrawObj(name)
  }
}

services.lateKinds = loadKinds
