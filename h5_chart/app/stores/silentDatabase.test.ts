/*
 * Silences the database's requests and checks that reading gives up with an empty list, while
 * saving still works through the local storage alone.
 */
import { expect, test, vi } from 'vitest'
import type { SyncRecord } from '../records'
import { readOlderCharts, readStoredCharts, storeCharts } from './storedCharts'

test('a database that never answers holds up no start, and loses nothing', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(IDBRequest.prototype, 'addEventListener').mockImplementation(() => {})
  localStorage.setItem('olderCharts', '["a"]')
  expect(await readOlderCharts()).toEqual([])
  const newest = { name: 'b', panelInfo: {} } as SyncRecord
  expect(await storeCharts([newest])).toBe(true)
  expect(readStoredCharts()).toEqual([newest])
  // `older` stayed unset, so nothing rewrote this list of names.
  expect(localStorage.getItem('olderCharts')).toBe('["a"]')
  localStorage.clear()
})
