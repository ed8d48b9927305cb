import { afterEach, expect, test, vi } from 'vitest'
import { joinStorage } from './app/mergeStorage'
import { ensureStorage, readStorage, removeStorage, writeStorage } from './app/storage'
import { favouriteLists, guest, openFavourites, readFavourites, writeFavourites } from './app/stores/favouriteChanges'
import { restoreChanges, whenWhole } from './storageBackup'

afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
})

const stored = (): Record<string, string> => ({ ...localStorage })
/** What was stored in one go gets to the database in one piece. */
const pause = () => new Promise((resolve) => setTimeout(resolve))

/** Starts the page anew, with what the disk had when the app ended. */
async function restart(disk: Record<string, string>, meanwhile?: () => void): Promise<Record<string, string>> {
  await pause()
  localStorage.clear()
  for (const [key, text] of Object.entries(disk)) localStorage.setItem(key, text)
  const restored = restoreChanges()
  meanwhile?.()
  await restored(joinStorage)
  return stored()
}

test('however late the local storage reaches the disk, the next start has all that was stored but charts, which have a database', async () => {
  writeStorage('setting', { height: 4 })
  localStorage.setItem('localChartList', '["of this disk"]')
  const disks = [stored()]
  const steps = [
    () => writeStorage('list', ['a']),
    () => writeStorage('setting', { height: 2 }),
    () => openFavourites('1'),
    () => writeStorage('list', ['a', 'b']),
    () => removeStorage('setting'),
    () => writeFavourites('collectDrawList', [7], '1'),
    () => openFavourites('2'),
    () => writeStorage('list', 'x'.repeat(20_000)),
  ]
  for (const step of steps) {
    await pause()
    step()
    disks.push(stored())
  }
  const last = stored()
  for (const [i, disk] of disks.entries()) expect([i, await restart(disk)]).toEqual([i, last])

  // An older version of the page knows nothing of this. What it has changed stays, also when something else is lost later.
  const older = { ...last, list: '["changed"]' }
  expect(await restart(older)).toEqual(older)
  writeStorage('other', 1)
  const newest = stored()
  expect(await restart(older)).toEqual(newest)
})

test('nothing comes back to a storage that was emptied, nor under another page that stores something', async () => {
  writeStorage('deviceId', 'a')
  const disk = stored()
  await pause()
  writeStorage('deviceId', 'b')
  expect(await restart({})).toEqual({})
  const another = { deviceId: 'c', lastChange: String(Date.now() + 1000) }
  expect(await restart(disk, () => Object.assign(localStorage, another))).toEqual(another)
})

test('when a change fails to reach the database, the next one brings all', async () => {
  writeStorage('a', 1)
  const disk = stored()
  await pause()
  const { put } = IDBObjectStore.prototype
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(function (this: IDBObjectStore, ...given) {
    const request = put.apply(this, given)
    this.transaction.abort()
    return request
  })
  writeStorage('a', 2)
  // This one is on its way when the other fails.
  writeStorage('b', 2)
  await pause()
  writeStorage('b', 3)
  const last = stored()
  // On a busy machine it may take a moment.
  await expect.poll(() => restart(disk)).toEqual(last)
})

test('a damaged copy brings nothing back, and the next change begins another', async () => {
  writeStorage('a', 1)
  const disk = stored()
  await pause()
  writeStorage('a', 2)
  await pause()
  const request = indexedDB.open('lastChanges')
  await expect.poll(() => request.readyState).toBe('done')
  request.result.transaction('changes', 'readwrite').objectStore('changes').put({ key: '', at: 2 })
  request.result.close()
  const older = { ...disk, lastChange: '1' }
  Object.assign(localStorage, older)
  const next = await openAnother()
  expect(stored()).toEqual(older)
  localStorage.setItem('a', '3')
  next.backUp('a', '3')
  const last = stored()
  expect(await restart(older)).toEqual(last)
})

