/**
 * The way into a replay. Its code comes when the first one is opened; from then on the page's one controller is here for the
 * control bar, for what changes the chart, and for the host. Everything else about a replay stands in its store.
 */
import { shallowRef } from 'vue'
import type { KLineLoader } from '../chart/historyLoader'
import type { ReplayController } from './controller'

export const replayController = shallowRef<ReplayController>()

export async function openReplay(loader: KLineLoader): Promise<void> {
  const { useReplayController } = await import('./controller')
  replayController.value ??= useReplayController(loader)
  await replayController.value.openReplay()
}
