/**
 * Remembers for each user what the server and this device last had alike of each chart, and which version of a chart was deleted.
 * Of a guest's charts it knows the deletions alone.
 */
import type { SyncRecord } from '../../records'
import { isPlainRecord, readStorage, writeStorage } from '../../storage'
import { hasChangedSince } from './changeTimes'
import { versionId } from './joinedChart'

/**
 * By the names of charts, the `updateTime` of that version. Below zero, it was deleted: with the fraction of its `versionId` when its
 * user did so on this device.
 */
export type ServedTimes = Readonly<Record<string, number>>

/** So many deleted charts are remembered: of older ones, no copy is left on this device. */
const maxDeletedCharts = 100

export type ServedCharts = ReturnType<typeof servedIn>

export function servedIn(read: () => ServedTimes, write: (times: ServedTimes) => void) {
  /** A chart without a time isn't on the server, as far as this device knows. */
  function note(times: Iterable<readonly [name: string, time?: number]>): void {
    const known = new Map(Object.entries(read()))
    for (const [name, time] of times) {
      if (time) known.set(name, time)
      else known.delete(name)
    }
    const deleted = [...known].filter(([, time]) => time < 0).sort(([, a], [, b]) => a - b)
    for (const [name] of deleted.slice(maxDeletedCharts)) known.delete(name)
    write(Object.fromEntries(known))
  }
  return {
    all: read,
    /** None when the server never had the chart, has lost it, or has deleted it. */
    get: (name: string): number | undefined => Math.max(Number(read()[name]) || 0, 0) || undefined,
    note,
    noteDeleted: (record: SyncRecord) => note([[record.name, -versionId(record)]]),
    /** Whether the user has deleted just this version here. Of a chart that is only missing elsewhere nobody knows that. */
    isDeletedHere: (record: SyncRecord) => versionId(record) % 1 > 0 && read()[record.name] === -versionId(record),
    /** Whether a chart was deleted, with this copy of it if there is one: what its user has changed since brings it back. */
    isDeleted(name: string, copy?: SyncRecord): boolean {
      const time = Math.floor(-Number(read()[name]))
      return time > 0 && !(copy && hasChangedSince(copy, time))
    },
  }
}

const prefix = 'serverCharts '
const readTimes = (stored: unknown) => (isPlainRecord(stored) ? stored : {}) as ServedTimes

/** Read anew each time: another page of the app may have sent something. */
export const servedOf = (uid: unknown): ServedCharts =>
  servedIn(
    () => readTimes(readStorage(`${prefix}${uid}`)),
    (times) => writeStorage(`${prefix}${uid}`, times),
  )
