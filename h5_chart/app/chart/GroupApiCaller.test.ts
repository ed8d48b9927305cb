import { expect, test, vi } from 'vitest'
import type { _PanelParam } from '../../webchart/engine'
import { type Group, GroupApiCaller, wholeSeconds } from './GroupApiCaller'

const hour = 3_600_000
/** Newest first, with times 999 ms after a whole second. */
const ranges = (count: number) =>
  Array.from({ length: count }, (_, i) => ({ t: (count - i) * hour + 999, te: (count - i + 1) * hour + 999 }))
const batch = (count: number) => ({
  drawObj: 'profile',
  params: { setSize: 24 },
  panelParam: {} as _PanelParam,
  timeRanges: ranges(count),
  fn: wholeSeconds,
})

type Sent = Group<string, { setSize: number }, { t: number; te: number }>

/** A service that answers when the test says so. */
function slowService({ givesUp = true } = {}) {
  const open: { signal: AbortSignal; answer: () => void }[] = []
  const ask = vi.fn(
    (_group: Sent, signal: AbortSignal) =>
      new Promise<void>((answer, fail) => {
        open.push({ signal, answer })
        if (givesUp) signal.addEventListener('abort', () => fail(new Error('cancelled')))
      }),
  )
  const answerNext = async () => {
    open.shift()?.answer()
    await new Promise((done) => setTimeout(done))
  }
  return { open, ask, answerNext }
}

test('ranges go out in groups, each after the last one’s answer, with their own bounds in whole seconds', async () => {
  const { ask, open, answerNext } = slowService()
  const caller = new GroupApiCaller()
  const done = caller.callApiInGroups(batch(45), ask)
  for (let sent = 1; sent <= 3; sent++) {
    expect(ask).toHaveBeenCalledTimes(sent)
    await answerNext()
  }
  await done
  expect(open).toEqual([])
  const groups = ask.mock.calls.map(([{ params }]) => params)
  expect(groups.map(({ group }) => group.length)).toEqual([20, 20, 5])
  expect(groups[1]).toMatchObject({ setSize: 24, startTime: 6 * 3600, endTime: 26 * 3600 })
  expect(groups[2].timeRange[0]).toEqual([5 * 3600, 6 * 3600])
  expect(caller.isRunning).toBe(false)
})

test('a failed group ends its batch, and an empty batch sends nothing', async () => {
  const caller = new GroupApiCaller()
  const ask = vi.fn().mockResolvedValueOnce(undefined).mockRejectedValue(new Error('down'))
  await caller.callApiInGroups(batch(45), ask)
  expect(ask).toHaveBeenCalledTimes(2)
  await caller.callApiInGroups(batch(0), ask)
  expect(ask).toHaveBeenCalledTimes(2)
  expect(caller.isRunning).toBe(false)
})

test.each([
  ['stops an older one that gives up its request', true, [20, 20, 10]],
  ['runs beside an older one that doesn’t', false, [20, 20, 20, 10, 5]],
])('a newer batch %s', async (_, givesUp, groups) => {
  const { ask, open, answerNext } = slowService({ givesUp })
  const caller = new GroupApiCaller()
  caller.callApiInGroups(batch(45), ask)
  caller.callApiInGroups(batch(30), ask)
  expect(open.map(({ signal }) => signal.aborted)).toEqual([true, false])
  while (open.length > 0) await answerNext()
  expect(ask.mock.calls.map(([{ params }]) => params.group.length)).toEqual(groups)
})

test('cancelling ends every batch', async () => {
  const { ask, answerNext } = slowService({ givesUp: false })
  const caller = new GroupApiCaller()
  const done = [caller.callApiInGroups(batch(45), ask), caller.callApiInGroups(batch(45), ask)]
  caller.cancel()
  await answerNext()
  await answerNext()
  await Promise.all(done)
  expect(ask).toHaveBeenCalledTimes(2)
})
