/**
 * Finds the swings of the price: the highs and lows at which it turned. Used by the ZigZag
 * indicator and the chart patterns.
 */
import { barsOfPanel, seriesVersion } from '../../bars/barStore'
import { getValueFromIndexObj } from '../../objects/indicatorOptions'
import { panelPointsMap } from '../../state/engine'
import { webChart_GetPanelParamByName } from '../../state/lookups'
import type { _PanelParam, DrawObj, KLinePoint } from '../../state/records'
import { slidingRanges } from './extremes'

/** Number of newest swings that a chart pattern stores. */
export const webchart_zigzag_calcNewPoint_count = 6

/**
 * A swing high or low. `x` is the index of its bar, and `s` the time at which that bar started. Lists are newest first.
 */
export interface ZigZagPoint {
  x: number
  value: number
  s?: number
}

export interface ZigZagOptions {
  /** A swing is the highest high or the lowest low of this many bars. */
  depth: number
  /**
   * In points (smallest price steps). Applies when the last `depth` bars have a new highest high. If the
   * newest bar's own high is at most this far below it, lower highs among the last `backstep` bars are
   * removed. The same applies to lows.
   */
  deviation: number
  /** Number of older bars among which weaker highs or lows are removed. */
  backstep: number
}

interface Swing {
  /** Position of the swing's bar, counted from the oldest bar. New bars don't change it. */
  readonly position: number
  readonly value: number
  readonly isLow: boolean
}

/** Highs or lows that may become swings. */
interface Candidates {
  readonly isLow: boolean
  /** Highest high or lowest low of the `depth` bars that were searched last. */
  lastExtreme: number
  /** Highs or lows of the newest bars, newest first, with `noSwing` for a bar that can't be a swing. */
  unconfirmedPrices: number[]
}

/** Takes the place of a price that can't be a swing. */
const noSwing = 0

/** Searches for swings from the oldest bar to the newest. Continues when bars are added. */
class SwingSearch {
  /** Number of bars that have been searched or can't be swings. */
  searchedCount: number
  private swings: Swing[] = []
  private highs: Candidates = { isLow: false, lastExtreme: 0, unconfirmedPrices: [] }
  private lows: Candidates = { isLow: true, lastExtreme: 0, unconfirmedPrices: [] }

  constructor(readonly options: SearchOptions) {
    // The oldest `depth - 1` bars can't be swings, because they have no full window.
    this.searchedCount = options.depth - 1
  }

  copy(): SwingSearch {
    const copy = new SwingSearch(this.options)
    copy.searchedCount = this.searchedCount
    copy.swings = [...this.swings]
    copy.highs = { ...this.highs, unconfirmedPrices: [...this.highs.unconfirmedPrices] }
    copy.lows = { ...this.lows, unconfirmedPrices: [...this.lows.unconfirmedPrices] }
    return copy
  }

  /**
   * Searches the bars from the oldest one, at `barCount` - 1, to the one at `newestIndex`. Leaves out those that an
   * earlier call has searched. `bars` are newest first.
   */
  searchNewBars(bars: readonly KLinePoint[], newestIndex: number, barCount: number): this {
    const { depth, backstep } = this.options
    const newCount = barCount - newestIndex - this.searchedCount
    if (newCount <= 0) return this

    // Includes the `depth - 1` bars before the new ones, which complete the window of the oldest new bar.
    const windowBars = bars.slice(newestIndex, newestIndex + newCount + depth - 1)
    const { highs: windowHighs, lows: windowLows } = slidingRanges(windowBars, depth)
    for (let i = newCount - 1; i >= 0; i--) {
      this.searchedCount++
      this.addCandidate(this.highs, windowBars[i].h, windowHighs[i])
      this.addCandidate(this.lows, windowBars[i].l, windowLows[i])
      // The next bar can only remove highs and lows of the newest `backstep` bars. Those of older bars are final.
      const isOldestFinal = this.highs.unconfirmedPrices.length > backstep
      if (isOldestFinal) this.confirmOldestBar()
    }
    return this
  }

