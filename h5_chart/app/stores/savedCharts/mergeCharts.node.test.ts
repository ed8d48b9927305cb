import { expect, test, vi } from 'vitest'
import type { SyncRecord } from '../../records'
import { changedChart, versionId } from './changeTimes'
import { mergeCharts } from './mergeCharts'

vi.mock('../../../webchart/engine', () => import('../../../webchart/panels/panelParam'))

/** Objects by their names, and what each says; those below the bars name their panel. */
type Objects = Record<string, string | { belong?: string; draw_where?: string }>
type Look = { readonly objects: Objects; readonly panelInfo?: object; readonly share?: boolean }

/** A version that a page without times has made. */
const older = (updateTime: number, { objects, panelInfo = {}, share = false }: Look) =>
  ({
    name: 'A',
    panelInfo,
    drawList: Object.entries(objects).map(([name, given]) => ({
      name,
      belong: 'A',
      draw_where: '',
      ...(typeof given === 'string' ? { value: given } : given),
    })),
    share,
    updateTime,
  }) as object as SyncRecord

/** What its user makes of a version, on a page that knows times. */
const after = (before: SyncRecord | undefined, updateTime: number, look: Look, ...names: string[]) =>
  changedChart(before, older(updateTime, look), names)

/** The same with an older page, which passes on the times that it has found. */
function passedOn(before: SyncRecord, updateTime: number, look: Look): SyncRecord {
  const next = older(updateTime, look)
  const { changeTimes } = before.panelInfo
  return { ...next, panelInfo: { ...next.panelInfo, ...(changeTimes && { changeTimes }) } }
}

const shown = ({ drawList }: SyncRecord) =>
  Object.fromEntries(drawList.map(({ name, value, belong }) => [name, value ?? belong]).sort())

/** In any order, and once more: it stays the same version, so nobody has to answer. */
function merged(a: SyncRecord, b: SyncRecord): SyncRecord {
  const record = mergeCharts(a, b)
  const others = [
    mergeCharts(b, a),
    ...[a, b].flatMap((each) => [mergeCharts(record, each), mergeCharts(each, record)]),
  ]
  for (const other of others) expect([versionId(other), shown(other)]).toEqual([versionId(record), shown(record)])
  return record
}

const both = after(undefined, 100, { objects: { moved: 'old', gone: 'old', kept: 'old' } }, 'moved', 'gone', 'kept')

test.each<[string, SyncRecord, SyncRecord, object]>([
  [
    'what was changed later counts, also a deletion',
    after(both, 200, { objects: { moved: 'here', gone: 'here', kept: 'old' } }, 'moved', 'gone'),
    after(both, 300, { objects: { moved: 'there', kept: 'old', made: 'there' } }, 'moved', 'gone', 'made'),
    { moved: 'there', kept: 'old', made: 'there' },
  ],
  [
    'what is only missing was lost on its way, and stays',
    both,
    after(both, 200, { objects: { moved: 'old' } }),
    { moved: 'old', gone: 'old', kept: 'old' },
  ],
  [
    'of a chart that was emptied nothing comes back',
    both,
    after(both, 200, { objects: {} }, 'moved', 'gone', 'kept'),
    {},
  ],
  [
    'so does what nobody has changed since the update',
    older(100, { objects: { a: 'old', lost: 'old' } }),
    after(older(100, { objects: { a: 'old', lost: 'old' } }), 200, { objects: { a: 'new' } }, 'a'),
    { a: 'new', lost: 'old' },
  ],
  [
    'an older page changes what it knew, and nothing that it hadn’t seen',
    after(both, 200, { objects: { moved: 'here', gone: 'old', kept: 'old', made: 'here' } }, 'moved', 'made'),
    passedOn(both, 300, { objects: { moved: 'old', kept: 'there', drawn: 'there' } }),
    { moved: 'here', kept: 'there', made: 'here', drawn: 'there' },
  ],
  [
    'of two versions without times the later one counts',
    older(100, { objects: { a: 'here', gone: 'here' } }),
    older(200, { objects: { a: 'there', made: 'there' } }),
    { a: 'there', made: 'there' },
  ],
  [
    'what nobody has changed since the update is as old as the last version without times',
    after(
      older(100, { objects: { a: 'old', b: 'old', gone: 'old' } }),
      300,
      { objects: { a: 'here', b: 'old', gone: 'old' } },
      'a',
    ),
    older(200, { objects: { a: 'there', b: 'there' } }),
    { a: 'here', b: 'there' },
  ],
])('%s', (_rule, here, there, expected) => {
  expect(shown(merged(here, there))).toEqual(expected)
})

