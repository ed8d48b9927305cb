/**
 * An app that the phone ends again and again, at any moment, with one or two pages and a database that is often slow. What a user
 * has chosen may be lost only as long as neither the disk nor the database has it, and never goes back to an older choice.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { joinStorage } from './app/mergeStorage'

type Texts = Record<string, string>
type Changes = typeof import('./storageBackup')

/** Of two records with two choices each. */
const choices = ['x a', 'x b', 'y a', 'y b'].map((choice) => choice.split(' '))
const chosen = (texts: Texts): number[] => choices.map(([key, field]) => JSON.parse(texts[key] ?? '{}')[field] ?? 0)
const stored = (): Texts => ({ ...localStorage })

const { setTimeout: later } = window
const { open } = IDBFactory.prototype
const pause = () => new Promise((resolve) => later(resolve))
const answerTo = (request: IDBRequest) =>
  new Promise((resolve) => {
    request.onsuccess = resolve
  })

/** Everything that was given to the database before is there when this settles. */
async function askDatabase(ask = (changes: IDBObjectStore): IDBRequest => changes.count()): Promise<void> {
  const request: IDBOpenDBRequest = open.call(indexedDB, 'lastChanges', 1)
  request.onupgradeneeded = () => request.result.createObjectStore('changes', { keyPath: 'key' })
  await answerTo(request)
  await answerTo(ask(request.result.transaction('changes', 'readwrite').objectStore('changes')))
  request.result.close()
  await pause()
}

/** A page hears nothing of the database until it is let. One that has ended never will. */
class Page {
  private readonly held: (() => void)[] = []
  private changes!: Changes

  constructor(public isSilent: boolean) {}

  async start(): Promise<this> {
    vi.spyOn(IDBFactory.prototype, 'open').mockImplementation((...given) => {
      const request = open.apply(indexedDB, given)
      request.addEventListener('success', (event) => {
        if (!this.isSilent) return
        event.stopImmediatePropagation()
        this.held.push(() => request.onsuccess?.(event))
      })
      return request
    })
    const address = `./storageBackup.ts?page=${Math.random()}.ts`
    this.changes = await import(/* @vite-ignore */ address)
    await this.changes.restoreChanges()(joinStorage)
    return this
  }

  async hear(): Promise<void> {
    this.isSilent = false
    for (const answer of this.held.splice(0)) answer()
    for (let i = 0; i < 3; i++) await askDatabase()
  }

  choose([key, field]: readonly string[], value: number): void {
    const before = localStorage.getItem(key)
    const text = JSON.stringify({ ...JSON.parse(before ?? '{}'), [field]: value })
    localStorage.setItem(key, text)
    this.changes.backUp(key, text, before)
  }
}

/** The same numbers below a limit for the same seed. */
function chances(seed: number): (limit: number) => number {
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

async function live(seed: number): Promise<void> {
  const next = chances(seed)
  await askDatabase((changes) => changes.clear())
  let disk: Texts = {}
  let last = 0
  let safe = chosen(disk)
  const newest = (texts: Texts) => chosen(texts).map((value, i) => Math.max(value, safe[i]))
  for (let start = 0; start < 7; start++) {
    localStorage.clear()
    Object.assign(localStorage, disk)
    const pages = [await new Page(start > 0 && next(2) === 0).start()]
    const disks = [disk]
    for (let step = next(6) + 1; step > 0; step--) {
      const page = pages[next(pages.length)]
      if (!page.isSilent || next(6) === 0) {
        await page.hear()
        expect(chosen(stored()), `start ${start}`).toEqual(newest(stored()))
        if (pages.every(({ isSilent }) => !isSilent)) safe = chosen(stored())
      }
      page.choose(choices[next(4)], ++last)
      disks.push(stored())
      if (next(8) === 0) pages.push(await new Page(next(2) === 0).start())
    }
    for (const page of pages) if (!page.isSilent) await page.hear()
    if (pages.every(({ isSilent }) => !isSilent)) safe = newest(stored())
    disks.push(stored())
    // The first change ever counts once the disk has it.
    disk = start === 0 ? stored() : disks[next(disks.length)]
    safe = newest(disk)
  }
}

// Those of some hundred histories that have found a fault.
test.each([10, 19, 21, 23, 37, 55, 57])(
  'no choice goes back to an older one, whenever the phone ends the app: %i',
  (seed) => {
    vi.spyOn(window, 'setTimeout').mockImplementation(((act: () => void, ms = 0) => later(act, ms / 100)) as never)
    return live(seed)
  },
)
