/*
 * Checks what `mergeCharts` keeps when two versions of a chart meet, and when the result must be
 * an existing version instead of a new one. `legacyVersion` builds a version without change times,
 * `edited` has `createVersion` note which items the user changed, and `legacyEdit` carries
 * existing times over without noting its own change. `merge` repeats each merge in other orders
 * and compares ids as well as drawings, so a test that uses it also demands that all devices
 * settle on one version. Some tests call `mergeCharts` directly, for example to check the order of
 * drawings or the identity of the returned object.
 */
import { expect, test, vi } from 'vitest'
import type { SyncRecord } from '../../records'
import { createVersion, readObjects, versionId } from './changeTimes'
import { mergeCharts } from './mergeCharts'

// Vitest hoists this call above the imports, so what the tested modules import from the engine
// comes from `panelParam`.
vi.mock('../../../webchart/engine', () => import('../../../webchart/panels/panelParam'))

/** Maps names of objects to their values, or to their panel fields. */
type Objects = Record<string, string | { belong?: string; draw_where?: string }>
/**
 * The keys of `objects` become `drawList` in their own order, which the test of panel positions
 * relies on. Names that look like whole numbers would move to the front, as JavaScript sorts such
 * keys first.
 */
type Content = { readonly objects: Objects; readonly panelInfo?: object; readonly share?: boolean }

/** Creates a version without change times, as an older release saves it. */
const legacyVersion = (updateTime: number, { objects, panelInfo = {}, share = false }: Content) =>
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

/** Creates the next version after a user has changed the items `changedKeys`. */
const edited = (previous: SyncRecord | undefined, updateTime: number, content: Content, ...changedKeys: string[]) =>
  createVersion(previous, legacyVersion(updateTime, content), changedKeys)

/** Creates the next version as an older release does, which copies the existing change times. */
function legacyEdit(previous: SyncRecord, updateTime: number, content: Content): SyncRecord {
  const next = legacyVersion(updateTime, content)
  const { changeTimes } = previous.panelInfo
  // Without times in `previous`, the field is left out altogether, as in a chart that has never
  // had any.
  return { ...next, panelInfo: { ...next.panelInfo, ...(changeTimes && { changeTimes }) } }
}

/**
 * Objects are keyed by name here, so this can't show two drawings under the same name, nor their
 * order. Tests that need either read `drawList` themselves.
 */
const valuesOf = ({ drawList }: SyncRecord) =>
  Object.fromEntries(drawList.map(({ name, value, belong }) => [name, value ?? belong]).sort())

/**
 * Merges two versions. Also merges them in the other order, and the result with each of them again: the result must
 * stay the same, so that no device has to send it back.
 */
function merge(a: SyncRecord, b: SyncRecord): SyncRecord {
  const record = mergeCharts(a, b)
  // The swapped merge stands for the other device. The four others stand for a device that
  // receives the result while it still has an original, or the reverse.
  const repeated = [
    mergeCharts(b, a),
    ...[a, b].flatMap((version) => [mergeCharts(record, version), mergeCharts(version, record)]),
  ]
  // Ids are compared, too, because the same drawings under a new id would be one more version to
  // upload. Settings aren't compared, so tests of settings look at the returned record.
  for (const other of repeated)
    expect([versionId(other), valuesOf(other)]).toEqual([versionId(record), valuesOf(record)])
  return record
}

const base = edited(undefined, 100, { objects: { moved: 'old', gone: 'old', kept: 'old' } }, 'moved', 'gone', 'kept')