test('versions are told apart by their numbers, and of two with the same content the higher one wins', () => {
  const numbered = (version: number): SyncRecord => {
    const changeTimes = { ...both.panelInfo.changeTimes, version }
    return { ...both, updateTime: Math.floor(version), panelInfo: { changeTimes } }
  }
  expect(versionId(merged(both, numbered(400.5)))).toBe(400.5)
  // Nobody would send one to a server that has the other.
  expect(merged(numbered(400.2), numbered(400.5)).updateTime).toBeGreaterThan(400)
  const [second, third] = ['b', 'c'].map((name) => after(both, 200, { objects: { [name]: '' } }, name))
  const newest = after(both, 300, { objects: { moved: 'new' } }, 'moved')
  expect(versionId(merged(newest, second))).not.toBe(versionId(merged(newest, third)))
})

test('versions of older pages from the same ms are merged alike, and a time that came as a text stays one', () => {
  const [a, b] = [older(100, { objects: { x: 'a', y: '' } }), older(100, { objects: { x: 'b', z: '', w: '' } })]
  expect(shown(merged(a, b))).toEqual({ x: 'b', y: '', z: '', w: '' })
  const text = { ...b, updateTime: '300' } as object as SyncRecord
  expect(merged(after(a, 200, { objects: { x: 'a' } }, 'x', 'y'), text).updateTime).toBeLessThan(400)
})

test('hundreds of lines stay deleted, and whoever hears of one more deletion has nothing to answer', () => {
  const names = Array.from({ length: 1099 }, (_, i) => `line ${i}`)
  const full = after(undefined, 100, { objects: Object.fromEntries(names.map((name) => [name, ''])) }, ...names)
  // The first 600 went in one go, all others one by one.
  const deleted = Object.fromEntries(names.map((name, i) => [name, Math.max(i, 599)]))
  const changeTimes = { version: 2000, since: 0, changed: {}, deleted }
  const before = older(2000, { objects: { a: '', b: '' }, panelInfo: { changeTimes } })
  expect(shown(merged(full, before))).toEqual({ a: '', b: '' })
  const next = after(before, 3000, { objects: { b: '' } }, 'a')
  const last = after(next, 4000, { objects: {} }, 'b')
  expect([merged(before, next), merged(next, last)].map(versionId)).toEqual([next, last].map(versionId))
  expect(Object.keys(last.panelInfo.changeTimes?.deleted ?? {})).toHaveLength(500)
})

test('a drawing below the bars that outlives its panel brings the indicator back', () => {
  const rsi = { draw_where: 'below' }
  const open = after(undefined, 100, { objects: { rsi } }, 'rsi')
  const drawn = after(open, 200, { objects: { rsi, line: { belong: 'below' } } }, 'line')
  const closed = after(open, 300, { objects: {} }, 'rsi')
  const back = merged(drawn, closed)
  expect(Object.keys(shown(back))).toEqual(['line', 'rsi'])
  const left = after(back, 400, { objects: { rsi } }, 'line')
  expect(Object.keys(shown(merged(left, closed))), 'a device wakes that knows it as closed').toEqual(['rsi'])
})

test('a closed panel that comes back keeps its place, though another device has drawn meanwhile', () => {
  const panels = { first: { draw_where: '1' }, second: { draw_where: '2' }, third: { draw_where: '3' } }
  const { second: _, ...left } = panels
  const open = after(undefined, 100, { objects: panels }, 'first', 'second', 'third')
  const closed = after(open, 200, { objects: left }, 'second')
  const opened = after(closed, 300, { objects: panels }, 'second')
  for (const time of [250, 350]) {
    const drawn = after(closed, time, { objects: { ...left, line: 'new' } }, 'line')
    for (const record of [mergeCharts(opened, drawn), mergeCharts(drawn, opened)]) {
      expect(record.drawList.map(({ name }) => name)).toEqual(['first', 'second', 'third', 'line'])
    }
  }
})

