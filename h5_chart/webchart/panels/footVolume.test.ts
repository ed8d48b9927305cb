/*
 * Checks that switching `volume_visibility` and then applying it adds or removes the volume bars
 * of just that main panel.
 */
import { afterEach, expect, test } from 'vitest'
import { _drawObjArray } from '../state/engine'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { webchart_show_mainPanel_volumn } from './footVolume'

afterEach(clearCharts)

test('the volume bars of a main panel exist while its volume_visibility is on', () => {
  const panel = addPanel('A', makeBars(5), { volume_visibility: true })
  const other = addPanel('B', makeBars(5), { volume_visibility: true })
  const child = addPanel('A_1', [], { belong: 'A', panel_type: webChartPanelType.w_child, volume_visibility: true })
  // Panel A comes twice, and its second call must add nothing. The sub-panel has the setting on,
  // too, but must get no bars.
  for (const target of [panel, panel, other, child]) webchart_show_mainPanel_volumn(target)
  const where = () => _drawObjArray.map((obj) => [obj.type, obj.draw_where])
  const bars = webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM
  expect(where()).toEqual([
    [bars, 'A'],
    [bars, 'B'],
  ])
  // The setting alone changes nothing until the next call applies it.
  panel.volume_visibility = false
  webchart_show_mainPanel_volumn(panel)
  expect(where()).toEqual([[bars, 'B']])
})
