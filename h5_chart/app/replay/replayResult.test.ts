import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import '../stores/order'
import { useReplayStore } from '../stores/replay'
import { ReplayMode, ReplayState } from '../tables/replay'
import replayResult from './replayResult.vue'

test('a result whose sheet comes late doesn’t lie over the next training', () => {
  setActivePinia(createPinia())
  const replay = useReplayStore()
  replay.setReplayMode(ReplayMode.DRILL)
  const times = { startTime: 0, endTime: 9, closeStartTime: 4, closeEndTime: 5 }
  const info = { ...times, duration: 2, examDuration: null, closePrice: 1 }
  const isClosedIn = (replayState: number) => {
    replay.replayState = replayState
    const close = vi.fn()
    const given = { show: true, info, question: new Promise<undefined>(() => {}), 'onUpdate:show': close }
    const app = createApp(() => h(replayResult, given))
    app.mount(document.createElement('div'))
    app.unmount()
    return close.mock.calls.flat().includes(false)
  }
  expect([ReplayState.FINISH, ReplayState.READY, ReplayState.PLAYING].map(isClosedIn)).toEqual([false, true, true])
})
