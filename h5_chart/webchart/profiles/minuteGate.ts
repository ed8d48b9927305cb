/** Lets an indicator that is asked to refresh with every tick do so once a minute. */
import { indexDataMap } from '../state/engine'

export const sleep = (ms = 1000): Promise<void> => new Promise((done) => setTimeout(done, ms))

/** The first call in each minute is told yes, some seconds later: charts everywhere would ask in the same moment. */
export async function shouldRequestThisMinute({ name }: { readonly name: string }): Promise<boolean> {
  const data = indexDataMap[name]
  if (!data) return false
  const minute = new Date().getMinutes()
  if (minute === (data.lastRequestMinute ?? 1)) return false
  data.lastRequestMinute = minute
  await sleep(Math.floor((4 + 2 * Math.random()) * 1000))
  return true
}