test('what has changed places on a full device finds room again', async () => {
  const { setItem } = Storage.prototype
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, text) {
    const others = Object.entries({ ...this, [key]: '' }).map(([, other]) => other)
    if ([...others, text].join('').length > 120) throw new DOMException('Full', 'QuotaExceededError')
    setItem.call(this, key, text)
  })
  const long = 'x'.repeat(100)
  writeStorage('b', long)
  const disk = stored()
  await pause()
  writeStorage('b', '')
  writeStorage('a', long)
  const last = stored()
  expect(last.a).toBe(long)
  expect(await restart(disk)).toEqual(last)
  // Another page of the same place has taken the room.
  const taken = { ...disk, b: 'y', other: 'x'.repeat(50) }
  expect(await restart(taken)).toEqual(taken)
})

/** Another page of the app, which shares the storage and knows nothing of this one. */
async function openAnother(): Promise<typeof import('./storageBackup')> {
  const address = `./storageBackup.ts?another=${Math.random()}.ts`
  const page = await import(/* @vite-ignore */ address)
  await page.restoreChanges()(joinStorage)
  return page
}

test('two pages of the app keep the last changes of both', async () => {
  writeStorage('a', 1)
  await pause()
  const other = await openAnother()
  const disk = stored()
  const storeInOther = (key: string, text: string) => {
    localStorage.setItem(key, text)
    other.backUp(key, text)
  }
  storeInOther('b', '1')
  await pause()
  writeStorage('a', 2)
  await pause()
  // The clock may be set back.
  vi.spyOn(Date, 'now').mockReturnValue(1000)
  storeInOther('b', '2')
  // A page learns of what another one stores with a delay.
  const { lastChange } = disk
  localStorage.setItem('lastChange', lastChange)
  writeStorage('c', 3)
  await pause()
  expect(await restart(disk)).toMatchObject({ a: '2', b: '2', c: '3' })

  // What one of them couldn't bring to the database gets there with the next change, whoever makes it.
  localStorage.setItem('b', '3')
  localStorage.setItem('lastChange', String(Number(localStorage.lastChange) + 1))
  writeStorage('a', 4)
  expect(await restart(disk)).toMatchObject({ a: '4', b: '3', c: '3' })
})

/** From now on the database answers nobody, until the test lets it. */
async function silenceDatabase(): Promise<() => void> {
  const request = indexedDB.open('lastChanges')
  await new Promise((resolve) => {
    request.onsuccess = resolve
  })
  const busy = request.result.transaction('changes', 'readwrite').objectStore('changes')
  let isSilent = true
  const goOn = () => {
    if (isSilent) busy.count().onsuccess = goOn
    else request.result.close()
  }
  goOn()
  return () => {
    isSilent = false
  }
}

/** Settles when the page has joined what the database had. */
async function hear(answer: () => void): Promise<void> {
  const told = new Promise((resolve) => addEventListener('storage', resolve, { once: true }))
  answer()
  await told
}

test('a silent database holds up one start, and isn’t waited for again; the page hears of what comes late', async () => {
  writeStorage('a', 1)
  const disk = stored()
  await pause()
  writeStorage('a', 2)
  await pause()
  const answer = await silenceDatabase()
  const timeOfStart = async () => {
    const start = performance.now()
    expect(await restart({ ...stored(), ...disk })).toMatchObject(disk)
    return performance.now() - start
  }
  expect(await timeOfStart()).toBeGreaterThan(400)
  expect(await timeOfStart()).toBeLessThan(400)
  expect(await Promise.race([whenWhole(), pause().then(() => 'an order in doubt may still come back')])).toBeTruthy()
  const told = vi.fn(({ key }: StorageEvent) => [key, stored().a])
  addEventListener('storage', told)
  answer()
  await expect.poll(() => told.mock.results[0]?.value).toEqual([null, '2'])
  removeEventListener('storage', told)

  // It has answered in the end: the next start gives it time again.
  expect(await restart(disk)).toMatchObject({ a: '2' })
})

