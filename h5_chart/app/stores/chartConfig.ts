/** The user's settings of the chart and favourite tools and indicators, which a signed-in user has on every device. */
import { ref } from 'vue'
import { webChart_ToolType as T } from '../../webchart/engine'
import { quotesApi } from '../net/quotesApi'
import type { ChartSettings } from '../records'
import { omitKeys, readStorage, writeStorage } from '../storage'
import {
  FullType,
  IndDataDisplay,
  KLineTimeMode,
  OhlcDisplay,
  PeriodChangeMode,
  QuickTradePos,
} from '../tables/chartSettings'
import { useMainStore } from './main'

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

const favouriteTools = [
  T.HORIZONTAL_LINE,
  T.VERTICAL_LINE,
  T.SLASH,
  T.RECTANGLE,
  T.FREE_LINE_DRAWING,
  T.LINEAR_REGRESSION_CHANNEL,
  T.FIBONACCI_RETRACEMENT_LEVELS,
  T.FIBONACCI_EXTENSION,
  T.TEXT,
]
const favouriteIndicators = [
  T.INDEX_TREND_MA,
  T.INDEX_TREND_BOLLINGER,
  T.INDEX_SHOCK_MACD,
  T.INDEX_SHOCK_RSI,
  T.INDEX_SHOCK_ATR,
  T.INDEX_SHOCK_STOCH,
  T.INDEX_TURNOVER_MFI,
  T.INDEX_TURNOVER_VOLUMES,
]

function storedList(key: string, fallback: number[]): number[] {
  const stored = readStorage(key)
  return Array.isArray(stored) ? stored : fallback
}

export function useChartConfig() {
  const setting = ref<ChartSettings>({ ...defaultSettings })
  const collectDrawList = ref(storedList('collectDrawList', favouriteTools))
  const collectIndexList = ref(storedList('collectIndexList', favouriteIndicators))

  function modifyChartSetting(values: Partial<ChartSettings>, post = false): void {
    for (const key of Object.keys(defaultSettings) as (keyof ChartSettings)[]) {
      if (values[key] !== undefined) Object.assign(setting.value, { [key]: values[key] })
    }
    writeStorage('chartSetting', setting.value)
    if (post && useMainStore().isLogin) {
      quotesApi.postUserChartConfig(values).catch(() => {
        // The setting holds on this device; the next change sends again.
      })
    }
  }

  async function getUserCollect(): Promise<void> {
    const main = useMainStore()
    if (!main.isLogin) return
    const { uid } = main
    const known = () => ({ ...setting.value, indicator: collectIndexList.value, drawTool: collectDrawList.value })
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
    modifyChartSetting(config)
    const sendUp = (list: { indicator: number[] } | { drawTool: number[] }) =>
      quotesApi.postUserChartConfig(list).catch(() => {
        // The favourites stay on this device.
      })
    if (config.indicator) {
      collectIndexList.value = config.indicator
      writeStorage('collectIndexList', config.indicator)
    } else if (collectIndexList.value.length > 0) sendUp({ indicator: collectIndexList.value })
    if (config.drawTool) {
      collectDrawList.value = config.drawTool
      writeStorage('collectDrawList', config.drawTool)
    } else if (collectDrawList.value.length > 0) sendUp({ drawTool: collectDrawList.value })
  }

  return { setting, collectDrawList, collectIndexList, modifyChartSetting, getUserCollect }
}
