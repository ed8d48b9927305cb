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

  constructor(
    private readonly options: ZigZagOptions,
    private readonly pointSize: number,
  ) {
    this.nextPosition = options.depth - 1
    this.unconfirmedPosition = this.nextPosition
  }

  copy(): SwingSearch {
    const { options, pointSize, nextPosition, unconfirmedPosition, swings, highs, lows } = this
    return Object.assign(new SwingSearch(options, pointSize), {
      ...{ nextPosition, unconfirmedPosition, swings: [...swings] },
      highs: { ...highs, unconfirmedPrices: [...highs.unconfirmedPrices] },
      lows: { ...lows, unconfirmedPrices: [...lows.unconfirmedPrices] },
    })
  }

  /**
   * Continues the search. `bars` are newest first. The oldest `depth - 1` of them aren't searched: they only complete
   * the windows of newer bars.
   */
  add(bars: readonly KLinePoint[]): this {
    const { depth, backstep } = this.options
    const { highs: windowHighs, lows: windowLows } = slidingRanges(bars, depth)
    for (let i = bars.length - depth; i >= 0; i--) {
      this.nextPosition++
      this.addCandidate(this.highs, bars[i].h, windowHighs[i])
      this.addCandidate(this.lows, bars[i].l, windowLows[i])
      if (this.highs.unconfirmedPrices.length > (backstep || 0)) this.confirmOldestBar()
    }
    return this
  }

  /** Adds the high or low of the next bar, if it is a new extreme of its window. Otherwise adds 0. */
  private addCandidate(candidates: Candidates, price: number, windowExtreme: number): void {
    const { direction, lastExtreme, unconfirmedPrices } = candidates
    const { deviation } = this.options
    candidates.lastExtreme = windowExtreme
    const isNearNewExtreme =
      windowExtreme !== lastExtreme && !(direction * (windowExtreme - price) > deviation * this.pointSize)
    if (isNearNewExtreme)
      for (let k = 0; k < unconfirmedPrices.length; k++)
        if (direction * (windowExtreme - unconfirmedPrices[k]) > 0) unconfirmedPrices[k] = 0
    unconfirmedPrices.unshift(isNearNewExtreme && price === windowExtreme ? price : 0)
  }

  /**
   * Decides whether the oldest unconfirmed bar is a swing. Highs and lows alternate: of several highs in a row, the
   * highest one remains, of several lows the lowest.
   */
  private confirmOldestBar(): void {
    const { swings } = this
    const [swingHigh, swingLow] = [this.highs.unconfirmedPrices.pop(), this.lows.unconfirmedPrices.pop()]
    const position = this.unconfirmedPosition++
    const lastSwing = swings.at(-1)
    // A bar that is both a high and a low is ignored, except as the first swing: then it counts as a low.
    if (lastSwing ? Boolean(swingHigh) === Boolean(swingLow) : !swingHigh && !swingLow) return
    const swing = { position, value: swingLow || swingHigh || 0, isLow: Boolean(swingLow) }
    if (lastSwing?.isLow !== swing.isLow) swings.push(swing)
    else if (swing.isLow ? swing.value < lastSwing.value : swing.value > lastSwing.value)
      swings[swings.length - 1] = swing
  }

  /** Ends the search and returns all swings. Call it only when the newest bar has been added. */
  confirmAll(): readonly Swing[] {
    while (this.highs.unconfirmedPrices.length > 0) this.confirmOldestBar()
    return this.swings
  }
}

type Settings = Partial<Record<keyof ZigZagOptions, string | number>>

function optionsOf({ depth, deviation, backstep }: Settings): ZigZagOptions {
  return { depth: Math.max(Math.trunc(Number(depth)), 1), deviation: Number(deviation), backstep: Number(backstep) }
}

const pointSizeOf = ({ y_axis }: _PanelParam): number => 10 ** -y_axis.precision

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
    const x = beginIndex + barCount - 1 - swings[k].position
    points.push({ x, value: swings[k].value, s: bars[x]?.t })
  }
  return points
}

/**
 * The last full search for swings. All chart patterns search the same bars, one after the other,
 * so they share its result.
 */
