/**
 * The codes of symbols by their ids, as saved charts tell them. An older drawing knows only the id: where nobody on the page knows
 * more, the terms of the symbol do.
 */
import { computed, onBeforeUnmount, reactive, watch } from 'vue'
import { shortStock } from '../../webchart/engine'
import { leavesOpen } from '../net/client'
import { askUntilAnswered } from '../net/persistentRequest'
import { useChartStore } from '../stores/chart'
import { drawnSymbols } from '../stores/savedCharts/chartSymbols'
import { loadTerms, useVarietyStore } from '../stores/variety'

/** By the terms, for as long as the page lives. */
const told = reactive(new Map<string, string>())

async function ask(symbolId: string, signal: AbortSignal): Promise<void> {
  try {
    const known = await askUntilAnswered({
      ask: () => loadTerms(symbolId, signal),
      isWanted: () => !signal.aborted,
      isRefusal: (error) => !leavesOpen(error),
    })
    const { uniqueCode, symbolCode } = known?.answer ?? {}
    const code = uniqueCode || symbolCode
    if (code) told.set(symbolId, code)
  } catch {
    // The service doesn't know the symbol either.
  }
}

/** Each code that is `needed` is asked for once, as long as the screen is open. Until it comes, the symbol may have any. */
export function useSymbolCodes(needed: () => readonly (string | undefined)[]) {
  const chart = useChartStore()
  const variety = useVarietyStore()
  const known = computed(() => {
    const codes = chart.panelList.flatMap((record) => {
      const { symbolId, symbolCode } = shortStock(record.panelInfo.stock)
      return [...drawnSymbols(record), [symbolId, symbolCode] as const]
    })
    const { symbolId, symbolCode } = shortStock(variety.stock)
    return new Map([...codes, [symbolId, symbolCode] as const].filter(([, code]) => code))
  })
  const codeOf = (symbolId?: string) => known.value.get(symbolId) || told.get(symbolId ?? '')

  const screen = new AbortController()
  onBeforeUnmount(() => screen.abort())
  /** By symbol, whether its code is still on its way. */
  const asked = reactive(new Map<string, boolean>())
  watch(
    needed,
    (symbolIds) => {
      for (const symbolId of symbolIds) {
        if (!symbolId || codeOf(symbolId) || asked.has(symbolId)) continue
        asked.set(symbolId, true)
        ask(symbolId, screen.signal).then(() => asked.set(symbolId, false))
      }
    },
    { immediate: true },
  )
  return { codeOf, isAwaited: (symbolId?: string) => Boolean(asked.get(symbolId ?? '')) }
}
