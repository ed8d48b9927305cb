/** The replays that a user has put aside to go on with later. */
import { number, read, record } from '../fields'
import { symbolById } from '../market/symbols'
import { Refusal } from '../refusal'
import { type Calls, userOf } from './calls'

/** What the list of replays shows. */
const summary = ['id', 'stock', 'period', 'saveTime', 'schedule', 'startTime', 'endTime']

export const replayCalls: Calls = {
  'GET /quotes/chart/getReplayList': (call) =>
    userOf(call).data.replays.map((replay) => Object.fromEntries(summary.map((name) => [name, replay[name]]))),

  'POST /quotes/chart/saveReplayInfo': async (call) => {
    const given = record(call.body) ?? {}
    const replay = { ...given, ...read({ id: given.id, stock: given.stock }, { id: number, stock: record }) }
    const { data } = userOf(call)
    data.replays = [replay, ...data.replays.filter(({ id }) => id !== replay.id)]
    await call.store.save()
  },

  'GET /quotes/chart/getReplayDetail': (call) => {
    const { id } = read(call.query, { id: number })
    const replay = userOf(call).data.replays.find((known) => known.id === id)
    if (!replay) throw new Refusal('This replay no longer exists.')
    if (!symbolById(String(replay.stock.symbolId))) throw new Refusal('This symbol is delisted.', '1017801')
    return replay
  },

  'DELETE /quotes/chart/deleteReplayById': async (call) => {
    const { id } = read(call.query, { id: number })
    const { data } = userOf(call)
    data.replays = data.replays.filter((replay) => replay.id !== id)
    await call.store.save()
  },
}
