/*
 * Checks which messages a chart sends for a given view. A handler collects them as pairs of type
 * and data in `messages`, and the tests compare the whole list, so an extra request or another
 * order fails, too.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { panelSuperpositionPointsMap } from '../state/engine'
import { webChart_registerMsgHandler } from '../state/messages'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_msgType } from '../vocabulary/enumerations'
import { webChart_TryNeedMoreData } from './historyRequests'

const { HISTORY_DATA, NEW_DATA } = webChart_msgType
let messages: unknown[][]

beforeEach(() => {
  messages = []
  webChart_registerMsgHandler('test', (type, data) => messages.push([type, data]))
})
afterEach(() => {
  clearCharts()
  delete panelSuperpositionPointsMap.p
  webChart_registerMsgHandler('test')
})

// The views lie on the limits. Index 6 is just too old to count as near the newest bar (5 or
// less), and of 1000 bars, the limit at the old end lies between 750 and 751.
test.each([
  { view: 'in the middle', first: 6, last: 750, isReplay: false, expected: [] },
  { view: 'near the oldest bar', first: 700, last: 751, isReplay: false, expected: [HISTORY_DATA] },
  { view: 'at the newest bar', first: 5, last: 50, isReplay: false, expected: [NEW_DATA] },
  { view: 'at the newest bar of a replay', first: -5, last: 50, isReplay: true, expected: [] },
])(
  'a chart whose view is $view requests older or newer bars only if it needs them',
  ({ first, last, isReplay, expected }) => {
    const panel = addPanel('p', makeBars(1000), { first_element_idx: first, last_element_idx: last, isReplay })
    webChart_TryNeedMoreData(panel)
    expect(messages).toEqual(expected.map((type) => [type, { panelName: 'p' }]))
  },
)

// Bars run from new to old. The series `short` covers only indices 120 to 179 of the visible 100
// to 200, so it lacks bars at both ends. The chart's own symbol needs none.
test('a request for missing bars of an overlaid symbol contains the id of that symbol', () => {
  const bars = makeBars(1000)
  const panel = addPanel('p', bars, { first_element_idx: 100, last_element_idx: 200 })
  panelSuperpositionPointsMap.p = { complete: bars, short: bars.slice(120, 180), empty: [] }
  webChart_TryNeedMoreData(panel)
  expect(messages).toEqual([
    [HISTORY_DATA, { panelName: 'p', symbolId: 'short' }],
    [NEW_DATA, { panelName: 'p', symbolId: 'short' }],
    [HISTORY_DATA, { panelName: 'p', symbolId: 'empty' }],
  ])
})
