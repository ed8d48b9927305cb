/*
 * Paints a chart of 300 bars and checks the width, the labels and the tags of its axes. A test
 * changes panels, drawings or settings, redraws the chart from its main panel, and then reads the
 * axis widths, the scroll offset or the texts that reached `fillText`. Drawings, settings and
 * column widths are kept in state that all tests share, so a new main panel is built before each
 * test, and what the test left behind is removed after it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { getXValueByIdx, webChart_ChangePanelDisplayArea, webChart_SetMainPanelXOffset } from '../axes/viewport'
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
  // Axis widths come from measured texts, so a font that finished loading during a test could
  // change them.
  await document.fonts.ready
  // Only `Date` is faked. Real timers keep running, and the dates in the expected labels don't
  // depend on the day of the test run.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2024, 0, 10, 14) })
  main = addPaintedPanel('main', makeBars(300), { cur_utc: 0 })
})
afterEach(() => {
  vi.useRealTimers()
  clearCharts()
  // Column widths are stored by panel name, and an ordinary request can only widen them. With this
  // entry left in place, the next panel named `main` would start with the widest axis of an
  // earlier test.
  delete widestAxis.main
  delete webChart_OperateHabit.kLineTime
})

/** Redraws the chart, and returns the texts painted on one panel in the order of painting. */
function paintedTexts(panel: _PanelParam): string[] {
  // A canvas returns the same context on every call, so this spy also sees the texts that the
  // redraw paints through its own `getContext`. The texts are still painted. The redraw starts at
  // `main` even if `panel` is a sub-panel.
  const fillText = vi.spyOn(panel.offscreenCanvas.getContext('2d')!, 'fillText')
  webChart_refresh_now(main)
  const texts = fillText.mock.calls.map(([text]) => text)
  fillText.mockRestore()
  return texts
}

function addSubPanel(data: Partial<_PanelParam> = {}): _PanelParam {
  const position = { panel_type: webChartPanelType.w_child, belong: 'main', k_line_type: -1, y: 300, height: 120 }
  const panel = addPaintedPanel('sub', [], { ...position, ...data })
  main.child.push(panel)
  return panel
}

function addDrawing(type: number, data: Partial<DrawObj>): DrawObj {
  // `data` is applied last, so a test can replace the status as well as add points and options.
  const obj = Object.assign(createNewDrawingObj(type, main), { status: 0 }, data)
  _drawObjArray.push(obj)
  return obj
}

const newest = Date.UTC(2024, 0, 10, 12)

describe('width and tags of the price axis', () => {
  test('the price axes of all panels are as wide as the widest label so far', () => {
    const sub = addSubPanel()
    const setBottomValue = (bottom: number) => {
      // The sub-panel has no bars, so the test sets the bottom value of its scale directly. The
      // label of 1e9 is much wider than that of 1.
      Object.assign(sub.y_axis, { fixed: false, calc_value_finish: true, idxBottom_value: bottom })
      webChart_refresh_now(main)
    }
    const setTimeoutSpy = vi.spyOn(window, 'setTimeout')
    setBottomValue(1)
    const narrowWidth = main.y_axis.width
    // The first redraw may already have started a timer and requested a refresh. Both traces are
    // cleared, so that the checks below see only what the wider label causes.
    setTimeoutSpy.mockClear()
    engine.need_refresh = false
    setBottomValue(1e9)
    const wideWidth = sub.y_axis.width
    expect(wideWidth).toBeGreaterThan(narrowWidth + 20)
    expect([main.y_axis.width, engine.need_refresh]).toEqual([wideWidth, true])
    expect(setTimeoutSpy).toHaveBeenCalledOnce()
    setBottomValue(1)
    // The label is short again, but a redraw never narrows the axes by itself.
    expect([main.y_axis.width, sub.y_axis.width]).toEqual([wideWidth, wideWidth])
  })

  test('the price axes of all panels widen if one needs more width, and keep their width if one needs less', () => {
    const sub = addSubPanel()
    webchart_changePanel_yAxisWidth(sub, { toWidth: 60 })
    webchart_changePanel_yAxisWidth(main, { toWidth: 30 })
    // A text of 60 px, a margin of 14 px and 2 px to spare make 76. The second request comes to
    // only 30 + 14 + 2 = 46, so it changes nothing.
    expect([main.y_axis.width, sub.y_axis.width]).toEqual([76, 76])
  })

  test('the price axis of a new panel is as wide as that of the main panel', () => {
    webchart_changePanel_yAxisWidth(main, { toWidth: 60 })
    // This panel is added after the width was set, so `setAxisColumnWidth` couldn't reach it then.
    // The widths are compared after a redraw.
    const sub = addSubPanel()
    webChart_refresh_now(main)
    expect([main.y_axis.width, sub.y_axis.width]).toEqual([76, 76])
  })

  test('a wider price axis scrolls the chart only if the newest bar would otherwise leave it on the left', () => {
    const sub = addSubPanel()
    webChart_SetMainPanelXOffset(main, -100)
    webchart_changePanel_yAxisWidth(sub, { toWidth: 60 })
    expect([main.xOffset, sub.xOffset]).toEqual([-100, -100])
    webChart_ChangePanelDisplayArea(main, -1000, 0)
    // This request must be larger than the previous one, because only a real widening gets as far
    // as `scrollBackToNewestBar`. It comes to 90 + 14 + 2 = 106, which is more than 76.
    webchart_changePanel_yAxisWidth(sub, { toWidth: 90 })
    // Index 0 is the newest bar. After the scroll, its centre is one and a half slots from the
    // left edge, so the whole bar is visible.
    expect(getXValueByIdx(0, main)).toBeCloseTo(1.5 * main.wItem)
    expect(sub.xOffset).toBe(main.xOffset)
  })

  test('the price axis has tags for the prices of drawings and the levels of indicators', () => {
    // Prices that end in .5 are painted with the ending ".50", by which the check below finds the
    // tags. The 107 of the long position is deliberately outside this pattern.
    const pointAt = (yPrice: number) => ({ x: 0, y: 0, t: newest - 3_600_000, yPrice })
    addDrawing(T.HORIZONTAL_LINE, { points: [pointAt(101.5)] })
    addDrawing(T.SLASH, { points: [pointAt(102.5), pointAt(103.5)], priceLabel: true })
    addDrawing(T.RAY, { points: [pointAt(104.5), pointAt(105.5)], priceLabel: false })
    addDrawing(T.LONG_POSITION, {
      points: [pointAt(106.5), pointAt(107), pointAt(107.5), pointAt(100.5)],
      showPriceLabel: true,
    })
    const levels = [
      { value: 110.5, lineColor: '#ff0000' },
      { value: '111.5', lineColor: '#ff0000', show: true },
    ]
    const strandOption = { horizontals: levels }
    addDrawing(T.INDEX_TREND_MA, { strandOption, draw_where: 'main' })
    addDrawing(T.INDEX_PROFILES_DELTA, { strandOption, draw_where: 'main' })
    // The ray has no tags because its `priceLabel` is false, whereas the horizontal line needs no
    // such option. The level without `show` is tagged for just one of the two indicators, the
    // level with `show: true` for both.
    const tags = ['101.50', '102.50', '103.50', '107.50', '106.50', '100.50', '110.50', '111.50', '111.50']
    expect(paintedTexts(main).filter((text) => text.endsWith('.50'))).toEqual(tags)
  })
})

