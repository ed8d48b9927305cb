/**
 * Remembers for each user which version of each chart the server last had. A chart of that version that is missing there has been
 * deleted; one of another version waits to be sent.
 */
import { isPlainRecord, readStorage, writeStorage } from '../../storage'

export interface ServerVersions {
  get(name: string): number | undefined
  /** A chart without a version isn't there, as far as this device knows. */
  note(versions: ReadonlyMap<string, number | undefined>): void
}

const keyOf = (uid: unknown) => `serverCharts ${uid}`

/** Whether this device has met the server for a user since the page remembers this. */
export const hasServerVersions = (uid: unknown): boolean => readStorage(keyOf(uid)) !== ''

/** Read anew each time: another page of the app may have sent something. */
export function serverVersionsOf(uid: unknown): ServerVersions {
  const read = (): Record<string, unknown> => {
    const stored = readStorage(keyOf(uid))
    return isPlainRecord(stored) ? stored : {}
  }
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
