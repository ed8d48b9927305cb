/*
 * Plays the sudden end of the app: a test keeps a copy of the local storage as `disk`, changes
 * more, and then `restart` puts the old copy back and lets the page fetch the later changes from
 * the database. What the storage holds afterwards is compared with what it held before the end.
 * Some tests hold the database up, make it fail or damage its copy, and others load the module
 * twice to act as two pages. The order of tasks matters throughout, because a change reaches the
 * database after the task that made it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { mergeStorage } from './app/mergeStorage'
import { ensureStorage, readStorage, removeStorage, writeStorage } from './app/storage'
import {
  favouriteLists,
  guest,
  readFavourites,
  switchFavouritesOwner,
  writeFavourites,
} from './app/stores/favouriteChanges'
import { startRestore, whenRestored } from './storageBackup'

// The database isn't emptied here, so a test may find records there that an earlier one has left.
afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
})

/**
 * A plain copy, so a `disk` taken earlier stays as it was while the storage goes on changing.
 */
const readAll = (): Record<string, string> => ({ ...localStorage })
/** Waits for the next task. All changes of one task are written to the database together. */
const nextTask = () => new Promise((resolve) => setTimeout(resolve))

/**
 * Starts the page again with the local storage that the disk had when the app ended. Runs `changeMeanwhile` before
 * the changes are restored.
 */
async function restart(disk: Record<string, string>, changeMeanwhile?: () => void): Promise<Record<string, string>> {
  // Lets the changes of the current task go to the database first. Otherwise the storage would be
  // replaced under them.
  await nextTask()
  localStorage.clear()
  for (const [key, text] of Object.entries(disk)) localStorage.setItem(key, text)
  // No task passes between this call and `changeMeanwhile`, so the database can't have answered
  // before those changes are made.
  const restored = startRestore()
  changeMeanwhile?.()
  await restored(mergeStorage)
  return readAll()
}

test('a restart of the page restores all lost changes except those of saved charts, no matter when the local storage was last written to the disk', async () => {
  writeStorage('setting', { height: 4 })
  // Set directly, so the backup doesn't hear of it. Each copy in `disks` has the same text, which
  // must come through the restarts unchanged.
  localStorage.setItem('localChartList', '["of this disk"]')
  const disks = [readAll()]
  const steps = [
    () => writeStorage('list', ['a']),
    () => writeStorage('setting', { height: 2 }),
    () => switchFavouritesOwner('1'),
    () => writeStorage('list', ['a', 'b']),
    () => removeStorage('setting'),
    () => writeFavourites('collectDrawList', [7], '1'),
    () => switchFavouritesOwner('2'),
    () => writeStorage('list', 'x'.repeat(20_000)),
  ]
  // Each step has a task of its own and so is written separately. The copy after it stands for a
  // disk that was last written at that moment: nine copies, from none of the steps to all eight.
  for (const step of steps) {
    await nextTask()
    step()
    disks.push(readAll())
  }
  const expected = readAll()
  // The index is on both sides so that a failure shows which copy it was. In the last copy nothing
  // is missing.
  for (const [i, disk] of disks.entries()) expect([i, await restart(disk)]).toEqual([i, expected])

  // An older release doesn’t write a backup. When a later change is restored, the changes of the
  // older release must stay.
  const storageOfOldRelease = { ...expected, list: '["changed"]' }
  expect(await restart(storageOfOldRelease)).toEqual(storageOfOldRelease)
  // The restart must add `other` to the old release's storage without bringing back the long
  // `list` that the database still has.
  writeStorage('other', 1)
  const expectedAfterChange = readAll()
  expect(await restart(storageOfOldRelease)).toEqual(expectedAfterChange)
})

test('the backup doesn’t refill a local storage that was emptied, and doesn’t overwrite newer changes of another page', async () => {
  writeStorage('deviceId', 'a')
  const disk = readAll()
  await nextTask()
  writeStorage('deviceId', 'b')
  expect(await restart({})).toEqual({})
  // Its time is a second ahead, so it is newer than the change to "b", which the database could
  // bring back. The "c" must stay.
  const storageOfOtherPage = { deviceId: 'c', lastChange: String(Date.now() + 1000) }
  expect(await restart(disk, () => Object.assign(localStorage, storageOfOtherPage))).toEqual(storageOfOtherPage)
})

