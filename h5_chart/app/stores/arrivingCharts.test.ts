/*
 * Runs one pushed chart through `takePushed` against an in-memory list and checks which version
 * the list then holds.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { shallowRef } from 'vue'
import type { SyncRecord } from '../records'
import { useArrivingCharts } from './arrivingCharts'
import { LatestUploads } from './latestUploads'

test('a pushed chart counts though the one here was made at the same time, as it is on two devices with slow clocks', () => {
  setActivePinia(createPinia())
  // `sync` must be true, or the push would count as a deletion; the empty `drawList` still passes
  // as a whole record.
  const version = (period: string) =>
    ({ name: 'A', panelInfo: { period }, drawList: [], updateTime: 5, sync: true }) as object as SyncRecord
  const panelList = shallowRef([version('H1')])
  const setPanelList = (list: SyncRecord[]) => {
    panelList.value = list
  }
  const charts = {
    panelData: { panelName: 'A' },
    panelList,
    setPanelList,
    // Only a deletion of a chart with unsent changes calls this.
    replaceChart() {},
    arrivedChart: shallowRef(),
  }
  useArrivingCharts(charts as unknown as Parameters<typeof useArrivingCharts>[0], new LatestUploads()).takePushed(
    version('M5'),
  )
  // One entry: the pushed record replaces H1 rather than joining it.
  expect(panelList.value.map(({ panelInfo }) => panelInfo.period)).toEqual(['M5'])
})
