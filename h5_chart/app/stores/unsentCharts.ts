/**
 * Remembers what of each saved chart hasn't arrived at the server yet: the names of the drawings, indicators and settings that
 * its user has added, changed or deleted here. All else of the chart may be newer there.
 */
import { unknownChange } from '../../webchart/engine'
import type { SyncRecord } from '../records'
import { isPlainRecord, readStorage, writeStorage } from '../storage'

/** Which charts; this is all that older versions of the page know of. */
const listKey = 'unsentCharts'
const changesKey = 'unsentChanges'

/** By name, the version of the chart that brought the change, below zero when it was a deletion. */
export type Changes = Readonly<Record<string, number>>

type Version = Pick<SyncRecord, 'name' | 'updateTime'>

/** Each is a chart of one user: the next one who signs in must not get it. */
const entryOf = (uid: unknown, name: string) => `${uid} ${name}`

type Entries = Readonly<Record<string, Changes>>

function readStored(): Entries {
  const list = readStorage(listKey)
  const changes = readStorage(changesKey)
  const known = isPlainRecord(changes) ? changes : {}
  const changesIn = (entry: string) =>
    isPlainRecord(known[entry]) ? (known[entry] as Changes) : { [unknownChange]: 0 }
  return Object.fromEntries((Array.isArray(list) ? list : []).map((entry) => [entry, changesIn(String(entry))]))
}

/** What this page has to tell. Another page of the app tells for itself, and the next start for both. */
let own: Entries | undefined

function update(entry: string, change: (known: Changes | undefined) => Changes | undefined): void {
  const changed = (entries: Entries): Entries => {
    const { [entry]: known, ...others } = entries
    const next = change(known)
    return next ? { ...others, [entry]: next } : others
  }
  own = changed(own ?? readStored())
  const stored = changed(readStored())
  writeStorage(changesKey, stored)
  writeStorage(listKey, Object.keys(stored))
}

function chartsOf(uid: unknown, entries: Entries): ReadonlyMap<string, Changes> {
  const start = entryOf(uid, '')
  return new Map(
    Object.entries(entries).flatMap(([entry, changes]) =>
      entry.startsWith(start) ? [[entry.slice(start.length), changes] as const] : [],
    ),
  )
}

/** Of all charts of a user that have something to tell, by their names. */
export function unsentChanges(uid: unknown): ReadonlyMap<string, Changes> {
  own ??= readStored()
  return chartsOf(uid, own)
}

/** What the other pages of the app on this device have to tell. */
export function changesOfOtherPages(uid: unknown): ReadonlyMap<string, Changes> {
  const mine = unsentChanges(uid)
  return new Map(
    [...chartsOf(uid, readStored())].flatMap(([name, changes]) => {
      const theirs = Object.entries(changes).filter(([changed, version]) => mine.get(name)?.[changed] !== version)
      return theirs.length > 0 ? [[name, Object.fromEntries(theirs)] as const] : []
    }),
  )
}

/** What nobody on this device may lose, whichever page has to tell it. */
export function allChanges(uid: unknown): ReadonlyMap<string, Changes> {
  const all = new Map(changesOfOtherPages(uid))
  for (const [name, changes] of unsentChanges(uid)) all.set(name, { ...all.get(name), ...changes })
  return all
}

export function noteChanges(uid: unknown, name: string, changes: Changes): void {
  update(entryOf(uid, name), (known) => ({ ...known, ...changes }))
}

/** All that is noted of a chart, and these changes, belong to a new version of it: an upload on its way settles none of them. */
export function noteAnew(uid: unknown, { name, updateTime }: Version, changes: Changes = {}): void {
  const all = Object.entries({ ...changes, ...unsentChanges(uid).get(name) })
  const anew = all.map(([changed, version]) => [changed, version < 0 ? -updateTime : updateTime])
  noteChanges(uid, name, Object.fromEntries(anew))
}

export function noteWholeCharts(uid: unknown, names: readonly string[]): void {
  for (const name of names) noteChanges(uid, name, { [unknownChange]: 0 })
}

/** The server has this version of a chart; without one, nothing of the chart is to be sent any more. */
export function noteArrived(uid: unknown, name: string, version = Number.POSITIVE_INFINITY): void {
  const sent = unsentChanges(uid).get(name)
  if (!sent) return
  const hasArrived = ([changed, changedIn]: [string, number]) =>
    Math.abs(changedIn) <= version && sent[changed] === changedIn
  update(entryOf(uid, name), (known = {}) => {
    const left = Object.entries(known).filter((change) => !hasArrived(change))
    return left.length > 0 ? Object.fromEntries(left) : undefined
  })
}

/** Beside the changes of a chart: the version that the server has, though no other device has been told of it. */
const serverKey = 'onServer'

export function noteOnServer(uid: unknown, name: string, version: number): void {
  if (unsentChanges(uid).has(name)) noteChanges(uid, name, { [serverKey]: version })
}

export const isOnServer = ({ [serverKey]: version = -1, ...changes }: Changes): boolean =>
  Object.values(changes).every((changedIn) => Math.abs(changedIn) <= version)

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
