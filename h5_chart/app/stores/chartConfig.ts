/** The user's settings of the chart and favourite tools and indicators, which a signed-in user has on every device. */
import { ref } from 'vue'
import { quotesApi } from '../net/quotesApi'
import type { ChartSettings } from '../records'
import { omitKeys, readStorage, writeStorage } from '../storage'
import { DrawToolType as D, IndexType as I } from '../tables/chartObjects'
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
