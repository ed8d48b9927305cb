import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { webChart_SetMainPanelXOffset } from '../axes/viewport'
import { createNewDrawingObj } from '../objects/drawObj'
import {
  _drawObjArray,
  engine,
  panelPointsMap,
  webChart_OperateHabit,
  _webchart_panel_maxYaxis_width as widestAxis,
} from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import '../tools/line_horizontal'
import '../tools/line_oblique'
import '../tools/line_vertical'
import '../tools/positions'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { webchart_changePanel_yAxisWidth } from './axisWidth'
import { webChart_refresh_now } from './frameLoop'

let main: _PanelParam
beforeEach(async () => {
  await document.fonts.ready
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2024, 0, 10, 14) })
  main = addPaintedPanel('main', makeBars(300), { cur_utc: 0 })
})
afterEach(() => {
  vi.useRealTimers()
  clearCharts()
  delete widestAxis.main
  delete webChart_OperateHabit.kLineTime
})

/** The texts that a redraw writes on a panel, from left to right and top to bottom in the order of painting. */
function textsOn(panel: _PanelParam): string[] {
  const write = vi.spyOn(panel.offscreenCanvas.getContext('2d')!, 'fillText')
  webChart_refresh_now(main)
  const texts = write.mock.calls.map(([text]) => text)
  write.mockRestore()
  return texts
}

function addSubPanel(data: Partial<_PanelParam> = {}): _PanelParam {
  const place = { panel_type: webChartPanelType.w_child, belong: 'main', k_line_type: -1, y: 300, height: 120 }
  const panel = addPaintedPanel('sub', [], { ...place, ...data })
  main.child.push(panel)
  return panel
}

function addDrawing(type: number, data: Partial<DrawObj>): DrawObj {
  const obj = Object.assign(createNewDrawingObj(type, main), { status: 0 }, data)
  _drawObjArray.push(obj)
  return obj
}

const newest = Date.UTC(2024, 0, 10, 12)

describe('the price axis', () => {
  test('all panels of a chart take the width of its widest label, and keep it', () => {
    const sub = addSubPanel()
    const showValuesFrom = (bottom: number) => {
      Object.assign(sub.y_axis, { fixed: false, calc_value_finish: true, idxBottom_value: bottom })
      webChart_refresh_now(main)
    }
    const legend = vi.spyOn(window, 'setTimeout')
    showValuesFrom(1)
    const narrow = main.y_axis.width
    legend.mockClear()
    engine.need_refresh = false
    showValuesFrom(1e9)
    const wide = sub.y_axis.width
    expect(wide).toBeGreaterThan(narrow + 20)
    expect([main.y_axis.width, engine.need_refresh]).toEqual([wide, true])
    expect(legend).toHaveBeenCalledOnce()
    showValuesFrom(1)
    expect([main.y_axis.width, sub.y_axis.width]).toEqual([wide, wide])
  })

  test('a request widens the axis of the whole chart, and never narrows it', () => {
    const sub = addSubPanel()
    webchart_changePanel_yAxisWidth(sub, { toWidth: 60 })
    webchart_changePanel_yAxisWidth(main, { toWidth: 30 })
    expect([main.y_axis.width, sub.y_axis.width]).toEqual([76, 76])
  })

  test('a panel that is added later has its bars under those of the chart', () => {
    webchart_changePanel_yAxisWidth(main, { toWidth: 60 })
    const sub = addSubPanel()
    webChart_refresh_now(main)
    expect([main.y_axis.width, sub.y_axis.width]).toEqual([76, 76])
  })

  test('drawings and levels are tagged with their prices', () => {
    const at = (yPrice: number) => ({ x: 0, y: 0, t: newest - 3_600_000, yPrice })
    addDrawing(T.HORIZONTAL_LINE, { points: [at(101.5)] })
    addDrawing(T.SLASH, { points: [at(102.5), at(103.5)], priceLabel: true })
    addDrawing(T.RAY, { points: [at(104.5), at(105.5)], priceLabel: false })
    addDrawing(T.LONG_POSITION, { points: [at(106.5), at(107), at(107.5), at(100.5)], showPriceLabel: true })
    const levels = [
      { value: 110.5, lineColor: '#ff0000' },
      { value: '111.5', lineColor: '#ff0000', show: true },
    ]
    const strandOption = { horizontals: levels }
    addDrawing(T.INDEX_TREND_MA, { strandOption, draw_where: 'main' })
    addDrawing(T.INDEX_PROFILES_DELTA, { strandOption, draw_where: 'main' })
    const tags = ['101.50', '102.50', '103.50', '107.50', '106.50', '100.50', '110.50', '111.50', '111.50']
    expect(textsOn(main).filter((text) => text.endsWith('.50'))).toEqual(tags)
  })
})

describe('the time axis', () => {
  const times = (panel: _PanelParam) => textsOn(panel).filter((text) => text.includes(':'))

  test('labels the grid columns with the start of their bars, or their end if the user wishes', () => {
    expect(times(main)).toEqual(['Jan 09 08:00', '22:00', 'Jan 10 12:00'])
    webChart_OperateHabit.kLineTime = 2
    expect(times(main).at(-1)).toBe('Jan 10 13:00')
  })

  test('lies under the lowest panel, with the tags of vertical lines from all panels', () => {
    const sub = addSubPanel()
    main.x_axis.visibility = false
    addDrawing(T.VERTICAL_LINE, { points: [{ x: 0, y: 0, t: newest, yPrice: 100 }] })
    expect(times(main)).toEqual([])
    expect(times(sub).at(-1)).toBe('Jan 10, 2024 12:00')
  })

  test('keeps the tag of a vertical line only as long as the line is in sight', () => {
    addDrawing(T.VERTICAL_LINE, { points: [{ x: 0, y: 0, t: newest, yPrice: 100 }] })
    const tagsAt = (xOffset: number) => {
      webChart_SetMainPanelXOffset(main, xOffset)
      return times(main).filter((text) => text.includes('2024'))
    }
    expect([-50, 1000, -100].map(tagsAt)).toEqual([['Jan 10, 2024 12:00'], [], ['Jan 10, 2024 12:00']])
  })

  test('has no tag of a saved line before its own code and the bars of its time are there', () => {
    const points = [{ x: 0, y: 0, t: newest, yPrice: 100 }]
    addDrawing(T.CROSS_LINE, { points })
    expect(times(main).at(-1)).toBe('Jan 10 12:00')
    addDrawing(T.VERTICAL_LINE, { points })
    panelPointsMap.main.splice(0, 299)
    main.x_stand_array = []
    expect(textsOn(main).filter((text) => text.includes('Invalid'))).toEqual([])
  })
})
