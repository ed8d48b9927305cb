/** The sheets of a replay work on its chart and its account: when it ends, they close. One of the live chart gives way to it. */
import { onMounted, type Ref, watch } from 'vue'
import { useReplayStore } from '../stores/replay'

export function closeWithReplay(show: Ref<boolean>, isOfReplay = true): void {
  const replay = useReplayStore()
  const closeIfOver = () => {
    if (replay.isReplay !== isOfReplay) show.value = false
  }
  watch(() => replay.isReplay, closeIfOver)
  // It may have ended while the sheet's code was loading.
  onMounted(closeIfOver)
}
