/** The sheets of a replay work on its chart and its account: when it ends, they close. */
import { onMounted, type Ref, watch } from 'vue'
import { useReplayStore } from '../stores/replay'

export function closeWithReplay(show: Ref<boolean>): void {
  const replay = useReplayStore()
  const closeIfOver = () => {
    if (!replay.isReplay) show.value = false
  }
  watch(() => replay.isReplay, closeIfOver)
  // It may have ended while the sheet's code was loading.
  onMounted(closeIfOver)
}
