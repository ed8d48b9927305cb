/**
 * Remembers which saved charts haven't arrived at the server yet. Its list lacks such a chart just as one that was deleted on
 * another device, but this one must stay. The chart store notes it around each upload.
 */
import { readStorage, writeStorage } from '../storage'

const key = 'unsentCharts'

/** Each is a chart of one user: the next one who signs in must not get it. */
const entryOf = (uid: unknown, name: string) => `${uid} ${name}`

function entries(): unknown[] {
  const stored = readStorage(key)
  return Array.isArray(stored) ? stored : []
}

export const isUnsent = (uid: unknown, name: string): boolean => entries().includes(entryOf(uid, name))

export function noteUnsent(uid: unknown, names: readonly string[], isWaiting: boolean): void {
  const known = entries()
  const given = names.map((name) => entryOf(uid, name))
  if (given.every((entry) => known.includes(entry) === isWaiting)) return
  const others = known.filter((entry) => !given.includes(String(entry)))
  writeStorage(key, isWaiting ? [...others, ...given] : others)
}
