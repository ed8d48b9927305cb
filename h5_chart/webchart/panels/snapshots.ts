/**
 * Whole copies of what is on the charts, in the browser's database, to step back and forth through. Undo works with the
 * operation log; this store is for callers who want the state itself.
 */
import { answerTo, endOf, tableIn } from '../../database'
import { webChart_ChangePanelSize } from '../axes/viewport'
import { tryNeedMoreFutureTradingTimeInXAaxis } from '../bars/futureSlots'
import { tellApp } from '../history/changeHook'
import { webChartUnselectedAll } from '../objects/selection'
import { atRest } from '../objects/transientState'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray, indexDataMap, objSelAssistMap, panelPointsMap, webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { page } from '../vocabulary/page'
import { webChart_CreatePanelParam } from './boxes'

/** Not in a snapshot: the page's elements, and what follows from the newest bars, which go on meanwhile. */
const liveFields = [
  'canvasWrap',
  'offscreenCanvas',
  'parentBoxCoverCanvas',
  'idx0_timestamp',
  'new_data_count',
  'x_stand_idx0',
  'x_stand_array',
  '_newPrice_obj',
] as const satisfies readonly (keyof _PanelParam)[]
type SavedPanel = Omit<_PanelParam, (typeof liveFields)[number] | 'child'> & { child: string[] }

interface Snapshot {
  eventType?: string
  webChartPanelArray: SavedPanel[]
  _drawObjArray: DrawObj[]
  indexDataMap: typeof indexDataMap
  objSelAssistMap: typeof objSelAssistMap
  panelPointsMap?: typeof panelPointsMap
}

const openTable = tableIn('_webchart_un_re_snapshotData_name_', 's_table', { keyPath: 'id' })
const recordKey = 'w_s_d'

class WebchartSnapshot {
  readonly maxHistory = 100
  /** Place of the snapshot in force among those that are stored. */
  snapshotIndex = 0
  snapshotData_length = 0
  /** Bars are left out unless this is set: they are most of the data, and the server has them. */
  saveStocksDataStatus = false
  /** One operation at a time: what is asked for meanwhile is dropped. */
  forbidHandleStatus = false

  /** Starts afresh from what is on the charts now; comes before everything else. */
  reset(): Promise<void> {
    return this.#exclusively(() => this.#write([this.#current()], 0))
  }

  add(eventType?: string): Promise<void> {
    return this.#exclusively(async (stored) => {
      const snapshots = [...stored.slice(0, this.snapshotIndex + 1), { eventType, ...this.#current() }]
      const kept = snapshots.slice(-this.maxHistory)
      await this.#write(kept, kept.length - 1)
      tellApp()
    })
  }

  undo(): Promise<void> {
    return this.#exclusively((stored) => {
      if (this.snapshotIndex > 0) this.#show(stored, this.snapshotIndex - 1)
    })
  }

  redo(): Promise<void> {
    return this.#exclusively((stored) => {
      if (stored.length > 0) this.#show(stored, Math.min(this.snapshotIndex + 1, stored.length - 1))
    })
  }

  async #exclusively(work: (stored: readonly Snapshot[]) => void | Promise<void>): Promise<void> {
    if (this.forbidHandleStatus) return
    this.forbidHandleStatus = true
    try {
      const table = await openTable('readonly')
      const record: { snapshotData: Snapshot[] } | undefined = await answerTo(table.get(recordKey))
      await work(record?.snapshotData ?? [])
    } catch (error) {
      console.error(error)
    } finally {
      this.forbidHandleStatus = false
    }
  }

  async #write(snapshotData: readonly Snapshot[], index: number): Promise<void> {
    const table = await openTable('readwrite')
    table.put({ id: recordKey, snapshotData })
    await endOf(table.transaction)
    this.#report(index, snapshotData.length)
  }

  #report(index: number, length: number): void {
    this.snapshotIndex = index
    this.snapshotData_length = length
    page.webchart_setUndoRedoStatus?.(index, length)
  }

  #current(): Snapshot {
    const panels = webChartPanelArray.map((panel) => ({
      ...panel,
      ...Object.fromEntries(liveFields.map((field) => [field, undefined])),
      child: panel.child.map(({ name }) => name),
    }))
    const state = {
      webChartPanelArray: panels,
      _drawObjArray: _drawObjArray.map(atRest),
      indexDataMap,
      objSelAssistMap,
    }
    return JSON.parse(JSON.stringify(this.saveStocksDataStatus ? { ...state, panelPointsMap } : state))
  }

  #show(stored: readonly Snapshot[], index: number): void {
    this.#report(index, stored.length)
    const snapshot = stored[index]
    _drawObjArray.splice(0, _drawObjArray.length, ...snapshot._drawObjArray)
    replaceEntries(indexDataMap, snapshot.indexDataMap)
    replaceEntries(objSelAssistMap, snapshot.objSelAssistMap)
    showPanels(snapshot.webChartPanelArray)
    if (snapshot.panelPointsMap) {
      replaceEntries(panelPointsMap, snapshot.panelPointsMap)
      for (const panel of webChartPanelArray) tryNeedMoreFutureTradingTimeInXAaxis(panel, true)
    }
    webChartUnselectedAll()
    webChart_refresh_now()
    page.webchart_resize_setPannelListLine?.()
    tellApp()
  }
}

function replaceEntries<Value>(map: Record<string, Value>, entries: Readonly<Record<string, Value>>): void {
  for (const name of Object.keys(map)) delete map[name]
  Object.assign(map, entries)
}

/** The view stays where the user has scrolled it. */
function showPanels(saved: readonly SavedPanel[]): void {
  const before = [...webChartPanelArray]
  const panels = saved.map(({ child, ...fields }) => {
    const { name, panel_type, belong } = fields
    const panel = webChart_GetPanelParamByName(name) ?? webChart_CreatePanelParam(name, { panel_type, belong })
    const { xOffset, xOffset_prev } = webChart_GetMainPanelByPanel(panel) ?? panel
    return Object.assign(panel, fields, { xOffset, xOffset_prev })
  })
  webChartPanelArray.splice(0, webChartPanelArray.length, ...panels)
  for (const panel of before) if (!panels.includes(panel)) panel.canvasWrap.remove()
  for (const [i, panel] of panels.entries()) {
    panel.child = saved[i].child.flatMap((name) => webChart_GetPanelParamByName(name) ?? [])
    webChart_ChangePanelSize(panel, panel.relativeX, panel.relativeY, panel.width, panel.height)
  }
}

export const instance = new WebchartSnapshot()
export const webchartSnapshotReset = (): Promise<void> => instance.reset()
export const webChartUndo = (): Promise<void> => instance.undo()
export const webChartRedo = (): Promise<void> => instance.redo()
