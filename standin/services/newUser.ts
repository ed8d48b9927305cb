/** What a user finds on the server on the first day. */
import type { Clock } from '../clock'
import type { UserData } from '../records'
import { users } from '../users'
import { ordersOfNewUser } from './orders'
import { periodsOfNewUser } from './periods'
import { reviewsOfNewUser } from './reviews'
import { specialCharts } from './specialCharts'

export function newUser(uid: string, clock: Clock): UserData {
  const { accounts = [], hasSpecialCharts } = users.find((user) => user.uid === uid) ?? {}
  let id = 100
  const nextId = () => ++id
  const periods = periodsOfNewUser(nextId)
  const orders = accounts.flatMap((account) => ordersOfNewUser(account.id, nextId, clock))
  const reviews = reviewsOfNewUser(nextId, clock)
  const { charts, chartTemplates } = hasSpecialCharts
    ? specialCharts(nextId, clock)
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
