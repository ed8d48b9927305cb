/** The user's favourite symbols, which the host keeps. */
import { callNative } from '../host/bridge'
import { delDialog } from '../host/dialogs'
import { showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import type { ApiError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import type { Stock } from '../records'
import { useMainStore } from './main'

/** Adds a symbol, or takes it out after a question. `shown` is that of the chart, which may be another one by then. */
export async function changeWatchlist(item: Pick<Stock, 'symbolId' | 'selected'>, shown: Stock): Promise<void> {
  const main = useMainStore()
  if (!main.hasLogin()) return
  if (!main.accountConnectState) {
    callNative('addAccount')
    return
  }
  // The chart's own record may be another symbol's by the time of the answer.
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
  // The next user has favourites of their own.
  if (main.uid !== uid) return
  const selected = !wasSelected
  for (const record of [item, shown]) if (record.symbolId === symbolId) record.selected = selected
  callNative('modifyOptional', { symbolId, selected, groupId: 0 })
}
