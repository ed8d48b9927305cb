/**
 * What the version of the page before this one has left: the charts, and the things on them, that hadn't arrived at the server.
 * It is read once for each user, at the first start after that version.
 */
import { unknownChange } from '../../../webchart/engine'
import type { ChangeTime, SyncRecord } from '../../records'
import { isPlainRecord, readStorage, removeStorage, writeStorage } from '../../storage'
import { objectsOf, withTimes } from './changeTimes'

/** Which charts, each by its user and its name. */
const chartsKey = 'unsentCharts'
/** By the same names, what was changed on each, with the version that brought it; below zero it was a deletion. */
const changesKey = 'unsentChanges'

const entryOf = (uid: unknown, name: string) => `${uid} ${name}`

function readCharts(): unknown[] {
  const stored = readStorage(chartsKey)
  return Array.isArray(stored) ? stored : []
}

/** Gives the versions that the server has, and the charts with the times of what it lacks. */
export function readOlderMarks(uid: unknown, charts: readonly SyncRecord[]) {
  const unsent = readCharts()
  const changes = readStorage(changesKey)
  const versions = new Map<string, number>()
  const marked = charts.map((record) => {
    const { name, updateTime, sync } = record
    const entry = entryOf(uid, name)
    if (unsent.includes(entry)) {
      const marks = isPlainRecord(changes) ? changes[entry] : undefined
      return withMarks(record, isPlainRecord(marks) ? marks : { [unknownChange]: 0 })
    }
    // A chart that was saved for all devices had arrived; any other has been made by a guest, or without Sync.
    if (sync) versions.set(name, updateTime)
    return record
  })
  return { charts: marked, versions }
}

/** What isn't marked may be newer on the server. It is later only than what nobody has changed on a chart that was begun anew. */
function withMarks(record: SyncRecord, marks: Readonly<Record<string, unknown>>): SyncRecord {
  const objects = objectsOf(record)
  const timeOf = (name: string): ChangeTime => [Math.abs(Number(marks[name])) || record.updateTime, 0]
  const isDeleted = (name: string) => Number(marks[name]) < 0 && !objects.has(name)
  const names = unknownChange in marks ? [...Object.keys(marks), ...objects.keys()] : Object.keys(marks)
  const timesOf = (wanted: readonly string[]) => new Map(wanted.map((name) => [name, timeOf(name)]))
  return withTimes(record, {
    since: 1,
    changed: timesOf(names.filter((name) => !isDeleted(name))),
    deleted: timesOf(names.filter(isDeleted)),
  })
}

export function forgetOlderMarks(uid: unknown): void {
  const others = readCharts().filter((entry) => !String(entry).startsWith(entryOf(uid, '')))
  if (others.length > 0) {
    writeStorage(chartsKey, others)
    return
  }
  for (const key of [chartsKey, changesKey, 'chartSyncOff']) removeStorage(key)
}
