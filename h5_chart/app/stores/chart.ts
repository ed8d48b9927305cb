/**
 * The app's side of the chart: the user's habits, periods and favourites, the loading state of the panel, and the saved
 * charts with their way into local storage and to the server.
 */
import { defineStore } from 'pinia'
import { markRaw, nextTick, toRaw } from 'vue'
import {
  atRest,
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetPanelParamByName,
  webChart_GetPanelSyncInfo,
  webChart_ToggleFullScreen,
  webChart_ToolType,
} from '../../webchart/engine'
import { callNative } from '../host/bridge'
import { showToast } from '../host/kit'
import { t } from '../locales/translator'
import { QuoteSocket } from '../net/QuoteSocket'
import { quotesApi } from '../net/quotesApi'
import type { ChartSettings, ChartTemplate, Period, PushedChart, SyncRecord } from '../records'
import { omitKeys, readStorage, writeStorage } from '../storage'
import { DrawToolType as D, IndexType as I } from '../tables/chartObjects'
import {
  Adjustment,
  FullType,
  fullTypeOf,
  IndDataDisplay,
  KLineStyle,
  KLineTimeMode,
  OhlcDisplay,
  PeriodChangeMode,
  QuickTradePos,
} from '../tables/chartSettings'
import { defaultPeriods, PeriodUnit, parsePeriodName, periodMillis, periodUnits } from '../tables/periods'
import { SocketCmd } from '../tables/sockets'
import { useMainStore } from './main'
import { useReplayStore } from './replay'
import { joinCharts, openCharts, readOlderCharts, storeCharts } from './storedCharts'
import { noteUnsent } from './unsentCharts'

const maxSavedCharts = 100
const saveDelay = 1000
/** A finger that stays on the chart for longer holds up no save. */
const longestTouch = 10_000

export const defaultChartSettings: Readonly<ChartSettings> = {
  kLineTime: KLineTimeMode.START,
  chartHeightLevel: 4,
  ohlcDisplay: OhlcDisplay.SINGLE,
  onlyShowCross: true,
  indDataDisplay: IndDataDisplay.ALWAYS,
  periodChange: PeriodChangeMode.NEW_KLINE,
  fullType: FullType.VERTICAL,
  showDrawTool: 0,
  showIndicators: true,
  quickTradePos: QuickTradePos.BOTTOM,
}

/** Where loading stands. The four last fields outlive a reset. */
export interface PanelData {
  /** End of the newest loaded bar and start of the oldest, ms: where the next pages begin. */
  firstTime: number
  lastTime: number
  /** The same for user-made periods. */
  customFirstTime: number
  customLastTime: number
  dataCount: number
  /** Start of the newest bar that a page has brought, ms. */
  newestTime: number
  fLoading: boolean
  loading: boolean
  oldFinish: boolean
  newFinish: boolean
  kLineStyle: number
  adjustment: number
  /** The chart has changes that wait to be saved. */
  needSync: boolean
  /** The panel has been created; its first page has arrived. */
  init: boolean
  initLoaded: boolean
  panelName?: string
  updateTime?: number
  share?: boolean
  shareId?: string
}

function freshPanelData(): PanelData {
  const now = Date.now()
  return {
    firstTime: now,
    lastTime: now,
    customFirstTime: now,
    customLastTime: now,
    dataCount: 0,
    newestTime: 0,
    fLoading: true,
    loading: false,
    oldFinish: false,
    newFinish: true,
    kLineStyle: KLineStyle.CANDLESTICKS,
    adjustment: Adjustment.NONE,
    needSync: false,
    init: false,
    initLoaded: false,
  }
}

const storedList = <Item>(key: string, fallback: Item[]): Item[] => {
  const stored = readStorage(key)
  return Array.isArray(stored) ? stored : fallback
}

const favouriteTools = [
  D.LINE_HORIZONTAL,
  D.LINE_VERTICAL,
  D.LINE_OBLIQUE,
  D.SHAPE_RECTANGLE,
  D.LINE_FREEDOM,
  D.CHANNEL_LINEAR,
  D.FIBONACCI_CALLBACK,
  D.FIBONACCI_EXTEND,
  D.TEXT,
]
const favouriteIndicators = [
  I.INDEX_TREND_MA,
  I.INDEX_TREND_BOLLINGER,
  I.INDEX_SHOCK_MACD,
  I.INDEX_SHOCK_RSI,
  I.INDEX_SHOCK_ATR,
  I.INDEX_SHOCK_STOCH,
  I.INDEX_TURNOVER_MFI,
  I.INDEX_TURNOVER_VOLUMES,
]

