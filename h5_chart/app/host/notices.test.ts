import { afterEach, expect, test, vi } from 'vitest'
import { showNotice } from './notices'
import { loadKit, showToast } from './uiKit'

afterEach(() => vi.useRealTimers())

test('notices that come at once are shown one after the other, and none over another toast', async () => {
  await loadKit()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const shown = () => document.querySelector('.van-toast__text')?.textContent
  await showToast('The replay can’t start')
  for (const text of ['Rising flag', 'Price channel', 'Rectangle']) showNotice(text)
  const seen = []
  for (let i = 0; i < 4; i++) {
    await vi.advanceTimersByTimeAsync(i && 1900)
    seen.push(shown())
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(seen).toEqual(['The replay can’t start', 'Rising flag', 'Price channel', 'Rectangle'])
})
