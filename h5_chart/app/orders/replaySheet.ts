/** The sheets of a replay work on its chart and its account: when it ends, they close. */
import { type Ref, watch } from 'vue'
import { useReplayStore } from '../stores/replay'

export function closeWithReplay(show: Ref<boolean>): void {
  const replay = useReplayStore()
  watch(
    () => replay.isReplay,
    (isReplay) => {
      if (!isReplay) show.value = false
    },
  )
}
