/**
 * Remembers for each user what the server and this device last had alike of each chart, and which version of a chart was deleted.
 * Of a guest's charts it knows the deletions alone.
 */
import type { SyncRecord } from '../../records'
import { isPlainRecord, readText, storedText, writeStorage } from '../../storage'
import { hasChangedSince, versionId } from './changeTimes'

export interface ServedChart {
  /** Of the version that both had, or that was deleted. */
  readonly updateTime: number
  readonly isDeleted?: boolean
  /** The `versionId` that its user has deleted on this device. */
  readonly deletedHere?: number
}

/** The server may have heard of a chart, but of nothing on it that is here. No version is earlier. */
export const nothingAlike: ServedChart = { updateTime: 1 }

/** By the names of the charts. */
export type ServedList = Readonly<Record<string, ServedChart>>

/** So many deleted charts are remembered: of older ones, no copy is left on this device. */
const maxDeletedCharts = 100

export type ServedCharts = ReturnType<typeof servedIn>

export function servedIn(read: () => ServedList, write: (list: ServedList) => void) {
  function note(charts: Iterable<readonly [name: string, chart: ServedChart]>): void {
    const known = new Map(Object.entries(read()))
    for (const [name, chart] of charts) known.set(name, chart)
    const deleted = [...known].filter(([, { isDeleted }]) => isDeleted)
    deleted.sort(([, a], [, b]) => b.updateTime - a.updateTime)
    for (const [name] of deleted.slice(maxDeletedCharts)) known.delete(name)
    write(Object.fromEntries(known))
  }
  return {
    all: read,
    /** The `updateTime` there. None when the server never had the chart, has lost it, or has deleted it. */
    get(name: string): number | undefined {
      const known = read()[name]
      return known && !known.isDeleted ? known.updateTime : undefined
    },
    note,
    noteDeleted: (record: SyncRecord) => note([[record.name, deletedHere(versionId(record))]]),
    /** Here or elsewhere. `seen` is the `updateTime` that it had there: a change that is later is none of what was deleted. */
    noteDeletion(name: string, seen: number): void {
      const known = read()[name]
      note([[name, { ...known, updateTime: Math.min(known?.updateTime ?? 1, seen), isDeleted: true }]])
    },
    /** Whether the user has deleted just this version here. Of a chart that is only missing elsewhere nobody knows that. */
    isDeletedHere(record: SyncRecord): boolean {
      const { deletedHere: version } = read()[record.name] ?? {}
      return version !== undefined && version === versionId(record)
    },
    /** Whether a chart was deleted, with this copy of it if there is one: what its user has changed since brings it back. */
    isDeleted(name: string, copy?: SyncRecord): boolean {
      const known = read()[name]
      return Boolean(known?.isDeleted) && !(copy && hasChangedSince(copy, known.updateTime))
    },
  }
}

/** The user has deleted this version on this device. */
export const deletedHere = (version: number): ServedChart => ({
  updateTime: Math.floor(version),
  isDeleted: true,
  deletedHere: version,
})

const prefix = 'serverCharts '

/** What the text says that was read last: a start with many charts asks for the same one hundreds of times. */
let last: { readonly text: string; readonly list: ServedList } = { text: '', list: {} }

function readList(text: string): ServedList {
  if (text === last.text) return last.list
  const known = Object.entries(Object(readText(text))).filter(([, chart]) => isPlainRecord(chart))
  last = { text, list: Object.fromEntries(known) as ServedList }
  return last.list
}

/** Read anew each time: another page of the app may have sent something. */
export const servedOf = (uid: unknown): ServedCharts =>
  servedIn(
    () => readList(storedText(`${prefix}${uid}`) ?? ''),
    (list) => writeStorage(`${prefix}${uid}`, list),
  )
