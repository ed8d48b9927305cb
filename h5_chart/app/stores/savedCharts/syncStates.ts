/**
 * Stores the sync state of each chart: the last version that this device and the server both had, or the version that
 * was deleted. Each user has their own sync states. Those of a guest only contain deletions.
 */
import type { SyncRecord } from '../../records'
import { isPlainRecord, parseStoredText, readText, writeStorage } from '../../storage'
import { hasChangedSince, versionId } from './changeTimes'

export interface SyncState {
  /** The `updateTime` of the last synced version, or of the deleted version. */
  readonly updateTime: number
  readonly isDeleted?: boolean
  /** The `versionId` of the version that was deleted on this device. */
  readonly deletedHere?: number
}

/**
 * The sync state of a chart that must be uploaded, although the server may already have a version of it. `updateTime`
 * is the earliest possible time, so the whole content of the chart counts as not uploaded.
 */
export const unsyncedState: SyncState = { updateTime: 1 }

export type SyncStatesByName = Readonly<Record<string, SyncState>>

/**
 * Maximum number of deleted charts to remember. Older deletions can be forgotten, because this device no longer
 * has copies of these charts.
 */
const maxDeletedCharts = 100

export type SyncStates = ReturnType<typeof createSyncStates>

/** Creates the functions that read and change the sync states of a user. */
export function createSyncStates(readStates: () => SyncStatesByName, writeStates: (states: SyncStatesByName) => void) {
  function update(changes: Iterable<readonly [name: string, state: SyncState]>): void {
    const states = new Map(Object.entries(readStates()))
    for (const [name, state] of changes) states.set(name, state)
    const deletedStates = [...states].filter(([, { isDeleted }]) => isDeleted)
    deletedStates.sort(([, a], [, b]) => b.updateTime - a.updateTime)
    for (const [name] of deletedStates.slice(maxDeletedCharts)) states.delete(name)
    writeStates(Object.fromEntries(states))
  }
  return {
    readAll: readStates,
    /**
     * Returns the `updateTime` of the last synced version, or that of `unsyncedState`. Undefined if the server never
     * had the chart, or if the chart was deleted.
     */
    syncedTime(name: string): number | undefined {
      const state = readStates()[name]
      return state && !state.isDeleted ? state.updateTime : undefined
    },
    update,
    /** Marks exactly this version as deleted on this device. */
    markVersionDeleted: (record: SyncRecord) => update([[record.name, deletedState(versionId(record))]]),
    /**
     * Marks a chart as deleted on this or another device. `updateTime` is that of the deleted version: later changes of
     * the chart weren't deleted.
     */
    markDeletedUpTo(name: string, updateTime: number): void {
      const state = readStates()[name]
      update([[name, { ...state, updateTime: Math.min(state?.updateTime ?? 1, updateTime), isDeleted: true }]])
    },
    /**
     * Whether exactly this version was deleted on this device. False for a chart that is only missing on the server.
     */
    isVersionDeletedHere(record: SyncRecord): boolean {
      const { deletedHere: deletedVersion } = readStates()[record.name] ?? {}
      return deletedVersion !== undefined && deletedVersion === versionId(record)
    },
    /**
     * Whether a chart was deleted. If this device still has a `localCopy` that the user has changed since,
     * the chart isn't deleted.
     */
    isDeleted(name: string, localCopy?: SyncRecord): boolean {
      const state = readStates()[name]
      return Boolean(state?.isDeleted) && !(localCopy && hasChangedSince(localCopy, state.updateTime))
    },
  }
}

/** Returns the sync state of a version that was deleted on this device. */
export const deletedState = (deletedVersion: number): SyncState => ({
  updateTime: Math.floor(deletedVersion),
  isDeleted: true,
  deletedHere: deletedVersion,
})

const keyPrefix = 'serverCharts '

/**
 * The text that was parsed last, and its sync states. Cached, because the same text is read hundreds of times when the
 * page opens with many charts.
 */
let lastParsed: { readonly text: string; readonly states: SyncStatesByName } = { text: '', states: {} }

function parseStates(text: string): SyncStatesByName {
  if (text === lastParsed.text) return lastParsed.states
  const entries = Object.entries(Object(parseStoredText(text))).filter(([, state]) => isPlainRecord(state))
  lastParsed = { text, states: Object.fromEntries(entries) as SyncStatesByName }
  return lastParsed.states
}

/**
 * Returns the sync states of a user. They are read from the storage each time, because another page of the
 * app may have changed them.
 */
export const syncStatesOf = (uid: unknown): SyncStates =>
  createSyncStates(
    () => parseStates(readText(`${keyPrefix}${uid}`) ?? ''),
    (states) => writeStorage(`${keyPrefix}${uid}`, states),
  )
