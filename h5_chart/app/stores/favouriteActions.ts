/** What the sheets do to the user's favourite drawing tools and indicators. */
import { confirmDialog } from '../host/dialogs'
import { t } from '../locales/translator'
import { useChartStore } from './chart'
import type { FavouriteList } from './favouriteChanges'
import { useMainStore } from './main'

const favourites = (list: FavouriteList) => ({
  /** Takes an order that is final, and saves it at once. */
  arrange(order: readonly number[]): void {
    const chart = useChartStore()
    chart.changeFavourites(list, { order })
    chart.saveFavourites()
  },

  toggle(code: number): void {
    const chart = useChartStore()
    chart.changeFavourites(list, chart[list].includes(code) ? { remove: code } : { add: code })
  },

  async clear(): Promise<void> {
    const main = useMainStore()
    const { uid } = main
    try {
      await confirmDialog(t('chart.tips'), t('chart.confirmCancel'))
    } catch {
      return
    }
    if (main.uid === uid) useChartStore().changeFavourites(list, { clear: true })
  },
})

export const favouriteTools = favourites('collectDrawList')
export const favouriteIndicators = favourites('collectIndexList')
