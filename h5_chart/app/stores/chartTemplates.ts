/** The user's chart templates, and those of the service. */
import { shallowRef } from 'vue'
import { askUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import type { ChartTemplate } from '../records'
import { useMainStore } from './main'

export function useChartTemplates() {
  /** Not known until the service has answered whoever has the page. */
  const chartTempList = shallowRef<ChartTemplate[]>()
  let owner: number | string | undefined

  /** Asks once. When it fails, the templates that are known stay. */
  async function askChartTempList(): Promise<void> {
    const main = useMainStore()
    const { uid } = main
    const before = chartTempList.value
    const templates = await quotesApi.getChartTemplate()
    // One that was saved or deleted since is newer than the answer.
    if (main.uid === uid && chartTempList.value === before) chartTempList.value = templates
  }

  /** For whoever has the page from now on. */
  async function getChartTempList(): Promise<void> {
    const main = useMainStore()
    const { uid } = main
    if (owner !== uid) chartTempList.value = undefined
    owner = uid
    await askUntilAnswered({ ask: askChartTempList, isWanted: () => main.uid === uid && !chartTempList.value })
  }

  return { chartTempList, askChartTempList, getChartTempList }
}
