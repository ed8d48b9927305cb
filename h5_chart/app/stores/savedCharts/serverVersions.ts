/**
 * Remembers for each user what the server and this device last had alike of each chart, and which version of a chart was deleted.
 * Of a guest's charts it knows the deletions alone.
 */
import type { SyncRecord } from '../../records'
import { isPlainRecord, readStorage, writeStorage } from '../../storage'
import { hasChangedSince } from './changeTimes'

/** By the names of charts. Below zero, the version was deleted. */
export type Versions = Readonly<Record<string, number>>

/** So many deleted charts are remembered: of older ones, no copy is left on this device. */
const maxDeletedCharts = 100

export type ServerVersions = ReturnType<typeof versionsIn>

export function versionsIn(read: () => Versions, write: (versions: Versions) => void) {
  /** A chart without a version isn't on the server, as far as this device knows. */
  function note(versions: Iterable<readonly [name: string, version?: number]>): void {
    const known = new Map(Object.entries(read()))
    for (const [name, version] of versions) {
      if (version) known.set(name, version)
      else known.delete(name)
    }
    const deleted = [...known].filter(([, version]) => version < 0).sort(([, a], [, b]) => a - b)
    for (const [name] of deleted.slice(maxDeletedCharts)) known.delete(name)
    write(Object.fromEntries(known))
  }
  return {
    all: read,
    /** The version that the server and this device last had alike. None when the server never had the chart, or has lost it. */
    get: (name: string): number | undefined => Math.max(Number(read()[name]) || 0, 0) || undefined,
    note,
    noteDeleted: ({ name, updateTime }: Pick<SyncRecord, 'name' | 'updateTime'>) => note([[name, -updateTime]]),
    /** Whether a chart was deleted, with this copy of it if there is one. What its user has changed since begins it anew. */
    isDeleted(name: string, copy?: SyncRecord): boolean {
      const version = -Number(read()[name])
      return version > 0 && !(copy && hasChangedSince(copy, version))
    },
  }
}

const prefix = 'serverCharts '
const readVersions = (stored: unknown) => (isPlainRecord(stored) ? stored : {}) as Versions

/** Read anew each time: another page of the app may have sent something. */
export const serverVersionsOf = (uid: unknown): ServerVersions =>
  versionsIn(
    () => readVersions(readStorage(`${prefix}${uid}`)),
    (versions) => writeStorage(`${prefix}${uid}`, versions),
  )
