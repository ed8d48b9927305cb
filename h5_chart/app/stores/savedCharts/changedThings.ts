/** What differs between two versions of a chart, for changes of which nobody has told what they were. */
import { isSameObject, panelField, viewFields } from '../../../webchart/engine'
import type { SyncRecord } from '../../records'
import { omitKeys } from '../../storage'
import { objectsOf, ofSymbol } from './changeTimes'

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