  /** Adds the high or low of the next bar, or `noSwing` if it isn't a new extreme of its window. */
  private addCandidate(candidates: Candidates, price: number, windowExtreme: number): void {
    const isNewExtreme = windowExtreme !== candidates.lastExtreme
    candidates.lastExtreme = windowExtreme
    // The new extreme may be the price of an older bar, if the previous extreme has just left the window.
    const isFarFromExtreme = Math.abs(windowExtreme - price) > this.options.maxDistance
    const isNearNewExtreme = isNewExtreme && !isFarFromExtreme
    if (isNearNewExtreme) removeWeakerPrices(candidates, windowExtreme)

    const isCandidate = isNearNewExtreme && price === windowExtreme
    candidates.unconfirmedPrices.unshift(isCandidate ? price : noSwing)
  }

  /** Decides whether the oldest unconfirmed bar is a swing. */
  private confirmOldestBar(): void {
    const position = this.searchedCount - this.highs.unconfirmedPrices.length
    // `noSwing`, which is 0, if the bar's high or low can't be a swing.
    const high = this.highs.unconfirmedPrices.pop()
    const low = this.lows.unconfirmedPrices.pop()
    // A bar that is both a high and a low is ignored, except as the first swing: then it counts as a low.
    const isIgnored = high && low && this.swings.length > 0
    if (isIgnored) return
    if (low) this.addSwing({ position, value: low, isLow: true })
    else if (high) this.addSwing({ position, value: high, isLow: false })
  }

  /** Highs and lows alternate: of several highs in a row, the highest one remains, of several lows the lowest. */
  private addSwing(swing: Swing): void {
    const lastSwing = this.swings.at(-1)
    if (lastSwing?.isLow !== swing.isLow) {
      this.swings.push(swing)
      return
    }
    const isMoreExtreme = swing.isLow ? swing.value < lastSwing.value : swing.value > lastSwing.value
    if (isMoreExtreme) this.swings[this.swings.length - 1] = swing
  }

  /** Ends the search and returns all swings. Call it only when the newest bar has been added. */
  confirmAll(): readonly Swing[] {
    while (this.highs.unconfirmedPrices.length > 0) this.confirmOldestBar()
    return this.swings
  }
}

/** Removes highs below `extreme`, or lows above it. */
function removeWeakerPrices({ isLow, unconfirmedPrices }: Candidates, extreme: number): void {
  for (let k = 0; k < unconfirmedPrices.length; k++) {
    const isWeaker = isLow ? unconfirmedPrices[k] > extreme : unconfirmedPrices[k] < extreme
    if (isWeaker) unconfirmedPrices[k] = noSwing
  }
}

type Settings = Partial<Record<keyof ZigZagOptions, string | number>>

/**
 * Returns the settings as numbers. `maxDistance` is the deviation as a price difference. An invalid `backstep` counts
 * as 0.
 */
function optionsOf({ depth, deviation, backstep }: Settings, { y_axis }: _PanelParam) {
  const wholeDepth = Math.max(Math.trunc(Number(depth)), 1)
  const pointSize = 10 ** -y_axis.precision
  return { depth: wholeDepth, maxDistance: Number(deviation) * pointSize, backstep: Number(backstep) || 0 }
}

type SearchOptions = Readonly<ReturnType<typeof optionsOf>>

/** Returns the newest `maxSwings` swings as points, newest first. `oldestIndex` is that of the oldest searched bar. */
function toZigZagPoints(swings: readonly Swing[], panel: _PanelParam, oldestIndex: number, maxSwings = swings.length) {
  const bars = barsOfPanel(panel)
  const points: ZigZagPoint[] = []
  for (let k = swings.length - 1; k >= 0 && points.length < maxSwings; k--) {
    // `position` counts from the oldest bar, a bar index from the newest one.
    const x = oldestIndex - swings[k].position
    points.push({ x, value: swings[k].value, s: bars[x]?.t })
  }
  return points
}

/**
 * The last full search for swings. All chart patterns search the same bars, one after the other,
 * so they share its result.
 */
let lastSearch: { key: string; prices: Prices; swings: readonly Swing[] } | undefined

/** The highs and lows of some bars. */
type Prices = readonly Pick<KLinePoint, 'h' | 'l'>[]

const areEqual = (a: Prices, b: Prices): boolean =>
  a.length === b.length && a.every(({ h, l }, k) => h === b[k].h && l === b[k].l)

