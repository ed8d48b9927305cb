/**
 * Remembers what of each saved chart hasn't arrived at the server yet: the names of the drawings, indicators and settings that
 * its user has added, changed or deleted here. All else of the chart may be newer there.
 */
import { unknownChange } from '../../webchart/engine'
import { isPlainRecord, readStorage, writeStorage } from '../storage'

/** Which charts; this is all that older versions of the page know of. */
const listKey = 'unsentCharts'
const changesKey = 'unsentChanges'

/** By name, the version of the chart that brought the change, below zero when it was a deletion. */
export type Changes = Readonly<Record<string, number>>

/** Each is a chart of one user: the next one who signs in must not get it. */
const entryOf = (uid: unknown, name: string) => `${uid} ${name}`

function readAll(): Record<string, Changes> {
  const list = readStorage(listKey)
  const changes = readStorage(changesKey)
  const known = isPlainRecord(changes) ? changes : {}
  const changesIn = (entry: string) =>
    isPlainRecord(known[entry]) ? (known[entry] as Changes) : { [unknownChange]: 0 }
  return Object.fromEntries((Array.isArray(list) ? list : []).map((entry) => [entry, changesIn(String(entry))]))
}

function writeAll(all: Readonly<Record<string, Changes>>): void {
  writeStorage(changesKey, all)
  writeStorage(listKey, Object.keys(all))
}

/** Of all charts of a user that have something to tell, by their names. */
export function unsentChanges(uid: unknown): ReadonlyMap<string, Changes> {
  const own = entryOf(uid, '')
  return new Map(
    Object.entries(readAll()).flatMap(([entry, changes]) =>
      entry.startsWith(own) ? [[entry.slice(own.length), changes] as const] : [],
    ),
  )
}

export function noteChanges(uid: unknown, name: string, changes: Changes): void {
  const all = readAll()
  const entry = entryOf(uid, name)
  writeAll({ ...all, [entry]: { ...all[entry], ...changes } })
}

export function noteWholeCharts(uid: unknown, names: readonly string[]): void {
  if (names.length === 0) return
  const added = names.map((name) => [entryOf(uid, name), { [unknownChange]: 0 }])
  writeAll({ ...readAll(), ...Object.fromEntries(added) })
}

/** The server has this version of a chart; without one, nothing of the chart is to be sent any more. */
export function noteArrived(uid: unknown, name: string, version = Number.POSITIVE_INFINITY): void {
  const { [entryOf(uid, name)]: changes, ...others } = readAll()
  if (!changes) return
  const later = Object.entries(changes).filter(([, changedIn]) => Math.abs(changedIn) > version)
  writeAll(later.length > 0 ? { ...others, [entryOf(uid, name)]: Object.fromEntries(later) } : others)
}

/** Users whose charts weren't kept on the server when this device last knew: its list tells nothing of what was deleted. */
const offKey = 'chartSyncOff'
const usersWithoutSync = (): unknown[] => {
  const stored = readStorage(offKey)
  return Array.isArray(stored) ? stored : []
}

export const wasSyncOff = (uid: unknown): boolean => usersWithoutSync().includes(String(uid))

export function noteSync(uid: unknown, isOn: boolean): void {
  if (wasSyncOff(uid) !== isOn) return
  const others = usersWithoutSync().filter((other) => other !== String(uid))
  writeStorage(offKey, isOn ? others : [...others, String(uid)])
}
