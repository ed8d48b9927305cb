/**
 * Remembers for each user which version of each chart the server last had. A chart of that version that is missing there has been
 * deleted; one of another version waits to be sent.
 */
import type { StoredTexts } from '../../../lastChanges'
import { isPlainRecord, readStorage, readText, writeStorage } from '../../storage'

const versionsIn = (stored: unknown) => (isPlainRecord(stored) ? stored : {})

export interface ServerVersions {
  get(name: string): number | undefined
  /** A chart without a version isn't there, as far as this device knows. */
  note(versions: ReadonlyMap<string, number | undefined>): void
}

const keyOf = (uid: unknown) => `serverCharts ${uid}`

/** Joins what two storages remember, text by text. What has gone from one may still be among its charts. */
export function joinVersions(a: StoredTexts, b: StoredTexts): StoredTexts {
  const keys = Object.keys({ ...a, ...b }).filter((key) => key.startsWith(keyOf('')))
  return Object.fromEntries(
    keys.map((key) => {
      const [one, other] = [a, b].map((texts) => versionsIn(readText(texts[key])))
      const later = Object.entries(one).filter(([name, version]) => !(Number(other[name]) > Number(version)))
      return [key, JSON.stringify({ ...other, ...Object.fromEntries(later) })]
    }),
  )
}

/** Read anew each time: another page of the app may have sent something. */
export function serverVersionsOf(uid: unknown): ServerVersions {
  const read = () => versionsIn(readStorage(keyOf(uid)))
  return {
    get: (name) => Number(read()[name]) || undefined,
    note(versions) {
      const known = new Map(Object.entries(read()))
      for (const [name, version] of versions) {
        if (version) known.set(name, version)
        else known.delete(name)
      }
      writeStorage(keyOf(uid), Object.fromEntries(known))
    },
  }
}