describe('labels and tags of the time axis', () => {
  const timeLabels = (panel: _PanelParam) => paintedTexts(panel).filter((text) => text.includes(':'))

  test('the labels of the time axis are the start times of bars, or their end times if the user has chosen that', () => {
    // The labels are 14 bars of one hour apart. The second one has no date, because it is on the
    // same day as the first.
    expect(timeLabels(main)).toEqual(['Jan 09 08:00', '22:00', 'Jan 10 12:00'])
    webChart_OperateHabit.kLineTime = 2
    expect(timeLabels(main).at(-1)).toBe('Jan 10 13:00')
  })

  test('the time axis is below the lowest panel, and shows the time tags of vertical lines in all panels', () => {
    const sub = addSubPanel()
    main.x_axis.visibility = false
    addDrawing(T.VERTICAL_LINE, { points: [{ x: 0, y: 0, t: newest, yPrice: 100 }] })
    expect(timeLabels(main)).toEqual([])
    // The line was created on the main panel, but its tag appears on the axis of the sub-panel. It
    // is painted after the ordinary labels, so it is the last text, and its year tells it apart
    // from them.
    expect(timeLabels(sub).at(-1)).toBe('Jan 10, 2024 12:00')
  })

  test('the time axis shows the time tag of a vertical line only while the line is visible', () => {
    addDrawing(T.VERTICAL_LINE, { points: [{ x: 0, y: 0, t: newest, yPrice: 100 }] })
    const tagsAt = (xOffset: number) => {
      webChart_SetMainPanelXOffset(main, xOffset)
      return timeLabels(main).filter((text) => text.includes('2024'))
    }
    // The third offset checks that the tag returns after the line was scrolled out of view.
    expect([-50, 1000, -100].map(tagsAt)).toEqual([['Jan 10, 2024 12:00'], [], ['Jan 10, 2024 12:00']])
  })

  test('the time axis shows no tag for a saved vertical line until its drawing tool and its bars have loaded', () => {
    const points = [{ x: 0, y: 0, t: newest, yPrice: 100 }]
    addDrawing(T.CROSS_LINE, { points })
    expect(timeLabels(main).at(-1)).toBe('Jan 10 12:00')
    addDrawing(T.VERTICAL_LINE, { points })
    // Bars are stored newest first, so this leaves only the oldest of the 300. The time of the
    // line then belongs to no loaded bar, and the axis must not paint a text such as "Invalid
    // Date".
    panelPointsMap.main.splice(0, 299)
    main.x_stand_array = []
    expect(paintedTexts(main).filter((text) => text.includes('Invalid'))).toEqual([])
  })
})
