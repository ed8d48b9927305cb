/**
 * After a cut of the tick connection, or after the page was hidden, ticks are missing from the newest bar on. This fetches
 * the bars since then as soon as the chart is free to take them, or loads a chart anew that has failed to load meanwhile.
 */
import { panelPointsMap, webChart_HasLoadFailed } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { retryDelay } from './retries'

export function watchMissedTicks(fillGap: (from: number) => Promise<boolean>, reload: () => Promise<void>): void {
  const chart = useChartStore()
  const { panelData } = chart
  const replay = useReplayStore()
  /** Start of the newest bar as the gap began. The services' time: a phone's clock may be minutes off. */
  let missingSince: number | undefined
  let retry: ReturnType<typeof setTimeout> | undefined
  let failures = 0

  async function fill(): Promise<void> {
    clearTimeout(retry)
    if (missingSince === undefined || document.hidden) return
    if (panelData.loading) {
      retry = setTimeout(fill, retryDelay(0))
      return
    }
    // A chart without the newest page fetches it anyway when the view gets there.
    const hasFailed = webChart_HasLoadFailed(chart.panelName)
    if (replay.isReplay || (!hasFailed && (!panelData.newFinish || panelData.dataCount === 0))) {
      missingSince = undefined
      return
    }
    const since = missingSince
    try {
      // What a page has brought meanwhile isn't missing any more.
      const isFilled = !hasFailed && (await fillGap(Math.max(since, panelData.newestTime)))
      if (!isFilled) await reload()
      failures = 0
      if (missingSince === since) missingSince = undefined
    } catch {
      retry = setTimeout(fill, retryDelay(failures++))
    }
  }

  function missed(): void {
    failures = 0
    missingSince ??= panelPointsMap[chart.panelName ?? '']?.[0]?.t ?? 0
    fill()
  }

  eventBus.on('tick_socket_opened', missed)
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) missed()
  })
}
