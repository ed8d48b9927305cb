/**
 * The way into a replay. Its code comes when the first one is opened; from then on the page's one controller is here for the
 * control bar, for what changes the chart, and for the host. Everything else about a replay stands in its store.
 */
import { shallowRef } from 'vue'
import type { KLineLoader } from '../chart/historyLoader'
import { bringTapped } from '../sheets'
import type { ReplayController } from './controller'

export const replayController = shallowRef<ReplayController>()

export async function openReplay(loader: KLineLoader): Promise<void> {
  const code = await bringTapped(() => import('./controller'))
  if (!code) return
  replayController.value ??= code.useReplayController(loader)
  await replayController.value.openReplay()
}
