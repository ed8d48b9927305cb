/**
 * What a user has changed on a chart: all that looks different from when it came, or was last saved. So nobody has to tell what
 * was done to it, nor to think of undo.
 */
import { inPageColours, isSameObject, viewFields } from '../../../webchart/engine'
import type { SyncRecord } from '../../records'
import { objectsOf, panelField } from './changeTimes'

export type Look = Pick<SyncRecord, 'panelInfo' | 'drawList'>

const isSame = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b)

export function changedThings(before: Look, now: Look): string[] {
  return [...changedObjects(before, now), ...changedSettings(before, now).map(panelField)]
}

function changedObjects(before: Look, now: Look): string[] {
  const [old, objects] = [objectsOf(before), objectsOf(now)]
  const gone = [...old.keys()].filter((name) => !objects.has(name))
  const changed = [...objects].filter(([name, obj]) => {
    const one = old.get(name)
    return one !== obj && !(one && isSameObject(one, obj))
  })
  return [...gone, ...changed.map(([name]) => name)]
}

/** Each device has a view of its own; the symbol is compared by its id. */
const leftOut: readonly string[] = [...viewFields, 'stock', 'changeTimes']

function changedSettings(before: Look, now: Look): string[] {
  // The page's colours, and its dark mode, change without the chart's user.
  const [old, settings] = [before, now].map(({ panelInfo }): Record<string, unknown> => inPageColours(panelInfo))
  const fields = Object.keys({ ...old, ...settings }).filter(
    (field) => !leftOut.includes(field) && !isSame(old[field], settings[field]),
  )
  if (before.panelInfo.stock?.symbolId === now.panelInfo.stock?.symbolId) return fields
  // A price adjustment ends with its symbol.
  return ['stock', ...fields.filter((field) => field !== 'adjustment')]
}