test('if the app ends before the browser has written the local storage to the disk for the first time, the unconfirmed orders are restored', async () => {
  writeStorage('deviceId', 'a')
  writeStorage('ordersInDoubt 1 70', 'sent')
  await nextTask()
  writeStorage('ordersInDoubt dropped', [5])
  // Two starts in a row from an empty storage: bringing the orders back once mustn't use up what
  // the database has. `deviceId` isn't among the expected entries, because other texts stay lost.
  for (const start of ['first', 'second']) {
    await restart({})
    await expect.poll(readAll, { message: `${start} start` }).toEqual({
      'ordersInDoubt 1 70': 'sent',
      'ordersInDoubt dropped': '[5]',
      lastChange: expect.any(String),
    })
  }
  // An order written before the answer comes keeps its newer text, while the other one is still
  // brought back.
  await restart({}, () => writeStorage('ordersInDoubt 1 70', 'newer'))
  await expect.poll(readAll).toMatchObject({ 'ordersInDoubt 1 70': 'newer', 'ordersInDoubt dropped': '[5]' })
})

test('if a change couldn’t be written to the database, the next change writes the whole local storage there', async () => {
  writeStorage('a', 1)
  const disk = readAll()
  await nextTask()
  const { put } = IDBObjectStore.prototype
  // Lets the first `put` begin and then aborts its transaction, which undoes everything written in
  // it. Later calls get the real method again.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(function (this: IDBObjectStore, ...given) {
    const request = put.apply(this, given)
    this.transaction.abort()
    return request
  })
  writeStorage('a', 2)
  // This change is already being written when the previous one fails.
  writeStorage('b', 2)
  await nextTask()
  // The text 2 of `a` was in the aborted transaction. It can come back only if this change to `b`
  // takes the whole storage along.
  writeStorage('b', 3)
  const expected = readAll()
  // On a busy computer, this may take a moment.
  await expect.poll(() => restart(disk)).toEqual(expected)
})

test('if the database’s copy of the local storage is damaged, nothing is restored, and the next change writes a new copy', async () => {
  writeStorage('a', 1)
  const disk = readAll()
  await nextTask()
  writeStorage('a', 2)
  await nextTask()
  const request = indexedDB.open('lastChanges')
  await expect.poll(() => request.readyState).toBe('done')
  // Replaces the record under the empty key, which lists the copied entries, by one without names.
  // Its time 2 is later than the 1 in `olderStorage`, so there would be something to restore if
  // the copy were readable.
  request.result.transaction('changes', 'readwrite').objectStore('changes').put({ key: '', at: 2 })
  request.result.close()
  const olderStorage = { ...disk, lastChange: '1' }
  Object.assign(localStorage, olderStorage)
  // A newly loaded module knows nothing of what this page has written, so it has to judge the copy
  // by what it reads.
  const otherPage = await openOtherPage()
  expect(readAll()).toEqual(olderStorage)
  localStorage.setItem('a', '3')
  otherPage.backUp('a', '3')
  const expected = readAll()
  expect(await restart(olderStorage)).toEqual(expected)
})

test('lost changes are restored even if the local storage only has space for them after other texts have become shorter', async () => {
  const { setItem } = Storage.prototype
  // Limits the texts to 120 letters in all, without the keys. The old text of the key doesn't
  // count, since the new one replaces it.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, text) {
    const otherTexts = Object.entries({ ...this, [key]: '' }).map(([, otherText]) => otherText)
    if ([...otherTexts, text].join('').length > 120) throw new DOMException('Full', 'QuotaExceededError')
    setItem.call(this, key, text)
  })
  const longText = 'x'.repeat(100)
  writeStorage('b', longText)
  const disk = readAll()
  await nextTask()
  writeStorage('b', '')
  writeStorage('a', longText)
  const expected = readAll()
  // If the limit had refused this text, `expected` would lack it too and the comparison below
  // would prove nothing.
  expect(expected.a).toBe(longText)
  // The disk has 100 letters in `b` and 13 in the time. Writing `a` first would need 213, but once
  // `b` is empty it takes 113.
  expect(await restart(disk)).toEqual(expected)
  // Another page has filled the local storage, so nothing is restored.
  const fullStorage = { ...disk, b: 'y', other: 'x'.repeat(50) }
  // Here `other` has 50 letters and the time 13, so the 100 of `a` don't fit even with an empty
  // `b`. The "y" that was given up for them must be back.
  expect(await restart(fullStorage)).toEqual(fullStorage)
})

/** Loads the module again, like another page of the app that shares the storage. */
async function openOtherPage(): Promise<typeof import('./storageBackup')> {
  // A module is evaluated once for each address, so a new number gives it variables of its own.
  // The local storage and the database stay shared.
  const address = `./storageBackup.ts?another=${Math.random()}.ts`
  const page = await import(/* @vite-ignore */ address)
  await page.startRestore()(mergeStorage)
  return page
}

