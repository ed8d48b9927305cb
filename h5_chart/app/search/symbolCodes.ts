/**
 * Finds the codes of symbols by their ids, for the list of saved charts: older drawings contain only the id of their
 * symbol. If no saved chart has the code, it is loaded with the contract terms of the symbol.
 */
import { computed, onBeforeUnmount, reactive, watch } from 'vue'
import { symbolIdentity } from '../../webchart/engine'
import { isRefusal } from '../net/client'
import { requestUntilAnswered } from '../net/persistentRequest'
import type { Stock, SyncRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { drawnSymbols } from '../stores/savedCharts/chartSymbols'
import { loadContractTerms, useVarietyStore } from '../stores/variety'

/** Returns the code of a symbol from its contract terms, or undefined if the service doesn't know the symbol. */
async function loadSymbolCode(symbolId: string, signal: AbortSignal): Promise<string | undefined> {
  try {
    const result = await requestUntilAnswered({
      request: () => loadContractTerms(symbolId, signal),
      isStillNeeded: () => !signal.aborted,
      isRefusal,
    })
    const { uniqueCode, symbolCode } = result?.response ?? {}
    return uniqueCode || symbolCode
  } catch {
    return undefined
  }
}

type SymbolCodes = Map<string | undefined, string>
/** The codes from the contract terms. They are kept while the list of saved charts is closed. */
const loadedCodes: SymbolCodes = reactive(new Map())

function addStockCode(codes: SymbolCodes, stock: Parameters<typeof symbolIdentity>[0]): void {
  const { symbolId, symbolCode } = symbolIdentity(stock)
  if (symbolCode) codes.set(symbolId, symbolCode)
}

/** Maps symbol ids to the codes that the saved charts and the current symbol contain. */
function collectCodes(savedCharts: readonly SyncRecord[], currentStock: Partial<Stock>): SymbolCodes {
  const codes: SymbolCodes = new Map()
  for (const record of savedCharts) {
    for (const [symbolId, code] of drawnSymbols(record)) if (code) codes.set(symbolId, code)
    addStockCode(codes, record.panelInfo.stock)
  }
  addStockCode(codes, currentStock)
  return codes
}

/** Returns functions that look up the codes of symbols. Loads each missing code for the ids of `getSymbolIds` once. */
export function useSymbolCodes(getSymbolIds: () => readonly (string | undefined)[]) {
  const chart = useChartStore()
  const symbolStore = useVarietyStore()
  const savedCodes = computed(() => collectCodes(chart.panelList, symbolStore.stock))
  const codeOf = (symbolId?: string) => savedCodes.value.get(symbolId) || loadedCodes.get(symbolId)

  const unmountController = new AbortController()
  onBeforeUnmount(() => unmountController.abort())
  /** For each symbol whose code has been requested, whether the code is still loading. */
  const loadingStates = reactive(new Map<string | undefined, boolean>())
  async function loadCode(symbolId: string): Promise<void> {
    loadingStates.set(symbolId, true)
    const code = await loadSymbolCode(symbolId, unmountController.signal)
    if (code) loadedCodes.set(symbolId, code)
    loadingStates.set(symbolId, false)
  }
  watch(
    getSymbolIds,
    (symbolIds) => {
      for (const symbolId of symbolIds) {
        const isRequested = loadingStates.has(symbolId)
        if (symbolId && !codeOf(symbolId) && !isRequested) loadCode(symbolId)
      }
    },
    { immediate: true },
  )
  return { codeOf, isCodeLoading: (symbolId?: string) => loadingStates.get(symbolId) === true }
}
