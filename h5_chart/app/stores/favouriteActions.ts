/** Actions on the user's favourite drawing tools and indicators, for the sheets that show them. */
import { confirmDialog } from '../host/dialogs'
import { t } from '../locales/translator'
import { useChartStore } from './chart'
import type { FavouriteList } from './favouriteChanges'
import { useMainStore } from './main'

const createActions = (listName: FavouriteList) => ({
  /** Saves the new sequence of the favourites at once. Call after the user has dropped the dragged entry. */
  reorder(codes: readonly number[]): void {
    const chart = useChartStore()
    chart.changeFavourites(listName, { order: codes })
    chart.saveFavourites()
  },

  toggle(code: number): void {
    const chart = useChartStore()
    chart.changeFavourites(listName, chart[listName].includes(code) ? { remove: code } : { add: code })
  },

  async clear(): Promise<void> {
    const main = useMainStore()
    const { uid } = main
    try {
      await confirmDialog(t('chart.tips'), t('chart.confirmCancel'))
    } catch {
      return
    }
    if (main.uid === uid) useChartStore().changeFavourites(listName, { clear: true })
  },
})

export const favouriteTools = createActions('collectDrawList')
export const favouriteIndicators = createActions('collectIndexList')
