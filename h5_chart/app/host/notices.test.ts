/*
 * Puts three notices behind a toast that is already open and reads the visible text at steps of
 * 2000 ms of faked time, so each text must get its full turn.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { showNotice } from './notices'
import { loadUiKit, showToast } from './uiKit'

afterEach(() => vi.useRealTimers())

test('notices that arrive together are shown one after the other, and don’t replace another toast', async () => {
  await loadUiKit()
  // `performance` is faked too, because the notices compute their waiting time from it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const visibleText = () => document.querySelector('.van-toast__text')?.textContent
  await showToast('The replay can’t start')
  for (const text of ['Rising flag', 'Price channel', 'Rectangle']) showNotice(text)
  const visibleTexts = []
  for (let i = 0; i < 4; i++) {
    // The first round waits 0 ms and later ones 1900. With the 100 ms below, the readings fall at
    // 0, 2000, 4000 and 6000 ms.
    await vi.advanceTimersByTimeAsync(i && 1900)
    visibleTexts.push(visibleText())
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(visibleTexts).toEqual(['The replay can’t start', 'Rising flag', 'Price channel', 'Rectangle'])
})
