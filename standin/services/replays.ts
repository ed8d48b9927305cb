/** Calls for saved replays, which a user can continue later. */
import { number, readFields, record } from '../fields'
import { symbolById } from '../market/symbols'
import { Refusal } from '../refusal'
import { type Calls, requireUser } from './calls'

/** Fields of a replay in the list of saved replays. */
const summaryFields = ['id', 'stock', 'period', 'saveTime', 'schedule', 'startTime', 'endTime']

export const replayCalls: Calls = {
  'GET /quotes/chart/getReplayList': (call) =>
    requireUser(call).data.replays.map((replay) =>
      Object.fromEntries(summaryFields.map((name) => [name, replay[name]])),
    ),

  'POST /quotes/chart/saveReplayInfo': async (call) => {
    const fields = record(call.body) ?? {}
    // The checked id and stock are spread last, so they replace the raw values, while the other
    // fields are stored as the page sent them.
    const replay = { ...fields, ...readFields({ id: fields.id, stock: fields.stock }, { id: number, stock: record }) }
    const { data } = requireUser(call)
    // Saving under a known id replaces the old replay, and the saved one moves to the front of the
    // list.
    data.replays = [replay, ...data.replays.filter(({ id }) => id !== replay.id)]
    await call.store.save()
  },

  'GET /quotes/chart/getReplayDetail': (call) => {
    const { id } = readFields(call.query, { id: number })
    const replay = requireUser(call).data.replays.find((candidate) => candidate.id === id)
    if (!replay) throw new Refusal('This replay no longer exists.')
    // The replay stays stored in this case. The code is one of the businessCodes in rest.ts, so
    // the refusal isn't reported as a mistake of the page.
    if (!symbolById(String(replay.stock.symbolId))) throw new Refusal('This symbol is delisted.', '1017801')
    return replay
  },

  'DELETE /quotes/chart/deleteReplayById': async (call) => {
    const { id } = readFields(call.query, { id: number })
    const { data } = requireUser(call)
    // An unknown id changes nothing and is no error, so a repeated request succeeds too.
    data.replays = data.replays.filter((replay) => replay.id !== id)
    await call.store.save()
  },
}
