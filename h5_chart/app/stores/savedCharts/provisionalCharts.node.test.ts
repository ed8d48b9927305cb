/*
 * Checks which items `mergeProvisional` takes along when a single drawing is passed as `itemKeys`
 * and the target chart is still empty.
 */
import { expect, test, vi } from 'vitest'
import type { SyncRecord } from '../../records'
import { mergeProvisional } from './provisionalCharts'

vi.mock('../../../webchart/engine', async () => ({
  ...(await import('../../../webchart/panels/panelParam')),
  ...(await import('../../../webchart/objects/transientState')),
  ...(await import('../../../webchart/vocabulary/toolTypes')),
}))

// The line on the main panel moves alone. The other one belongs to `RSI panel`, so the indicator
// whose `draw_where` is that panel comes too, and first, since moved objects keep the order of
// `drawList`. `average` and `MACD` stay behind in both cases.
test.each([
  ['on the main panel', 'line', ['line']],
  ['on a sub-panel', 'line on RSI', ['RSI', 'line on RSI']],
])('a new drawing %s moves to the user’s own chart with only the indicators it needs', (_, drawing, movedNames) => {
  const drawList = [
    { name: 'average', belong: 'begun', draw_where: 'begun', type: 200 },
    { name: 'RSI', belong: 'begun', draw_where: 'RSI panel', type: 202 },
    { name: 'MACD', belong: 'begun', draw_where: 'MACD panel', type: 201 },
    { name: 'line', belong: 'begun', draw_where: '' },
    { name: 'line on RSI', belong: 'RSI panel', draw_where: '' },
  ]
  const provisional = { name: 'begun', panelInfo: {}, drawList, updateTime: 1 } as object as SyncRecord
  const target = { ...provisional, name: 'own', drawList: [] }
  expect(mergeProvisional(target, provisional, [drawing]).drawList.map(({ name }) => name)).toEqual(movedNames)
})
