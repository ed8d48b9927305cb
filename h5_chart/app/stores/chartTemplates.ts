/** The user's chart templates, and those of the service. */
import { shallowRef } from 'vue'
import { quotesApi } from '../net/quotesApi'
import type { ChartTemplate } from '../records'
import { useMainStore } from './main'

export function useChartTemplates() {
  const chartTempList = shallowRef<ChartTemplate[]>([])

  /** Tells whether the list is that of the server; else the templates that are known stay. */
  async function getChartTempList(): Promise<boolean> {
    const { uid } = useMainStore()
    try {
      const templates = await quotesApi.getChartTemplate()
      if (useMainStore().uid !== uid) return false
      chartTempList.value = templates ?? []
      return true
    } catch {
      return false
    }
  }

  return { chartTempList, getChartTempList }
}
