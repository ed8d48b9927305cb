/**
 * After a cut of the tick connection, or after the page was hidden, bars are missing between the last tick and now. This
 * fetches them as soon as the chart is free to take them.
 */
import { eventBus } from '../eventBus'
import { useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'

const retryDelay = 1000
/** A service in trouble isn't asked more and more: the delay doubles so many times. */
const maxDoublings = 5

export function watchMissedTicks(fillGap: (cutAt: number) => Promise<void>): void {
  const { panelData } = useChartStore()
  const replay = useReplayStore()
  let missingSince: number | undefined
  let retry: ReturnType<typeof setTimeout> | undefined
  let failures = 0

  async function fill(): Promise<void> {
    clearTimeout(retry)
    if (missingSince === undefined || document.hidden) return
    // A chart without the newest page fetches it anyway when the view gets there.
    if (replay.isReplay || !panelData.newFinish || panelData.dataCount === 0) {
      if (!panelData.loading) missingSince = undefined
      return
    }
    const since = missingSince
    try {
      if (panelData.loading) throw new Error('A page is on its way.')
      await fillGap(since)
      failures = 0
      if (missingSince === since) missingSince = undefined
    } catch {
      retry = setTimeout(fill, retryDelay * 2 ** failures)
      failures = Math.min(failures + 1, maxDoublings)
    }
  }

  function missed(since: number): void {
    failures = 0
    missingSince = Math.min(missingSince ?? since, since)
    fill()
  }

  eventBus.on('tick_socket_reopened', missed)
  let hiddenSince = 0
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) hiddenSince = Date.now()
    else if (hiddenSince) missed(hiddenSince)
  })
}