test('if two pages were open, the next start restores the last changes of both', async () => {
  writeStorage('a', 1)
  await nextTask()
  const otherPage = await openOtherPage()
  const disk = readAll()
  const writeInOtherPage = (key: string, text: string) => {
    localStorage.setItem(key, text)
    otherPage.backUp(key, text)
  }
  writeInOtherPage('b', '1')
  await nextTask()
  writeStorage('a', 2)
  await nextTask()
  // The phone's clock may be set back.
  vi.spyOn(Date, 'now').mockReturnValue(1000)
  // At the time 1000 this change would seem older than the earlier ones, yet it must win over the
  // "1".
  writeInOtherPage('b', '2')
  // A page sees the changes of another page with a delay.
  const { lastChange } = disk
  // Puts back the older time, so this page writes `c` without seeing that the other page has
  // stored something since.
  localStorage.setItem('lastChange', lastChange)
  writeStorage('c', 3)
  await nextTask()
  expect(await restart(disk)).toMatchObject({ a: '2', b: '2', c: '3' })

  // If a page couldn't write a change to the database, the next change of any page writes it.
  localStorage.setItem('b', '3')
  // `backUp` isn't called for this text. Only the time, one ahead of the last, tells that the
  // database has missed a change.
  localStorage.setItem('lastChange', String(Number(localStorage.lastChange) + 1))
  writeStorage('a', 4)
  expect(await restart(disk)).toMatchObject({ a: '4', b: '3', c: '3' })
})

/** Blocks the database. Returns a function that lets it respond again. */
async function blockDatabase(): Promise<() => void> {
  const request = indexedDB.open('lastChanges')
  await new Promise((resolve) => {
    request.onsuccess = resolve
  })
  // Transactions that write to the same table run one after another, and readers wait for a writer
  // too. So whatever the page asks is held up while this one is open.
  const blockedTable = request.result.transaction('changes', 'readwrite').objectStore('changes')
  let isBlocked = true
  // A transaction ends once it has no request left, so each answer asks for the next count. When
  // that stops, the connection closes and the waiting ones get their turn.
  const keepBusy = () => {
    if (isBlocked) blockedTable.count().onsuccess = keepBusy
    else request.result.close()
  }
  keepBusy()
  return () => {
    isBlocked = false
  }
}

/** Lets the database respond, and waits until the page has merged the backup. */
async function unblockAndMerge(unblock: () => void): Promise<void> {
  // Listens before the database is let go, or the event could be missed.
  const merged = new Promise((resolve) => addEventListener('storage', resolve, { once: true }))
  unblock()
  await merged
}

test('a database that doesn’t respond delays the start of the page only once, and changes that it returns late are still restored', async () => {
  writeStorage('a', 1)
  const disk = readAll()
  await nextTask()
  writeStorage('a', 2)
  await nextTask()
  const unblock = await blockDatabase()
  const measureStart = async () => {
    const start = performance.now()
    // Keeps what the previous start has noted in the storage and puts only the old entries over
    // it. From that note, the second start knows not to wait again.
    expect(await restart({ ...readAll(), ...disk })).toMatchObject(disk)
    return performance.now() - start
  }
  expect(await measureStart()).toBeGreaterThan(400)
  expect(await measureStart()).toBeLessThan(400)
  expect(await Promise.race([whenRestored(), nextTask().then(() => 'still waiting')])).toBeTruthy()
  // Reads `a` at the moment of the event. An event sent too early would show the old "1" here,
  // even if the text came later.
  const onStorage = vi.fn(({ key }: StorageEvent) => [key, readAll().a])
  addEventListener('storage', onStorage)
  unblock()
  await expect.poll(() => onStorage.mock.results[0]?.value).toEqual([null, '2'])
  removeEventListener('storage', onStorage)

  // The database has responded in the end, so the next start waits for it again.
  expect(await restart(disk)).toMatchObject({ a: '2' })
})

test('if the database never responds, the journals of many starts don’t fill the local storage', async () => {
  const text = 'x'.repeat(1000)
  writeStorage('a', text)
  await nextTask()
  // The plain object never calls `onsuccess`, so the reading stays without an answer.
  vi.spyOn(IDBObjectStore.prototype, 'getAll').mockReturnValue({} as IDBRequest)
  // Makes all starts skip the wait for the database.
  writeStorage('silentDatabase', 10_000)
  // Each start replaces a text of at least 1000 letters. If all 60 kept the old one, that would be
  // over 60,000 letters, twice what is allowed below.
  for (let start = 0; start < 60; start++) {
    await restart(readAll())
    writeStorage('a', text + start)
  }
  expect(Object.values(readAll()).join('').length).toBeLessThan(30 * text.length)
  vi.restoreAllMocks()
  await restart({})
})

