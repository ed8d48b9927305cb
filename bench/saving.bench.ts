/**
 * Measures how long a changed chart takes to be stored on the device. The user's other saved charts must add hardly any
 * time, even if they have many drawings.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { SyncRecord } from '../h5_chart/app/records'
import { loadAllCharts, storeCharts } from '../h5_chart/app/stores/savedCharts/storage'
import { readRowKeys } from '../h5_chart/chartRows'
import { startRestore } from '../h5_chart/storageBackup'
import { createNewDrawingObj } from '../h5_chart/webchart/objects/drawObj'
import { clearCharts } from '../h5_chart/webchart/testing/fixtures'
import { webChart_ToolType } from '../h5_chart/webchart/vocabulary/toolTypes'

afterEach(() => {
  vi.unstubAllGlobals()
  clearCharts()
})

/** Returns how long `run` takes in ms, with the work that it leaves to microtasks. */
async function measureMs(run: () => void): Promise<number> {
  const start = performance.now()
  run()
  for (let microtask = 0; microtask < 20; microtask++) await undefined
  return performance.now() - start
}

test('storing one changed chart of 51 takes a small part of the time to convert all of them to JSON', async () => {
  // Another benchmark may have left a list of charts. Without this list, the page deletes the charts in its database.
  localStorage.clear()
  await startRestore()((backup) => backup)
  // Only afterwards are charts written to the database.
  await loadAllCharts()
  // Replaces the local storage, because the browser's time to write a text depends on its length. The replacement only
  // stores the time of the last change.
  let lastChange: string | null = null
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => (key === 'lastChange' ? lastChange : null),
    setItem(key: string, text: string) {
      if (key === 'lastChange') lastChange = text
    },
    removeItem() {},
  })
  const createChart = (name: string): SyncRecord => ({
    name,
    panelInfo: {},
    drawList: Array.from({ length: 100 }, () => createNewDrawingObj(webChart_ToolType.SLASH)),
    sync: false,
    share: false,
    updateTime: 0,
    source: 'APP',
  })
  const otherCharts = Array.from({ length: 50 }, (_, i) => createChart(`chart ${i}`))
  const changedChart = createChart('changed')
  await storeCharts([changedChart, ...otherCharts])
  const storedVersions = async () =>
    (await readRowKeys()).flatMap(([, name, version]) => (name === 'changed' ? version : []))
  const [storeDurations, jsonDurations]: number[][] = [[], []]
  for (let updateTime = 1; updateTime <= 10; updateTime++) {
    const charts = [{ ...changedChart, updateTime }, ...otherCharts]
    let storing: Promise<boolean> | undefined
    storeDurations.push(
      await measureMs(() => {
        storing = storeCharts(charts)
      }),
    )
    await storing
    expect(await storedVersions()).toEqual([updateTime])
    jsonDurations.push(await measureMs(() => JSON.stringify(charts)))
  }
  const ratio = Math.min(...storeDurations) / Math.min(...jsonDurations)
  console.info(
    `Storing one changed chart of 51: ${ratio.toFixed(2)} times the duration of converting all to JSON (limit: 0.2)`,
  )
  expect(ratio).toBeLessThanOrEqual(0.2)
})