test('a database that never answers doesn’t fill the local storage, start by start', async () => {
  const text = 'x'.repeat(1000)
  writeStorage('a', text)
  await pause()
  vi.spyOn(IDBObjectStore.prototype, 'getAll').mockReturnValue({} as IDBRequest)
  // Nobody waits for it any more.
  writeStorage('silentDatabase', 10_000)
  for (let start = 0; start < 60; start++) {
    await restart(stored())
    writeStorage('a', text + start)
  }
  expect(Object.values(stored()).join('').length).toBeLessThan(30 * text.length)
  vi.restoreAllMocks()
  await restart({})
})

test('what found no room before the database answers is later than what that brings back', async () => {
  ensureStorage()
  writeStorage('list', [1])
  writeStorage('setting', { height: 1, colour: 1 })
  const disk = stored()
  await pause()
  writeStorage('list', [2])
  writeStorage('setting', { height: 1, colour: 2 })
  await pause()
  const answer = await silenceDatabase()
  await restart(disk)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  writeStorage('list', [3])
  writeStorage('setting', { height: 3, colour: 1 })
  full.mockRestore()
  await hear(answer)
  expect(stored()).toMatchObject({ list: '[2]', setting: '{"height":1,"colour":2}' })
  const last = { list: [3], setting: { height: 3, colour: 2 } }
  expect({ list: readStorage('list'), setting: readStorage('setting') }).toEqual(last)
  writeStorage('another', 1)
  expect(stored()).toMatchObject({ list: '[3]', setting: JSON.stringify(last.setting) })
})

test('a guest who comes before the database answers sees no favourites of the user before, who keeps them', async () => {
  for (const user of ['8', guest, '8']) openFavourites(user)
  const disk = stored()
  await pause()
  openFavourites('7')
  writeFavourites('collectDrawList', [50], '7')
  writeFavourites('collectIndexList', [208], '7')
  await pause()
  const answer = await silenceDatabase()
  await restart(disk)
  openFavourites(guest)
  const [tools, indicators] = favouriteLists.map(readFavourites)
  await hear(answer)
  openFavourites(guest)
  expect(favouriteLists.map(readFavourites)).toEqual([tools, indicators])
  openFavourites('7')
  expect(favouriteLists.map(readFavourites)).toEqual([[50], [208]])
})

test.each(['while the page is open', 'no sooner than the next page'])(
  'what the phone had lost joins what was stored without it when the database answers %s',
  async (moment) => {
    const isNever = moment !== 'while the page is open'
    writeStorage('setting', { height: 4, colour: 1, over: 1 })
    writeStorage('ordersInDoubt', { 70: 'settled soon' })
    writeStorage('serverCharts 1', { gold: 1, gone: 1 })
    const disk = stored()
    await pause()
    writeStorage('setting', { height: 2, colour: 1 })
    writeStorage('ordersInDoubt', { 70: 'settled soon', 71: 'lost' })
    writeStorage('serverCharts 1', { gold: 2, gone: -1 })
    writeStorage('untouched', 'lost')
    await pause()

    const answer = await silenceDatabase()
    if (isNever) vi.spyOn(IDBObjectStore.prototype, 'getAll').mockReturnValue({} as IDBRequest)
    await restart(disk)
    writeStorage('setting', { height: 4, colour: 3, over: 1 })
    writeStorage('ordersInDoubt', {})
    answer()
    vi.restoreAllMocks()
    if (isNever) await restart(stored())
    await expect.poll(() => stored().untouched).toBe('lost')
    expect(JSON.parse(stored().setting)).toEqual({ height: 2, colour: 3 })
    expect(JSON.parse(stored().ordersInDoubt)).toEqual({ 71: 'lost' })
    expect(JSON.parse(stored()['serverCharts 1']), 'deleted').toEqual({ gold: 2, gone: -1 })

    // The database has it, too.
    const last = stored()
    expect(await restart(disk)).toEqual(last)
  },
)
