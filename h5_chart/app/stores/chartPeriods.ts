/** The periods that the chart offers, and the one that it is in. */
import { computed, ref } from 'vue'
import { t } from '../locales/translator'
import { askUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import { readStorage, writeStorage } from '../storage'
import { defaultPeriods, namedPeriod, type Period, PeriodUnit, parsePeriodName, periodUnits } from '../tables/periods'
import { useMainStore } from './main'

const isSamePeriod = (a: Readonly<Period>, b: Readonly<Period>) =>
  a.peiod === b.peiod && Number(a.periodNum) === Number(b.periodNum)

const byLength = (a: Readonly<Period>, b: Readonly<Period>) => a.peiod - b.peiod || a.periodNum - b.periodNum

export function useChartPeriods() {
  const periodList = ref<Period[]>(defaultPeriods.map((period) => ({ ...period })))
  const currentPeriod = ref<Period>(periodList.value.find(({ name }) => name === 'H1')!)

  /** Days, weeks and months make one group. */
  const periodGroup = computed(() => {
    const groups: { type: number; list: Period[]; name: string }[] = []
    for (const period of periodList.value) {
      const type = Math.min(period.peiod, PeriodUnit.day)
      const group = groups.find((known) => known.type === type)
      if (group) group.list.push(period)
      else {
        const unit = periodUnits.find(({ value }) => value === type)
        groups.push({ type, list: [period], name: unit ? t(unit.unitLabel) : '' })
      }
    }
    return groups
  })

  function getPeriodByName(name = currentPeriod.value.name): Period {
    const parsed = parsePeriodName(name)
    return (
      periodList.value.find((period) => period.name === name) ??
      periodList.value.find((period) => parsed && isSamePeriod(period, parsed)) ??
      parsed ??
      currentPeriod.value
    )
  }

  /** The chart is in this period from now on; its panel follows with the first bars. */
  function setPeriod(name: string): void {
    currentPeriod.value = getPeriodByName(name)
  }

  /** The user whose own list has come. Until then the usual periods serve, and nothing can be saved in them. */
  let listOwner: unknown
  const canChangePeriods = () => !useMainStore().isLogin || useMainStore().uid === listOwner
  let question: object | undefined

  async function getPeriodList(): Promise<void> {
    const main = useMainStore()
    const { uid, isLogin } = main
    if (!isLogin) {
      const stored = readStorage('userPeriodList')
      showPeriods(Array.isArray(stored) ? stored : defaultPeriods)
      return
    }
    if (listOwner !== uid) showPeriods(defaultPeriods)
    const own = {}
    question = own
    const known = await askUntilAnswered({
      ask: quotesApi.getPeriodList,
      isWanted: () => question === own && main.uid === uid,
    })
    if (question === own) question = undefined
    if (!known) return
    listOwner = uid
    writeStorage('userPeriodList', known.answer)
    showPeriods(known.answer)
  }

  function showPeriods(list: readonly Period[]): void {
    // A damaged entry would cost the user the whole list.
    const known = list.filter(
      (period) => Number(period?.periodNum) > 0 && periodUnits.some(({ value }) => value === period.peiod),
    )
    const missing = defaultPeriods.filter(
      (period) => !period.delete && !known.some((other) => isSamePeriod(period, other)),
    )
    periodList.value = [...known, ...missing].sort(byLength).map(namedPeriod)
    // A user-made period that is gone lives on as the chart's period until another one is chosen.
    setPeriod(currentPeriod.value.name)
  }

  /** The user has changed the list, which stays so on this device. */
  function keepPeriods(periods: readonly Period[]): void {
    periodList.value = [...periods].sort(byLength)
    writeStorage('userPeriodList', periodList.value)
    // An answer on its way may not know of it.
    if (question) getPeriodList()
  }

  return {
    periodList,
    currentPeriod,
    periodGroup,
    canChangePeriods,
    getPeriodByName,
    setPeriod,
    getPeriodList,
    keepPeriods,
  }
}
