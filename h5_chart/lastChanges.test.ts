/*
 * Simulates an app that ends before the local storage has reached the disk. Each test keeps copies
 * of the local storage as possible disks, puts one back with `restart`, and compares what
 * `restoreChanges` makes of it. The database isn't cleared in between, because the restore needs
 * what it has recorded.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { removeStorage, writeStorage } from './app/storage'
import { openCharts, storeCharts } from './app/stores/storedCharts'
import { restoreChanges } from './lastChanges'

type Chart = Parameters<typeof storeCharts>[0][number]

afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
  openCharts('')
})

const stored = (): Record<string, string> => ({ ...localStorage })

/** Starts the page anew, with what the disk had when the app ended. */
async function restart(disk: Record<string, string>): Promise<Record<string, string>> {
  // Replaces only the local storage. The database and the state of the loaded modules stay as they
  // were.
  localStorage.clear()
  for (const [key, text] of Object.entries(disk)) localStorage.setItem(key, text)
  await restoreChanges()()
  return stored()
}

test('however late the local storage reaches the disk, the next start has all that was stored', async () => {
  const chart = (name: string, updateTime: number) => ({ name, panelInfo: { name }, updateTime }) as unknown as Chart
  const [a, b, c] = [chart('a', 1), chart('b', 2), chart('c', 3)]
  // With one copy before the first step and one after each of the 13 steps, there are 14 possible
  // disks.
  const disks = [stored()]
  const steps = [
    () => writeStorage('setting', { height: 4 }),
    () => storeCharts([a]),
    () => storeCharts([b, a]),
    () => openCharts('1'),
    () => storeCharts([c, b, a]),
    () => storeCharts([chart('a', 4), c, b]),
    () => writeStorage('setting', { height: 2 }),
    () => storeCharts([chart('a', 5), c]),
    () => openCharts('2'),
    () => storeCharts([chart('d', 6)]),
    () => removeStorage('setting'),
    () => openCharts('1'),
    () => storeCharts([chart('a', 7), c]),
  ]
  for (const step of steps) {
    step()
    disks.push(stored())
  }
  const last = stored()
  // Chart `b` was dropped when `a` got the time 5, and `d` was stored while the list `2` was open.
  expect(openCharts('1').map(({ updateTime }) => updateTime)).toEqual([7, 3])
  // The index is compared too, so that a failure shows which disk it was.
  for (const [i, disk] of disks.entries()) expect([i, await restart(disk)]).toEqual([i, last])

  // An older version of the page knows nothing of this. What it has changed stays, also when another chart is lost later.
  const changed = chart('c', 8)
  const older = { ...last, localChartList: JSON.stringify([changed, chart('a', 7)]) }
  expect(await restart(older)).toEqual(older)
  const list = openCharts('1')
  await storeCharts(list)
  await storeCharts([chart('a', 9), list[0]])
  const newest = stored()
  expect(await restart(older)).toEqual(newest)
})

test('what has changed places on a full device finds room again', async () => {
  const { setItem } = Storage.prototype
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, text) {
    // Counts the old text of `key` as empty, because the new one replaces it. With a limit of 120,
    // one long text of 100 characters fits, but two don't.
    const others = Object.entries({ ...this, [key]: '' }).map(([, other]) => other)
    if ([...others, text].join('').length > 120) throw new DOMException('Full', 'QuotaExceededError')
    setItem.call(this, key, text)
  })
  const long = 'x'.repeat(100)
  writeStorage('b', long)
  const disk = stored()
  writeStorage('b', '')
  writeStorage('a', long)
  const last = stored()
  expect(last.a).toBe(long)
  // The disk still has the long `b`, so `a` only fits once `b` has been emptied.
  expect(await restart(disk)).toEqual(last)
})

test('a database that answers late holds up no start, and changes nothing under the page', async () => {
  writeStorage('a', 1)
  const disk = stored()
  writeStorage('a', 2)
  const answers: (() => void)[] = []
  const { getAll } = IDBObjectStore.prototype
  vi.spyOn(IDBObjectStore.prototype, 'getAll').mockImplementation(function (this: IDBObjectStore, range) {
    const request = getAll.call(this, range)
    // This listener is added before the caller can set `onsuccess`, so it runs first and can hold
    // the event back.
    request.addEventListener('success', (event) => {
      event.stopImmediatePropagation()
      answers.push(() => request.onsuccess?.(event))
    })
    return request
  })
  expect(await restart(disk)).toEqual(disk)
  expect(answers).toHaveLength(1)
  answers[0]()
  // Lets the code that waits for the late answer run before the comparison.
  await new Promise((resolve) => setTimeout(resolve))
  expect(stored()).toEqual(disk)
})
