/**
 * Simulates an app that the phone ends repeatedly and at any moment, with one or more pages and an often slow
 * database. A setting of the user may only be lost if neither the disk nor the database has it, and it never
 * returns to an older value.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { mergeStorage } from './app/mergeStorage'

type Texts = Record<string, string>
type Changes = typeof import('./storageBackup')

/** The simulated settings: two records with two fields each. */
const settings = ['x a', 'x b', 'y a', 'y b'].map((setting) => setting.split(' '))
const readValues = (texts: Texts): number[] =>
  settings.map(([key, field]) => JSON.parse(texts[key] ?? '{}')[field] ?? 0)
const readAll = (): Texts => ({ ...localStorage })

const { setTimeout: realSetTimeout } = window
const { open } = IDBFactory.prototype
const nextTask = () => new Promise((resolve) => realSetTimeout(resolve))
const successOf = (request: IDBRequest) =>
  new Promise((resolve) => {
    request.onsuccess = resolve
  })

/** Sends a request to the database, and waits for the response. All earlier requests are then finished, too. */
async function requestDatabase(
  createRequest = (changes: IDBObjectStore): IDBRequest => changes.count(),
): Promise<void> {
  const request: IDBOpenDBRequest = open.call(indexedDB, 'lastChanges', 1)
  request.onupgradeneeded = () => request.result.createObjectStore('changes', { keyPath: 'key' })
  await successOf(request)
  await successOf(createRequest(request.result.transaction('changes', 'readwrite').objectStore('changes')))
  request.result.close()
  await nextTask()
}

/**
 * A page of the app. While `isBlocked`, it receives no responses from the database. A page that was
 * ended never receives them.
 */
class Page {
  private readonly queuedResponses: (() => void)[] = []
  private changes!: Changes

  constructor(public isBlocked: boolean) {}

  async start(): Promise<this> {
    vi.spyOn(IDBFactory.prototype, 'open').mockImplementation((...given) => {
      const request = open.apply(indexedDB, given)
      request.addEventListener('success', (event) => {
        if (!this.isBlocked) return
        event.stopImmediatePropagation()
        this.queuedResponses.push(() => request.onsuccess?.(event))
      })
      return request
    })
    const address = `./storageBackup.ts?page=${Math.random()}.ts`
    this.changes = await import(/* @vite-ignore */ address)
    await this.changes.startRestore()(mergeStorage)
    return this
  }

  async unblock(): Promise<void> {
    this.isBlocked = false
    for (const respond of this.queuedResponses.splice(0)) respond()
    for (let i = 0; i < 3; i++) await requestDatabase()
  }

  change([key, field]: readonly string[], value: number): void {
    const previousText = localStorage.getItem(key)
    const text = JSON.stringify({ ...JSON.parse(previousText ?? '{}'), [field]: value })
    localStorage.setItem(key, text)
    this.changes.backUp(key, text, previousText)
  }
}

/** Creates a random generator that returns the same numbers below `limit` for the same seed. */
function createRandom(seed: number): (limit: number) => number {
  let state = seed
  return (limit) => {
    state = (state * 48_271) % 2_147_483_647
    return state % limit
  }
}

afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
})

async function simulate(seed: number): Promise<void> {
  const random = createRandom(seed)
  await requestDatabase((changes) => changes.clear())
  let disk: Texts = {}
  let lastValue = 0
  let safeValues = readValues(disk)
  const newestValues = (texts: Texts) => readValues(texts).map((value, i) => Math.max(value, safeValues[i]))
  for (let start = 0; start < 7; start++) {
    localStorage.clear()
    Object.assign(localStorage, disk)
    const pages = [await new Page(start > 0 && random(2) === 0).start()]
    const disks = [disk]
    for (let step = random(6) + 1; step > 0; step--) {
      const page = pages[random(pages.length)]
      if (!page.isBlocked || random(6) === 0) {
        await page.unblock()
        expect(readValues(readAll()), `start ${start}`).toEqual(newestValues(readAll()))
        if (pages.every(({ isBlocked }) => !isBlocked)) safeValues = readValues(readAll())
      }
      page.change(settings[random(4)], ++lastValue)
      disks.push(readAll())
      if (random(8) === 0) pages.push(await new Page(random(2) === 0).start())
    }
    for (const page of pages) if (!page.isBlocked) await page.unblock()
    if (pages.every(({ isBlocked }) => !isBlocked)) safeValues = newestValues(readAll())
    disks.push(readAll())
    // An empty local storage isn't restored, so the disk always gets the changes of the first start.
    disk = start === 0 ? readAll() : disks[random(disks.length)]
    safeValues = newestValues(disk)
  }
}

// Of several hundred seeds, only these have found faults.
test.each([10, 19, 21, 23, 37, 55, 57])(
  'no setting returns to an older value, no matter when the phone ends the app (random seed %i)',
  (seed) => {
    vi.spyOn(window, 'setTimeout').mockImplementation(((act: () => void, ms = 0) =>
      realSetTimeout(act, ms / 100)) as never)
    return simulate(seed)
  },
)
