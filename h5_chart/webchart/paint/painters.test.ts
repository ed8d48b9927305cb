/*
 * Checks the painting helpers on a canvas context, mostly by spying on its methods and reading the
 * recorded arguments, and in two tests by reading pixels back. Every test starts with a freshly
 * painted main panel of 200 bars and a new context, so spies set on `ctx` end with the test.
 * Drawings are built by `drawing` on the shared `panel`, which some tests change to lock it, move
 * it or attach a child panel. The last group runs drag steps and reads the moved points back.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { webchart_drawg_tool_axisMsg } from '../objects/dispatch'
import { createNewDrawingObj } from '../objects/drawObj'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { engine } from '../state/engine'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { webChart_LineType as Line, magnetType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { drawTimeInXAxis, drawValueTag, paintTimeTag } from './axisTags'
import { editGraph } from './dragStep'
import { setLineStyle } from './lineStyle'
import {
  _draw_all_inflextion_point,
  _draw_single_inflection_point,
  _draw_text,
  calcNumInDashed,
  drawChangeColorSvg,
  drawLineArrow,
} from './primitives'

let panel: _PanelParam
let ctx: CanvasRenderingContext2D
beforeEach(async () => {
  // Text widths depend on the font, so nothing is painted until pending fonts have loaded.
  await document.fonts.ready
  panel = addPaintedPanel('main', makeBars(200), { cur_utc: 0 })
  webChart_RedrawPanel(panel)
  webChart_RedrawPanel(panel)
  ctx = document.createElement('canvas').getContext('2d')!
})
afterEach(() => {
  clearCharts()
  // The display context is global engine state that some tests set. Without the reset, later tests
  // would run with a context left over from an earlier one.
  engine._displayCtx = null
})

/**
 * `data` is assigned last and overrides the defaults of the new object. The points are kept by
 * reference, so a test can read their new positions from its own array.
 */
function drawing(type: number, points: Point[], data: Partial<DrawObj> = {}): DrawObj {
  return Object.assign(createNewDrawingObj(type, panel), { points }, data)
}

test.each([
  [Line.DASHED, 2, [12, 12]],
  [Line.DOTTED, 1, [1, 2]],
  [Line.DASHED_DOT, 2, [12, 6, 4, 6]],
  [Line.SOLID, 2, []],
  [9, 2, [7, 7]],
])('the line style %s with a width of %s px has the dash pattern %j', (style, width, dash) => {
  // A preset pattern tells "left alone" from "cleared": the unknown style 9 keeps [7, 7], while
  // SOLID replaces it with an empty pattern. The other patterns scale with the width, such as 6 ×
  // 2 = 12 for DASHED.
  ctx.setLineDash([7, 7])
  setLineStyle(ctx, style, width)
  expect(ctx.getLineDash()).toEqual(dash)
})

describe('handles of drawings and indicators', () => {
  const handleSize = (obj: DrawObj) => {
    const arc = vi.spyOn(ctx, 'arc')
    _draw_single_inflection_point(ctx, obj, 50, 50)
    // The third argument of `arc` is the radius, so it is doubled to get the diameter.
    return 2 * arc.mock.lastCall![2]
  }

  test('handles are large enough for a finger, except on indicators and locked objects', () => {
    expect(handleSize(drawing(T.SLASH, []))).toBe(25)
    expect(handleSize(drawing(T.SLASH, [], { lock: true }))).toBe(6)
    expect(handleSize(drawing(T.INDEX_TREND_MA, []))).toBe(8)
    // The lock of the panel has the same effect as the lock of one object: the indicator's handle
    // shrinks from 8 to 6 px. It must be set last, because it would also affect the sizes checked
    // above.
    panel.draw_edit_lock = true
    expect(handleSize(drawing(T.INDEX_TREND_MA, []))).toBe(6)
  })

  test('only placed points have handles', () => {
    const arc = vi.spyOn(ctx, 'arc')
    // A nonzero `ing` marks a point as placed. Just the first point may produce an arc.
    const points = [
      { x: 10, y: 10, ing: 1 },
      { x: 90, y: 90, ing: 0 },
    ]
    _draw_all_inflextion_point(ctx, drawing(T.SLASH, points))
    expect(arc.mock.calls.map(([x]) => x)).toEqual([10])
  })
})

