/** Tests the swings of the price: the line of the ZigZag, and how chart patterns follow live bars. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createIndicator } from '../panels/addIndicator'
import { indexDataMap, panelPointsMap } from '../state/engine'
import type { DrawObj } from '../state/records'
import { addPanel, barsThrough, clearCharts, setNewestPrice } from '../testing/fixtures'
import { indexNewDataType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { index_extend_zigzag } from './extend_zigzag'
import { webchart_commonGetNewPointCalcList, webchart_commonNewCreateChartIndexDialog } from './shared/patternPoints'
import { calcZigZag } from './shared/zigzag'

const { UPDATE, ADD } = indexNewDataType
let obj: DrawObj

function tick(price: number, isNew: boolean) {
  const kind = isNew ? ADD : UPDATE
  setNewestPrice(price, kind)
  return kind
}

/** Updates the newest swings of a pattern after a tick. */
function updateWithTick(price: number, isNew: boolean) {
  const data = indexDataMap[obj.name]
  // A new bar makes the computed range one bar longer, as `Number(true)` is 1. An update of the
  // newest bar adds 0.
  data.end = (data.end ?? 0) + Number(isNew)
  return webchart_commonGetNewPointCalcList(obj, tick(price, isNew))
}

/**
 * Reads the newest bar when it is called. In the calls below, `tick` is an earlier argument, so
 * the price has already changed by then.
 */
const detail = () => ({ point: panelPointsMap.main[0] })
const swings = () => indexDataMap[obj.name].array.map(({ x, value }: { x: number; value: number }) => [x, value])

beforeEach(() => {
  // Each leg takes 15 bars, from the oldest price to the newest. The turn at 125 is therefore at
  // index 15 and the one at 130 at index 75. Highs and lows lie 0.1 beyond the price.
  addPanel('main', barsThrough(100, 130, 110, 140, 105, 125, 100), {
    period: 'H1',
    stock: { name: 'EURUSD' },
  } as object)
  obj = Object.assign(createIndicator(T.INDEX_EXTEND_ZIGZAG), { belong: 'main', draw_where: 'main', y_control: 'main' })
})
afterEach(clearCharts)

test('the ZigZag turns where the price does, and follows live bars', () => {
  index_extend_zigzag.calc?.(obj, 0, 390)
  const turns = [
    [15, 125.1],
    [30, 104.9],
    [45, 140.1],
    [60, 109.9],
    [75, 130.1],
  ]
  expect(swings()).toEqual([[0, 99.9], ...turns])

  index_extend_zigzag.calcNewData?.(obj, tick(98, false), detail())
  expect(swings()[0]).toEqual([0, 97.9])
  // Twelve rising bars move the low of 97.9 to index 12 and the high of 125.1 from 15 to 27. The
  // newest bar, at 110, becomes a swing high.
  for (let i = 1; i <= 12; i++) index_extend_zigzag.calcNewData?.(obj, tick(98 + i, true), detail())
  expect(swings().slice(0, 3)).toEqual([
    [0, 110.1],
    [12, 97.9],
    [27, 125.1],
  ])
  index_extend_zigzag.calc?.(obj, 0, 390)
  expect(swings().slice(0, 2)).toEqual([
    [0, 110.1],
    [12, 97.9],
  ])

  const legend = (index: number) => {
    index_extend_zigzag.calcCurrentMouseItem?.(obj, index, index)
    // Text that doesn't start with a number parses to NaN, so `||` keeps the text itself.
    return indexDataMap[obj.name]._top_left_TextArr?.map(({ text }) => Number.parseFloat(text) || text)
  }
  expect([legend(12), legend(13)]).toEqual([
    ['ZigZag(12,5,3)', 97.9],
    ['ZigZag(12,5,3)', 'N/A'],
  ])
})

test('a repeated search for swings returns equal swings in new objects', () => {
  const firstResult = calcZigZag(obj, panelPointsMap.main, 0)
  // Changes the returned object. If results were shared between searches, the next one would
  // return 99 as well.
  firstResult[0].x = 99
  expect(calcZigZag(obj, panelPointsMap.main, 0)[0].x).toBe(0)
  expect(calcZigZag(obj, panelPointsMap.main.slice(0, 11), 0)).toEqual([])
  // The bar is changed in place, in the same array, so a result remembered for that array alone
  // would still give 104.9.
  panelPointsMap.main[30].l = 90
  expect(calcZigZag(obj, panelPointsMap.main, 0)[2].value).toBe(90)
})

test('a live update changes the newest swings, and returns whether to search them for patterns again', () => {
  const points = () => calcZigZag(obj, panelPointsMap.main, 0)
  // Two separate searches fill the two lists, so they share no point objects, and a shift of one
  // leaves the other alone.
  indexDataMap[obj.name] = { end: 90, calcZigPointList: points(), rangeZigPointList: points().slice(0, 4) }
  // The price stays at 100, so no swing changes and `forbid` is true: there is nothing to search
  // again.
  expect(updateWithTick(100, false).forbid).toBe(true)

  const moved = updateWithTick(97, false)
  expect([moved.forbid, moved.list.map(({ x }) => x)]).toEqual([false, [0, 15, 30, 45]])

  // After the twelfth new bar, 110 is a swing high. The low is at index 12, and the oldest of the
  // four pattern swings, now at 57, drops out.
  for (let i = 1; i <= 11; i++) updateWithTick(97 + i, true)
  const { forbid, list } = updateWithTick(110, true)
  expect([forbid, list.map(({ x }) => x)]).toEqual([false, [0, 12, 27, 42]])
  expect(indexDataMap[obj.name].calcZigPointList).toHaveLength(6)
})

test('a swing high is removed from a pattern when its bar later makes a new low, too', () => {
  const knownSwings = calcZigZag(obj, panelPointsMap.main, 0).slice(0, 4)
  indexDataMap[obj.name] = {
    end: 90,
    calcZigPointList: [...knownSwings],
    rangeZigPointList: knownSwings.map((point) => ({ ...point })),
  }
  for (let i = 1; i <= 12; i++) updateWithTick(100 + i, true)
  const barIndexes = () => indexDataMap[obj.name].rangeZigPointList.map(({ x }: { x: number }) => x)
  expect(barIndexes()).toEqual([0, 12, 27, 42])
  // The newest swing is the high of the newest bar. Now this bar also has a new low, and a bar with both isn't a swing.
  panelPointsMap.main[0] = { ...panelPointsMap.main[0], l: 90 }
  // The swing at 0 goes, and the one at 57, which was at 45 before the twelve new bars, takes the
  // fourth place again.
  expect(webchart_commonGetNewPointCalcList(obj, UPDATE).forbid).toBe(true)
  expect(barIndexes()).toEqual([12, 27, 42, 57])
})

test('the message about a new pattern names the symbol and the period', () => {
  const showToast = vi.fn()
  Object.assign(page, { showToast, t: (key: string, params: object) => [key, ...Object.values(params)].join(' | ') })
  webchart_commonNewCreateChartIndexDialog({ belong: 'main', strandOption: { label: 'index_double_top', name: '' } })
  expect(showToast).toHaveBeenCalledWith('chart.show_newChartIndex_dialog | EURUSD, H1 | chart.index_double_top')
  Object.assign(page, { showToast: undefined, t: undefined })
})