// An item that is missing counts as deleted only if its name is among the changed keys. So the
// cleared chart, which names all three, stays empty, while `gone` and `kept` come back in the case
// before it, which names none. In the case of the older release, `gone` has no newer change than
// 100 and is missing at 300, so it goes, but `moved` keeps the user's change of 200.
test.each<[string, SyncRecord, SyncRecord, object]>([
  [
    'the later change or deletion of an item counts',
    edited(base, 200, { objects: { moved: 'here', gone: 'here', kept: 'old' } }, 'moved', 'gone'),
    edited(base, 300, { objects: { moved: 'there', kept: 'old', made: 'there' } }, 'moved', 'gone', 'made'),
    { moved: 'there', kept: 'old', made: 'there' },
  ],
  [
    'an item that one version lacks, but that the user hasn’t deleted, is back',
    base,
    edited(base, 200, { objects: { moved: 'old' } }),
    { moved: 'old', gone: 'old', kept: 'old' },
  ],
  ['a cleared chart is still empty', base, edited(base, 200, { objects: {} }, 'moved', 'gone', 'kept'), {}],
  [
    'a lost item without a change time is back',
    legacyVersion(100, { objects: { a: 'old', lost: 'old' } }),
    edited(legacyVersion(100, { objects: { a: 'old', lost: 'old' } }), 200, { objects: { a: 'new' } }, 'a'),
    { a: 'new', lost: 'old' },
  ],
  [
    'the user’s changes are kept, even if an older release without them has saved the chart later',
    edited(base, 200, { objects: { moved: 'here', gone: 'old', kept: 'old', made: 'here' } }, 'moved', 'made'),
    legacyEdit(base, 300, { objects: { moved: 'old', kept: 'there', drawn: 'there' } }),
    { moved: 'here', kept: 'there', made: 'here', drawn: 'there' },
  ],
  [
    'the later of two versions without change times counts',
    legacyVersion(100, { objects: { a: 'here', gone: 'here' } }),
    legacyVersion(200, { objects: { a: 'there', made: 'there' } }),
    { a: 'there', made: 'there' },
  ],
  [
    'an item without a change time is as old as the last version without change times',
    edited(
      legacyVersion(100, { objects: { a: 'old', b: 'old', gone: 'old' } }),
      300,
      { objects: { a: 'here', b: 'old', gone: 'old' } },
      'a',
    ),
    legacyVersion(200, { objects: { a: 'there', b: 'there' } }),
    { a: 'here', b: 'there' },
  ],
])('after a merge, %s', (_rule, local, remote, expected) => {
  expect(valuesOf(merge(local, remote))).toEqual(expected)
})

test('versions of a chart that were saved in the same millisecond are distinguished by their ids', () => {
  // Only the id has a fraction: `numbered(400.5)` has an `updateTime` of 400 and a `version` of
  // 400.5. So 400.2 and 400.5 share their millisecond and differ by id alone.
  const numbered = (version: number): SyncRecord => {
    const changeTimes = { ...base.panelInfo.changeTimes, version }
    return { ...base, updateTime: Math.floor(version), panelInfo: { changeTimes } }
  }
  // The other version has everything that counts, so its id must come back unchanged. A new id
  // would mean an unnecessary version.
  expect(versionId(merge(base, numbered(400.5)))).toBe(400.5)
  // The merged version needs a later `updateTime` than both originals. Otherwise, it wouldn't be uploaded to a server
  // that already has one of them.
  expect(merge(numbered(400.2), numbered(400.5)).updateTime).toBeGreaterThan(400)
  // Both are made from `base` at the same time, one with a drawing `b` and one with `c`.
  const [second, third] = ['b', 'c'].map((name) => edited(base, 200, { objects: { [name]: '' } }, name))
  const newest = edited(base, 300, { objects: { moved: 'new' } }, 'moved')
  // Both merges have the same latest version, of 300, but different drawings. With equal ids, a
  // device would take the two results for the same chart, and `b` or `c` would be missing on one
  // of them.
  expect(versionId(merge(newest, second))).not.toBe(versionId(merge(newest, third)))
})

test('charts from older releases can be merged, even if their times are equal or one time is a text', () => {
  const [a, b] = [
    legacyVersion(100, { objects: { x: 'a', y: '' } }),
    legacyVersion(100, { objects: { x: 'b', z: '', w: '' } }),
  ]
  // Neither version is later, so nothing that only one of them has may be dropped. For `x` one
  // value has to be chosen, and `merge` checks that it is the same in either order.
  expect(valuesOf(merge(a, b))).toEqual({ x: 'b', y: '', z: '', w: '' })
  const text = { ...b, updateTime: '300' } as object as SyncRecord
  // In JavaScript, '300' + 1 is the text '3001'. The limit of 400 makes sure that the time is used
  // as a number.
  expect(merge(edited(a, 200, { objects: { x: 'a' } }, 'x', 'y'), text).updateTime).toBeLessThan(400)
})

test('even after hundreds of deletions, merging the next deletion neither restores a drawing nor creates an extra version', () => {
  const names = Array.from({ length: 1099 }, (_, i) => `line ${i}`)
  // All 1099 drawings exist since 100, which is earlier than any of the deletions below.
  const full = edited(undefined, 100, { objects: Object.fromEntries(names.map((name) => [name, ''])) }, ...names)
  // The first 600 drawings were deleted together, all others one by one.
  const deleted = Object.fromEntries(names.map((name, i) => [name, Math.max(i, 599)]))
  const changeTimes = { version: 2000, since: 0, changed: {}, deleted }
  const before = legacyVersion(2000, { objects: { a: '', b: '' }, panelInfo: { changeTimes } })
  // `full` stands for a device that has missed all the deletions. None of its drawings may come
  // back.
  expect(valuesOf(merge(full, before))).toEqual({ a: '', b: '' })
  const next = edited(before, 3000, { objects: { b: '' } }, 'a')
  const last = edited(next, 4000, { objects: {} }, 'b')
  // Each later version already contains the earlier one, so the merge must return its id and not
  // make another version.
  expect([merge(before, next), merge(next, last)].map(versionId)).toEqual([next, last].map(versionId))
  // With `a` and `b`, 1101 items have been deleted by now, but the version names just 500 of them.
  // The list must not grow with each deletion, as it is stored and sent with the chart.
  expect(Object.keys(last.panelInfo.changeTimes?.deleted ?? {})).toHaveLength(500)
})

