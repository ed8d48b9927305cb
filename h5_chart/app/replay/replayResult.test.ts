/*
 * Mounts the result sheet and the result picture as Vue apps, and checks what leaves them: the
 * request to the review service, the close event, the text on the page and the names of downloaded
 * files. The replay store steers the sheet and the request, so the tests that depend on its mode
 * or state set these first. Each test gets new stores.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import { tradeApi } from '../net/tradeApi'
import type { ReviewResult } from '../replayRecords'
import { saveImage } from '../share/useScreenshot'
import '../stores/order'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { ReplayMode, ReplayState } from '../tables/replay'
import replayResult from './replayResult.vue'
import { requestResult } from './result'
import resultImage from './resultImage.vue'

/**
 * Four different times, so that the end time in the request shows which field it came from: 9 for
 * an exam, 5 for a training.
 */
const times = { startTime: 0, endTime: 9, closeStartTime: 4, closeEndTime: 5 }
const info = { ...times, duration: 120, examDuration: null, closePrice: 1 }
/**
 * The promise never settles, so the sheet stays as it is before the result arrives. The caller has
 * to unmount the returned app.
 */
const mount = (listeners: object = {}) => {
  const app = createApp(() =>
    h(replayResult, { show: true, info, pendingResult: new Promise<undefined>(() => {}), ...listeners }),
  )
  app.mount(document.createElement('div'))
  return app
}
beforeEach(() => {
  setActivePinia(createPinia())
  useReplayStore().setReplayMode(ReplayMode.DRILL)
})

test.each([
  ['an exam', 'planned end', ReplayMode.EXAM, times.endTime],
  ['a training', 'last bar', ReplayMode.DRILL, times.closeEndTime],
])('the result of %s that was stopped early covers the time up to its %s', async (_, __, replayMode, reviewEndTime) => {
  const request = vi.spyOn(tradeApi, 'getReviewResult').mockResolvedValue({} as ReviewResult)
  useReplayStore().setReplayMode(replayMode)
  requestResult(info)
  await expect.poll(() => request.mock.lastCall?.[0]).toMatchObject({ reviewEndTime })
})

test('the result sheet closes at once if the user has already begun another training', () => {
  const closesInState = (replayState: number) => {
    useReplayStore().replayState = replayState
    const close = vi.fn()
    mount({ 'onUpdate:show': close }).unmount()
    // Mounting and unmounting run synchronously, so this is true only if the sheet asks to close
    // at once, not after a timer or a response.
    return close.mock.calls.flat().includes(false)
  }
  expect([ReplayState.FINISH, ReplayState.READY, ReplayState.PLAYING].map(closesInState)).toEqual([false, true, true])
})

test('the result sheet shows the duration of a training before the result has loaded', async () => {
  useReplayStore().replayState = ReplayState.FINISH
  const app = mount()
  await nextTick()
  // `textContent` joins the label and the value without a space. The `duration` of 120 gives "2
  // min".
  expect(document.querySelector('.sheet')?.textContent).toContain('Training Duration2 min')
  app.unmount()
})

test('in "dev" mode, the downloaded picture of a result has the name of the symbol, and that of a chart is called chart.png', async () => {
  const fileNames: string[] = []
  // Has to be a `function`, because `this` is the clicked link that holds the file name.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    fileNames.push(this.download)
  })
  useVarietyStore().stock.uniqueCode = 'XAUUSD'
  const card = ref<InstanceType<typeof resultImage>>()
  const result = { orderTicket: '', winRateStr: '' } as InstanceType<typeof resultImage>['info']
  const app = createApp(() => h(resultImage, { info: result, ref: card }))
  app.mount(document.createElement('div'))
  await card.value?.downloadImg()
  app.unmount()
  saveImage('data:,')
  expect(fileNames).toEqual(['XAUUSD.png', 'chart.png'])
})
