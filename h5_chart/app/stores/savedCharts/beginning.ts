/**
 * A chart may be begun before it is known that its user has one for the same symbol. What was drawn meanwhile goes along to
 * that one.
 */
import { type Ref, shallowRef } from 'vue'
import { type DrawObj, webChart_GetPanelParamByName } from '../../../webchart/engine'
import type { SyncRecord } from '../../records'
import { changedChart, laterThan, objectsOf, symbolFields, symbolIn } from './changeTimes'

/** The oldest chart that was left with this symbol, or else one on which something was drawn for it. */
export function ownChartFor(symbolId: string | undefined, list: readonly SyncRecord[]): SyncRecord | undefined {
  const hasDrawings = ({ drawList }: SyncRecord) =>
    Array.isArray(drawList) && drawList.some((obj) => obj?.symbolId === symbolId)
  const oldestFirst = [...list].reverse()
  return oldestFirst.find(({ panelInfo }) => panelInfo.stock?.symbolId === symbolId) ?? oldestFirst.find(hasDrawings)
}

interface BegunChart {
  readonly name: string
  readonly symbolId?: string
  /** How a chart was that had to be taken over. */
  readonly before?: SyncRecord
}

/** The charts that were begun as the first for their symbol, or by a guest, and haven't come to the server yet. */
export function useBegunCharts(panelList: Readonly<Ref<readonly SyncRecord[]>>) {
  const begunCharts = shallowRef<readonly BegunChart[]>([])
  const isBegun = ({ name }: Pick<SyncRecord, 'name'>) => begunCharts.value.some((begun) => begun.name === name)

  return {
    begunCharts,
    /** Of those before it, one on which nothing was drawn is gone. */
    noteBegun(begun: BegunChart): void {
      const left = panelList.value.filter(({ name }) => name !== begun.name)
      begunCharts.value = [
        ...begunCharts.value.filter(({ name }) => left.some((record) => record.name === name)),
        begun,
      ]
    },
    forgetBegun(names: readonly string[]): void {
      begunCharts.value = begunCharts.value.filter(({ name }) => !names.includes(name))
    },
    /** The chart that the user has for its symbol, unless it has gone on to another one. */
    ownInsteadOf({ name, symbolId }: BegunChart): SyncRecord | undefined {
      const begun =
        webChart_GetPanelParamByName(name) ?? panelList.value.find((record) => record.name === name)?.panelInfo
      if (begun?.stock?.symbolId !== symbolId) return undefined
      return ownChartFor(
        symbolId,
        panelList.value.filter((record) => !isBegun(record)),
      )
    },
  }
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

/** A chart that was taken over for the symbol goes back to its own. */
export function withDrawingsOf(
  { name, before }: BegunChart,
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
