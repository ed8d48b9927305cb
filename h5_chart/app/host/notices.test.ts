import { afterEach, expect, test, vi } from 'vitest'
import { loadKit } from './kit'
import { showNotice } from './notices'

afterEach(() => vi.useRealTimers())

test('notices that come at once are shown one after the other', async () => {
  await loadKit()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const shown = () => document.querySelector('.van-toast__text')?.textContent
  for (const text of ['Rising flag', 'Price channel', 'Rectangle']) showNotice(text)
  const seen = []
  for (let i = 0; i < 3; i++) {
    await vi.advanceTimersByTimeAsync(i && 1900)
    seen.push(shown())
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(seen).toEqual(['Rising flag', 'Price channel', 'Rectangle'])
})
