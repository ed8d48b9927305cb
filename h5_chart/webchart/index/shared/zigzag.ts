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
  /** 1 for highs, -1 for lows. */
  readonly direction: 1 | -1
  /** Highest high or lowest low of the `depth` bars that were searched last. */
  lastExtreme: number
  /**
   * Highs or lows of the newest bars, newest first, with 0 for a bar that can't be a swing. A price becomes 0 when a
   * newer bar has a higher high or a lower low.
   */
  unconfirmedPrices: number[]
}

/** Searches for swings from the oldest bar to the newest. Continues when bars are added. */
class SwingSearch {
  /** Position of the next bar to search. The search begins with the oldest bar that has a full window of older bars. */
  nextPosition: number
  /** Position of the oldest bar that may still become a swing. */
  private unconfirmedPosition: number
  private swings: Swing[] = []
  private highs: Candidates = { direction: 1, lastExtreme: 0, unconfirmedPrices: [] }
  private lows: Candidates = { direction: -1, lastExtreme: 0, unconfirmedPrices: [] }

  constructor(private readonly options: SearchOptions) {
    this.nextPosition = options.depth - 1
    this.unconfirmedPosition = this.nextPosition
  }

  copy(): SwingSearch {
    const copy = new SwingSearch(this.options)
    copy.nextPosition = this.nextPosition
    copy.unconfirmedPosition = this.unconfirmedPosition
    copy.swings = [...this.swings]
    copy.highs = { ...this.highs, unconfirmedPrices: [...this.highs.unconfirmedPrices] }
    copy.lows = { ...this.lows, unconfirmedPrices: [...this.lows.unconfirmedPrices] }
    return copy
  }

  /**
   * Continues the search. `bars` are newest first. The oldest `depth - 1` of them aren't searched: they only complete
   * the windows of newer bars.
   */
  add(bars: readonly KLinePoint[]): this {
    const { depth, backstep } = this.options
    const { highs: windowHighs, lows: windowLows } = slidingRanges(bars, depth)
    // Begins with the oldest bar that has a full window.
    for (let i = bars.length - depth; i >= 0; i--) {
      this.nextPosition++
      this.addCandidate(this.highs, bars[i].h, windowHighs[i])
      this.addCandidate(this.lows, bars[i].l, windowLows[i])
      // The next bar can only remove prices of the `backstep` bars before it, so an older one is final. An invalid
      // `backstep` is NaN, and counts as 0.
      if (this.highs.unconfirmedPrices.length > (backstep || 0)) this.confirmOldestBar()
    }
    return this
  }

  /** Adds the high or low of the next bar, if it is a new extreme of its window. Otherwise adds 0. */
  private addCandidate(candidates: Candidates, price: number, windowExtreme: number): void {
    const { direction, lastExtreme: previousExtreme, unconfirmedPrices } = candidates
    candidates.lastExtreme = windowExtreme
    const isNewExtreme = windowExtreme !== previousExtreme
    // Never negative: no high is above the highest one, and no low below the lowest one.
    const distanceToExtreme = direction * (windowExtreme - price)
    const isFarFromExtreme = distanceToExtreme > this.options.maxDistance
    if (!isNewExtreme || isFarFromExtreme) {
      unconfirmedPrices.unshift(0)
      return
    }

    for (let k = 0; k < unconfirmedPrices.length; k++) {
      const isWeaker = direction * (windowExtreme - unconfirmedPrices[k]) > 0
      if (isWeaker) unconfirmedPrices[k] = 0
    }
    // A price that is only near the extreme removes weaker ones, too, but can't be a swing.
    unconfirmedPrices.unshift(price === windowExtreme ? price : 0)
  }

  /**
   * Decides whether the oldest unconfirmed bar is a swing. Highs and lows alternate: of several highs in a row, the
   * highest one remains, of several lows the lowest.
   */
  private confirmOldestBar(): void {
    const { swings } = this
    const high = this.highs.unconfirmedPrices.pop()
    const low = this.lows.unconfirmedPrices.pop()
    const position = this.unconfirmedPosition++
    const lastSwing = swings.at(-1)
    if (!high && !low) return
    // A bar that is both a high and a low is ignored, except as the first swing: then it counts as a low.
    if (high && low && lastSwing) return

    const swing = low ? { position, value: low, isLow: true } : { position, value: Number(high), isLow: false }
    if (!lastSwing || lastSwing.isLow !== swing.isLow) {
      swings.push(swing)
      return
    }
    const isMoreExtreme = swing.isLow ? swing.value < lastSwing.value : swing.value > lastSwing.value
    if (isMoreExtreme) swings[swings.length - 1] = swing
  }

  /** Ends the search and returns all swings. Call it only when the newest bar has been added. */
  confirmAll(): readonly Swing[] {
    while (this.highs.unconfirmedPrices.length > 0) this.confirmOldestBar()
    return this.swings
  }
}

