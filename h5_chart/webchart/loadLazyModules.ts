/**
 * Loads the code of indicators and drawing tools after the first candles are visible, because it's most of the engine's
 * code and the first candles don't need it. Then computes and paints the indicators and drawings of saved charts.
 */
import { webChart_CalcAllDrawObj, webChart_CalcAllIndexData } from './objects/indicatorResults'
import { refreshLegendSoon } from './render/legendValues'
import { panelPointsMap, webChartPanelArray } from './state/engine'
import { services } from './state/services'
import { webChartPanelType } from './vocabulary/enumerations'

/** Delay between two attempts in ms. */
const retryDelay = 1000

type LazyModules = typeof import('./lazyModules')
let modulesPromise: Promise<LazyModules> | undefined

/** Loads the modules, or returns the promise of a previous call. Repeats failed attempts until one succeeds. */
export function loadLazyModules(): Promise<LazyModules> {
  modulesPromise ??= loadWithRetries()
  return modulesPromise
}

async function loadWithRetries(): Promise<LazyModules> {
  try {
    const modules = await import('./lazyModules')
    services.loadLazyModules = undefined
    recalculateAllObjects()
    return modules
  } catch (error) {
    console.error('The indicators and drawing tools could not be loaded.', error)
    await new Promise((resolve) => setTimeout(resolve, retryDelay))
    return loadWithRetries()
  }
}

function recalculateAllObjects(): void {
  for (const panel of webChartPanelArray) {
    const { name, panel_type } = panel
    if (panel_type !== webChartPanelType.main || !panelPointsMap[name]?.length) continue
    webChart_CalcAllIndexData(name, true)
    webChart_CalcAllDrawObj(name)
    refreshLegendSoon(panel)
  }
}

services.loadLazyModules = loadLazyModules
