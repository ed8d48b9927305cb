/**
 * The saved charts on this device. The browser's database has a row for each, with its owner (`chartRows.ts`). The local storage
 * has the newest of whoever has the page, each with its owner, too: these are there at once, and can be written while the page
 * goes away. It also keeps what the database doesn't have yet, whoever owns it. Whatever is in both is merged.
 */
import { changeRows, type RowKey, readKeys, readRows } from '../../../chartRows'
import { chartListKey } from '../../../storageBackup'
import type { SyncRecord } from '../../records'
import { isPlainRecord, readText, storedText, writePart, writeStorage } from '../../storage'
import { versionId } from './changeTimes'
import { symbolOfLines } from './chartSymbols'
import { mergeCharts } from './mergeCharts'
import { deletedHere, servedOf } from './syncStates'

/** Letters of charts in the local storage that the database has, too: a long text holds up the page. */
const room = 1_000_000

/** Whoever has the page; a guest is an empty text. */
let user = ''
/** The rows of the database, as far as this page knows. None before it has answered. */
let rows: Map<string, RowKey> | undefined
/** The user's charts have been read there: rows that none of them needs can go. */
let isRead = false
/** The last list that was stored. */
let latest: readonly SyncRecord[] = []

/** A saved chart never changes: another one takes its place. So each is written out once, and a save only what is new. */
const texts = new WeakMap<SyncRecord, string>()

function textOf(record: SyncRecord): string {
  const text = texts.get(record) ?? JSON.stringify(record)
  texts.set(record, text)
  return text
}

/**
 * The charts of a list that can be shown: other devices and older pages have written to it, too. One that has lost its time is older
 * than all others.
 */
export function readableCharts(list: unknown): SyncRecord[] {
  const records: SyncRecord[] = Array.isArray(list) ? list : []
  return records
    .filter((record) => isPlainRecord(record) && isPlainRecord(record.panelInfo))
    .map((record) => (record.updateTime >= 1 ? record : { ...record, updateTime: 1 }))
}

export const newestFirst = (list: readonly SyncRecord[]) => [...list].sort((a, b) => b.updateTime - a.updateTime)

/** Each chart once, newest first, whatever has been stored of it in several places. */
export function mergeLists(...lists: readonly (readonly SyncRecord[])[]): SyncRecord[] {
  const merged = new Map<string, SyncRecord>()
  for (const record of lists.flat()) {
    const other = merged.get(record.name)
    merged.set(record.name, other ? mergeCharts(other, record) : record)
  }
  return newestFirst([...merged.values()])
}

function keyOf(owner: string, record: SyncRecord): RowKey {
  const { name, shareId = '' } = record
  return [owner, String(name), versionId(record), shareId]
}
const hasRow = (owner: string, record: SyncRecord) => rows?.has(String(keyOf(owner, record))) ?? false

interface Entry {
  readonly owner: string
  readonly record: SyncRecord
}

/** What the local storage has, of all users. A page that knows no owners has left its charts to whoever comes next. */
function readEntries(text = storedText(chartListKey)): Entry[] {
  return readableCharts(readText(text ?? '')).map((stored) => {
    const { owner = '', ...record } = stored as SyncRecord & { owner?: string }
    return { owner: String(owner), record }
  })
}

/** What a guest has made joins the user's own chart for its symbol, like what he would have drawn there himself. */
const asBegun = (record: SyncRecord): SyncRecord => ({ ...record, begunFor: symbolOfLines(record) })

/** What other users have, and only here. */
let others: readonly Entry[] = []

/**
 * The charts of whoever has the page. What a guest has made goes along with the next one who signs in, and with nobody else,
 * wherever an older list still has it: so it waits until the database has told whose charts there are.
 */
function sortOut(entries: readonly Entry[], takesGuests = rows !== undefined): SyncRecord[] {
  const owners = [...(rows?.values() ?? []), ...entries.map(({ owner, record }) => [owner, record.name] as const)]
  const taken = new Set(owners.filter(([owner]) => owner !== '' && owner !== user).map(([, name]) => name))
  const isOwn = ({ owner, record }: Entry) =>
    owner === '' ? (takesGuests || user === '') && !taken.has(record.name) : owner === user
  others = entries.filter((entry) => !isOwn(entry))
  const own = entries.filter(isOwn)
  // What a guest has made may have gone along to the user's own chart before the database answers.
  const isGone = (owner: string, record: SyncRecord) => servedOf(owner).isDeleted(record.name, record)
  const left = own.filter(({ owner, record }) => !isGone(user, record) && !(owner === '' && isGone('', record)))
  return mergeLists(left.map(({ owner, record }) => (owner === user ? record : asBegun(record))))
}

