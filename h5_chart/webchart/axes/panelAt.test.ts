/*
 * Builds two overlapping charts from panel records and box entries, then looks up points whose
 * panel and area depend on stacking order, borders and visible axes.
 */
import { afterEach, expect, test } from 'vitest'
import { parentBoxInfoMap } from '../state/engine'
import { addPanel, clearCharts } from '../testing/fixtures'
import { webChartPanelType, webChartWorkAreaType } from '../vocabulary/enumerations'
import { webChart_GetPanelParamByCoordinate } from './panelAt'

afterEach(clearCharts)

const { DRAW_AREA, X_AREA, Y_AREA } = webChartWorkAreaType

/**
 * The search starts from these boxes, so a main panel without one is never found, nor are its
 * children.
 */
const showBox = (panelName: string, zIndex: number) => {
  parentBoxInfoMap[panelName] = { el: document.createElement('div'), zIndex, panelName, noDataType: 0 }
}

test('webChart_GetPanelParamByCoordinate returns the panel of the frontmost chart at a point, and which part of the panel it is', () => {
  const main = addPanel('A', [], { width: 390, height: 200 })
  main.x_axis.visibility = false
  // `A_2` covers `A` up to x = 350, yet (0, 0) and (350, 100) must still find `A`.
  main.child.push(
    addPanel('A_1', [], { belong: 'A', panel_type: webChartPanelType.w_child, y: 200, width: 390, height: 100 }),
    addPanel('A_2', [], { belong: 'A', panel_type: webChartPanelType.h_child, width: 350, height: 200 }),
  )
  addPanel('behind', [], { width: 390, height: 400 })
  // Registered first but with the lower `zIndex`, so the test fails if the boxes aren't sorted.
  showBox('behind', 1)
  showBox('A', 2)
  // (10, 277) is 77 px down in `A_1`, within its time axis. (10, 350) lies below `A_1`, which ends
  // at 300, so it reaches the chart behind.
  const cases: [number, number, string | undefined, number][] = [
    [0, 0, 'A', DRAW_AREA],
    [10, 199, 'A', DRAW_AREA],
    [350, 100, 'A', DRAW_AREA],
    [390, 100, 'A', Y_AREA],
    [10, 250, 'A_1', DRAW_AREA],
    [10, 277, 'A_1', X_AREA],
    [380, 299, 'A_1', Y_AREA],
    [10, 350, 'behind', DRAW_AREA],
    [10, 401, undefined, DRAW_AREA],
  ]
  for (const [x, y, name, area] of cases) {
    const found = webChart_GetPanelParamByCoordinate(x, y)
    // The point is compared too, so that a failure shows which case it was.
    expect([x, y, found.e?.name, found.t]).toEqual([x, y, name, area])
  }
})
