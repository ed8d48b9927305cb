/**
 * Undo and redo. Each chart has a log of the user's operations, in memory only. Who performs an operation records it with
 * `set`; how a kind is undone and repeated stands in `methods`, where the kind's owner puts it.
 */
import { webChartUnselectedAll } from '../objects/selection'
import { webChartRefreshPanelAndChild } from '../render/frameLoop'
import { chartNameOf, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { services } from '../state/services'
import { webChart_msgType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { noteChanged, tellApp } from './changeHook'
import type { HistoryChanges, HistoryKind, HistoryMethods, PeriodListChange, WebChartHistoryEntry } from './entries'
import { estimateMemorySize } from './memorySize'

export * from './differences'
export * from './entries'
export { estimateMemorySize }

interface WebChartHistoryLog {
  /** Oldest first. */
  h: WebChartHistoryEntry[]
  /** Place of the newest entry that is in force, -1 when all are undone. */
  step: number
}

const maxEntries = 100

const directions = {
  undo: { next: 0, move: -1, label: '撤销', noLog: '不存在撤销', noEntry: '已经是最旧的记录了' },
  redo: { next: 1, move: 1, label: '重做', noLog: '不存在重做', noEntry: '已经是最新的了' },
} as const

class WebChartHistoryGenerator {
  /** By main panel's name; a log outlives its panel and serves a new one of that name. */
  readonly data: Record<string, WebChartHistoryLog> = {}
  readonly methods: { [Kind in HistoryKind]?: HistoryMethods<Kind> } = {}
  /** Logs of live charts while a replay runs, by the replay panel's name. */
  readonly holdOriginData: Record<string, { originName: string; originData: WebChartHistoryLog | undefined }> = {}

  /** Records what happened on the panel `belong`, which must still be registered. What was undone can't be repeated then. */
  set<Kind extends HistoryKind>(
    belong: string | undefined,
    objectName: string | undefined,
    type: Kind,
    changes: HistoryChanges[Kind],
    periodListChange?: PeriodListChange,
  ): void {
    const mainPanelName = chartNameOf(belong)
    console.log('操作记录', type)
    if (!belong || !mainPanelName) return
    noteChanged()
    this.data[mainPanelName] ??= { h: [], step: -1 }
    const log = this.data[mainPanelName]
    log.h.splice(log.step + 1)
    log.h.push({ objectName, type, belong, changes, periodListChange })
    if (log.h.length > maxEntries) log.h.shift()
    log.step = log.h.length - 1
    this.changePanel(mainPanelName)
  }

  /** Whether a step with these changes is there and not undone. */
  holds(panelName: string, changes: object): boolean {
    const log = this.data[chartNameOf(panelName) ?? '']
    return log?.h.slice(0, log.step + 1).some((entry) => entry.changes === changes) ?? false
  }

  /** Takes out a step of which nothing is left: whoever recorded these changes has put everything back since. */
  withdraw(panelName: string, changes: object): void {
    const mainPanelName = chartNameOf(panelName) ?? ''
    const log = this.data[mainPanelName]
    const index = log?.h.findIndex((entry) => entry.changes === changes) ?? -1
    if (index < 0) return
    log.h.splice(index, 1)
    if (index <= log.step) log.step -= 1
    this.changePanel(mainPanelName)
  }

  /** Undoes the last operation on a chart. */
  cancel(mainPanelName: string): void {
    this.#go(mainPanelName, 'undo')
  }

  redo(mainPanelName: string): void {
    this.#go(mainPanelName, 'redo')
  }

  #go(mainPanelName: string, direction: keyof typeof directions): void {
    const { next, move, label, noLog, noEntry } = directions[direction]
    const log = this.data[mainPanelName]
    const entry = log?.h[log.step + next]
    if (!entry) {
      console.log(log ? noEntry : noLog)
      return
    }
    console.log(label, entry.type)
    try {
      services.letDrawingGo()
      // The page closes its edit bar with this message; handles that stayed would belong to nothing.
      webChartUnselectedAll()
      webChart_sendMsg(webChart_msgType.CLICK_BLANK_SPACE, '')
      this.#apply(mainPanelName, entry, direction)
      log.step += move
      webChartRefreshPanelAndChild(webChart_GetPanelParamByName(mainPanelName))
      tellApp()
      this.changePanel(mainPanelName)
    } catch (error) {
      // The step stays, so that the user can try again.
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
    const layOut = services.keepLayout(mainPanel)
    methods[direction]({ ...entry, mainPanel, panel: webChart_GetPanelParamByName(entry.belong) })
    layOut()
  }

  /** Tells the app's buttons what is possible on a chart, which may be another one than before. */
  changePanel(panelName: string): void {
    const log = this.data[panelName]
    const [undo, redo] = log ? [log.step >= 0, log.step < log.h.length - 1] : [false, false]
    page.webchartSetUndoRedoStatus?.({ undo, redo })
  }

  cleanPanel(panelName: string): void {
    console.log('清空数据：', panelName)
    delete this.data[panelName]
    this.changePanel(panelName)
  }

  cleanAll(): void {
    for (const name of Object.keys(this.data)) delete this.data[name]
    page.webchartSetUndoRedoStatus?.({ undo: false, redo: false })
  }

  /** Puts a live chart's log aside while a replay runs; without a replay panel, brings it back. */
  changeToReplay(panelName: string, replayPanelName?: string): void {
    if (replayPanelName) {
      this.holdOriginData[replayPanelName] = { originName: panelName, originData: this.data[panelName] }
      delete this.data[panelName]
      return
    }
    const held = this.holdOriginData[panelName]
    if (held?.originData) this.data[held.originName] = held.originData
    delete this.holdOriginData[panelName]
  }

  get size(): { b: number; kb: number; mb: number } {
    const b = estimateMemorySize(this.data)
    return { b, kb: b / 1024, mb: b / 1024 / 1024 }
  }
}

export const webchart_history_center = new WebChartHistoryGenerator()
