/**
 * The chart settings and the favourite tools and indicators. The favourites of a signed-in user are the same on every
 * device, and so are settings that were changed with `mustSend`.
 */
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

/** Storage key of the changed settings that must still be sent to the server. */
const unsentKey = (user: unknown) => `unsentSettings ${user}`
function readUnsentSettings(user: unknown): Partial<ChartSettings> {
  const stored = readStorage(unsentKey(user))
  return isPlainRecord(stored) ? stored : {}
}

export function useChartConfig() {
  const setting = ref<ChartSettings>({ ...defaultSettings })
  /**
   * The settings as they were when the page requested the user's saved ones from the server. Kept
   * until the response arrives.
   */
  let settingsBeforeRequest: ChartSettings | undefined
  const favourites = useFavourites(syncSettings)

  /**
   * Changes settings on this device. With `mustSend`, also sends those of a signed-in user to the server, for
   * the user's other devices.
   */
  function modifyChartSetting(values: Partial<ChartSettings>, mustSend = false): void {
    for (const key of Object.keys(defaultSettings) as (keyof ChartSettings)[]) {
      // Keeps the current value if the new one is null: the server returns null for settings
      // that the user has never had.
      Object.assign(setting.value, { [key]: values[key] ?? setting.value[key] })
    }
    writeStorage('chartSetting', setting.value)
    const { isLogin, uid } = useMainStore()
    if (!mustSend || !isLogin) return
    writeStorage(unsentKey(uid), { ...readUnsentSettings(uid), ...values })
    favourites.saveSoon()
  }

  /** Loads the user's settings and favourites from the server. */
  async function getUserCollect(): Promise<void> {
    const { isLogin, uid } = useMainStore()
    if (!isLogin) return
    modifyChartSetting(readUnsentSettings(uid))
    settingsBeforeRequest = { ...setting.value }
    await favourites.syncWithServer()
  }

  /**
   * Removes from the server's settings those that the user has changed since the request. Returns no settings at all
   * unless `getUserCollect` has requested them.
   */
  function omitLocallyChanged(serverSettings: Partial<ChartSettings>): Partial<ChartSettings> {
    if (!settingsBeforeRequest) return {}
    const previousSettings = settingsBeforeRequest
    settingsBeforeRequest = undefined
    const keys = Object.keys(previousSettings) as (keyof ChartSettings)[]
    const changedKeys = keys.filter((key) => setting.value[key] !== previousSettings[key])
    return omitKeys(serverSettings, changedKeys)
  }

  /**
   * Applies the server's settings, and sends the user's unsent changes to the server. The unsent
   * changes take precedence.
   */
  async function syncSettings(serverSettings: Partial<ChartSettings>, user: string): Promise<void> {
    const unsent = readUnsentSettings(user)
    const keys = Object.keys(unsent) as (keyof ChartSettings)[]
    modifyChartSetting({ ...omitLocallyChanged(serverSettings), ...unsent })
    if (keys.some((key) => unsent[key] !== serverSettings[key])) await quotesApi.postUserChartConfig(unsent)
    // The user may have changed a setting again during the request. Then the newer value is still unsent.
    const currentUnsent = readUnsentSettings(user)
    const sentKeys = keys.filter((key) => currentUnsent[key] === unsent[key])
    if (sentKeys.length > 0) writeStorage(unsentKey(user), omitKeys(currentUnsent, sentKeys))
  }

  return { setting, favourites, modifyChartSetting, getUserCollect }
}
