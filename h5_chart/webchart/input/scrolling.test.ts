/*
 * Plays synthetic fingers on a chart and reads the fields of its panel afterwards, to check
 * scrolling, coasting, pinching and the scaling of the price axis. Each test gets a new panel with
 * 2000 bars and an offset of 3000, which leaves room to scroll both ways. A finger that goes right
 * makes the offset larger, and one that goes left makes it smaller. `moveTo` returns whether the
 * page may scroll, so false means that the page stays still. The pause passed to `lift` decides
 * whether a scrolled chart coasts on.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { getXaxisIdx, getXValueByIdx, webChart_SetMainPanelXOffset } from '../axes/viewport'
import { webChart_CreatePanelParam } from '../panels/boxes'
import { webChart_ClearPointsInPanel } from '../panels/clearing'
import { webchart_kLineJump_flash } from '../render/jumpFlash'
import { engine, panelPointsMap } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { tapAt, touchAt } from '../testing/touches'
import { type FullScreenMode, fullScreenMode } from '../vocabulary/enumerations'
import { nextCoastStep } from './coasting'

const { NONE, VERTICAL } = fullScreenMode
const [x, y] = [200, 100]

let panel: _PanelParam
beforeAll(() => {
  startChartPage()
})
beforeEach(() => {
  panel = webChart_CreatePanelParam('A')
  panelPointsMap.A = makeBars(2000)
  webChart_SetMainPanelXOffset(panel, 3000)
})
afterEach(() => {
  // A finger that comes down stops a coast that the test has left running. The tap comes before
  // the clearing, while there is still a chart to touch.
  tapAt(x, y)
  clearCharts()
  engine._chartFullScreen = NONE
})

const waitFrames = async (count: number) => {
  for (let i = 0; i < count; i++) await new Promise(requestAnimationFrame)
}

// Each step is counted from where the finger came down, not from the step before. The expected
// values are whether the page scrolls, the change of `xOffset`, and `yOffset`. The page gets the
// movement only if it goes mostly down, the price scale is automatic and the chart isn't in
// vertical full screen.
test.each<[string, [number, number][], string, FullScreenMode, [boolean, number, number]]>([
  ['mostly down', [[3, 10]], 'automatic', NONE, [true, 0, 0]],
  ['as much right as down', [[5, 5]], 'automatic', NONE, [false, 105, 0]],
  // A thumb rolls a little before it moves in its direction, and iPhones report every pixel.
  [
    'a little down, then right',
    [
      [0, 1],
      [3, 3],
      [8, 3],
    ],
    'automatic',
    NONE,
    [false, 108, 0],
  ],
  [
    'a little right, then down',
    [
      [1, 0],
      [3, 2],
      [3, 9],
    ],
    'automatic',
    NONE,
    [true, 0, 0],
  ],
  ['mostly down', [[3, 10]], 'automatic', VERTICAL, [false, 103, 0]],
  ['mostly down', [[3, 10]], 'manual', NONE, [false, 103, 10]],
])(
  'a touch scrolls either the page or the chart: the finger moves %s (%j), with price scale %s and full-screen mode %i',
  (_, steps, scaleMode, fullScreen, expected) => {
    panel.y_axis.fixed = scaleMode === 'automatic'
    engine._chartFullScreen = fullScreen
    const finger = touchAt(x, y)
    for (const [dx, dy] of steps) finger.moveTo(x + dx, y + dy)
    const [dx, dy] = steps[steps.length - 1]
    // Goes 100 px sideways after the steps, to show that the choice between page and chart holds
    // until the lift. After `[3, 10]`, the page still scrolls and the chart stays at 0, while
    // after `[5, 5]` the chart has gone 5 + 100 = 105 px.
    const pageScrolls = finger.moveTo(x + dx + 100, y + dy)
    expect([pageScrolls, panel.xOffset - 3000, panel.yOffset]).toEqual(expected)
    finger.lift(100)
  },
)

test('the chart follows the finger while new bars arrive, and while the finger is outside the chart', () => {
  const finger = touchAt(x, y)
  finger.moveTo(x + 20, y)
  // Shifts the chart by one bar, as a new bar does. The drag must add its next 5 px to this
  // offset; counted from the start of the touch, the shift would be lost.
  webChart_SetMainPanelXOffset(panel, panel.xOffset + panel.wItem)
  finger.moveTo(x + 25, y)
  expect(panel.xOffset).toBe(3025 + panel.wItem)
  expect(finger.moveTo(x + 30, 650)).toBe(false)
  expect(panel.xOffset).toBe(3030 + panel.wItem)
  // After a change of the period, the finger scrolls on from the newest bars.
  webChart_ClearPointsInPanel('A')
  panelPointsMap.A = makeBars(2000)
  finger.moveTo(x + 33, y)
  // The finger has gone 3 px since its last position, from 30 to 33, so it went on from an offset
  // of -40.
  expect(panel.xOffset).toBe(-37)
  finger.lift(100)
})

test('a quick fling goes farther towards older bars than towards newer ones, and ends after about a second', () => {
  let coast = nextCoastStep({ speed: 2, damping: 1 })
  // At the same speed, a positive step towards older bars is twice as long as a negative one.
  expect([coast.distance, nextCoastStep({ speed: -2, damping: 1 }).distance]).toEqual([64, -32])
  // Starts at 1 because the first step was taken above. At 60 frames a second, 41 to 59 steps last
  // 0.7 to 1 second.
  let steps = 1
  for (; coast.speed >= 0.005; steps++) coast = nextCoastStep(coast)
  expect(steps).toBeGreaterThan(40)
  expect(steps).toBeLessThan(60)
})

test('a chart coasts after a fling until a finger comes down', async () => {
  const fling = (pauseBeforeLift: number) => {
    const finger = touchAt(x, y)
    for (let i = 1; i <= 6; i++) finger.moveTo(x - 10 * i, y)
    finger.lift(pauseBeforeLift)
    return panel.xOffset
  }
  // Six steps of 10 px to the left lead from 3000 to 2940. After a pause of 31 ms, the chart stays
  // there.
  expect(fling(31)).toBe(2940)
  await waitFrames(3)
  expect(panel.xOffset, 'the finger paused before it lifted').toBe(2940)

  const offsetAtLift = fling(16)
  await expect.poll(() => panel.xOffset).toBeLessThan(offsetAtLift - 20)
  // If the position is set while the chart coasts, the chart coasts on from the new position, even
  // if the next frame is late.
  webChart_SetMainPanelXOffset(panel, 9000)
  await waitFrames(1)
  // The coast must add to the current offset. If it kept a position of its own, the chart would
  // jump back below 2940. The wide range leaves room for the longer step of a late frame.
  expect(panel.xOffset).toBeLessThan(9000)
  expect(panel.xOffset).toBeGreaterThan(8000)
  const finger = touchAt(x, y)
  const stoppedOffset = panel.xOffset
  await waitFrames(3)
  expect(panel.xOffset).toBe(stoppedOffset)
  finger.lift()
})

test('the marker of a jump to a time stays on its bar while the chart is dragged or coasts', async () => {
  let markOffset = 0
  // Replaces the drawing of the marker and notes the offset that it would have been drawn with. A
  // movement of the chart that doesn't update the marker leaves `markOffset` behind.
  const update = vi.spyOn(webchart_kLineJump_flash, 'update').mockImplementation(({ xOffset }) => {
    markOffset = xOffset
  })
  const finger = touchAt(x, y)
  for (let i = 1; i <= 6; i++) finger.moveTo(x - 10 * i, y)
  expect(markOffset).toBe(2940)
  finger.lift()
  await expect.poll(() => panel.xOffset).toBeLessThan(2940)
  expect(markOffset).toBe(panel.xOffset)
  update.mockRestore()
})

test('a pinch zooms the chart one level at a time, and keeps the bar between the fingers in place', () => {
  const [left, right] = [touchAt(150, y), touchAt(210, y)]
  const anchorIdx = getXaxisIdx(180, panel).idx
  const levels = [panel.rateLevel]
  for (const rightX of [211.9, 213.8, 240, 239, 236]) {
    right.moveTo(rightX, y)
    levels.push(panel.rateLevel)
  }
  // The distance starts at 60 px. 61.9 is too small a change; 63.8 is 3.8 px from the start and
  // gives a level. 90 gives only one more, although it is 26.2 px farther. 89 is again too small a
  // change, and 86 goes one level back.
  expect(levels.map((level) => level - levels[0])).toEqual([0, 0, 1, 2, 2, 1])
  // The index stands for a whole bar, so the bar may lie up to half its width from the middle of
  // the fingers.
  expect(Math.abs(getXValueByIdx(anchorIdx, panel) - 180)).toBeLessThanOrEqual(panel.wItem / 2)

  const third = touchAt(300, y)
  expect(third.moveTo(330, y)).toBe(false)
  third.lift()
  right.lift()
  const { rateLevel, xOffset } = panel
  expect(left.moveTo(100, 150), 'the remaining finger moves neither chart nor page').toBe(false)
  expect(panel).toMatchObject({ rateLevel, xOffset })
  left.lift()
})

test('a pinch over future slots keeps the right edge of the chart in place', () => {
  webChart_SetMainPanelXOffset(panel, -200)
  const [left, right] = [touchAt(230, y), touchAt(290, y)]
  const previousWidth = panel.wItem
  right.moveTo(300, y)
  // With the right edge in place, the empty space beside the newest bar grows in the same ratio as
  // the bars.
  expect(panel.xOffset).toBeCloseTo((-200 * panel.wItem) / previousWidth)
  right.lift()
  left.lift()
})

test('a drag on the price axis scales the axis, and makes the scale manual until it is reset', () => {
  const resetButton = panel.canvasWrap.querySelector<HTMLElement>('.reset')!
  const axisX = panel.width - 10
  const finger = touchAt(axisX, 100)
  // Exactly 5 px isn't enough for a step, which needs more than 5.
  finger.moveTo(axisX, 105)
  expect([panel._y_scale_ratio, resetButton.style.display]).toEqual([1, 'none'])
  // Each movement is 6 px and so makes one step of 0.05: ten of them lead from 1 to 1.5.
  for (let i = 1; i <= 10; i++) finger.moveTo(axisX, 100 + 6 * i)
  expect(panel._y_scale_ratio).toBeCloseTo(1.5)
  finger.moveTo(200, 250)
  expect(panel._y_scale_ratio, 'the finger is beside the axis').toBeCloseTo(1.5)
  // Back on the axis, the finger is 60 px above its last step, yet this makes a single step back,
  // to 1.45.
  finger.moveTo(axisX, 100)
  expect(panel._y_scale_ratio).toBeCloseTo(1.45)
  finger.lift()
  expect([panel.y_axis.fixed, resetButton.style.display]).toEqual([false, 'flex'])
  resetButton.click()
  expect(panel).toMatchObject({ _y_scale_ratio: 1, y_axis: { fixed: true } })
})

test('a drag on the time axis moves nothing', () => {
  const axisY = panel.height - 5
  const finger = touchAt(x, axisY)
  expect([finger.moveTo(x + 50, axisY), panel.xOffset]).toEqual([false, 3000])
  finger.lift()
})

test('a drag on a chart without bars scrolls the page', () => {
  delete panelPointsMap.A
  const finger = touchAt(x, y)
  // A panel without bars doesn't count as lying under the finger, so nothing keeps the page from
  // scrolling.
  expect([finger.moveTo(x + 50, y), panel.xOffset]).toEqual([true, 3000])
  finger.lift()
})
