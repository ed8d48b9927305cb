/**
 * In full screen a symbol has one chart. Another may be begun before that one is known: its record says so on this device, and what
 * was drawn goes along as soon as the user's own comes.
 */
import type { DrawObj } from '../../../webchart/engine'
import type { SyncRecord } from '../../records'
import { isSetting, nextVersion, objectsOf, symbolIn, symbolOf, timesOf } from './changeTimes'

export const hasDrawingsFor = (symbolId: string | undefined, record: SyncRecord): boolean =>
  symbolId !== undefined && [...objectsOf(record).values()].some((obj) => obj.symbolId === symbolId)

/** The chart with what was drawn for a symbol. One that was only left with it comes last; of several the oldest counts. */
export function ownChartFor(symbolId: string | undefined, list: readonly SyncRecord[]): SyncRecord | undefined {
  const oldestFirst = [...list].reverse()
  const drawn = oldestFirst.filter((record) => hasDrawingsFor(symbolId, record))
  const isOf = (record: SyncRecord) => symbolOf(record) === symbolId
  return drawn.find(isOf) ?? drawn[0] ?? oldestFirst.find(isOf)
}

/** The symbol for which its lines were drawn, though a chart may since have been left with another one. */
export function symbolOfLines(record: SyncRecord): string | undefined {
  const left = symbolOf(record)
  const drawn = [...objectsOf(record).values()].flatMap(({ symbolId }) => symbolId || [])
  return drawn.length === 0 || drawn.includes(left ?? '') ? left : drawn[0]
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

/**
 * What was drawn on a chart that was begun goes along to the user's own one, which becomes one of its symbol, and so does a
 * deletion of what came there before. A symbol that its user has only glanced at stays behind.
 */
export function withDrawingsOf(begun: SyncRecord, own: SyncRecord): SyncRecord {
  const drawn = objectsOf(begun)
  const changed = new Set([...drawn.keys(), ...timesOf(begun).things.keys()].filter((name) => !isSetting(name)))
  const there = [...objectsOf(own).values()]
  const left = there.filter(({ name }) => !changed.has(name))
  if (drawn.size === 0 && left.length === there.length) return own
  const drawList = [...left, ...onPanel([...drawn.values()], own.name, begun.name)]
  const isOther = symbolOf(begun) === begun.begun && symbolOf(begun) !== symbolOf(own)
  const panelInfo = isOther ? { ...own.panelInfo, ...symbolIn(begun) } : own.panelInfo
  return nextVersion(own, { drawList, panelInfo }, [...changed])
}
