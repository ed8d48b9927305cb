/** The chart templates of the user and of the service. */
import { shallowRef } from 'vue'
import { requestUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import type { ChartTemplate } from '../records'
import { useMainStore } from './main'

export function useChartTemplates() {
  /** Undefined until the templates of the current user have been loaded. */
  const chartTempList = shallowRef<ChartTemplate[]>()
  let listOwner: number | string | undefined

  /** Requests the templates once, and returns them. If the request fails, throws, and keeps the previous templates. */
  async function refreshChartTemplates(): Promise<ChartTemplate[]> {
    const main = useMainStore()
    const { uid } = main
    const previousList = chartTempList.value
    const templates = await quotesApi.getChartTemplate()
    // Ignore the response if the user has saved or deleted a template since the request.
    if (main.uid === uid && chartTempList.value === previousList) chartTempList.value = templates
    return templates
  }

  /** Loads the templates of the current user, and repeats failed requests. Call again for another user. */
  async function getChartTempList(): Promise<void> {
    const main = useMainStore()
    const { uid } = main
    if (listOwner !== uid) chartTempList.value = undefined
    listOwner = uid
    await requestUntilAnswered({
      request: refreshChartTemplates,
      isStillNeeded: () => main.uid === uid && !chartTempList.value,
    })
  }

  return { chartTempList, refreshChartTemplates, getChartTempList }
}