test('a drawing on a deleted sub-panel restores the indicator of that sub-panel', () => {
  const rsi = { draw_where: 'below' }
  const open = edited(undefined, 100, { objects: { rsi } }, 'rsi')
  const drawn = edited(open, 200, { objects: { rsi, line: { belong: 'below' } } }, 'line')
  const closed = edited(open, 300, { objects: {} }, 'rsi')
  // `rsi` was deleted at 300, later than the line was drawn at 200. It comes back only because the
  // line lies on its panel.
  const restored = merge(drawn, closed)
  expect(Object.keys(valuesOf(restored))).toEqual(['line', 'rsi'])
  // The line that held the indicator is now deleted, and `closed` still has the deletion of 300.
  // `rsi` stays only if the merge has noted its return as a change that outweighs this deletion.
  const withoutLine = edited(restored, 400, { objects: { rsi } }, 'line')
  expect(
    Object.keys(valuesOf(merge(withoutLine, closed))),
    'merged again with the version without the sub-panel',
  ).toEqual(['rsi'])
})

test('a restored sub-panel keeps its position, even if the chart is merged with a new drawing from another device', () => {
  const panels = { first: { draw_where: '1' }, second: { draw_where: '2' }, third: { draw_where: '3' } }
  const { second: _, ...remaining } = panels
  const open = edited(undefined, 100, { objects: panels }, 'first', 'second', 'third')
  const closed = edited(open, 200, { objects: remaining }, 'second')
  const restored = edited(closed, 300, { objects: panels }, 'second')
  // The restored version is of 300, so the new drawing is once older and once newer. In both
  // cases, `second` has to stand between `first` and `third`, though the version with the line
  // lacks it.
  for (const time of [250, 350]) {
    const drawn = edited(closed, time, { objects: { ...remaining, line: 'new' } }, 'line')
    for (const record of [mergeCharts(restored, drawn), mergeCharts(drawn, restored)]) {
      expect(record.drawList.map(({ name }) => name)).toEqual(['first', 'second', 'third', 'line'])
    }
  }
})

test('an indicator that was deleted from the main panel stays deleted, even if the panel still has drawings', () => {
  const line = 'on the chart'
  // `average` is drawn in 'A', the main panel, which has the name of the chart, and `line` belongs
  // to the same panel. This panel can't be deleted, so the rule for sub-panels must not apply to
  // it.
  const open = edited(undefined, 100, { objects: { average: { draw_where: 'A' }, line } }, 'average', 'line')
  const deleted = edited(open, 200, { objects: { line } }, 'average')
  expect(valuesOf(merge(open, deleted))).toEqual({ line })
})

