/** The user's settings of the chart and favourite tools and indicators, which a signed-in user has on every device. */
import { ref } from 'vue'
import { quotesApi } from '../net/quotesApi'
import type { ChartSettings } from '../records'
import { isPlainRecord, omitKeys, readStorage, writeStorage } from '../storage'
import {
  FullType,
  IndDataDisplay,
  KLineTimeMode,
  OhlcDisplay,
  PeriodChangeMode,
  QuickTradePos,
} from '../tables/chartSettings'
import { useMainStore } from './main'
import { useFavourites } from './userFavourites'

const defaultSettings: Readonly<ChartSettings> = {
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

/** What a user has chosen here and the server doesn't have yet. */
const unsentKey = (user: unknown) => `unsentSettings ${user}`
function readUnsent(user: unknown): Partial<ChartSettings> {
  const stored = readStorage(unsentKey(user))
  return isPlainRecord(stored) ? stored : {}
}

export function useChartConfig() {
  const setting = ref<ChartSettings>({ ...defaultSettings })
  /** As they were when the server was asked for the user's own, until it has answered. */
  let settingBefore: ChartSettings | undefined
  const favourites = useFavourites(exchangeSettings)

  /** With `post` the user's other devices get them, too. */
  function modifyChartSetting(values: Partial<ChartSettings>, post = false): void {
    for (const key of Object.keys(defaultSettings) as (keyof ChartSettings)[]) {
      // The server has null for what a user never had.
      Object.assign(setting.value, { [key]: values[key] ?? setting.value[key] })
    }
    writeStorage('chartSetting', setting.value)
    const { isLogin, uid } = useMainStore()
    if (!post || !isLogin) return
    writeStorage(unsentKey(uid), { ...readUnsent(uid), ...values })
    favourites.saveSoon()
  }

  /** Loads the user's settings and favourites. */
  async function getUserCollect(): Promise<void> {
    const { isLogin, uid } = useMainStore()
    if (!isLogin) return
    modifyChartSetting(readUnsent(uid))
    settingBefore = { ...setting.value }
    await favourites.meetServer()
  }

  /** What the user has changed since the server was asked is newer than its answer. */
  function newsIn(config: Partial<ChartSettings>): Partial<ChartSettings> {
    if (!settingBefore) return {}
    const before = settingBefore
    settingBefore = undefined
    const keys = Object.keys(before) as (keyof ChartSettings)[]
    const changed = keys.filter((key) => setting.value[key] !== before[key])
    return omitKeys(config, changed)
  }

  /** What was chosen here last stays until the server has it. */
  async function exchangeSettings(config: Partial<ChartSettings>, user: string): Promise<void> {
    const chosen = readUnsent(user)
    const keys = Object.keys(chosen) as (keyof ChartSettings)[]
    modifyChartSetting({ ...newsIn(config), ...chosen })
    if (keys.some((key) => chosen[key] !== config[key])) await quotesApi.postUserChartConfig(chosen)
    // Another choice may have been made meanwhile.
    const now = readUnsent(user)
    const arrived = keys.filter((key) => now[key] === chosen[key])
    if (arrived.length > 0) writeStorage(unsentKey(user), omitKeys(now, arrived))
  }

  return { setting, favourites, modifyChartSetting, getUserCollect }
}
