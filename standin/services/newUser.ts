/**
 * Creates the data that a new user has on the server: the default periods, sample orders and trainings, and for
 * some users sample charts.
 */
import type { Clock } from '../clock'
import type { UserData } from '../records'
import { users } from '../users'
import { createSampleOrders } from './orders'
import { createDefaultPeriods } from './periods'
import { createSampleReviews } from './reviews'
import { createSpecialCharts } from './specialCharts'

export function createUserData(uid: string, clock: Clock): UserData {
  const { accounts = [], hasSpecialCharts } = users.find((user) => user.uid === uid) ?? {}
  let lastId = 100
  const nextId = () => ++lastId
  const periods = createDefaultPeriods(nextId)
  const orders = accounts.flatMap((account) => createSampleOrders(account.id, nextId, clock))
  const reviews = createSampleReviews(nextId, clock)
  const { charts, chartTemplates } = hasSpecialCharts
    ? createSpecialCharts(nextId, clock)
    : { charts: [], chartTemplates: [] }
  return {
    nextId: nextId(),
    periods,
    settings: {},
    chartTemplates,
    drawTemplates: [],
    chartSync: true,
    charts,
    favourites: ['562512062912135168', '5601', '5701'],
    orders,
    replays: [],
    reviews,
    events: [],
  }
}
