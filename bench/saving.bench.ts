/** What it takes to keep a changed chart on the device: the charts beside it, full of drawings as they are, must not count. */
import { afterEach, expect, test, vi } from 'vitest'
import type { SyncRecord } from '../h5_chart/app/records'
import { storeCharts } from '../h5_chart/app/stores/savedCharts/storage'
import { restoreChanges } from '../h5_chart/storageBackup'
import { createNewDrawingObj } from '../h5_chart/webchart/objects/drawObj'
import { clearCharts } from '../h5_chart/webchart/testing/fixtures'
import { webChart_ToolType } from '../h5_chart/webchart/vocabulary/toolTypes'

afterEach(() => {
  vi.unstubAllGlobals()
  clearCharts()
})

/** What the database gets follows within the same task. */
async function timeOf(run: () => void): Promise<number> {
  const start = performance.now()
  run()
  for (let turn = 0; turn < 20; turn++) await undefined
  return performance.now() - start
}

test('a changed chart beside 50 others takes a small part of writing them all out', async () => {
  await restoreChanges()((ended) => ended)
  // The browser's own part goes with the length of the text. This one has only the time of the last change.
  let time: string | null = null
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => (key === 'lastChange' ? time : null),
    setItem(key: string, text: string) {
      if (key === 'lastChange') time = text
    },
  })
  const chart = (name: string): SyncRecord => ({
    name,
    panelInfo: {},
    drawList: Array.from({ length: 100 }, () => createNewDrawingObj(webChart_ToolType.SLASH)),
    sync: false,
    share: false,
    updateTime: 0,
    source: 'APP',
  })
  const others = Array.from({ length: 50 }, (_, i) => chart(`chart ${i}`))
  const changed = chart('changed')
  await storeCharts([changed, ...others])
  const [saving, writing]: number[][] = [[], []]
  for (let save = 0; save < 10; save++) {
    const charts = [{ ...changed }, ...others]
    saving.push(await timeOf(() => storeCharts(charts)))
    writing.push(await timeOf(() => JSON.stringify(charts)))
  }
  const ratio = Math.min(...saving) / Math.min(...writing)
  console.info(`Saving beside 50 charts: ${ratio.toFixed(2)} times the cost of writing them all out (at most 0.2)`)
  expect(ratio).toBeLessThanOrEqual(0.2)
})