let lastSearch: { options: string; prices: Float64Array; swings: readonly Swing[] } | undefined

function matchesLastSearch(options: string, prices: Float64Array): boolean {
  return (
    lastSearch?.options === options &&
    lastSearch.prices.length === prices.length &&
    prices.every((p, k) => p === lastSearch?.prices[k])
  )
}

/** Returns the swings of `bars`, newest first. `beginIndex` is the index of the newest of these bars. */
export function calcZigZag(
  indexObj: DrawObj,
  bars: readonly KLinePoint[],
  beginIndex: number,
  option?: Settings,
): ZigZagPoint[] {
  const options = optionsOf(option ?? getValueFromIndexObj<ZigZagOptions>(indexObj))
  const panel = webChart_GetPanelParamByName(indexObj.belong)
  if (!panel || !(bars.length >= options.depth)) return []
  const key = [...Object.values(options), pointSizeOf(panel)].join()
  const prices = new Float64Array(2 * bars.length)
  bars.forEach(({ h, l }, k) => {
    prices[2 * k] = h
    prices[2 * k + 1] = l
  })
  if (!matchesLastSearch(key, prices)) {
    lastSearch = { options: key, prices, swings: new SwingSearch(options, pointSizeOf(panel)).add(bars).confirmAll() }
  }
  return toZigZagPoints(lastSearch?.swings ?? [], panel, beginIndex, bars.length)
}

/**
 * A search for swings that continues with the live bars of a chart. `closedBarSearch` has searched all bars but the
 * newest one, whose prices still change.
 */
interface LiveSearch {
  readonly key: string
  readonly closedBarSearch: SwingSearch
  /**
   * The swings of all bars, including the newest one. Computed again when `nextPosition`, or the newest
   * bar's `h` or `l`, changes.
   */
  latest?: { readonly nextPosition: number; readonly h: number; readonly l: number; readonly swings: readonly Swing[] }
}

/**
 * The live searches in each series of bars, last used first. The patterns of a chart share a search if
 * their settings are equal.
 */
const liveSearches = new WeakMap<readonly KLinePoint[], readonly LiveSearch[]>()
const maxLiveSearches = 20

/**
 * Updates the swings after the newest bar has changed, and returns the newest `maxSwings` of them. The result is the
 * same as that of a full search of the newest `barCount` bars.
 */
export function updateZigZag(indexObj: DrawObj, barCount: number, maxSwings?: number): ZigZagPoint[] {
  const options = optionsOf(getValueFromIndexObj<ZigZagOptions>(indexObj))
  const panel = webChart_GetPanelParamByName(indexObj.belong)
  const bars = panelPointsMap[indexObj.belong ?? '']
  const { depth } = options
  if (!panel || !bars?.[barCount - 1] || !(barCount >= depth)) return []
  const pointSize = pointSizeOf(panel)
  const key = [...Object.values(options), pointSize, bars[barCount - 1].t, seriesVersion(bars)].join()
  const searches = liveSearches.get(bars) ?? []
  const search: LiveSearch = searches.find(
    (cached) => cached.key === key && cached.closedBarSearch.nextPosition < barCount,
  ) ?? {
    key,
    closedBarSearch: new SwingSearch(options, pointSize),
  }
  if (search !== searches[0]) {
    const otherSearches = searches.filter((cached) => cached !== search)
    liveSearches.set(bars, [search, ...otherSearches].slice(0, maxLiveSearches))
  }

  const { closedBarSearch } = search
  // Add the bars that have closed since the last call.
  const closedCount = barCount - 1 - closedBarSearch.nextPosition
  if (closedCount > 0) closedBarSearch.add(bars.slice(1, closedCount + depth))
  const { nextPosition } = closedBarSearch
  const { h, l } = bars[0]
  if (search.latest?.nextPosition !== nextPosition || search.latest.h !== h || search.latest.l !== l) {
    search.latest = { nextPosition, h, l, swings: closedBarSearch.copy().add(bars.slice(0, depth)).confirmAll() }
  }
  return toZigZagPoints(search.latest.swings, panel, 0, barCount, maxSwings)
}
