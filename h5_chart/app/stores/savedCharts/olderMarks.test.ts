import { afterEach, expect, test } from 'vitest'
import type { SyncRecord } from '../../records'
import { joinCharts } from './joinedChart'
import { forgetOlderMarks, readOlderMarks } from './olderMarks'

afterEach(() => localStorage.clear())

test('what the version of the page before hadn’t sent is newer than the server’s, and all else as it is there', () => {
  const chart = (name: string, objects: string[], { updateTime = 10, sync = true } = {}) =>
    ({ name, panelInfo: {}, drawList: objects.map((object) => ({ name: object })), updateTime, sync }) as SyncRecord
  const marks = { '1 changed': { drawn: 10, gone: -10, onServer: 9 }, '1 whole': { '': 0 }, '2 sent': { a: 1 } }
  localStorage.setItem('unsentCharts', JSON.stringify(Object.keys(marks)))
  localStorage.setItem('unsentChanges', JSON.stringify(marks))
  const { charts, versions } = readOlderMarks('1', [
    chart('sent', ['a']),
    chart('changed', ['drawn', 'old']),
    chart('whole', ['b']),
    chart('guest', ['c'], { sync: false }),
  ])
  expect([...versions]).toEqual([['sent', 10]])
  const served = { updateTime: 8 }
  const names = ({ drawList }: SyncRecord) => drawList.map(({ name }) => name).sort()
  const joined = (name: string, objects: string[]) =>
    names(joinCharts(charts.find((record) => record.name === name)!, chart(name, objects, served)).record)
  expect(joined('changed', ['gone', 'made'])).toEqual(['drawn', 'made'])
  expect(joined('whole', ['made'])).toEqual(['b', 'made'])

  forgetOlderMarks('1')
  expect(JSON.parse(localStorage.unsentCharts)).toEqual(['2 sent'])
  forgetOlderMarks('2')
  expect([localStorage.unsentCharts, localStorage.unsentChanges]).toEqual([undefined, undefined])
})
