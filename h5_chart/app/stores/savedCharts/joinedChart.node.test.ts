/*
 * Checks that `joinCharts` decides thing by thing, by the times at which users changed them,
 * instead of taking the later version whole. The tests build versions of one chart 'A' with small
 * made-up times: `older` makes one without change times, `after` hands it to `changedChart` with
 * the names that the user changed, and `passedOn` copies the times of the version before without
 * adding any. `joined` also swaps the sides and repeats the join, so a rule that depends on the
 * order of its arguments fails there. It compares objects only; settings and the order of the list
 * have assertions of their own.
 */
import { expect, test, vi } from 'vitest'
import type { SyncRecord } from '../../records'
import { changedChart } from './changeTimes'
import { joinCharts } from './joinedChart'

// `joinedChart.ts` takes `viewFields` from the engine. Vitest moves this call above the imports,
// so that module gets them from `panelParam` instead.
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
  // The times stay those of `before`, so they say nothing of this edit. The join can tell it only
  // from an `updateTime` that is later than the times.
  return { ...next, panelInfo: { ...next.panelInfo, ...(changeTimes && { changeTimes }) } }
}

/**
 * An object without a value shows its `belong` instead. Sorting fixes the order of the keys for
 * tests that compare `Object.keys`, but the order of `drawList` is lost here.
 */
const shown = ({ drawList }: SyncRecord) =>
  Object.fromEntries(drawList.map(({ name, value, belong }) => [name, value ?? belong]).sort())

/** In any order, and once more. */
function joined(a: SyncRecord, b: SyncRecord): SyncRecord {
  const { record } = joinCharts(a, b)
  expect(shown(joinCharts(b, a).record)).toEqual(shown(record))
  // Joining the result with either of its sources must change nothing. Otherwise, an object that
  // was already settled could vanish or come back with the next exchange.
  for (const version of [a, b]) expect(shown(joinCharts(record, version).record)).toEqual(shown(record))
  return record
}

const both = after(undefined, 100, { objects: { moved: 'old', gone: 'old', kept: 'old' } }, 'moved', 'gone', 'kept')

// The names at the end of `after` decide what a missing object means. In the first case, `gone` is
// missing at 300 and named: a deletion, which outweighs the change at 200. In the second, it is
// missing at 200 but not named, so it stays. In the last case, only `a` is named at 300, so `b` is
// as old as the version of 100, and its value from 200 counts.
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
  expect(shown(joined(here, there))).toEqual(expected)
})

test('a drawing below the bars that outlives its panel brings the indicator back', () => {
  const rsi = { draw_where: 'below' }
  const open = after(undefined, 100, { objects: { rsi } }, 'rsi')
  const drawn = after(open, 200, { objects: { rsi, line: { belong: 'below' } } }, 'line')
  // By time alone, the deletion at 300 would count. But the line of 200 still belongs to 'below',
  // a panel that none of the remaining objects opens, so `joinObjects` takes `rsi` back.
  const closed = after(open, 300, { objects: {} }, 'rsi')
  expect(Object.keys(shown(joined(drawn, closed)))).toEqual(['line', 'rsi'])
})

test('a closed panel that comes back keeps its place, though another device has drawn meanwhile', () => {
  const panels = { first: { draw_where: '1' }, second: { draw_where: '2' }, third: { draw_where: '3' } }
  const { second: _, ...left } = panels
  const open = after(undefined, 100, { objects: panels }, 'first', 'second', 'third')
  const closed = after(open, 200, { objects: left }, 'second')
  const opened = after(closed, 300, { objects: panels }, 'second')
  // The times lie on either side of 300, so each version is once the later one, whose order
  // `inOrder` starts from. At 250 that is first, second, third, and `line` goes in after `third`.
  // At 350 it is first, third, line, and `second` goes in after `first`.
  for (const time of [250, 350]) {
    const drawn = after(closed, time, { objects: { ...left, line: 'new' } }, 'line')
    for (const { record } of [joinCharts(opened, drawn), joinCharts(drawn, opened)]) {
      expect(record.drawList.map(({ name }) => name)).toEqual(['first', 'second', 'third', 'line'])
    }
  }
})

test('an average that is deleted stays so, though lines lie among the bars with it', () => {
  const line = 'on the chart'
  // The average stands in 'A', which is the name of the chart itself. `joinObjects` never counts
  // that panel as closed, so a line that belongs to it is no reason to bring the average back.
  const open = after(undefined, 100, { objects: { average: { draw_where: 'A' }, line } }, 'average', 'line')
  const deleted = after(open, 200, { objects: { line } }, 'average')
  expect(shown(joined(open, deleted))).toEqual({ line })
})

test('settings are joined one by one, the symbol with all that belongs to it, and each device keeps its view', () => {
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
  // The symbol was changed at 200 on one side only, the period and `share` at 300 on the other.
  // The position in view comes with the symbol: 7, not 9.
  const { panelInfo, share } = joined(shared, moved)
  expect({ ...panelInfo, share }).toMatchObject({ ...euro, period: 'M5', share: true })
  const changed = after(before, 200, look({ ...gold, footprint: 1 }), 'panelInfo.footprint')
  const takenAway = after(changed, 300, look(gold), 'panelInfo.footprint')
  expect(joined(shared, takenAway).panelInfo).not.toHaveProperty('footprint')
  // The first join brings the setting of 200 into the chart. The removal at 300 must still take it
  // out.
  expect(joined(joined(shared, changed), takenAway).panelInfo).not.toHaveProperty('footprint')
  expect(joined(changed, older(400, look(gold))).panelInfo, 'unknown to an older page').toHaveProperty('footprint')
  // The symbol is named as changed at 300, but is missing. `joinSettings` then leaves the one that
  // the other side has.
  const damaged = after(before, 300, look({ period: 'H1' }), 'panelInfo.stock')
  expect(joined(before, damaged).panelInfo.stock).toEqual(gold.stock)
  const scrolled = after(before, 300, look({ ...gold, first_element_idx: 9 }), 'panelInfo.period')
  // The symbol has the same time on both sides, so the view comes from the first argument. With
  // the arguments swapped, it would be 9.
  expect(joinCharts(before, scrolled).record.panelInfo.first_element_idx).toBe(5)
})

test('a damaged chart takes nothing from the other one', () => {
  // `drawList` has no length and `changed` is no list of times, yet the version is the later one,
  // 400 against 100. Its missing objects must not pass for deletions.
  const damaged = { ...both, drawList: 5, updateTime: 400, panelInfo: { changeTimes: { changed: 'x' } } }
  expect(shown(joinCharts(both, damaged as object as SyncRecord).record)).toEqual(shown(both))
})
