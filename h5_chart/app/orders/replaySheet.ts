/**
 * Closes a sheet when its replay ends, because the sheet works with the chart and the account of the replay. With
 * `isReplaySheet = false`, closes a sheet of the live chart when a replay begins.
 */
import { onMounted, type Ref, watch } from 'vue'
import { useReplayStore } from '../stores/replay'

export function closeOnReplayChange(show: Ref<boolean>, isReplaySheet = true): void {
  const replay = useReplayStore()
  const closeIfReplayChanged = () => {
    if (replay.isReplay !== isReplaySheet) show.value = false
  }
  watch(() => replay.isReplay, closeIfReplayChanged)
  // The replay may have ended while the code of the sheet was loading.
  onMounted(closeIfReplayChanged)
}
