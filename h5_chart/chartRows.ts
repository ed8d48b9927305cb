/**
 * Stores the saved charts in the browser's database. Each version of a chart has a row. Unlike the local storage, the
 * database has space for all charts, and keeps each written row even if the phone ends the app.
 */
import { completionOf, createTableOpener, resultOf } from './database'
import { chartListKey } from './storageBackup'

/** The key of a row. Contains the `shareId`, because a chart may get it later without a new `version`. */
export type RowKey = readonly [owner: string, name: string, version: number, shareId: string]

const openRows = createTableOpener('charts', 'charts')

/**
 * The key of a marker row, which contains no chart. `loadRowKeys` writes this row if the local storage has a list of
 * charts. If the row exists, but the list doesn't, the user has emptied the local storage.
 */
const listMarkerKey = ['list']

/**
 * Whether the local storage was empty when the page started, as on the first start on a phone. Then nothing waits for
 * the database, because it usually has no charts and must first be created.
 */
export let isFirstStart: boolean | undefined

/**
 * Returns the keys of all charts. If the list of charts has disappeared from the local storage, the user has
 * emptied it: then deletes all charts in the database, too. Keeps them if there never was a list, because the local
 * storage had no space for it.
 */
async function loadRowKeys(): Promise<readonly RowKey[]> {
  isFirstStart ??= localStorage.length === 0
  const hasLocalList = chartListKey in localStorage
  const rows = await openRows('readonly')
  const allKeys = (await resultOf(rows.getAllKeys())) as unknown[][]
  const keys = allKeys.filter(({ length }) => length > listMarkerKey.length) as unknown as RowKey[]
  const hasListMarker = keys.length < allKeys.length
  if (hasListMarker === hasLocalList) return keys
  const writableStore = await openRows('readwrite')
  if (hasLocalList) writableStore.put('', listMarkerKey)
  else writableStore.clear()
  return hasLocalList ? keys : []
}

let preloadedKeys: ReturnType<typeof loadRowKeys> | undefined
/** Requests the keys of all charts when the page starts, so that they arrive while the page's other scripts load. */
export function preloadRowKeys(): void {
  preloadedKeys = loadRowKeys()
  preloadedKeys.catch(() => {
    // `readRowKeys` will try again.
    preloadedKeys = undefined
  })
}

export function readRowKeys(): ReturnType<typeof loadRowKeys> {
  const keys = preloadedKeys ?? loadRowKeys()
  preloadedKeys = undefined
  return keys
}

export async function readRows(keys: readonly RowKey[]): Promise<readonly string[]> {
  if (keys.length === 0) return []
  const rows = await openRows('readonly')
  return Promise.all(keys.map((key) => resultOf<string>(rows.get(key as unknown as IDBValidKey))))
}

/** Writes and deletes rows in one transaction: either all changes are stored, or none. */
export async function changeRows(newRows: ReadonlyMap<RowKey, string>, removedKeys: readonly RowKey[]): Promise<void> {
  const rows = await openRows('readwrite')
  for (const key of removedKeys) rows.delete(key as unknown as IDBValidKey)
  for (const [key, text] of newRows) rows.put(text, key as unknown as IDBValidKey)
  rows.transaction.commit?.()
  await completionOf(rows.transaction)
}
