/**
 * Undo and redo. Each chart has a log of the user's operations, in memory only. Code that performs an operation records
 * it with `set`. The module that owns an operation type registers its undo and redo in `methods`.
 */
import { webChartUnselectedAll } from '../objects/selection'
import { webChartRefreshPanelAndChild } from '../render/frameLoop'
import { createNameMap } from '../state/engine'
import { mainPanelNameOf, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { services } from '../state/services'
import { webChart_msgType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { reportChange, reportChangeSoon } from './changeHook'
import type { HistoryChanges, HistoryKind, HistoryMethods, PeriodListChange, WebChartHistoryEntry } from './entries'
import { estimateMemorySize } from './memorySize'

export * from './differences'
export * from './entries'
export { estimateMemorySize }

interface WebChartHistoryLog {
  /** The entries, oldest first. */
  h: WebChartHistoryEntry[]
  /** Index of the newest entry that isn't undone, or -1 if all are. */
  step: number
}

const maxEntries = 100

/** `entryOffset` is the position of the entry to undo or redo, relative to the log's `step`. */
const directions = {
  undo: { entryOffset: 0, stepChange: -1, label: '撤销', noLog: '不存在撤销', noEntry: '已经是最旧的记录了' },
  redo: { entryOffset: 1, stepChange: 1, label: '重做', noLog: '不存在重做', noEntry: '已经是最新的了' },
} as const

class WebChartHistoryGenerator {
  /**
   * Undo logs by the name of the main panel. A log is kept when its panel is deleted, and a new panel with
   * the same name continues it.
   */
  readonly data = createNameMap<WebChartHistoryLog>()
  readonly methods: { [Kind in HistoryKind]?: HistoryMethods<Kind> } = {}
  /** Undo logs of live charts, kept while a replay runs, by the name of the replay's panel. */
  readonly holdOriginData: Record<string, { originName: string; originData: WebChartHistoryLog | undefined }> = {}

  /** Records an operation on the panel `belong`, which must exist. Removes undone entries, so they can't be redone. */
  set<Kind extends HistoryKind>(
    belong: string | undefined,
    objectName: string | undefined,
    type: Kind,
    changes: HistoryChanges[Kind],
    periodListChange?: PeriodListChange,
  ): void {
    const mainPanelName = mainPanelNameOf(belong)
    console.log('操作记录', type)
    if (!belong || !mainPanelName) return
    reportChangeSoon()
    this.data[mainPanelName] ??= { h: [], step: -1 }
    const log = this.data[mainPanelName]
    log.h.splice(log.step + 1)
    log.h.push({ objectName, type, belong, changes, periodListChange })
    if (log.h.length > maxEntries) log.h.shift()
    log.step = log.h.length - 1
    this.changePanel(mainPanelName)
  }

  /** Returns whether the log has an entry with these `changes` that isn't undone. */
  isApplied(panelName: string, changes: object): boolean {
    const log = this.data[mainPanelNameOf(panelName) ?? '']
    if (!log) return false
    const appliedEntries = log.h.slice(0, log.step + 1)
    return appliedEntries.some((entry) => entry.changes === changes)
  }

  /** Removes the entry with these `changes`. Call when the operation has already been reverted in another way. */
  removeEntry(panelName: string, changes: object): void {
    const mainPanelName = mainPanelNameOf(panelName) ?? ''
    const log = this.data[mainPanelName]
    if (!log) return
    const index = log.h.findIndex((entry) => entry.changes === changes)
    if (index < 0) return
    log.h.splice(index, 1)
    if (index <= log.step) log.step -= 1
    this.changePanel(mainPanelName)
  }

  /** Undoes the last operation on a chart. */
  cancel(mainPanelName: string): void {
    this.#perform(mainPanelName, 'undo')
  }

  redo(mainPanelName: string): void {
    this.#perform(mainPanelName, 'redo')
  }

  #perform(mainPanelName: string, direction: keyof typeof directions): void {
    const { entryOffset, stepChange, label, noLog, noEntry } = directions[direction]
    const log = this.data[mainPanelName]
    const entry = log?.h[log.step + entryOffset]
    if (!entry) {
      console.log(log ? noEntry : noLog)
      return
    }
    console.log(label, entry.type)
    try {
      services.cancelDrawingDrag()
      // The message closes the page's edit bar. The drawing is deselected first, because its handles would have no
      // function without the edit bar.
      webChartUnselectedAll()
      webChart_sendMsg(webChart_msgType.CLICK_BLANK_SPACE, '')
      this.#apply(mainPanelName, entry, direction)
      log.step += stepChange
      webChartRefreshPanelAndChild(webChart_GetPanelParamByName(mainPanelName))
      reportChange()
      this.changePanel(mainPanelName)
    } catch (error) {
      // If the operation itself has failed, `log.step` hasn't changed, and the user can try again.
      console.error(error)
    }
  }

  #apply<Kind extends HistoryKind>(
    mainPanelName: string,
    { type, ...entry }: WebChartHistoryEntry<Kind>,
    direction: keyof typeof directions,
  ): void {
    const mainPanel = webChart_GetPanelParamByName(mainPanelName)
    const methods: HistoryMethods<Kind> | undefined = this.methods[type]
    if (!mainPanel || !methods) throw new Error(`${direction} of "${type}" is not possible on ${mainPanelName}`)
    const restoreLayout = services.captureLayout(mainPanel)
    methods[direction]({ ...entry, mainPanel, panel: webChart_GetPanelParamByName(entry.belong) })
    restoreLayout()
  }

  /** Updates the page's undo and redo buttons for the chart `panelName`. */
  changePanel(panelName: string): void {
    const { h: entries, step } = this.data[panelName] ?? { h: [], step: -1 }
    page.webchartSetUndoRedoStatus?.({ undo: step >= 0, redo: step < entries.length - 1 })
  }

  cleanPanel(panelName: string): void {
    console.log('清空数据：', panelName)
    delete this.data[panelName]
    // Disables the undo and redo buttons.
    this.changePanel(panelName)
  }

  cleanAll(): void {
    for (const name of Object.keys(this.data)) delete this.data[name]
    page.webchartSetUndoRedoStatus?.({ undo: false, redo: false })
  }

  /**
   * Sets the undo log of the live chart `panelName` aside while a replay runs in `replayPanelName`. To restore the log
   * after the replay, pass only the name of the replay's panel.
   */
  changeToReplay(panelName: string, replayPanelName?: string): void {
    if (replayPanelName) this.#setLogAside(panelName, replayPanelName)
    else this.#restoreLog(panelName)
  }

  #setLogAside(livePanelName: string, replayPanelName: string): void {
    this.holdOriginData[replayPanelName] = { originName: livePanelName, originData: this.data[livePanelName] }
    delete this.data[livePanelName]
  }

  #restoreLog(replayPanelName: string): void {
    const liveLog = this.holdOriginData[replayPanelName]
    if (liveLog?.originData) this.data[liveLog.originName] = liveLog.originData
    delete this.holdOriginData[replayPanelName]
  }

  get size(): { b: number; kb: number; mb: number } {
    const b = estimateMemorySize(this.data)
    return { b, kb: b / 1024, mb: b / 1024 / 1024 }
  }
}

export const webchart_history_center = new WebChartHistoryGenerator()