/** What another page of the app has stored. Where a guest still has that page, the guest's charts don't go along yet. */
export const readStoredCharts = (): SyncRecord[] => sortOut(readEntries(localStorage.getItem(chartListKey)), false)

/** The page belongs to this user now, or to a guest without an id. Gives the charts in the local storage; `readOlderCharts` all. */
export function loadNearCharts(uid: string): SyncRecord[] {
  user = uid
  isRead = false
  return sortOut(readEntries())
}

/** With those that the local storage has no room for, or has lost. Nothing when another user has the page by then. */
export async function readOlderCharts(): Promise<SyncRecord[] | undefined> {
  const mine = user
  let older: readonly Entry[] = []
  try {
    const keys = await readKeys()
    const near = new Set(readEntries().map(({ owner, record }) => String(keyOf(owner, record))))
    const lacking = keys.filter((key) => (key[0] === mine || key[0] === '') && !near.has(String(key)))
    const stored = await readRows(lacking)
    if (user !== mine) return undefined
    older = lacking.flatMap(([owner], i) => readableCharts([readText(stored[i])]).map((record) => ({ owner, record })))
    rows = new Map(keys.map((key) => [String(key), key]))
    isRead = true
  } catch (error) {
    // Then the local storage keeps what it can, and the next start asks again.
    console.warn('The database of charts is out of reach', error)
    if (user !== mine) return undefined
    rows ??= new Map()
  }
  return sortOut([...readEntries(), ...older])
}

/** Newest first. The newest is in the local storage when the call returns. Gives false when it found no room anywhere. */
export async function storeCharts(list: readonly SyncRecord[]): Promise<boolean> {
  const owner = user
  latest = list
  const isNear = storeNear(list)
  if (!isRead) return isNear
  try {
    await moveRows(list)
  } catch (error) {
    console.warn('Charts could not be moved to the database', error)
    return isNear
  }
  // A later list tells for itself.
  if (latest === list && user === owner) storeNear(list)
  return true
}

/** Brings the database in line with a list, and gives it what other users have only here. */
async function moveRows(list: readonly SyncRecord[]): Promise<void> {
  const known = rows ?? new Map()
  const entries = [...list.map((record) => ({ owner: user, record })), ...others]
  const wanted = new Map(entries.map(({ owner, record }) => [String(keyOf(owner, record)), { owner, record }]))
  const added = [...wanted]
    .filter(([id]) => !known.has(id))
    .map(([, { owner, record }]) => [keyOf(owner, record), textOf(record)] as const)
  const isOwn = ([owner]: RowKey) => owner === user || owner === ''
  const removed = [...known].flatMap(([id, key]) => (isOwn(key) && !wanted.has(id) ? [key] : []))
  if (added.length + removed.length === 0) return
  const taken = removed.filter(([owner]) => owner !== user)
  await changeRows(new Map(added), removed)
  // An older list may still have them as a guest's, when their user has long deleted them.
  if (taken.length > 0) servedOf('').note(taken.map(([, name, version]) => [name, deletedHere(version)]))
  for (const key of removed) known.delete(String(key))
  for (const [key] of added) known.set(String(key), key)
}

/** Writes the newest charts, and all that the database lacks. */
function storeNear(list: readonly SyncRecord[]): boolean {
  const left = others.filter(({ owner, record }) => !hasRow(owner, record))
  let length = 0
  const near = list.filter((record, i) => {
    if (i > 0 && length <= room) length += textOf(record).length
    return length <= room || !hasRow(user, record)
  })
  if (writeStorage(chartListKey, textOfAll(near, left))) return true
  // What is stored stays, and the newest goes in as long as there is room for it.
  const own = readEntries(localStorage.getItem(chartListKey)).filter(({ owner }) => owner === user || owner === '')
  const stored = new Map(own.map(({ record }) => [record.name, record]))
  const part = [...list.slice(0, 1), ...list.slice(1).flatMap(({ name }) => stored.get(name) ?? [])]
  return writePart(chartListKey, textOfAll(part, left))
}

/** The text grows chart by chart: a list of texts, joined in the end, would copy a million letters once more. */
function textOfAll(list: readonly SyncRecord[], left: readonly Entry[]): string {
  let text = ''
  for (const { owner, record } of [...list.map((record) => ({ owner: user, record })), ...left]) {
    text += `${text && ','}{"owner":${JSON.stringify(owner)},${textOf(record).slice(1)}`
  }
  return `[${text}]`
}
