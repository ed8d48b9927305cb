/*
 * Checks how `GroupApiCaller` splits time ranges into groups, waits between them and stops early.
 * Most tests use a mock that holds each group until the test releases it, so that they can look at
 * the state between two groups. The sizes of the groups that were sent show which request
 * continued and which one ended.
 */
import { expect, test, vi } from 'vitest'
import type { _PanelParam } from '../../webchart/engine'
import { type Group, GroupApiCaller, rangesInSeconds } from './GroupApiCaller'

const hour = 3_600_000
/** Creates time ranges, newest first. Their times are 999 ms after a whole second. */
const createRanges = (count: number) =>
  Array.from({ length: count }, (_, i) => ({ t: (count - i) * hour + 999, te: (count - i + 1) * hour + 999 }))
const createRequest = (count: number) => ({
  drawObj: 'profile',
  params: { setSize: 24 },
  panelParam: {} as _PanelParam,
  timeRanges: createRanges(count),
  fn: rangesInSeconds,
})

type SentGroup = Group<string, { setSize: number }, { t: number; te: number }>

/**
 * Mocks a service that responds to the next pending group when `resolveNext` is called. Without `canAbort`, it
 * ignores aborted signals.
 */
function mockService({ canAbort = true } = {}) {
  const pending: { signal: AbortSignal; resolve: () => void }[] = []
  const sendGroup = vi.fn(
    (_group: SentGroup, signal: AbortSignal) =>
      new Promise<void>((resolve, reject) => {
        // Runs synchronously within `callApiInGroups`, so the first group is pending as soon as
        // that call returns its promise.
        pending.push({ signal, resolve })
        // The entry stays in `pending` after an abort. Resolving it later has no effect, because
        // its promise is already rejected.
        if (canAbort) signal.addEventListener('abort', () => reject(new Error('cancelled')))
      }),
  )
  const resolveNext = async () => {
    pending.shift()?.resolve()
    // The timer fires after the waiting promise callbacks, so the caller has already sent its next
    // group when this returns.
    await new Promise((done) => setTimeout(done))
  }
  return { pending, sendGroup, resolveNext }
}

test('time ranges are sent in groups, one after the other, each with its own start and end in whole seconds', async () => {
  const { sendGroup, pending, resolveNext } = mockService()
  const caller = new GroupApiCaller()
  const finished = caller.callApiInGroups(createRequest(45), sendGroup)
  for (let sent = 1; sent <= 3; sent++) {
    expect(sendGroup).toHaveBeenCalledTimes(sent)
    await resolveNext()
  }
  await finished
  expect(pending).toEqual([])
  const groups = sendGroup.mock.calls.map(([{ params }]) => params)
  expect(groups.map(({ group }) => group.length)).toEqual([20, 20, 5])
  // The second group has the ranges 20 to 39. The oldest starts at 45 - 39 = 6 hours and the
  // newest ends at 45 - 20 + 1 = 26 hours, both without the extra 999 ms.
  expect(groups[1]).toMatchObject({ setSize: 24, startTime: 6 * 3600, endTime: 26 * 3600 })
  expect(groups[2].timeRange[0]).toEqual([5 * 3600, 6 * 3600])
  expect(caller.isRunning).toBe(false)
})

test('if one group of time ranges fails, the remaining groups aren’t requested', async () => {
  const caller = new GroupApiCaller()
  const sendGroup = vi.fn().mockResolvedValueOnce(undefined).mockRejectedValue(new Error('down'))
  // Doesn't throw, because the caller catches the error of the second group. The last 5 ranges
  // stay unsent.
  await caller.callApiInGroups(createRequest(45), sendGroup)
  expect(sendGroup).toHaveBeenCalledTimes(2)
  expect(caller.isRunning).toBe(false)
})

test('a request without time ranges sends nothing', async () => {
  const caller = new GroupApiCaller()
  const sendGroup = vi.fn()
  await caller.callApiInGroups(createRequest(0), sendGroup)
  expect(sendGroup).not.toHaveBeenCalled()
  expect(caller.isRunning).toBe(false)
})

test.each([
  ['can be aborted', true, [20, 20, 10]],
  ['can’t be aborted', false, [20, 20, 20, 10, 5]],
])(
  'a newer request stops an older one only if the pending group of the older one can be aborted: it %s',
  async (_, canAbort, groups) => {
    const { sendGroup, pending, resolveNext } = mockService({ canAbort })
    const caller = new GroupApiCaller()
    caller.callApiInGroups(createRequest(45), sendGroup)
    caller.callApiInGroups(createRequest(30), sendGroup)
    expect(pending.map(({ signal }) => signal.aborted)).toEqual([true, false])
    while (pending.length > 0) await resolveNext()
    expect(sendGroup.mock.calls.map(([{ params }]) => params.group.length)).toEqual(groups)
  },
)

test('cancel ends all requests of a caller', async () => {
  const { sendGroup, resolveNext } = mockService({ canAbort: false })
  const caller = new GroupApiCaller()
  const finished = [
    caller.callApiInGroups(createRequest(45), sendGroup),
    caller.callApiInGroups(createRequest(45), sendGroup),
  ]
  // The second call has already aborted the first controller, so this aborts the second one. Both
  // loops check the current signal before their next group and end there.
  caller.cancel()
  // The mock ignores the abort, so the pending group of each call must be resolved before its
  // promise can finish.
  await resolveNext()
  await resolveNext()
  await Promise.all(finished)
  expect(sendGroup).toHaveBeenCalledTimes(2)
})
