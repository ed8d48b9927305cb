/*
 * Checks how charts left in local storage by an earlier version of the page are taken over. The
 * first test writes the marks by hand, reads them with `readOlderMarks` and joins the result with
 * server versions, so that the marks are judged by which objects survive. The second goes through
 * the chart store and checks which version counts as the server's after each start.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import type { SyncRecord } from '../../records'
import { useChartStore } from '../chart'
import { useMainStore } from '../main'
import { changedChart } from './changeTimes'
import { joinCharts } from './joinedChart'
import { forgetOlderMarks, readOlderMarks } from './olderMarks'
import { serverVersionsOf } from './serverVersions'
import { openCharts, readOlderCharts, storeCharts } from './storage'

afterEach(() => localStorage.clear())

test('what the version of the page before hadn’t sent is newer than the server’s, and all else as it is there', () => {
  const chart = (name: string, objects: string[], { updateTime = 10, sync = true } = {}) =>
    ({ name, panelInfo: {}, drawList: objects.map((object) => ({ name: object })), updateTime, sync }) as SyncRecord
  // `2 sent` belongs to another user, so it must not make the chart `sent` of user 1 count as
  // unsent.
  const marks = {
    '1 changed': { drawn: 10, gone: -10, early: 4, onServer: 9 },
    '1 whole': { '': 0 },
    '2 sent': { a: 1 },
  }
  localStorage.setItem('unsentCharts', JSON.stringify(Object.keys(marks)))
  localStorage.setItem('unsentChanges', JSON.stringify(marks))
  const { charts, versions } = readOlderMarks('1', [
    chart('sent', ['a']),
    chart('changed', ['drawn', 'old', 'early']),
    chart('whole', ['b']),
    chart('guest', ['c'], { sync: false }),
  ])
  // `changed` and `whole` are listed as unsent, and `guest` was saved without sync.
  expect([...versions]).toEqual([['sent', 10]])
  const served = { updateTime: 8 }
  const names = ({ drawList }: SyncRecord) => drawList.map(({ name }) => name).sort()
  const joined = (name: string, objects: string[]) =>
    names(joinCharts(charts.find((record) => record.name === name)!, chart(name, objects, served)).record)
  // The deletion of `gone` at 10 is later than the server's 8. `old` has no mark, so it goes
  // because the server lacks it, while `early` stays although its mark is only 4.
  expect(joined('changed', ['gone', 'made'])).toEqual(['drawn', 'early', 'made'])
  // The mark for the whole chart has time 0, so `b` gets the chart's own time, 10.
  expect(joined('whole', ['made'])).toEqual(['b', 'made'])

  const [changed] = charts.slice(1)
  const elsewhere = changedChart(undefined, chart('changed', ['early'], served), ['early'])
  // `toContain` compares objects by identity: the one changed at 8 must replace the one marked 4.
  expect(joinCharts(changed, elsewhere).record.drawList, 'moved there after it was moved here').toContain(
    elsewhere.drawList[0],
  )

  const [unsent, begunAnew] = [
    { ...chart('changed', ['drawn']), panelInfo: { period: 'M5' } },
    { ...chart('changed', [], served), panelInfo: { period: 'H1' } },
  ] as SyncRecord[]
  const pair = [...readOlderMarks('1', [unsent]).charts, changedChart(undefined, begunAnew, [])]
  const periods = [pair, [pair[1], pair[0]]].map(([here, there]) => joinCharts(here, there).record.panelInfo.period)
  expect(periods, 'the same on either device').toEqual(['M5', 'M5'])

  forgetOlderMarks('1')
  expect(JSON.parse(localStorage.unsentCharts)).toEqual(['2 sent'])
  // Both keys are shared by all users, so they are removed only when no other user's entry is
  // left.
  forgetOlderMarks('2')
  expect([localStorage.unsentCharts, localStorage.unsentChanges]).toEqual([undefined, undefined])
})

test('after an older version of the page, the server has the newest version of each chart that this one had nothing to tell of', async () => {
  const chart = (name: string, updateTime = 1) =>
    ({ name, panelInfo: {}, source: 'x'.repeat(700_000), updateTime, sync: true }) as SyncRecord
  // A fresh Pinia acts as a reload of the page: the stores start empty, while local storage keeps
  // its content.
  const start = async () => {
    setActivePinia(createPinia())
    Object.assign(useMainStore(), { uid: '1', token: 't' })
    const page = useChartStore()
    await page.openUserCharts()
    await page.olderCharts()
    return page
  }
  openCharts('1')
  await readOlderCharts()
  await storeCharts([chart('a'), chart('b'), chart('c')])
  serverVersionsOf('1').note(new Map([['c', 1]]))
  // The app has gone back to it for a while. The database keeps the chart as it was.
  localStorage.setItem('localChartList', JSON.stringify([chart('c', 2), chart('a')]))
  localStorage.setItem('localChartOwner', JSON.stringify({ uid: '1', names: ['a', 'b', 'c'] }))
  const page = await start()
  expect(serverVersionsOf('1').get('c')).toBe(2)

  // Version 3 is made by this page, so the next start must not take it for one that has arrived,
  // as it did with 2.
  page.setPanelList([chart('c', 3), chart('a')])
  await start()
  expect(serverVersionsOf('1').get('c'), 'it has still to be sent').toBe(2)
})