test('the settings of a chart are merged one by one, except that a symbol stays together with its price adjustment', () => {
  const withSettings = (panelInfo: object, share = false) => ({ objects: {}, panelInfo, share })
  const gold = { stock: { symbolId: 'gold' }, adjustment: 1, period: 'H1', first_element_idx: 5 }
  const euro = { stock: { symbolId: 'euro' }, adjustment: 0, period: 'H1', first_element_idx: 7 }
  const before = edited(undefined, 100, withSettings(gold), 'panelInfo.stock')
  const moved = edited(before, 200, withSettings(euro), 'panelInfo.stock')
  const shared = edited(
    before,
    300,
    withSettings({ ...gold, period: 'M5', first_element_idx: 9 }, true),
    'panelInfo.period',
    'share',
  )
  const { panelInfo, share } = merge(shared, moved)
  // The symbol of 200 wins over that of 100, and brings its adjustment 0 and its position 7 along,
  // although the other version is the later one. The period and `share` come from the change at
  // 300.
  expect({ ...panelInfo, share }).toMatchObject({ ...euro, period: 'M5', share: true })
  // The two differ in nothing but the link, which one of them doesn't know yet. It must not get
  // lost.
  expect(merge(shared, { ...shared, shareId: 'link' }).shareId).toBe('link')
  const sharedAgain = { ...edited(shared, 400, withSettings(gold, true), 'share'), shareId: 'new' }
  const drawn = { ...edited(shared, 500, withSettings(gold, true), 'panelInfo.period'), shareId: 'old' }
  // The link follows the later change of `share`, not the later version: `drawn` is of 500, but
  // its user changed the period, while `share` was changed again at 400.
  expect(merge(sharedAgain, drawn).shareId).toBe('new')
  const changed = edited(before, 200, withSettings({ ...gold, footprint: 1 }), 'panelInfo.footprint')
  const removed = edited(changed, 300, withSettings(gold), 'panelInfo.footprint')
  expect(merge(shared, removed).panelInfo).not.toHaveProperty('footprint')
  // The first merge adds the setting of 200 to a chart of 300. The removal at 300 still has to
  // count against the time of the setting, not of the chart.
  expect(merge(merge(shared, changed), removed).panelInfo).not.toHaveProperty('footprint')
  // The version of 400 is later, but has no change time for the setting. Its absence is no
  // removal.
  expect(
    merge(changed, legacyVersion(400, withSettings(gold))).panelInfo,
    'a setting that an older release doesn’t know',
  ).toHaveProperty('footprint')
  const damaged = edited(before, 300, withSettings({ period: 'H1' }), 'panelInfo.stock')
  // A chart needs its symbol, so a version that lacks it can't remove it, even though it names the
  // symbol as changed at 300.
  expect(merge(before, damaged).panelInfo.stock).toEqual(gold.stock)
  const scrolled = edited(before, 300, withSettings({ ...gold, first_element_idx: 9 }), 'panelInfo.period')
  // The first argument is the chart on this device. Scrolling on another device must not move the
  // view here from 5 to 9.
  expect(mergeCharts(before, scrolled).panelInfo.first_element_idx).toBe(5)
})

test('merging a chart with a damaged version removes nothing from the chart', () => {
  // The damaged version is later than `base`, 400 against 100, but neither its drawings nor its
  // change times can be read as lists. So what it lacks doesn't count as deleted.
  const damaged = { ...base, drawList: 5, updateTime: 400, panelInfo: { changeTimes: { changed: 'x' } } }
  expect(valuesOf(mergeCharts(base, damaged as object as SyncRecord))).toEqual(valuesOf(base))
})

test('two copies of a chart without drawings are the same version, even if one lacks the empty list of drawings', () => {
  const chart = edited(undefined, 100, { objects: {} })
  // `toBe` demands the same object, not an equal one. `mergeIncoming` compares by identity, so a
  // copy would count as a changed chart and be set on the page again.
  expect(mergeCharts(chart, { ...chart, drawList: undefined } as object as SyncRecord)).toBe(chart)
})

test('a merge neither loses nor duplicates drawings without names, even if two are equal, or if the drawings or their fields are in another order', () => {
  const nameless = ['first', 'twice', 'twice'].map((value) => ({ value, points: [{ t: 1, yPrice: 2 }] }))
  // The same drawings with their list reversed and their fields swapped, also within the points.
  // Neither the position in the list nor the plain JSON text can match them with the originals.
  const reordered = nameless.map(({ value }) => ({ points: [{ yPrice: 2, t: 1 }], value })).reverse()
  // The list replaces that of `legacyVersion`, which would give every object a name.
  const withObjects = (updateTime: number, drawList: object[]) =>
    ({ ...legacyVersion(updateTime, { objects: {} }), drawList }) as SyncRecord
  const damaged = withObjects(100, nameless)
  const edit = (updateTime: number, drawList: object[], changedKey: string) =>
    createVersion(damaged, withObjects(updateTime, drawList), [changedKey])
  // Reads the list itself, so that a drawing that is there twice is counted twice.
  const mergedValues = (a: SyncRecord, b: SyncRecord) => merge(a, b).drawList.map(({ value }) => value)
  const drawnHere = edit(200, [...nameless, { name: 'here', value: 'here' }], 'here')
  const drawnThere = edit(201, [{ name: 'there', value: 'there' }, ...reordered], 'there')
  // The three nameless drawings are in both versions and must appear once each, with both equal
  // ones kept. The two new drawings are added to them.
  expect(mergedValues(drawnHere, drawnThere).sort()).toEqual(['first', 'here', 'there', 'twice', 'twice'])

  // `readObjects` gives nameless drawings names. Those of the two equal drawings must differ, or
  // the deletion below would concern both.
  const [first, second, third] = readObjects(damaged)
  const withoutThird = edit(202, [first, second], third.name)
  // `drawnThere` still has both equal drawings, in its own order. The deletion at 202 must take
  // away exactly one of them, so the names have to fit in that version, too.
  expect(mergedValues(withoutThird, drawnThere).sort(), 'one of two equal drawings is deleted').toEqual([
    'first',
    'there',
    'twice',
  ])
})
