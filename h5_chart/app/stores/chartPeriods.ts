/** The list of periods that the user can choose, and the period of the current chart. */
import { computed, ref } from 'vue'
import { t } from '../locales/translator'
import { requestUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import { readStorage, writeStorage } from '../storage'
import {
  completePeriod,
  defaultPeriods,
  type Period,
  PeriodUnit,
  parsePeriodName,
  periodUnits,
} from '../tables/periods'
import { useMainStore } from './main'

const isSamePeriod = (a: Readonly<Period>, b: Readonly<Period>) =>
  a.peiod === b.peiod && Number(a.periodNum) === Number(b.periodNum)

const byLength = (a: Readonly<Period>, b: Readonly<Period>) => a.peiod - b.peiod || a.periodNum - b.periodNum

export function useChartPeriods() {
  const periodList = ref<Period[]>(defaultPeriods.map((period) => ({ ...period })))
  const currentPeriod = ref<Period>(periodList.value.find(({ name }) => name === 'H1')!)

  /** The periods, grouped by unit. Days, weeks and months are one group. */
  const periodGroup = computed(() => {
    const groups: { type: number; list: Period[]; name: string }[] = []
    for (const period of periodList.value) {
      const type = Math.min(period.peiod, PeriodUnit.day)
      const group = groups.find((entry) => entry.type === type)
      if (group) group.list.push(period)
      else {
        const unit = periodUnits.find(({ value }) => value === type)
        groups.push({ type, list: [period], name: unit ? t(unit.unitLabel) : '' })
      }
    }
    return groups
  })

  function getPeriodByName(name = currentPeriod.value.name): Period {
    const parsedPeriod = parsePeriodName(name)
    return (
      periodList.value.find((period) => period.name === name) ??
      periodList.value.find((period) => parsedPeriod && isSamePeriod(period, parsedPeriod)) ??
      parsedPeriod ??
      currentPeriod.value
    )
  }

  /** Sets the period of the chart. The panel gets the new period with the next batch of bars, or when loading fails. */
  function setPeriod(name: string): void {
    currentPeriod.value = getPeriodByName(name)
  }

  /**
   * The user whose list of periods has been loaded. Until then, the page shows the default periods, and
   * the user can't change them.
   */
  let listOwner: unknown
  const canChangePeriods = () => !useMainStore().isLogin || useMainStore().uid === listOwner
  let pendingRequest: object | undefined

  async function getPeriodList(): Promise<void> {
    const main = useMainStore()
    const { uid, isLogin } = main
    if (!isLogin) {
      const stored = readStorage('userPeriodList')
      updatePeriodList(Array.isArray(stored) ? stored : defaultPeriods)
      return
    }
    if (listOwner !== uid) updatePeriodList(defaultPeriods)
    const thisRequest = {}
    pendingRequest = thisRequest
    const result = await requestUntilAnswered({
      request: quotesApi.getPeriodList,
      isStillNeeded: () => pendingRequest === thisRequest && main.uid === uid,
    })
    if (pendingRequest === thisRequest) pendingRequest = undefined
    if (!result) return
    listOwner = uid
    writeStorage('userPeriodList', result.response)
    updatePeriodList(result.response)
  }

  function updatePeriodList(storedPeriods: readonly Period[]): void {
    // Skip damaged entries, so that the user keeps the others.
    const validPeriods = storedPeriods.filter(
      (period) => Number(period?.periodNum) > 0 && periodUnits.some(({ value }) => value === period.peiod),
    )
    const missingDefaults = defaultPeriods.filter(
      (period) => !period.delete && !validPeriods.some((entry) => isSamePeriod(period, entry)),
    )
    periodList.value = [...validPeriods, ...missingDefaults].sort(byLength).map(completePeriod)
    // If the chart's period isn't in the list any more, the chart keeps it until the user chooses another one.
    setPeriod(currentPeriod.value.name)
  }

  /** Saves the list on this device after a change by the user. */
  function savePeriodList(periods: readonly Period[]): void {
    periodList.value = [...periods].sort(byLength)
    writeStorage('userPeriodList', periodList.value)
    // The pending response may be older than this change, so request the list again.
    if (pendingRequest) getPeriodList()
  }

  return {
    periodList,
    currentPeriod,
    periodGroup,
    canChangePeriods,
    getPeriodByName,
    setPeriod,
    getPeriodList,
    savePeriodList,
  }
}