/** A period as the list shows it; its name always has a count, but for the ticks. */
function normalisedPeriod(period: Readonly<Period>): Period {
  const unit = periodUnits.find(({ value }) => value === period.peiod)
  if (!unit) return { ...period }
  return {
    ...period,
    disabled: period.periodNum > unit.max,
    dateUnit: unit.dateUnit,
    name: unit.value === PeriodUnit.tick ? unit.shortLabel : unit.shortLabel + period.periodNum,
    periodType: unit.shortLabel,
    millisecond: periodMillis(period.peiod, period.periodNum),
  }
}

const isSamePeriod = (a: Readonly<Period>, b: Readonly<Period>) =>
  a.peiod === b.peiod && Number(a.periodNum) === Number(b.periodNum)

/** ms. Some web views answer a request for their database late or never, and the chart waits for the older ones when it starts. */
const patience = 1500

/** Settles once the older charts of whoever has the page have come, or can't be read. */
let olderCharts = Promise.resolve()

/** The last saved chart found room on the device; the user is told once when it doesn't. */
let hasRoom = true

/** The save that waits for the user to pause. */
let pendingSave: { run: () => Promise<void>; timer?: ReturnType<typeof setTimeout> } | undefined

export const useChartStore = defineStore('chart', {
  state: () => ({
    curUtc: undefined as { label: string; value: number } | undefined,
    setting: { ...defaultChartSettings } as ChartSettings,
    periodList: defaultPeriods.map((period) => ({ ...period })) as Period[],
    currentPeriod: { ...defaultPeriods.find(({ name }) => name === 'H1')! } as Period,
    crossOn: false,
    touchChart: false,
    currentTool: undefined as number | undefined,
    fullStatus: FullType.NONE as FullType,
    /** The user's charts are kept on the server and on all devices. */
    chartSync: false,
    notSupport: false,
    panelData: freshPanelData(),
    /** The user whose saved charts these are; a guest is an empty text. */
    chartsOf: undefined as string | undefined,
    /** Some of them are still to come from this device. */
    awaitsOlderCharts: false,
    /** Saved charts, newest first. Raw records: they hold hundreds of drawings. */
    panelList: markRaw<SyncRecord[]>([]),
    chartTempList: markRaw<ChartTemplate[]>([]),
    collectDrawList: storedList<number>('collectDrawList', favouriteTools),
    collectIndexList: storedList<number>('collectIndexList', favouriteIndicators),
  }),

  getters: {
    panelName: (state) => state.panelData.panelName,

    /** Days, weeks and months make one group. */
    periodGroup: (state) => {
      const groups: { type: number; list: Period[]; name: string }[] = []
      for (const period of state.periodList) {
        const type = Math.min(period.peiod, PeriodUnit.day)
        const group = groups.find((known) => known.type === type)
        if (group) group.list.push(period)
        else {
          const unit = periodUnits.find(({ value }) => value === type)
          groups.push({ type, list: [period], name: unit ? t(unit.unitLabel) : '' })
        }
      }
      return groups
    },
  },

  actions: {
    /** A change that waits to be saved is saved first: its chart is about to go away. */
    resetPanelData(): void {
      this.saveNow()
      Object.assign(this.panelData, freshPanelData())
    },

    setPanelList(list: SyncRecord[]): void {
      this.panelList = markRaw(list)
      storeCharts(list).then((isStored) => {
        const isOnServer = useMainStore().isLogin && this.chartSync
        if (hasRoom && !isStored && !isOnServer) showToast(t('chart.noRoomForChart'))
        hasRoom = isStored
      })
    },

    /**
     * Brings the charts of whoever has the page now, the newest at once. Most users have no older ones; the others must have
     * them before full screen opens a symbol with the chart saved for it. From a slow phone they come later.
     */
    async openUserCharts(isAnew = false): Promise<void> {
      const { isLogin, uid } = useMainStore()
      const user = isLogin ? String(uid) : ''
      if (isAnew || this.chartsOf !== user) {
        this.chartsOf = user
        this.panelList = markRaw(openCharts(user))
        olderCharts = this.addOlderCharts(user)
      }
      await Promise.race([olderCharts, new Promise((resolve) => setTimeout(resolve, patience))])
      // Whoever has signed in meanwhile has charts of their own.
      if (this.chartsOf !== user) await this.openUserCharts()
    },

    async addOlderCharts(user: string): Promise<void> {
      this.awaitsOlderCharts = true
      const older = await readOlderCharts()
      if (this.chartsOf !== user) return
      this.awaitsOlderCharts = false
      if (older.length > 0) this.panelList = markRaw(joinCharts(toRaw(this.panelList), older))
    },

    olderCharts: () => olderCharts,

    modifyChartSetting(values: Partial<ChartSettings>, post = false): void {
      for (const key of Object.keys(defaultChartSettings) as (keyof ChartSettings)[]) {
        if (values[key] !== undefined) Object.assign(this.setting, { [key]: values[key] })
      }
      writeStorage('chartSetting', this.setting)
      if (post && useMainStore().isLogin) {
        quotesApi.postUserChartConfig(values).catch(() => {
          // The setting holds on this device; the next change sends again.
        })
      }
    },

    async getPeriodList(): Promise<void> {
      const main = useMainStore()
      let list = defaultPeriods
      if (main.isLogin) {
        const { uid } = main
        try {
          list = (await quotesApi.getPeriodList()) ?? []
        } catch {
          return
        }
        if (main.uid !== uid) return
        writeStorage('userPeriodList', list)
      } else {
        const stored = readStorage('userPeriodList')
        if (Array.isArray(stored)) list = stored
      }
      // A damaged entry would cost the user the whole list.
      const known = list.filter(
        (period) => Number(period?.periodNum) > 0 && periodUnits.some(({ value }) => value === period.peiod),
      )
      const missing = defaultPeriods.filter(
        (period) => !period.delete && !known.some((other) => isSamePeriod(period, other)),
      )
      this.periodList = [...known, ...missing]
        .sort((a, b) => a.peiod - b.peiod || a.periodNum - b.periodNum)
        .map(normalisedPeriod)
      // A user-made period that is gone lives on as the chart's period until another one is chosen.
      const current = this.currentPeriod
      this.currentPeriod =
        this.periodList.find((period) => isSamePeriod(period, current)) ?? this.getPeriodByName(current.name)
    },

    getPeriodByName(wanted?: string): Period {
      const name = wanted ?? this.currentPeriod.name
      const parsed = parsePeriodName(name)
      return (
        this.periodList.find((period) => period.name === name) ??
        this.periodList.find((period) => parsed && isSamePeriod(period, parsed)) ??
        parsed ??
        this.currentPeriod
      )
    },

    async getUserCollect(): Promise<void> {
      const main = useMainStore()
      if (!main.isLogin) return
      const { uid } = main
      const known = () => ({ ...this.setting, indicator: this.collectIndexList, drawTool: this.collectDrawList })
      const before = known()
      let config: Awaited<ReturnType<typeof quotesApi.getUseChartConfig>>
      try {
        config = (await quotesApi.getUseChartConfig()) ?? {}
      } catch {
        return
      }
      if (main.uid !== uid) return
      // What the user has changed while the server was asked is newer than its answer.
      const now = known()
      const changed = (Object.keys(now) as (keyof typeof now)[]).filter((key) => now[key] !== before[key])
      config = omitKeys(config, changed)
      this.modifyChartSetting(config)
      const sendUp = (list: { indicator: number[] } | { drawTool: number[] }) =>
        quotesApi.postUserChartConfig(list).catch(() => {
          // The favourites stay on this device.
        })
      if (config.indicator) {
        this.collectIndexList = config.indicator
        writeStorage('collectIndexList', config.indicator)
      } else if (this.collectIndexList.length > 0) sendUp({ indicator: this.collectIndexList })
      if (config.drawTool) {
        this.collectDrawList = config.drawTool
        writeStorage('collectDrawList', config.drawTool)
      } else if (this.collectDrawList.length > 0) sendUp({ drawTool: this.collectDrawList })
    },

    /** Tells whether the list is that of the server; else the templates that are known stay. */
    async getChartTempList(): Promise<boolean> {
      const { uid } = useMainStore()
      try {
        const templates = await quotesApi.getChartTemplate()
        if (useMainStore().uid !== uid) return false
        this.chartTempList = markRaw(templates ?? [])
        return true
      } catch {
        return false
      }
    },

    toggleChartFull(wanted: unknown, notify = true): void {
      const fullType = fullTypeOf(wanted)
      document.body.classList.remove('full', 'full-h', 'full-v')
      if (fullType === FullType.VERTICAL) document.body.classList.add('full', 'full-v')
      if (fullType === FullType.HORIZONTAL) document.body.classList.add('full', 'full-h')
      this.fullStatus = fullType
      nextTick().then(() => webChart_ToggleFullScreen(fullType))
      if (notify) callNative('chartFullScreen', { fullType })
    },

    /** The current chart as a saved chart. */
    currentRecord(): SyncRecord | undefined {
      const { panelName: name, share = false, shareId } = this.panelData
      const panelInfo = name && webChart_GetPanelSyncInfo(name)
      if (!name || !panelInfo) return undefined
      const drawList = webChart_GetAllDrawIndexFromPanel(name)
        .filter(({ type }) => type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM)
        .map(atRest)
      return {
        name,
        panelInfo,
        drawList,
        sync: this.chartSync,
        share,
        shareId,
        updateTime: Date.now(),
        source: 'APP',
      }
    },

    /** Saves the chart once the user pauses, at once when its sharing is switched; with `overwrite` sends all charts up. */
    syncUserChart({ switchShare = false, overwrite = 0 as 0 | 1 } = {}): void {
      if (useReplayStore().isReplay) return
      if (overwrite) {
        this.sendAllCharts()
        return
      }
      const { panelName, needSync } = this.panelData
      const isListed = this.panelList.some(({ name }) => name === panelName)
      if (!switchShare && (!needSync || (!isListed && this.panelList.length >= maxSavedCharts))) return
      clearTimeout(pendingSave?.timer)
      pendingSave = { run: () => this.saveChart(switchShare) }
      this.waitToSave(switchShare)
    },

    /** Writing many drawings takes longer than a frame: not while a finger moves the chart, nor while it coasts. */
    waitToSave(isUrgent = false): void {
      if (!pendingSave) return
      clearTimeout(pendingSave.timer)
      const pause = this.touchChart ? longestTouch : saveDelay
      pendingSave.timer = setTimeout(() => this.saveNow(), isUrgent ? 0 : pause)
    },

    noteTouch(isMoving: boolean): void {
      if (isMoving === this.touchChart) return
      this.touchChart = isMoving
      this.waitToSave()
    },

    /** Runs the save that waits, if any. */
    saveNow(): void {
      const save = pendingSave
      if (!save) return
      pendingSave = undefined
      clearTimeout(save.timer)
      save.run()
    },

    sendAllCharts(): void {
      const main = useMainStore()
      if (this.panelList.length === 0 || !main.isLogin || !this.chartSync) return
      const all = toRaw(this.panelList).map((record) => ({ ...record, sync: true }))
      this.panelList = markRaw(all)
      this.sendCharts(all, 1).catch(() => {
        // They go out with the next start.
      })
      this.pushCharts(all)
    },

    /** Gives the id under which a shared chart can be found. */
    async sendCharts(userSyncLineList: SyncRecord[], overwrite: 0 | 1 = 0): Promise<string> {
      const { uid } = useMainStore()
      const names = userSyncLineList.map(({ name }) => name)
      noteUnsent(uid, names, true)
      const shareId = await quotesApi.syncUserChart({ overwrite, userSyncLineList })
      noteUnsent(uid, names, false)
      return shareId
    },

    pushCharts(data: PushedChart | SyncRecord[]): void {
      const frame = { cmd: SocketCmd.CHARTSYNC, data: JSON.stringify({ type: 'chartData', data }) }
      QuoteSocket.getInstance(useMainStore().orvToken).send(frame)
    },

    async saveChart(switchShare: boolean): Promise<void> {
      // The panel of a replay is none of the user's charts.
      const record = useReplayStore().isReplay ? undefined : this.currentRecord()
      if (!record) return
      const { panelData } = this
      panelData.updateTime = record.updateTime
      this.keepRecord(record)
      const { isLogin, uid } = useMainStore()
      if (!isLogin) return
      // Whether the user keeps charts on the server may not be known yet.
      noteUnsent(uid, [record.name], true)
      if (!(this.chartSync || panelData.share)) return
      if (record.sync) this.pushCharts(record)
      const isShown = () => panelData.panelName === record.name
      // When the answer comes, these may be another user's charts.
      const isSameUser = () => useMainStore().uid === uid
      try {
        const shareId = await this.sendCharts([record])
        if (!shareId || !isSameUser()) return
        if (isShown()) panelData.shareId = shareId
        this.noteShare(record.name, { shareId })
      } catch {
        if (!switchShare || !isSameUser()) return
        const share = !record.share
        if (isShown()) panelData.share = share
        this.noteShare(record.name, { share })
      }
    },

    /** Notes how a saved chart is shared. The chart itself may have been saved anew, or deleted, in the meantime. */
    noteShare(name: string, change: Partial<Pick<SyncRecord, 'share' | 'shareId'>>): void {
      const list = toRaw(this.panelList)
      const isKnown = (record: SyncRecord) =>
        (Object.keys(change) as (keyof typeof change)[]).every((key) => record[key] === change[key])
      // Every save is answered, and the phone takes long to store many drawings.
      if (list.every((record) => record.name !== name || isKnown(record))) return
      this.setPanelList(list.map((record) => (record.name === name ? { ...record, ...change } : record)))
    },

    /** Puts a saved chart at the front of the list, in place of its older self. */
    keepRecord(record: SyncRecord): void {
      this.setPanelList([record, ...toRaw(this.panelList).filter(({ name }) => name !== record.name)])
    },
  },
})

/** The panel of the chart on show. It is the engine's plain record, which no store may hold. */
export const currentPanel = () => webChart_GetPanelParamByName(useChartStore().panelName)
