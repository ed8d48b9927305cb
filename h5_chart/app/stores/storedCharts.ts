/**
 * The saved charts on this device. All are one entry of the local storage, and a few dozen charts full of drawings fill it:
 * then what is stored stays, and a new change goes in as long as there is room for it.
 */
import type { SyncRecord } from '../records'
import { isPlainRecord, readStorage, writeStorage } from '../storage'

const key = 'localChartList'

/** A saved chart never changes: another one takes its place. So each is written out once, and a save only what is new. */
const texts = new WeakMap<SyncRecord, string>()

function textOf(record: SyncRecord): string {
  const text = texts.get(record) ?? JSON.stringify(record)
  texts.set(record, text)
  return text
}

const write = (list: readonly SyncRecord[]): boolean => writeStorage(key, `[${list.map(textOf).join()}]`)

/** The charts of a list that can be shown: other devices and older versions have written to it, too. */
export const readableCharts = (list: unknown): SyncRecord[] =>
  Array.isArray(list) ? list.filter((record) => isPlainRecord(record) && isPlainRecord(record.panelInfo)) : []

export const readStoredCharts = (): SyncRecord[] => readableCharts(readStorage(key))

/** Newest first. False when there was no room for the newest. */
export function storeCharts(list: readonly SyncRecord[]): boolean {
  if (write(list)) return true
  const stored = new Map(readStoredCharts().map((record) => [record.name, record]))
  const [newest, ...others] = list
  return write([newest, ...others.flatMap(({ name }) => stored.get(name) ?? [])])
}