test('an average that is deleted stays so, though lines lie among the bars with it', () => {
  const line = 'on the chart'
  const open = after(undefined, 100, { objects: { average: { draw_where: 'A' }, line } }, 'average', 'line')
  const deleted = after(open, 200, { objects: { line } }, 'average')
  expect(shown(merged(open, deleted))).toEqual({ line })
})

test('settings are merged one by one, the symbol with all that belongs to it, and each device keeps its view', () => {
  const look = (panelInfo: object, share = false) => ({ objects: {}, panelInfo, share })
  const gold = { stock: { symbolId: 'gold' }, adjustment: 1, period: 'H1', first_element_idx: 5 }
  const euro = { stock: { symbolId: 'euro' }, adjustment: 0, period: 'H1', first_element_idx: 7 }
  const before = after(undefined, 100, look(gold), 'panelInfo.stock')
  const moved = after(before, 200, look(euro), 'panelInfo.stock')
  const shared = after(
    before,
    300,
    look({ ...gold, period: 'M5', first_element_idx: 9 }, true),
    'panelInfo.period',
    'share',
  )
  const { panelInfo, share } = merged(shared, moved)
  expect({ ...panelInfo, share }).toMatchObject({ ...euro, period: 'M5', share: true })
  expect(merged(shared, { ...shared, shareId: 'link' }).shareId).toBe('link')
  const sharedAnew = { ...after(shared, 400, look(gold, true), 'share'), shareId: 'new' }
  const drawn = { ...after(shared, 500, look(gold, true), 'panelInfo.period'), shareId: 'old' }
  expect(merged(sharedAnew, drawn).shareId).toBe('new')
  const changed = after(before, 200, look({ ...gold, footprint: 1 }), 'panelInfo.footprint')
  const takenAway = after(changed, 300, look(gold), 'panelInfo.footprint')
  expect(merged(shared, takenAway).panelInfo).not.toHaveProperty('footprint')
  expect(merged(merged(shared, changed), takenAway).panelInfo).not.toHaveProperty('footprint')
  expect(merged(changed, older(400, look(gold))).panelInfo, 'unknown to an older page').toHaveProperty('footprint')
  const damaged = after(before, 300, look({ period: 'H1' }), 'panelInfo.stock')
  expect(merged(before, damaged).panelInfo.stock).toEqual(gold.stock)
  const scrolled = after(before, 300, look({ ...gold, first_element_idx: 9 }), 'panelInfo.period')
  expect(mergeCharts(before, scrolled).panelInfo.first_element_idx).toBe(5)
})

test('a damaged chart takes nothing from the other one', () => {
  const damaged = { ...both, drawList: 5, updateTime: 400, panelInfo: { changeTimes: { changed: 'x' } } }
  expect(shown(mergeCharts(both, damaged as object as SyncRecord))).toEqual(shown(both))
})

test('a chart without drawings stays the same version when a copy of it lacks the empty list', () => {
  const chart = after(undefined, 100, { objects: {} })
  expect(mergeCharts(chart, { ...chart, drawList: undefined } as object as SyncRecord)).toBe(chart)
})

test('a merge keeps drawings that have lost their names, each once', () => {
  const damaged = older(100, { objects: { a: 'first', b: 'second' } })
  for (const obj of damaged.drawList) Reflect.deleteProperty(obj, 'name')
  const [here, there] = ['here', 'there'].map((name, i) => {
    const { drawList } = older(200, { objects: { [name]: name } })
    const drawn = { ...damaged, drawList: [...damaged.drawList, ...drawList], updateTime: 200 + i }
    return changedChart(damaged, drawn, [name])
  })
  expect(
    merged(here, there)
      .drawList.map(({ value }) => value)
      .sort(),
  ).toEqual(['first', 'here', 'second', 'there'])
})
