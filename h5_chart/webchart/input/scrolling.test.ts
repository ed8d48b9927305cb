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
import { coastStep } from './coasting'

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
  tapAt(x, y)
  clearCharts()
  engine._chartFullScreen = NONE
})

const frames = async (count: number) => {
  for (let i = 0; i < count; i++) await new Promise(requestAnimationFrame)
}

test.each<[string, [number, number][], string, FullScreenMode, [boolean, number, number]]>([
  ['mostly down', [[3, 10]], 'automatic', NONE, [true, 0, 0]],
  ['as much right as down', [[5, 5]], 'automatic', NONE, [false, 105, 0]],
  // A thumb rolls a little before it goes, and iPhones report every pixel of that.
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
  ['mostly down', [[3, 10]], 'set by hand', NONE, [false, 103, 10]],
])(
  'a finger that goes %s (%j), %s scale, full screen %i: the page scrolls, the chart moves',
  (_, steps, scale, full, expected) => {
    panel.y_axis.fixed = scale === 'automatic'
    engine._chartFullScreen = full
    const finger = touchAt(x, y)
    for (const [dx, dy] of steps) finger.moveTo(x + dx, y + dy)
    const [dx, dy] = steps[steps.length - 1]
    const pageScrolls = finger.moveTo(x + dx + 100, y + dy)
    expect([pageScrolls, panel.xOffset - 3000, panel.yOffset]).toEqual(expected)
    finger.lift(100)
  },
)

test('the chart keeps to the finger while bars come in, and beyond its own edges', () => {
  const finger = touchAt(x, y)
  finger.moveTo(x + 20, y)
  webChart_SetMainPanelXOffset(panel, panel.xOffset + panel.wItem)
  finger.moveTo(x + 25, y)
  expect(panel.xOffset).toBe(3025 + panel.wItem)
  expect(finger.moveTo(x + 30, 650)).toBe(false)
  expect(panel.xOffset).toBe(3030 + panel.wItem)
  // Another period: the finger goes on from the newest bars.
  webChart_ClearPointsInPanel('A')
  panelPointsMap.A = makeBars(2000)
  finger.moveTo(x + 33, y)
  expect(panel.xOffset).toBe(-37)
  finger.lift(100)
})

test('a quick fling goes further towards older bars, and ends within a second or so', () => {
  let coast = coastStep({ speed: 2, damping: 1 })
  expect([coast.distance, coastStep({ speed: -2, damping: 1 }).distance]).toEqual([64, -32])
  let steps = 1
  for (; coast.speed >= 0.005; steps++) coast = coastStep(coast)
  expect(steps).toBeGreaterThan(40)
  expect(steps).toBeLessThan(60)
})

test('a chart that is let go in motion coasts on, smoothly, until a finger comes down', async () => {
  const fling = (restBeforeLift: number) => {
    const finger = touchAt(x, y)
    for (let i = 1; i <= 6; i++) finger.moveTo(x - 10 * i, y)
    finger.lift(restBeforeLift)
    return panel.xOffset
  }
  expect(fling(31)).toBe(2940)
  await frames(3)
  expect(panel.xOffset, 'the finger had come to rest').toBe(2940)

  const released = fling(16)
  await expect.poll(() => panel.xOffset).toBeLessThan(released - 20)
  // What moves the view under the coasting chart stays, however much time passes until the next frame.
  webChart_SetMainPanelXOffset(panel, 9000)
  await frames(1)
  expect(panel.xOffset).toBeLessThan(9000)
  expect(panel.xOffset).toBeGreaterThan(8000)
  const finger = touchAt(x, y)
  const stopped = panel.xOffset
  await frames(3)
  expect(panel.xOffset).toBe(stopped)
  finger.lift()
})

test('the mark of a jump goes with the chart, under the finger and after it', async () => {
  let markedAt = 0
  const update = vi.spyOn(webchart_kLineJump_flash, 'update').mockImplementation(({ xOffset }) => {
    markedAt = xOffset
  })
  const finger = touchAt(x, y)
  for (let i = 1; i <= 6; i++) finger.moveTo(x - 10 * i, y)
  expect(markedAt).toBe(2940)
  finger.lift()
  await expect.poll(() => panel.xOffset).toBeLessThan(2940)
  expect(markedAt).toBe(panel.xOffset)
  update.mockRestore()
})

test('two fingers zoom by a level for each step, about the bar between them', () => {
  const [left, right] = [touchAt(150, y), touchAt(210, y)]
  const held = getXaxisIdx(180, panel).idx
  const levels = [panel.rateLevel]
  for (const to of [211.9, 213.8, 240, 239, 236]) {
    right.moveTo(to, y)
    levels.push(panel.rateLevel)
  }
  expect(levels.map((level) => level - levels[0])).toEqual([0, 0, 1, 2, 2, 1])
  expect(Math.abs(getXValueByIdx(held, panel) - 180)).toBeLessThanOrEqual(panel.wItem / 2)

  const third = touchAt(300, y)
  expect(third.moveTo(330, y)).toBe(false)
  third.lift()
  right.lift()
  const { rateLevel, xOffset } = panel
  expect(left.moveTo(100, 150), 'the finger that is left moves neither chart nor page').toBe(false)
  expect(panel).toMatchObject({ rateLevel, xOffset })
  left.lift()
})

test('over the future, fingers zoom about the right edge', () => {
  webChart_SetMainPanelXOffset(panel, -200)
  const [left, right] = [touchAt(230, y), touchAt(290, y)]
  const before = panel.wItem
  right.moveTo(300, y)
  expect(panel.xOffset).toBeCloseTo((-200 * panel.wItem) / before)
  right.lift()
  left.lift()
})

test('a finger on the price axis stretches the scale, which then stays by hand until it is reset', () => {
  const reset = panel.canvasWrap.querySelector<HTMLElement>('.reset')!
  const axis = panel.width - 10
  const finger = touchAt(axis, 100)
  finger.moveTo(axis, 105)
  expect([panel._y_scale_ratio, reset.style.display]).toEqual([1, 'none'])
  for (let i = 1; i <= 10; i++) finger.moveTo(axis, 100 + 6 * i)
  expect(panel._y_scale_ratio).toBeCloseTo(1.5)
  finger.moveTo(200, 250)
  expect(panel._y_scale_ratio, 'beside the axis').toBeCloseTo(1.5)
  finger.moveTo(axis, 100)
  expect(panel._y_scale_ratio).toBeCloseTo(1.45)
  finger.lift()
  expect([panel.y_axis.fixed, reset.style.display]).toEqual([false, 'flex'])
  reset.click()
  expect(panel).toMatchObject({ _y_scale_ratio: 1, y_axis: { fixed: true } })
})

test('the time axis moves nothing, and a chart without bars leaves the finger to the page', () => {
  const foot = panel.height - 5
  const finger = touchAt(x, foot)
  expect([finger.moveTo(x + 50, foot), panel.xOffset]).toEqual([false, 3000])
  finger.lift()
  delete panelPointsMap.A
  const other = touchAt(x, y)
  expect([other.moveTo(x + 50, y), panel.xOffset]).toEqual([true, 3000])
  other.lift()
})
