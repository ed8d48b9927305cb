/**
 * The user's favourite drawing tools and indicators, as codes in an order: starred in their sheets, kept on the device, and
 * for a signed-in user on the server.
 */
import { confirmDialog } from '../host/dialogs'
import { t } from '../locales/translator'
import { quotesApi } from '../net/quotesApi'
import { writeStorage } from '../storage'
import { useChartStore } from './chart'
import { useMainStore } from './main'

/** Several stars in a row are saved together, ms. */
const saveDelay = 500

function favourites(list: 'collectDrawList' | 'collectIndexList') {
  let saving: ReturnType<typeof setTimeout> | undefined

  function save(): void {
    clearTimeout(saving)
    removeEventListener('pagehide', save)
    const codes = [...useChartStore()[list]]
    writeStorage(list, codes)
    if (!useMainStore().isLogin) return
    quotesApi.postUserChartConfig(list === 'collectDrawList' ? { drawTool: codes } : { indicator: codes }).catch(() => {
      // They stay on this device; the next change sends them again.
    })
  }
  function keep(codes: number[]): void {
    useChartStore()[list] = codes
    clearTimeout(saving)
    saving = setTimeout(save, saveDelay)
    // The host may take the page away before.
    addEventListener('pagehide', save)
  }

  return {
    /** Takes an order that is final, and saves it at once. */
    arrange(codes: number[]): void {
      keep(codes)
      save()
    },

    toggle(code: number): void {
      const codes = useChartStore()[list]
      keep(codes.includes(code) ? codes.filter((other) => other !== code) : [...codes, code])
    },

    async clear(): Promise<void> {
      try {
        await confirmDialog(t('chart.tips'), t('chart.confirmCancel'))
      } catch {
        return
      }
      keep([])
    },
  }
}

export const favouriteTools = favourites('collectDrawList')
export const favouriteIndicators = favourites('collectIndexList')
