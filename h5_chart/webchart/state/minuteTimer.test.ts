/*
 * Runs the timer on a fake clock, so that minutes pass without waiting. The mocked functions
 * record when and with which options the timer calls them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MinuteTimer } from './minuteTimer'
import type { _PanelParam } from './records'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

const panel = {} as _PanelParam
const secondsOfRuns = (run: ReturnType<typeof vi.fn>) => run.mock.results.map(({ value }) => value)
/**
 * Minutes, seconds and milliseconds: 10:00:01.500 gives "00:01.500".
 */
const clock = () => new Date().toISOString().slice(14, 23)

// At 10:00:01.500 the delay is (62 - 1) * 1000 - 500 = 60500 ms, so second 02 of the current
// minute is skipped.
test.each([
  ['10:00:00.000', '01:02.000'],
  ['10:00:01.500', '01:02.000'],
  ['10:00:59.999', '01:02.000'],
])('a timer scheduled at %s runs at once and then at second 02 of every following minute', (time, next) => {
  vi.setSystemTime(`2026-03-18T${time}Z`)
  const run = vi.fn(clock)
  new MinuteTimer().scheduleAtMinute02(run, 'profile', panel, { kind: 1 })
  // Long enough for the run at 02:02 from the earliest start. The latest start also reaches 03:02,
  // hence the slices below.
  vi.advanceTimersByTime(125_000)
  expect(secondsOfRuns(run).slice(0, 3)).toEqual([time.slice(3), next, '02:02.000'])
  expect(run.mock.calls.slice(0, 2)).toEqual([
    ['profile', panel, { kind: 1, first: true }],
    ['profile', panel, { kind: 1, first: false }],
  ])
})

test('a timer has one schedule at a time, and the scheduled function can stop the timer', () => {
  const timer = new MinuteTimer()
  timer.stop()
  const replaced = vi.fn()
  timer.scheduleAtMinute02(replaced, 'profile', panel)
  const run = vi.fn((_obj: string, _panel: _PanelParam, { first }: { first: boolean }) => {
    if (!first) timer.stop()
  })
  timer.scheduleAtMinute02(run, 'profile', panel)
  vi.advanceTimersByTime(300_000)
  // `replaced` has only its immediate run. `run` stops the timer in its second call, after which
  // nothing may be scheduled again.
  expect([replaced.mock.calls.length, run.mock.calls.length, vi.getTimerCount()]).toEqual([1, 2, 0])
})
