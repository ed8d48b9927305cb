/** Limits the requests of an indicator to one a minute, although it is updated with every tick. */
import { indexDataMap } from '../state/engine'

export const sleep = (ms = 1000): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * Returns whether an indicator should request new data: true for the first call in each minute. This call returns after
 * 4 to 6 seconds, so that charts everywhere don't send their requests at the same moment.
 */
export async function shouldRequestThisMinute({ name }: { readonly name: string }): Promise<boolean> {
  const indicatorData = indexDataMap[name]
  if (!indicatorData) return false
  const minute = new Date().getMinutes()
  // The first request has no earlier minute to compare with. In minute 1 of an hour, it waits for the next minute.
  const { lastRequestMinute = 1 } = indicatorData
  if (minute === lastRequestMinute) return false
  indicatorData.lastRequestMinute = minute
  await sleep(Math.floor((4 + 2 * Math.random()) * 1000))
  return true
}
