/**
 * The saved charts in the browser's database: a row for each version that a page has stored, with its owner. A row is there once
 * it is written, also when the phone ends the app, and there is room for all.
 */
import { answerTo, endOf, tableIn } from './database'
import { chartListKey } from './lastChanges'

/** With the `shareId`: the service tells it later, and that makes no new version. */
export type RowKey = readonly [owner: string, name: string, version: number, shareId: string]

const openRows = tableIn('charts', 'charts')

/**
 * Each page stores a list, also an empty one. Whoever empties the local storage wants nothing to come back, though the page may
 * have stored something else since. One that has no room for an empty list is full: there, the charts are in the database alone.
 */
function isEmptied(): boolean {
  if (chartListKey in localStorage) return false
  try {
    localStorage.setItem(chartListKey, '[]')
    return true
  } catch {
    return false
  }
}

async function askForKeys(): Promise<readonly RowKey[]> {
  if (isEmptied()) {
    // A new user has nothing to wait for.
    openRows('readwrite').then(
      (rows) => rows.clear(),
      () => {},
    )
    return []
  }
  const rows = await openRows('readonly')
  return (await answerTo(rows.getAllKeys())) as unknown as RowKey[]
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
