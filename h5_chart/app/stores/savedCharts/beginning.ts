/**
 * A chart may be begun before it is known that its user has one for the same symbol. Its record says so on this device, until it
 * has come to the server, or what was drawn has gone along to the user's own chart.
 */
import { computed, type Ref, shallowRef } from 'vue'
import { type DrawObj, webChart_GetPanelParamByName } from '../../../webchart/engine'
import type { Beginning, SyncRecord } from '../../records'
import { changedChart, laterThan, objectsOf, symbolFields, symbolIn } from './changeTimes'

/** The oldest chart that was left with this symbol, or else one on which something was drawn for it. */
export function ownChartFor(symbolId: string | undefined, list: readonly SyncRecord[]): SyncRecord | undefined {
  const hasDrawings = ({ drawList }: SyncRecord) =>
    Array.isArray(drawList) && drawList.some((obj) => obj?.symbolId === symbolId)
  const oldestFirst = [...list].reverse()
  return oldestFirst.find(({ panelInfo }) => panelInfo.stock?.symbolId === symbolId) ?? oldestFirst.find(hasDrawings)
}

/** A saved chart that is taken over for another symbol: it may have to go back to its own. */
export const takenOver = (record: SyncRecord, symbolId: string): Beginning => ({
  symbolId,
  before: { symbol: symbolIn(record), objects: [...objectsOf(record).keys()] },
})

export function withoutBeginning({ begun, ...record }: SyncRecord): SyncRecord {
  return record
}

interface BegunChart extends Beginning {
  readonly name: string
}

export function useBeginnings(panelList: Readonly<Ref<readonly SyncRecord[]>>) {
  /** That the chart on show was begun, until it is saved. */
  const unsavedBeginning = shallowRef<BegunChart>()
  const begunCharts = computed((): readonly BegunChart[] => {
    const saved = panelList.value.flatMap(({ name, begun }) => (begun ? [{ name, ...begun }] : []))
    return unsavedBeginning.value ? [...saved, unsavedBeginning.value] : saved
  })
  const isBegun = (name: string) => begunCharts.value.some((begun) => begun.name === name)

  /** The user's own chart for the symbol of one that was begun, unless that has gone on to another symbol. */
  function ownInsteadOf({ name, symbolId }: BegunChart): SyncRecord | undefined {
    const begun =
      webChart_GetPanelParamByName(name) ?? panelList.value.find((record) => record.name === name)?.panelInfo
    const others = panelList.value.filter((record) => !isBegun(record.name))
    return begun?.stock?.symbolId === symbolId ? ownChartFor(symbolId, others) : undefined
  }
  return { unsavedBeginning, begunCharts, ownInsteadOf }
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
 * What was drawn on a chart that was begun goes along to the user's own one. A chart that was taken over goes back to its symbol;
 * any other is left out.
 */
export function withDrawingsOf(begun: SyncRecord, own: SyncRecord, list: readonly SyncRecord[]): SyncRecord[] {
  const before = begun.begun?.before
  const isDrawn = ({ name }: DrawObj) => !before?.objects.includes(name)
  const drawn = [...objectsOf(begun).values()].filter(isDrawn)
  const names = drawn.map(({ name }) => name)
  const next = (record: SyncRecord, changes: Partial<SyncRecord>, things: readonly string[]) =>
    changedChart(record, { ...record, ...changes, updateTime: laterThan(record) }, things)
  const there = [...objectsOf(own).values()].filter(({ name }) => !names.includes(name))

  return list.flatMap((record) => {
    if (record === own && drawn.length > 0) {
      return next(own, { drawList: [...there, ...onPanel(drawn, own.name, begun.name)] }, names)
    }
    if (record !== begun) return record
    if (!before) return []
    const panelInfo = { ...begun.panelInfo, ...before.symbol }
    const drawList = begun.drawList.filter((obj) => !isDrawn(obj))
    return next(withoutBeginning(begun), { panelInfo, drawList }, [...names, ...symbolFields])
  })
}
