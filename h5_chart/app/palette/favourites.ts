/** The user's favourite drawing tools: starred in the palette, and at hand in a bar over the chart. */
import { confirmDialog } from '../host/dialogs'
import { t } from '../locales/translator'
import { quotesApi } from '../net/quotesApi'
import { writeStorage } from '../storage'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'

/** Several stars in a row are saved together, ms. */
const saveDelay = 500
let saving: ReturnType<typeof setTimeout> | undefined

function keepFavourites(codes: number[]): void {
  useChartStore().collectDrawList = codes
  clearTimeout(saving)
  saving = setTimeout(save, saveDelay)
  // The host may take the page away before.
  addEventListener('pagehide', save)
}

function save(): void {
  clearTimeout(saving)
  removeEventListener('pagehide', save)
  const drawTool = [...useChartStore().collectDrawList]
  writeStorage('collectDrawList', drawTool)
  if (!useMainStore().isLogin) return
  quotesApi.postUserChartConfig({ drawTool }).catch(() => {
    // They stay on this device; the next change sends them again.
  })
}

/** A new favourite also brings the bar, lying, so that the user sees where it went. */
export function toggleFavourite(tool: number): void {
  const chart = useChartStore()
  if (chart.collectDrawList.includes(tool)) {
    keepFavourites(chart.collectDrawList.filter((code) => code !== tool))
    return
  }
  keepFavourites([...chart.collectDrawList, tool])
  chart.modifyChartSetting({ showDrawTool: 1 })
}

export async function clearFavourites(): Promise<void> {
  try {
    await confirmDialog(t('chart.tips'), t('chart.confirmCancel'))
  } catch {
    return
  }
  keepFavourites([])
}
