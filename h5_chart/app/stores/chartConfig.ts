/** The user's settings of the chart and favourite tools and indicators, which a signed-in user has on every device. */
import { ref } from 'vue'
import { quotesApi } from '../net/quotesApi'
import type { ChartSettings } from '../records'
import { omitKeys, writeStorage } from '../storage'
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

export function useChartConfig() {
  const setting = ref<ChartSettings>({ ...defaultSettings })
  /** As they were when the server was asked for the user's own, until it has answered. */
  let settingBefore: ChartSettings | undefined
  const { meetServer, ...favourites } = useFavourites(takeSettings)

  function modifyChartSetting(values: Partial<ChartSettings>, post = false): void {
    for (const key of Object.keys(defaultSettings) as (keyof ChartSettings)[]) {
      // The server has null for what a user never had.
      Object.assign(setting.value, { [key]: values[key] ?? setting.value[key] })
    }
    writeStorage('chartSetting', setting.value)
    if (post && useMainStore().isLogin) {
      quotesApi.postUserChartConfig(values).catch(() => {
        // The setting holds on this device; the next change sends again.
      })
    }
  }

  /** Loads the user's settings and favourites. */
  async function getUserCollect(): Promise<void> {
    if (!useMainStore().isLogin) return
    settingBefore = { ...setting.value }
    await meetServer()
  }

  /** What the user has changed since the server was asked is newer than its answer. */
  function takeSettings(config: Partial<ChartSettings>): void {
    if (!settingBefore) return
    const before = settingBefore
    settingBefore = undefined
    const keys = Object.keys(before) as (keyof ChartSettings)[]
    const changed = keys.filter((key) => setting.value[key] !== before[key])
    modifyChartSetting(omitKeys(config, changed))
  }

  return { setting, ...favourites, modifyChartSetting, getUserCollect }
}
