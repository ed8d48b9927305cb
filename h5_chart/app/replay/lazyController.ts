/**
 * Loads the code for replays when the user opens the first one, and creates `replayController`. The control bar, the
 * code that changes the chart, and the host call the controller. The state of a replay is in the replay store.
 */
import { shallowRef } from 'vue'
import type { KLineLoader } from '../chart/historyLoader'
import { loadWithRetries } from '../lazyComponents'
import { loadCodeAfterTap } from '../sheets'
import { readStorage } from '../storage'
import { unreportedTrainingsKey } from '../tables/replay'
import type { ReplayController } from './controller'

export const replayController = shallowRef<ReplayController>()

export async function openReplay(loader: KLineLoader): Promise<void> {
  const module = await loadCodeAfterTap(() => import('./controller'))
  if (!module) return
  replayController.value ??= module.useReplayController(loader)
  await replayController.value.openReplay()
}

/**
 * Reports the finished trainings that the page couldn't report to the review service before it was closed or the user
 * signed out. Otherwise they would be missing in the user's history.
 */
export async function reportFinishedTrainings(): Promise<void> {
  if (!readStorage(unreportedTrainingsKey)) return
  const { reportFinishedTrainings: sendReports } = await loadWithRetries(() => import('../trading/review'))
  sendReports()
}
