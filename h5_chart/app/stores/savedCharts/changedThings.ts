/** What differs between two versions of a chart. */
import { isPanelField, isSameObject, panelField, viewFields } from '../../../webchart/engine'
import type { SyncRecord } from '../../records'
import { omitKeys } from '../../storage'
import { objectsOf, ofSymbol } from './changeTimes'

const isSame = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b)

/** Of what a user has touched, all that isn't just as it was: a line may be undone at once, and a switch turned back. */
export function stillChanged(touched: readonly string[], before: SyncRecord | undefined, now: SyncRecord): string[] {
  const [old, objects] = [before ? objectsOf(before) : new Map(), objectsOf(now)]
  const settingOf = (name: string, record: SyncRecord) => Reflect.get(record.panelInfo, name.split('.')[1])
  return touched.filter((name) => {
    if (isPanelField(name)) return !(before && isSame(settingOf(name, before), settingOf(name, now)))
    const [one, other] = [old.get(name), objects.get(name)]
    // An older version may lack a field that its user has set now.
    return one && other ? !(isSameObject(one, other) && isSame(Object.keys(one), Object.keys(other))) : one !== other
  })
}

/** For changes of which nobody has told what they were. */
export function changedThings(before: SyncRecord | undefined, now: SyncRecord): string[] {
  const [old, objects] = [before ? objectsOf(before) : new Map(), objectsOf(now)]
  const names = [...new Set([...old.keys(), ...objects.keys()])].filter((name) => {
    const [one, other] = [old.get(name), objects.get(name)]
    return !(one && other && isSameObject(one, other))
  })
  // The page may show another symbol on a chart than the one that it was left with: whoever changes that tells of it.
  const settings = omitKeys(now.panelInfo, [...ofSymbol, ...viewFields, 'changeTimes'])
  const settingsBefore: Record<string, unknown> = before?.panelInfo ?? {}
  const fields = Object.keys(settings).filter(
    (field) => JSON.stringify(settings[field]) !== JSON.stringify(settingsBefore[field]),
  )
  return [...names, ...fields.map((field) => panelField(field as Parameters<typeof panelField>[0]))]
}
