/** The order sheets work on the account of a replay: when it ends, they close. */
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