test('a restored backup doesn’t replace newer texts that the page only has in memory because the local storage was full', async () => {
  ensureStorage()
  writeStorage('list', [1])
  writeStorage('setting', { height: 1, colour: 1 })
  const disk = readAll()
  await nextTask()
  writeStorage('list', [2])
  writeStorage('setting', { height: 1, colour: 2 })
  await nextTask()
  const unblock = await blockDatabase()
  await restart(disk)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Every write fails from here on, so the page has the next two texts in memory while the storage
  // keeps those of `disk`.
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  writeStorage('list', [3])
  writeStorage('setting', { height: 3, colour: 1 })
  setItem.mockRestore()
  await unblockAndMerge(unblock)
  expect(readAll()).toMatchObject({ list: '[2]', setting: '{"height":1,"colour":2}' })
  // The page changed the height from 1 to 3 and left the colour at 1, so the height is its own and
  // the colour 2 comes from the database. The list was changed on both sides, and the page's newer
  // one wins.
  const expected = { list: [3], setting: { height: 3, colour: 2 } }
  expect({ list: readStorage('list'), setting: readStorage('setting') }).toEqual(expected)
  // The next write that succeeds also stores the texts that were in memory only.
  writeStorage('another', 1)
  expect(readAll()).toMatchObject({ list: '[3]', setting: JSON.stringify(expected.setting) })
})

test('favourites that are restored late stay with their user and aren’t shown to a guest', async () => {
  for (const user of ['8', guest, '8']) switchFavouritesOwner(user)
  const disk = readAll()
  await nextTask()
  switchFavouritesOwner('7')
  writeFavourites('collectDrawList', [50], '7')
  writeFavourites('collectIndexList', [208], '7')
  await nextTask()
  const unblock = await blockDatabase()
  await restart(disk)
  // The database still names user 7 as the owner, but the page has moved on to the guest before it
  // can answer. The guest's lists are kept to see that the merge leaves them alone.
  switchFavouritesOwner(guest)
  const [tools, indicators] = favouriteLists.map(readFavourites)
  await unblockAndMerge(unblock)
  switchFavouritesOwner(guest)
  expect(favouriteLists.map(readFavourites)).toEqual([tools, indicators])
  switchFavouritesOwner('7')
  expect(favouriteLists.map(readFavourites)).toEqual([[50], [208]])
})

test.each(['while the page is open', 'only to the next page'])(
  'if the database responds %s, lost changes are merged with newer ones',
  async (time) => {
    const isNextPage = time !== 'while the page is open'
    writeStorage('setting', { height: 4, colour: 1, over: 1 })
    writeStorage('ordersInDoubt', { 70: 'settled soon' })
    writeStorage('serverCharts 1', { gold: 1, gone: 1 })
    const disk = readAll()
    await nextTask()
    writeStorage('setting', { height: 2, colour: 1 })
    writeStorage('ordersInDoubt', { 70: 'settled soon', 71: 'lost' })
    writeStorage('serverCharts 1', { gold: 2, gone: -1 })
    writeStorage('untouched', 'lost')
    await nextTask()

    const unblock = await blockDatabase()
    // This start never gets its answer, so what it stores must remain noted for the next start to
    // join.
    if (isNextPage) vi.spyOn(IDBObjectStore.prototype, 'getAll').mockReturnValue({} as IDBRequest)
    await restart(disk)
    // Compared with `disk`, the page changes only the colour, while the lost version had height 2
    // and no `over`. Both sides' changes count, which gives height 2 and colour 3.
    writeStorage('setting', { height: 4, colour: 3, over: 1 })
    // The page settles order 70, which `disk` has, but can't know of 71. So 70 stays away and 71
    // comes back.
    writeStorage('ordersInDoubt', {})
    unblock()
    vi.restoreAllMocks()
    if (isNextPage) await restart(readAll())
    await expect.poll(() => readAll().untouched).toBe('lost')
    expect(JSON.parse(readAll().setting)).toEqual({ height: 2, colour: 3 })
    expect(JSON.parse(readAll().ordersInDoubt)).toEqual({ 71: 'lost' })
    expect(JSON.parse(readAll()['serverCharts 1']), 'deleted').toEqual({ gold: 2, gone: -1 })

    // The merged version is in the database, too.
    const expected = readAll()
    expect(await restart(disk)).toEqual(expected)
  },
)
