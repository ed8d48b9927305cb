/**
 * The way into a replay. Its code comes when the first one is opened; from then on the page's one controller is here for the
 * control bar, for what changes the chart, and for the host. Everything else about a replay stands in its store.
 */
import { shallowRef } from 'vue'
import type { KLineLoader } from '../chart/historyLoader'
import { loadForSure } from '../lazyComponents'
import { bringTapped } from '../sheets'
import { readStorage } from '../storage'
import { untoldKey } from '../tables/replay'
import type { ReplayController } from './controller'

export const replayController = shallowRef<ReplayController>()

export async function openReplay(loader: KLineLoader): Promise<void> {
  const code = await bringTapped(() => import('./controller'))
  if (!code) return
  replayController.value ??= code.useReplayController(loader)
  await replayController.value.openReplay()
}

/** A training that the user has finished belongs in the history, even when the page was closed right after it. */
export async function tellFinished(): Promise<void> {
  if (!readStorage(untoldKey)) return
  const { tellTheRest } = await loadForSure(() => import('../trading/review'))
  tellTheRest()
}