describe('labels beside the points of a drawing', () => {
  const waveLabels = [
    ['I', 'II'],
    ['1', '2'],
    ['i', 'ii'],
  ]

  // The neighbour is at (50, 50) and the labelled point at (100, y). A smaller y is higher up, so
  // y = 40 puts the label above. In each case its centre is 20 px from the point, for example at
  // 40 - 20 = 20 or 60 + 20 = 80.
  test.each([
    ['above a point that is higher than its neighbour', T.ABCD_PATTERN, undefined, 40, 'B', 20],
    [
      'below a point that is lower, and in parentheses for wave degree 4',
      T.ELLIOTT_CORRECTIVE_WAVE_ABC,
      4,
      60,
      '(2)',
      80,
    ],
    ['below a point at the same height as its neighbour', T.ELLIOTT_CORRECTIVE_WAVE_ABC, 0, 50, 'II', 70],
    ['in a circle for wave degree 6', T.ELLIOTT_CORRECTIVE_WAVE_ABC, 6, 60, 'ii', 80],
  ])('paints the label of a point %s', (_case, type, waveType, y, text, centreY) => {
    // Wave drawings take nested lists, and the degree selects one: 0 gives "II", 4 gives "2" and 6
    // gives "ii". Other patterns use a flat list.
    const textList = waveType === undefined ? ['A', 'B'] : waveLabels
    const obj = drawing(
      type,
      [
        { x: 50, y: 50 },
        { x: 100, y },
      ],
      { textList, waveType, fontSize: 12, lineColor: '#ff0000' },
    )
    const fillText = vi.spyOn(ctx, 'fillText')
    _draw_text(ctx, obj, 1)
    expect(fillText.mock.lastCall![0]).toBe(text)
    // The label's box is also recorded as a hit shape. Comparing its centre keeps the test
    // independent of the text's width.
    const [box] = obj.assistSelect as { x: number; y: number; width: number; height: number }[]
    expect([box.x + box.width / 2, box.y + box.height / 2]).toEqual([100, centreY])
  })
})

test('the ratio of a pattern is computed from the prices of its points', () => {
  // Prices are converted to y because the function takes points. Falling from 110 to 103.82 after
  // a rise from 100 to 110 gives 6.18 / 10 = 0.618. Two equal first prices leave no move to divide
  // by, hence "N/A".
  const pointAt = (price: number) => ({ x: 0, y: getYaxisValue(price, panel) })
  expect(calcNumInDashed(pointAt(100), pointAt(110), pointAt(103.82), panel)).toBe('0.618')
  expect(calcNumInDashed(pointAt(100), pointAt(100), pointAt(110), panel)).toBe('N/A')
})

test('an arrow head is only painted if the line is long enough to have a direction', () => {
  const lineTo = vi.spyOn(ctx, 'lineTo')
  const obj = drawing(T.ARROW, [], { lineWidth: 1, arrowWidth: 0 })
  // This line is only about 2.8 px long. The short case has to come first, because the spy keeps
  // counting calls.
  drawLineArrow(ctx, obj, { x: 0, y: 0 }, { x: 2, y: 2 })
  expect(lineTo).not.toHaveBeenCalled()
  const tip = { x: 100, y: 0 }
  drawLineArrow(ctx, obj, { x: 0, y: 0 }, tip)
  // The second `lineTo` call ends one side of the head, which must lie 10 px from the tip and
  // behind it.
  const [x, y] = lineTo.mock.calls[1]
  expect([Math.hypot(x - tip.x, y - tip.y), x < tip.x]).toEqual([expect.closeTo(10), true])
})

test('an image that is painted in a single colour keeps its transparent parts', async () => {
  const image = new Image()
  // The rectangle fills just the left half of the image, so x = 5 samples a painted pixel and x =
  // 15 a transparent one.
  image.src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="20" height="20"><rect width="10" height="20"/></svg>')}`
  await image.decode()
  drawChangeColorSvg(image, { color: '#ff8000' }, (canvas) => ctx.drawImage(canvas, 0, 0, 20, 20))
  expect([...ctx.getImageData(5, 10, 1, 1).data]).toEqual([255, 128, 0, 255])
  expect(ctx.getImageData(15, 10, 1, 1).data[3]).toBe(0)
})

