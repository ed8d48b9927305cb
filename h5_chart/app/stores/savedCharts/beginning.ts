/**
 * In full screen a symbol has one chart. Another may be begun before that one is known: its record says so on this device, and what
 * was drawn goes along as soon as the user's own comes.
 */
import type { DrawObj } from '../../../webchart/engine'
import type { SyncRecord } from '../../records'
import { isSetting, nextVersion, objectsOf, timesOf } from './changeTimes'

/** The oldest chart that was left with this symbol, or else one on which something was drawn for it. */
export function ownChartFor(symbolId: string | undefined, list: readonly SyncRecord[]): SyncRecord | undefined {
  const hasDrawings = ({ drawList }: SyncRecord) =>
    Array.isArray(drawList) && drawList.some((obj) => obj?.symbolId === symbolId)
  const oldestFirst = [...list].reverse()
  return oldestFirst.find(({ panelInfo }) => panelInfo.stock?.symbolId === symbolId) ?? oldestFirst.find(hasDrawings)
}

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

/** What was drawn on a chart that was begun goes along to the user's own one, and so does a deletion of what came there before. */
export function withDrawingsOf(begun: SyncRecord, own: SyncRecord): SyncRecord {
  const drawn = objectsOf(begun)
  const changed = new Set([...drawn.keys(), ...timesOf(begun).things.keys()].filter((name) => !isSetting(name)))
  const there = [...objectsOf(own).values()]
  const left = there.filter(({ name }) => !changed.has(name))
  if (drawn.size === 0 && left.length === there.length) return own
  const drawList = [...left, ...onPanel([...drawn.values()], own.name, begun.name)]
  return nextVersion(own, { drawList }, [...changed])
}
