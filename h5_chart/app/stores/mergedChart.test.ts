/*
 * Checks `mergeChart` with small charts built by `chart`, whose objects carry the name of their
 * side as value, so that `texts` shows which side each object of the result came from. The cases
 * differ in the remembered changes and in which version is later.
 */
import { expect, test } from 'vitest'
import type { SyncRecord } from '../records'
import { mergeChart } from './mergedChart'

/** Objects by their names, and what each says; those below the bars name their panel. */
type Objects = Record<string, string | { belong?: string; draw_where?: string }>
/**
 * Unless `given` says otherwise, an object belongs to 'A', the chart itself, which counts as an
 * open panel even with an empty list.
 */
const chart = (objects: Objects, updateTime: number, panelInfo: object = {}) =>
  ({
    name: 'A',
    panelInfo,
    drawList: Object.entries(objects).map(([name, given]) => ({
      name,
      belong: 'A',
      draw_where: '',
      ...(typeof given === 'string' ? { value: given } : given),
    })),
    updateTime,
  }) as unknown as SyncRecord
const texts = ({ drawList }: SyncRecord) => Object.fromEntries(drawList.map(({ name, value }) => [name, value]))

/**
 * `a` and `b` exist on both sides, `made` and `unseen` only here.
 */
const here = { a: 'here', b: 'here', made: 'here', unseen: 'here' }
const there = { a: 'there', b: 'there', gone: 'there', elsewhere: 'there' }

// A positive change keeps the object from here, a negative one drops it. `gone: 5` has no object
// here to keep, so the one from there stays.
test.each([
  ['nothing', {}, there],
  ['one that both have', { a: 5 }, { ...there, a: 'here' }],
  ['a new one and a deletion', { made: 5, gone: -5 }, { a: 'there', b: 'there', elsewhere: 'there', made: 'here' }],
  ['one that was lost here without being deleted', { gone: 5 }, there],
  ['the whole chart, the later version', { '': 0 }, { ...there, ...here }],
])('with %s remembered, all else becomes as it is there', (_what, changes, expected) => {
  const merged = mergeChart(chart(here, 20), chart(there, 10), changes)
  expect(texts(merged)).toEqual(expected)
  expect(merged.updateTime).toBeGreaterThan(20)
})

test('of a whole chart, an earlier version adds only what is missing', () => {
  // 5 is before 10, so `a` and `b` come from there.
  expect(texts(mergeChart(chart(here, 5), chart(there, 10), { '': 0 }))).toEqual({ ...here, ...there })
})

test('the settings of a chart are joined one by one, and a missing one stays missing', () => {
  const own = chart({}, 1, { period: 'M5', adjustment: 1, mine: 1 })
  const other = chart({}, 2, { period: 'H1', adjustment: 0, theirs: 2 })
  // `mine` is missing there and not among the changes, so it goes.
  const { panelInfo } = mergeChart(own, other, { 'panelInfo.period': 1 })
  expect(panelInfo).toEqual({ period: 'M5', adjustment: 0, theirs: 2 })
})

test('a drawing below the bars keeps its panel, unless that was closed here', () => {
  const panel = { rsi: { draw_where: 'below' } }
  const line = { belong: 'below' }
  const names = (merged: SyncRecord) => merged.drawList.map(({ name }) => name).sort()
  // `rsi` isn't among the changes, but returns because `line` needs the panel 'below'.
  expect(names(mergeChart(chart({ ...panel, line }, 1), chart({ a: '' }, 2), { line: 1 }))).toEqual([
    'a',
    'line',
    'rsi',
  ])
  // Without `rsi` on either side, `line` has no panel left and goes too.
  expect(names(mergeChart(chart({ a: '' }, 1), chart({ ...panel, line }, 2), { rsi: -1 }))).toEqual([])
})

test('a damaged chart takes nothing from the other one', () => {
  const damaged = { ...chart({}, 1), drawList: 5 } as unknown as SyncRecord
  // The damaged list counts as empty, so only the remembered `a` stays.
  expect(texts(mergeChart(chart(here, 2), damaged, { a: 1 }))).toEqual({ a: 'here' })
  expect(texts(mergeChart(damaged, chart(there, 2), { a: 1 }))).toEqual(there)
})
