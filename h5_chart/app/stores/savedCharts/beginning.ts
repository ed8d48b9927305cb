/**
 * A chart may be begun before it is known that its user has one for the same symbol. What was drawn meanwhile goes along to
 * that one.
 */
import type { DrawObj } from '../../../webchart/engine'
import type { SyncRecord } from '../../records'
import { changedChart, laterThan, objectsOf, symbolFields, symbolIn } from './changeTimes'

/** Objects know their panels by name. Those below the main panel keep theirs. */
export function onPanel(drawList: readonly DrawObj[], panelName: string, before: string | undefined): DrawObj[] {
  const rename = (name: string) => (name === before ? panelName : name)
  return drawList.map((obj) => ({
    ...obj,
    belong: rename(obj.belong ?? panelName),
    draw_where: rename(obj.draw_where),
    y_control: rename(obj.y_control),
  }))
}

/** A chart that was taken over for the symbol goes back to its own. */
export function withDrawingsOf(
  { name, before }: { readonly name: string; readonly before?: SyncRecord },
  target: SyncRecord,
  list: readonly SyncRecord[],
): SyncRecord[] {
  const begun = list.find((record) => record.name === name)
  const known = before ? objectsOf(before) : new Map()
  const drawn = begun ? [...objectsOf(begun).values()].filter((obj) => !known.has(obj.name)) : []
  const next = (record: SyncRecord, changes: Partial<SyncRecord>, names: readonly string[]) =>
    changedChart(record, { ...record, ...changes, updateTime: laterThan(record) }, names)
  const names = drawn.map((obj) => obj.name)

  const withDrawn = { drawList: [...objectsOf(target).values(), ...onPanel(drawn, target.name, name)] }
  return list.flatMap((record) => {
    if (record === target && drawn.length > 0) return next(target, withDrawn, names)
    if (record !== begun) return record
    return before ? next(begun, backOf(begun, before), [...names, ...symbolFields]) : []
  })
}

const backOf = (begun: SyncRecord, before: SyncRecord): Partial<SyncRecord> => ({
  panelInfo: { ...begun.panelInfo, ...symbolIn(before) },
  drawList: begun.drawList.filter((obj) => objectsOf(before).has(obj.name)),
})
