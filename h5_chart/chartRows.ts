/**
 * The saved charts in the browser's database: a row for each version that a page has stored, with its owner. A row is there once
 * it is written, also when the phone ends the app, and there is room for all.
 */
import { answerTo, endOf, tableIn } from './database'
import { chartListKey } from './storageBackup'

/** With the `shareId`: the service tells it later, and that makes no new version. */
export type RowKey = readonly [owner: string, name: string, version: number, shareId: string]

const openRows = tableIn('charts', 'charts')

/** Beside the charts: a page has found a list of charts in the local storage. */
const foundList = ['list']

/** Mostly there are no charts on this phone then, and the database is only being made: nobody waits for it. */
export let isFirstStart: boolean | undefined

/**
 * Whoever empties the local storage wants nothing to come back, though a page may have stored something else since. Where a list never
 * found room, nobody has emptied it: there, the charts are in the database alone.
 */
async function askForKeys(): Promise<readonly RowKey[]> {
  isFirstStart ??= localStorage.length === 0
  const hasList = chartListKey in localStorage
  const rows = await openRows('readonly')
  const all = (await answerTo(rows.getAllKeys())) as unknown[][]
  const keys = all.filter(({ length }) => length > foundList.length) as unknown as RowKey[]
  const hadList = keys.length < all.length
  if (hadList === hasList) return keys
  const changed = await openRows('readwrite')
  if (hasList) changed.put('', foundList)
  else changed.clear()
  return hasList ? keys : []
}

let early: ReturnType<typeof askForKeys> | undefined
/** For the first step of the page: the answer comes while its other scripts arrive. */
export function askEarly(): void {
  early = askForKeys()
  early.catch(() => {
    // Whoever wants to know asks again.
    early = undefined
  })
}

export function readKeys(): ReturnType<typeof askForKeys> {
  const keys = early ?? askForKeys()
  early = undefined
  return keys
}

export async function readRows(keys: readonly RowKey[]): Promise<readonly string[]> {
  if (keys.length === 0) return []
  const rows = await openRows('readonly')
  return Promise.all(keys.map((key) => answerTo<string>(rows.get(key as unknown as IDBValidKey))))
}

/** All or nothing. */
export async function changeRows(added: ReadonlyMap<RowKey, string>, removed: readonly RowKey[]): Promise<void> {
  const rows = await openRows('readwrite')
  for (const key of removed) rows.delete(key as unknown as IDBValidKey)
  for (const [key, text] of added) rows.put(text, key as unknown as IDBValidKey)
  rows.transaction.commit?.()
  await endOf(rows.transaction)
}