describe('tags on the axes', () => {
  test('on the display canvas, the price tag of a drawing is on the price axis of its panel', () => {
    Object.assign(panel, { x: 20, y: 100 })
    engine._displayCtx = ctx
    const writtenTexts: [text: string, x: number][] = []
    vi.spyOn(ctx, 'fillText').mockImplementation((text, x) => {
      // The recorded x is relative to the current translation. `e` holds that translation in
      // device pixels and `a` the horizontal scale, so `e / a` converts it to the units of x.
      writtenTexts.push([text, x + ctx.getTransform().e / ctx.getTransform().a])
    })
    // The point's y of 250 is measured on the display canvas. The panel starts at y = 100, so the
    // price is the one at 150 within the panel.
    webchart_drawg_tool_axisMsg(ctx, drawing(T.HORIZONTAL_LINE, [{ x: 0, y: 250 }]), panel)
    expect(writtenTexts).toEqual([[getValueByY(150, panel), 20 + panel.width - panel.y_axis.width + 7]])
  })

  test('the time tag of a vertical line is at the bottom of the lowest panel', () => {
    // The drawing belongs to the main panel, but its time tag must move down to this child, whose
    // bottom edge is at 300 + 120 = 420.
    const sub = addPaintedPanel('sub', [], { panel_type: 1, belong: 'main', y: 300, height: 120 })
    panel.child.push(sub)
    engine._displayCtx = ctx
    const fillText = vi.spyOn(ctx, 'fillText')
    const obj = drawing(T.VERTICAL_LINE, [{ x: getXValueByIdx(3, panel), y: 0 }])
    drawTimeInXAxis(ctx, obj, panel)
    expect(fillText.mock.lastCall).toEqual(['Jan 10, 2024 09:00', expect.any(Number), 300 + 120 - 24 + 6])
  })

  test.each([
    ['left', 2, 3],
    ['middle', 100, 100 - 40],
    ['right', 295, 300 - 3 - 80],
  ])('a time tag on the %s is not cut off', (_place, x, textLeft) => {
    // A fixed width of 80 makes the positions exact: centred on x = 100 the text starts at 60,
    // while near the edges it is held 3 px inside, at 3 and at 217.
    vi.spyOn(ctx, 'measureText').mockReturnValue({ width: 80 } as TextMetrics)
    const fillText = vi.spyOn(ctx, 'fillText')
    // Only this test uses these dates, because the width of a text that was measured before is cached.
    const time = Date.UTC(2031, 4, x)
    // `Date.UTC` carries days past the end of May into later months, so 2, 100 and 295 give three
    // different dates.
    paintTimeTag(ctx, panel, { time, x, top: 0, right: 300, fill: '#000000', color: '#ffffff' })
    expect(fillText.mock.lastCall?.[1]).toBe(textLeft)
  })

  test('a value tag in an indicator panel removes the whole axis label behind it', () => {
    const sub = addPaintedPanel('sub', [], { panel_type: 1, belong: 'main' })
    const subCtx = sub.offscreenCanvas.getContext('2d')!
    const left = sub.width - sub.y_axis.width
    // This block stands for an axis label from y = 40 to 60. The tag at y = 50 must clear it even
    // 2 px from the right edge. `getImageData` ignores the transform of the context, so its
    // coordinates are scaled by `devicePixelRatio`.
    subCtx.fillRect(left, 40, sub.y_axis.width, 20)
    drawValueTag(subCtx, sub, 50, '#ff0000', 1)
    const { data } = subCtx.getImageData((sub.width - 2) * devicePixelRatio, 50 * devicePixelRatio, 1, 1)
    expect(data[3]).toBe(0)
  })
})

describe('one step of dragging a drawing', () => {
  const [firstIndex, secondIndex] = [3, 10]
  const drag = (edit_status: number | string, xOffset: number, yOffset: number) => {
    const points = [firstIndex, secondIndex].map((index) => ({ x: getXValueByIdx(index, panel), y: 100 }))
    const obj = drawing(T.SLASH, points, { edit_status })
    const repaint = vi.fn()
    // Two equal steps show whether offsets too small for a whole slot are carried over to the next
    // step.
    for (let step = 0; step < 2; step++) editGraph(ctx, obj, panel, xOffset, yOffset, repaint)
    expect(repaint).toHaveBeenCalledTimes(2)
    // Slot numbers grow to the left, so the distance from slot 0 divided by the slot width gives
    // the index back.
    return points.map(({ x, y }) => [Math.round((getXValueByIdx(0, panel) - x) / panel.wItem), y])
  }

  test('a dragged drawing moves by whole slots, and small steps add up', () => {
    // Two steps of 2.5 px add up to 5 px and move both points one slot to the right, from 3 to 2
    // and from 10 to 9. Two steps of 1.5 px aren't enough for a slot. Vertically there are no
    // slots, so y grows by 2 × 3 in both cases.
    expect(drag('move', 2.5, 3)).toEqual([
      [2, 106],
      [9, 106],
    ])
    expect(drag('move', 1.5, 3)).toEqual([
      [3, 106],
      [10, 106],
    ])
  })

  test('a dragged point moves alone, and the magnet snaps it to a price', () => {
    // An `edit_status` of 1 is the index of the dragged point, so only the second one moves, to
    // 100 + 2 × 5 = 110.
    expect(drag(1, 0, 5)).toEqual([
      [3, 100],
      [10, 110],
    ])
    panel.magnet_type = magnetType.STRONG
    // The panel was filled with 200 bars, so this relies on `makeBars` giving bar 10 the same
    // prices for any count. The snapped y must match one of that bar's four prices.
    const { h, l, o, c } = makeBars(11)[10]
    const [, [, y]] = drag(1, 0, 5)
    expect([h, l, o, c].map((price) => getYaxisValue(price, panel))).toContain(y)
  })
})
