/**
 * Where the page kept its charts until December 2026: the lists of other users beside that of whoever had the page, and a database
 * for each user. They are moved once, each with its owner.
 */
import { answerTo, tableIn } from '../../../database'
import { chartListKey } from '../../../lastChanges'
import type { SyncRecord } from '../../records'
import { isPlainRecord, readStorage, readText, removeStorage } from '../../storage'

/** Whose charts lay in the one list, and which. */
const ownerKey = 'localChartOwner'
const asideKey = `${chartListKey} `
/** Named the charts in the database of a user. */
const rowsKey = 'olderCharts'

type Owned = Partial<SyncRecord> & { readonly owner?: string }
const recordsIn = (stored: unknown): Owned[] => (Array.isArray(stored) ? stored.filter(isPlainRecord) : [])

/** On a full device they stay, and the next start tries again. */
export function moveFormerLists(): void {
  const stored = readStorage(ownerKey)
  if (!isPlainRecord(stored)) return
  const names = Array.isArray(stored.names) ? stored.names : []
  const ownerOf = ({ name, owner }: Owned) => owner ?? (names.includes(name) ? String(stored.uid ?? '') : '')
  const places = Object.keys(localStorage).filter((key) => key.startsWith(asideKey))
  const aside = places.flatMap((place) => {
    const owner = place.slice(asideKey.length)
    return recordsIn(readStorage(place)).map((record) => ({ ...record, owner: owner === 'guest' ? '' : owner }))
  })
  const own = recordsIn(readStorage(chartListKey)).map((record) => ({ ...record, owner: ownerOf(record) }))
  try {
    localStorage.setItem(chartListKey, JSON.stringify([...own, ...aside]))
  } catch {
    return
  }
  for (const key of [ownerKey, ...places]) removeStorage(key)
}

/** `store` brings them to their new place. Tells whether there were any. */
export async function moveFormerRows(
  store: (owner: string, records: readonly Owned[]) => Promise<void>,
): Promise<boolean> {
  const keys = Object.keys(localStorage).filter((name) => `${name} `.startsWith(`${rowsKey} `))
  for (const key of keys) {
    const owner = key.slice(rowsKey.length + 1)
    const rows = await tableIn(`savedCharts${owner && ' '}${owner}`, 'charts')('readonly')
    const texts: string[] = await answerTo(rows.getAll())
    const names = [readStorage(key)].flat()
    await store(
      owner,
      recordsIn(texts.map(readText)).filter(({ name }) => names.includes(name)),
    )
    removeStorage(key)
  }
  return keys.length > 0
}
