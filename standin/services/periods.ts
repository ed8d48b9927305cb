/** Calls for the list of periods from which a user can choose. */
import { anything, flag, listOf, number, oneOf, readFields } from '../fields'
import { type Unit, unit } from '../market/slots'
import type { StoredPeriod, UserData } from '../records'
import { Refusal } from '../refusal'
import { createPeriod } from './bars'
import { type Calls, requireUser } from './calls'

/**
 * Months use `MN` because `M` stands for minutes: `M1` is one minute, `MN1` one month.
 */
const unitLetters: Readonly<Record<Unit, string>> = { '-2': 'Tick', '-1': 'S', 0: 'M', 1: 'H', 2: 'D', 3: 'W', 4: 'MN' }

/** The periods of a new user. The user can delete those whose count is in `deletable`. */
const defaultPeriods: Readonly<
  Record<string, { unit: Unit; counts: readonly number[]; deletable?: readonly number[] }>
> = {
  ticks: { unit: unit.tick, counts: [1] },
  seconds: { unit: unit.second, counts: [1, 3, 5, 10, 15, 30, 45] },
  minutes: { unit: unit.minute, counts: [1, 2, 3, 5, 10, 15, 30, 45], deletable: [2, 3, 10, 45] },
  hours: { unit: unit.hour, counts: [1, 2, 3, 4], deletable: [2, 3] },
  days: { unit: unit.day, counts: [1] },
  weeks: { unit: unit.week, counts: [1] },
  months: { unit: unit.month, counts: [1, 3, 6, 12], deletable: [3, 6, 12] },
}
/**
 * These must match the results of `periodName` exactly, or the period isn't preselected.
 */
const defaultFavourites = ['M1', 'M15', 'H1', 'D1', 'W1', 'MN1']

/**
 * The tick period has no count in its name: it is `Tick`, while 15 minutes are `M15`.
 */
const periodName = (code: Unit, count: number) => (code === unit.tick ? unitLetters[code] : unitLetters[code] + count)

/**
 * Takes one id per period in the order of the table above. `createUserData` calls this first with
 * a counter that starts after 100, so `Tick` gets 101 and `S1` gets 102.
 */
export const createDefaultPeriods = (nextId: () => number): StoredPeriod[] =>
  Object.values(defaultPeriods).flatMap(({ unit: peiod, counts, deletable = [] }) =>
    counts.map((periodNum) => {
      const name = periodName(peiod, periodNum)
      const selected = defaultFavourites.includes(name)
      return { id: nextId(), name, peiod, periodNum, delete: deletable.includes(periodNum), selected }
    }),
  )

/**
 * Returns the stored period itself, not a copy, so a caller can change it in place. An unknown id
 * is refused, so callers needn't check for undefined.
 */
const findPeriod = ({ periods }: UserData, id: number) => {
  const period = periods.find((candidate) => candidate.id === id)
  if (!period) throw new Refusal('This timeframe no longer exists.')
  return period
}

export const periodCalls: Calls = {
  'GET /quotes/syncLine/getUserPeriod': (call) => requireUser(call).data.periods,

  'PUT /quotes/syncLine/putUserPeriodSelected': async (call) => {
    const { periodId, selected } = readFields(call.body, { periodId: number, selected: flag })
    findPeriod(requireUser(call).data, periodId).selected = selected
    await call.store.save()
  },

  'POST /quotes/syncLine/postUserPeriod': async (call) => {
    const { peiod, periodNum } = readFields(call.body, { peiod: oneOf(...Object.values(unit)), periodNum: number })
    const { data } = requireUser(call)
    // The result isn't needed. The call comes before the list is changed, so if it throws for a
    // unit and count, nothing is stored.
    createPeriod(peiod, periodNum)
    // Compares unit and count, not duration, so 60 minutes and 1 hour are different periods.
    if (data.periods.some((existing) => existing.peiod === peiod && existing.periodNum === periodNum)) {
      throw new Refusal('This timeframe already exists.')
    }
    const name = periodName(peiod, periodNum)
    // Periods that a user adds can be deleted, and they aren't selected until the user selects
    // them.
    data.periods.push({ id: data.nextId++, name, peiod, periodNum, delete: true, selected: false })
    await call.store.save()
  },

  'DELETE /quotes/syncLine/deleteUserPeriod': async (call) => {
    const { idList } = readFields(call.query, { idList: anything })
    // The query may hold one id or several. `flat` turns both into a plain list, whose items are
    // then read as numbers.
    const ids = readFields({ ids: [idList].flat() }, { ids: listOf(number) }).ids
    const { data } = requireUser(call)
    // Checks all ids before any period is removed, so one unknown or fixed period refuses the
    // whole request and the list stays as it was.
    if (ids.some((id) => !findPeriod(data, id).delete)) throw new Refusal('This timeframe can’t be deleted.')
    data.periods = data.periods.filter(({ id }) => !ids.includes(id))
    await call.store.save()
  },
}
