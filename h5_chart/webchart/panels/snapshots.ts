/**
 * Saves complete states of all charts in the browser's database, and restores them. Only hosts use this module: the
 * page's undo and redo buttons use the log in `history/`.
 */
import { completionOf, createTableOpener, resultOf } from '../../database'
import { webChart_ChangePanelSize } from '../axes/viewport'
import { tryNeedMoreFutureTradingTimeInXAaxis } from '../bars/futureSlots'
import { reportChange } from '../history/changeHook'
import { webChartUnselectedAll } from '../objects/selection'
import { savedCopy } from '../objects/transientState'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray, indexDataMap, objSelAssistMap, panelPointsMap, webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { page } from '../vocabulary/page'
import { webChart_CreatePanelParam } from './boxes'

/**
 * Fields that snapshots don't contain: elements of the page, and data about the newest bars, which would be outdated
 * when a snapshot is restored.
 */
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

const openTable = createTableOpener('_webchart_un_re_snapshotData_name_', 's_table', { keyPath: 'id' })
const recordKey = 'w_s_d'

class WebchartSnapshot {
  readonly maxHistory = 100
  /** Index of the current snapshot among the stored ones. */
  snapshotIndex = 0
  snapshotData_length = 0
  /** Whether snapshots contain the bars. By default, they don't: bars are most of the data, and the server has them. */
  saveStocksDataStatus = false
  /** Whether an operation is running. Other operations are ignored meanwhile. */
  forbidHandleStatus = false

  /** Deletes all snapshots, and saves the current state as the first one. Call before all other methods. */
  reset(): Promise<void> {
    return this.#runExclusively(() => this.#write([this.#createSnapshot()], 0))
  }

  /** Saves the current state as the newest snapshot. Snapshots that were undone are deleted. */
  add(eventType?: string): Promise<void> {
    return this.#runExclusively(async (previousSnapshots) => {
      const remainingSnapshots = previousSnapshots.slice(0, this.snapshotIndex + 1)
      const snapshots = [...remainingSnapshots, { eventType, ...this.#createSnapshot() }]
      const newestSnapshots = snapshots.slice(-this.maxHistory)
      await this.#write(newestSnapshots, newestSnapshots.length - 1)
      reportChange()
    })
  }

  undo(): Promise<void> {
    return this.#runExclusively((snapshots) => {
      if (this.snapshotIndex > 0) this.#restore(snapshots, this.snapshotIndex - 1)
    })
  }

  redo(): Promise<void> {
    return this.#runExclusively((snapshots) => {
      if (snapshots.length > 0) this.#restore(snapshots, Math.min(this.snapshotIndex + 1, snapshots.length - 1))
    })
  }

  /** Runs an operation with the stored snapshots, unless another operation is running. */
  async #runExclusively(operation: (snapshots: readonly Snapshot[]) => void | Promise<void>): Promise<void> {
    if (this.forbidHandleStatus) return
    this.forbidHandleStatus = true
    try {
      const table = await openTable('readonly')
      const record: { snapshotData: Snapshot[] } | undefined = await resultOf(table.get(recordKey))
      await operation(record?.snapshotData ?? [])
    } catch (error) {
      console.error(error)
    } finally {
      this.forbidHandleStatus = false
    }
  }

  async #write(snapshotData: readonly Snapshot[], index: number): Promise<void> {
    const table = await openTable('readwrite')
    table.put({ id: recordKey, snapshotData })
    await completionOf(table.transaction)
    this.#setPosition(index, snapshotData.length)
  }

  #setPosition(index: number, length: number): void {
    this.snapshotIndex = index
    this.snapshotData_length = length
    page.webchart_setUndoRedoStatus?.(index, length)
  }

  #createSnapshot(): Snapshot {
    const state = {
      webChartPanelArray: webChartPanelArray.map(toSavedPanel),
      _drawObjArray: _drawObjArray.map(savedCopy),
      indexDataMap,
      objSelAssistMap,
    }
    return JSON.parse(JSON.stringify(this.saveStocksDataStatus ? { ...state, panelPointsMap } : state))
  }

  #restore(snapshots: readonly Snapshot[], index: number): void {
    this.#setPosition(index, snapshots.length)
    const snapshot = snapshots[index]
    _drawObjArray.splice(0, _drawObjArray.length, ...snapshot._drawObjArray)
    replaceEntries(indexDataMap, snapshot.indexDataMap)
    replaceEntries(objSelAssistMap, snapshot.objSelAssistMap)
    restorePanels(snapshot.webChartPanelArray)
    if (snapshot.panelPointsMap) {
      replaceEntries(panelPointsMap, snapshot.panelPointsMap)
      for (const panel of webChartPanelArray) tryNeedMoreFutureTradingTimeInXAaxis(panel, true)
    }
    webChartUnselectedAll()
    webChart_refresh_now()
    page.webchart_resize_setPannelListLine?.()
    reportChange()
  }
}

/** Returns the fields of a panel for a snapshot, with the names of its sub-panels instead of their records. */
function toSavedPanel(panel: _PanelParam): SavedPanel {
  const savedPanel = { ...panel, child: panel.child.map(({ name }) => name) }
  for (const field of liveFields) Reflect.deleteProperty(savedPanel, field)
  return savedPanel
}

function replaceEntries<Value>(map: Record<string, Value>, entries: Readonly<Record<string, Value>>): void {
  for (const name of Object.keys(map)) delete map[name]
  Object.assign(map, entries)
}

/** Restores the panels, but not their scroll position. */
function restorePanels(savedPanels: readonly SavedPanel[]): void {
  const previousPanels = [...webChartPanelArray]
  const panels = savedPanels.map(restorePanel)
  webChartPanelArray.splice(0, webChartPanelArray.length, ...panels)
  for (const panel of previousPanels) if (!panels.includes(panel)) panel.canvasWrap.remove()
  for (const [i, panel] of panels.entries()) {
    panel.child = savedPanels[i].child.flatMap((name) => webChart_GetPanelParamByName(name) ?? [])
    webChart_ChangePanelSize(panel, panel.relativeX, panel.relativeY, panel.width, panel.height)
  }
}

/** Writes the saved fields of a panel, except its sub-panels. Creates the panel if it doesn't exist any more. */
function restorePanel({ child, ...savedFields }: SavedPanel): _PanelParam {
  const { name, panel_type, belong } = savedFields
  const panel = webChart_GetPanelParamByName(name) ?? webChart_CreatePanelParam(name, { panel_type, belong })
  // All panels of a chart have the scroll position of the main panel.
  const { xOffset, xOffset_prev } = webChart_GetMainPanelByPanel(panel) ?? panel
  return Object.assign(panel, savedFields, { xOffset, xOffset_prev })
}

export const instance = new WebchartSnapshot()
export const webchartSnapshotReset = (): Promise<void> => instance.reset()
export const webChartUndo = (): Promise<void> => instance.undo()
export const webChartRedo = (): Promise<void> => instance.redo()