function findSwings(bars: readonly KLinePoint[], options: SearchOptions): readonly Swing[] {
  const key = Object.values(options).join()
  if (lastSearch?.key === key && areEqual(lastSearch.prices, bars)) return lastSearch.swings

  const swings = new SwingSearch(options).searchNewBars(bars, 0, bars.length).confirmAll()
  // Copies the prices, because ticks change those of the newest bar.
  lastSearch = { key, prices: bars.map(({ h, l }) => ({ h, l })), swings }
  return swings
}

/** Returns the swings of `bars`, newest first. `beginIndex` is the index of the newest of these bars. */
export function calcZigZag(indexObj: DrawObj, bars: readonly KLinePoint[], beginIndex: number, option?: Settings) {
  const panel = webChart_GetPanelParamByName(indexObj.belong)
  if (!panel) return []
  const options = optionsOf(option ?? getValueFromIndexObj<ZigZagOptions>(indexObj), panel)
  if (bars.length < options.depth) return []
  const oldestIndex = beginIndex + bars.length - 1
  return toZigZagPoints(findSwings(bars, options), panel, oldestIndex)
}

/** A search for swings that continues with the live bars of a chart. */
class LiveSearch {
  /** The swings of all bars, including the newest one, with the high and the low that it had. */
  private latest?: { barCount: number; h: number; l: number; swings: readonly Swing[] }

  /** `closedBarSearch` searches all bars but the newest one, whose prices still change. */
  constructor(readonly closedBarSearch: SwingSearch) {}

  /** Returns the swings of the newest `barCount` bars. */
  update(bars: readonly KLinePoint[], barCount: number): readonly Swing[] {
    const { closedBarSearch, latest } = this
    const { h, l } = bars[0]
    const isCurrent = latest?.barCount === barCount && latest.h === h && latest.l === l
    if (isCurrent) return latest.swings

    // The bar at index 0 is still open. Only a copy searches it, because its prices may change.
    closedBarSearch.searchNewBars(bars, 1, barCount)
    const swings = closedBarSearch.copy().searchNewBars(bars, 0, barCount).confirmAll()
    this.latest = { barCount, h, l, swings }
    return swings
  }
}

/** The live searches in each series of bars. The patterns of a chart share a search if their settings are equal. */
const liveSearches = new WeakMap<readonly KLinePoint[], Map<string, LiveSearch>>()
/** The searches of a series are deleted at this number, because most of them are outdated then. */
const maxLiveSearches = 20

/** Returns the search for the newest `barCount` bars. Creates it on first use. */
function getLiveSearch(bars: readonly KLinePoint[], barCount: number, options: SearchOptions): LiveSearch {
  const oldestTime = bars[barCount - 1].t
  const key = [...Object.values(options), oldestTime, seriesVersion(bars)].join()
  const searches = liveSearches.get(bars) ?? new Map<string, LiveSearch>()
  liveSearches.set(bars, searches)
  const cached = searches.get(key)
  const closedCount = barCount - 1
  // A search can't go back. It has gone too far if the newest bars were removed after it.
  if (cached && cached.closedBarSearch.searchedCount <= closedCount) return cached

  if (searches.size >= maxLiveSearches) searches.clear()
  const search = new LiveSearch(new SwingSearch(options))
  searches.set(key, search)
  return search
}

/**
 * Updates the swings after the newest bar has changed, and returns the newest `maxSwings` of them. The result is the
 * same as that of a full search of the newest `barCount` bars.
 */
export function updateZigZag(indexObj: DrawObj, barCount: number, maxSwings?: number): ZigZagPoint[] {
  const panel = webChart_GetPanelParamByName(indexObj.belong)
  const bars = panelPointsMap[indexObj.belong ?? '']
  if (!panel) return []
  const options = optionsOf(getValueFromIndexObj<ZigZagOptions>(indexObj), panel)
  const hasEnoughBars = barCount >= options.depth && bars?.length >= barCount
  if (!hasEnoughBars) return []
  const search = getLiveSearch(bars, barCount, options)
  const swings = search.update(bars, barCount)
  return toZigZagPoints(swings, panel, barCount - 1, maxSwings)
}