type Settings = Partial<Record<keyof ZigZagOptions, string | number>>

/** Returns the settings as numbers. `maxDistance` is the deviation as a price difference. */
function optionsOf({ depth, deviation, backstep }: Settings, { y_axis }: _PanelParam) {
  const wholeDepth = Math.max(Math.trunc(Number(depth)), 1)
  const pointSize = 10 ** -y_axis.precision
  return { depth: wholeDepth, maxDistance: Number(deviation) * pointSize, backstep: Number(backstep) }
}

type SearchOptions = Readonly<ReturnType<typeof optionsOf>>

/**
 * Returns the newest `maxSwings` swings as points, newest first. `beginIndex` is the index of the newest of the
 * `barCount` bars that were searched.
 */
function toZigZagPoints(
  swings: readonly Swing[],
  panel: _PanelParam,
  beginIndex: number,
  barCount: number,
  maxSwings = swings.length,
): ZigZagPoint[] {
  const bars = barsOfPanel(panel)
  const points: ZigZagPoint[] = []
  for (let k = swings.length - 1; k >= 0 && points.length < maxSwings; k--) {
    // `position` counts from the oldest bar, a bar index from the newest one.
    const x = beginIndex + barCount - 1 - swings[k].position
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

  const swings = new SwingSearch(options).add(bars).confirmAll()
  // Copies the prices, because ticks change those of the newest bar.
  lastSearch = { key, prices: bars.map(({ h, l }) => ({ h, l })), swings }
  return swings
}

/** Returns the swings of `bars`, newest first. `beginIndex` is the index of the newest of these bars. */
export function calcZigZag(indexObj: DrawObj, bars: readonly KLinePoint[], beginIndex: number, option?: Settings) {
  const panel = webChart_GetPanelParamByName(indexObj.belong)
  if (!panel) return []
  const options = optionsOf(option ?? getValueFromIndexObj<ZigZagOptions>(indexObj), panel)
  const hasEnoughBars = bars.length >= options.depth
  return hasEnoughBars ? toZigZagPoints(findSwings(bars, options), panel, beginIndex, bars.length) : []
}

/** A search for swings that continues with the live bars of a chart. */
class LiveSearch {
  /** The swings of all bars, including the newest one, with the high and the low that it had. */
  private latest?: { nextPosition: number; h: number; l: number; swings: readonly Swing[] }

  constructor(
    readonly key: string,
    private readonly depth: number,
    /** Has searched all bars but the newest one, whose prices still change. */
    readonly closedBarSearch: SwingSearch,
  ) {}

  /** Returns the swings of the newest `barCount` bars. */
  update(bars: readonly KLinePoint[], barCount: number): readonly Swing[] {
    const { closedBarSearch, depth } = this
    // All bars but the newest one are closed. `nextPosition` counts from the oldest bar, so it is the number of bars
    // before the next one to search.
    const newlyClosedCount = barCount - 1 - closedBarSearch.nextPosition
    // Indexes count from the newest bar. `add` also needs the `depth - 1` bars before the newly closed ones.
    if (newlyClosedCount > 0) closedBarSearch.add(bars.slice(1, newlyClosedCount + depth))

    const { nextPosition } = closedBarSearch
    const { h, l } = bars[0]
    const { latest } = this
    const isCurrent = latest?.nextPosition === nextPosition && latest.h === h && latest.l === l
    if (isCurrent) return latest.swings

    // Only a copy searches the newest bar, because its prices still change.
    const swings = closedBarSearch.copy().add(bars.slice(0, depth)).confirmAll()
    this.latest = { nextPosition, h, l, swings }
    return swings
  }
}

/**
 * The live searches in each series of bars, last used first. The patterns of a chart share a search if
 * their settings are equal.
 */
const liveSearches = new WeakMap<readonly KLinePoint[], readonly LiveSearch[]>()
const maxLiveSearches = 20

/** Returns the search for the newest `barCount` bars. Creates it on first use. */
function getLiveSearch(bars: readonly KLinePoint[], barCount: number, options: SearchOptions): LiveSearch {
  const oldestTime = bars[barCount - 1].t
  const key = [...Object.values(options), oldestTime, seriesVersion(bars)].join()
  const searches = liveSearches.get(bars) ?? []
  // A search can't go back, so one that has already searched the newest of these bars is of no use.
  const cached = searches.find((search) => search.key === key && search.closedBarSearch.nextPosition < barCount)
  // The last used search is the first of the list, so the order stays.
  if (cached && cached === searches[0]) return cached

  const search = cached ?? new LiveSearch(key, options.depth, new SwingSearch(options))
  const otherSearches = searches.filter((other) => other !== search)
  liveSearches.set(bars, [search, ...otherSearches].slice(0, maxLiveSearches))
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
  const swings = getLiveSearch(bars, barCount, options).update(bars, barCount)
  return toZigZagPoints(swings, panel, 0, barCount, maxSwings)
}
