/** Changes the user's watchlist of favourite symbols, and notifies the host. */
import { callNative } from '../host/bridge'
import { delDialog } from '../host/dialogs'
import { showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import type { ApiError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import type { Stock } from '../records'
import { useMainStore } from './main'

/**
 * Adds a symbol to the watchlist, or removes it after a confirmation. Then updates `item` and `chartStock` if
 * they still have this symbol.
 */
export async function changeWatchlist(item: Pick<Stock, 'symbolId' | 'selected'>, chartStock: Stock): Promise<void> {
  const main = useMainStore()
  if (!main.hasLogin()) return
  if (!main.accountConnectState) {
    callNative('addAccount')
    return
  }
  // Copied, because `item` may be the chart's record, which may have another symbol when the response arrives.
  const { symbolId, selected: wasSelected } = item
  const { uid } = main
  const stockArr = [{ groupId: 0, symbolId }]
  if (wasSelected) {
    try {
      await delDialog(t('chart.confirmDelOptional'), t('chart.delOptionalTips'))
    } catch {
      return
    }
  }
  try {
    await quotesApi.modifyOptional(wasSelected ? { optional: 1, deleteAll: 1, stockArr } : { optional: 0, stockArr })
  } catch (error) {
    if (main.uid === uid) showToast((error as ApiError).message)
    return
  }
  // Another user may have signed in.
  if (main.uid !== uid) return
  const selected = !wasSelected
  for (const record of [item, chartStock]) if (record.symbolId === symbolId) record.selected = selected
  callNative('modifyOptional', { symbolId, selected, groupId: 0 })
}
