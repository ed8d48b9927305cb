/** The swings of the price: where it turned. The ZigZag draws them, and chart patterns are found among them. */
import { barsOfPanel, seriesVersion } from '../../bars/barStore'
import { getValueFromIndexObj } from '../../objects/indicatorOptions'
import { panelPointsMap } from '../../state/engine'
import { webChart_GetPanelParamByName } from '../../state/lookups'
import type { _PanelParam, DrawObj, KLinePoint } from '../../state/records'
import { rangesOf } from './extremes'

/** How many of the newest swings a chart pattern remembers. */
export const webchart_zigzag_calcNewPoint_count = 6

/** A swing high or low, at the bar with index `x`, which began at `s`. Lists of them are newest first. */
export interface ZigZagPoint {
  x: number
  value: number
  s?: number
}

export interface ZigZagOptions {
  /** A swing is the extreme of this many bars. */
  depth: number
  /** In points: how far a bar may miss a new extreme and still make weaker swings near it give way. */
  deviation: number
  /** How many older bars are near. */
  backstep: number
}

/** Counted from the oldest bar, so that new bars leave it where it is. */
interface Swing {
  readonly place: number
  readonly value: number
  readonly isLow: boolean
}

/** Highs or lows of which a swing may be made. */
interface Candidates {
  readonly direction: 1 | -1
  lastExtreme: number
  /** Those that a newer extreme can still undo: the newest bars, newest first, with their prices, and 0 for all others. */
  near: number[]
}

/** Goes through the bars from the oldest to the newest, and on with each new one. */
class SwingSearch {
  /** That of the next bar. The first is the oldest one that ends a whole window of bars. */
  next: number
  private settled: number
  private swings: Swing[] = []
  private highs: Candidates = { direction: 1, lastExtreme: 0, near: [] }
  private lows: Candidates = { direction: -1, lastExtreme: 0, near: [] }

  constructor(
    private readonly options: ZigZagOptions,
    private readonly pointSize: number,
  ) {
    this.next = options.depth - 1
    this.settled = this.next
  }

  copy(): SwingSearch {
    const { options, pointSize, next, settled, swings, highs, lows } = this
    return Object.assign(new SwingSearch(options, pointSize), {
      ...{ next, settled, swings: [...swings] },
      highs: { ...highs, near: [...highs.near] },
      lows: { ...lows, near: [...lows.near] },
    })
  }

  /** Goes on with all of these bars that have a whole window among them; newest first, as always. */
  add(bars: readonly KLinePoint[]): this {
    const { depth, backstep } = this.options
    const { highs, lows } = rangesOf(bars, depth)
    for (let i = bars.length - depth; i >= 0; i--) {
      this.next++
      this.addCandidate(this.highs, bars[i].h, highs[i])
      this.addCandidate(this.lows, bars[i].l, lows[i])
      if (this.highs.near.length > (backstep || 0)) this.settle()
    }
    return this
  }

  private addCandidate(candidates: Candidates, price: number, extreme: number): void {
    const { direction, lastExtreme, near } = candidates
    const { deviation } = this.options
    candidates.lastExtreme = extreme
    const isNew = extreme !== lastExtreme && !(direction * (extreme - price) > deviation * this.pointSize)
    if (isNew) for (let k = 0; k < near.length; k++) if (direction * (extreme - near[k]) > 0) near[k] = 0
    near.unshift(isNew && price === extreme ? price : 0)
  }

  /** Swings alternate: of several highs without a low between them the highest stays, of lows the lowest. */
  private settle(): void {
    const { swings } = this
    const [high, low] = [this.highs.near.pop(), this.lows.near.pop()]
    const place = this.settled++
    const last = swings.at(-1)
    // A bar that is both begins with its low, and turns nothing later on.
    if (last ? Boolean(high) === Boolean(low) : !high && !low) return
    const swing = { place, value: low || high || 0, isLow: Boolean(low) }
    if (last?.isLow !== swing.isLow) swings.push(swing)
    else if (swing.isLow ? swing.value < last.value : swing.value > last.value) swings[swings.length - 1] = swing
  }

  /** Ends the search: no newer bar comes. */
  finish(): readonly Swing[] {
    while (this.highs.near.length > 0) this.settle()
    return this.swings
  }
}

type Settings = Partial<Record<keyof ZigZagOptions, string | number>>

function optionsOf({ depth, deviation, backstep }: Settings): ZigZagOptions {
  return { depth: Math.max(Math.trunc(Number(depth)), 1), deviation: Number(deviation), backstep: Number(backstep) }
}

const pointSizeOf = ({ y_axis }: _PanelParam): number => 10 ** -y_axis.precision

/** At most so many points, newest first; the newest of `barCount` bars has the index `beginIndex`. */
function pointsOf(
  swings: readonly Swing[],
  panel: _PanelParam,
  beginIndex: number,
  barCount: number,
  most = swings.length,
): ZigZagPoint[] {
  const bars = barsOfPanel(panel)
  const points: ZigZagPoint[] = []
  for (let k = swings.length - 1; k >= 0 && points.length < most; k--) {
    const x = beginIndex + barCount - 1 - swings[k].place
    points.push({ x, value: swings[k].value, s: bars[x]?.t })
  }
  return points
}

/** The last search. Each chart pattern asks for the swings of the same bars, one after the other. */
let known: { options: string; prices: Float64Array; swings: readonly Swing[] } | undefined

function isKnown(options: string, prices: Float64Array): boolean {
  return (
    known?.options === options &&
    known.prices.length === prices.length &&
    prices.every((p, k) => p === known?.prices[k])
  )
}

/** The swings of a run of bars, newest first, whose newest has the index `beginIndex`. */
export function calcZigZag(
  indexObj: DrawObj,
  data: readonly KLinePoint[],
  beginIndex: number,
  option?: Settings,
): ZigZagPoint[] {
  const options = optionsOf(option ?? getValueFromIndexObj<ZigZagOptions>(indexObj))
  const panel = webChart_GetPanelParamByName(indexObj.belong)
  if (!panel || !(data.length >= options.depth)) return []
  const key = [...Object.values(options), pointSizeOf(panel)].join()
  const prices = new Float64Array(2 * data.length)
  data.forEach(({ h, l }, k) => {
    prices[2 * k] = h
    prices[2 * k + 1] = l
  })
  if (!isKnown(key, prices)) {
    known = { options: key, prices, swings: new SwingSearch(options, pointSizeOf(panel)).add(data).finish() }
  }
  return pointsOf(known?.swings ?? [], panel, beginIndex, data.length)
}

/** A search that follows the live bars of a chart. It has seen all but the newest bar, which still moves. */
interface LiveSearch {
  readonly key: string
  readonly closed: SwingSearch
  /** The swings with the newest bar as it was last. */
  latest?: { readonly next: number; readonly h: number; readonly l: number; readonly swings: readonly Swing[] }
}

/** Of each series, the last used first. The patterns of a chart share one, unless their settings differ. */
const liveSearches = new WeakMap<readonly KLinePoint[], readonly LiveSearch[]>()
const mostLiveSearches = 20

/** The newest swings, at most so many, after a change of the newest of `barCount` bars: those that a full search finds. */
export function renewZigZag(indexObj: DrawObj, barCount: number, most?: number): ZigZagPoint[] {
  const options = optionsOf(getValueFromIndexObj<ZigZagOptions>(indexObj))
  const panel = webChart_GetPanelParamByName(indexObj.belong)
  const series = panelPointsMap[indexObj.belong ?? '']
  const { depth } = options
  if (!panel || !series?.[barCount - 1] || !(barCount >= depth)) return []
  const pointSize = pointSizeOf(panel)
  const key = [...Object.values(options), pointSize, series[barCount - 1].t, seriesVersion(series)].join()
  const searches = liveSearches.get(series) ?? []
  const search: LiveSearch = searches.find((live) => live.key === key && live.closed.next < barCount) ?? {
    key,
    closed: new SwingSearch(options, pointSize),
  }
  if (search !== searches[0]) {
    const others = searches.filter((live) => live !== search)
    liveSearches.set(series, [search, ...others].slice(0, mostLiveSearches))
  }

  const { closed } = search
  // Bars that have closed since.
  const count = barCount - 1 - closed.next
  if (count > 0) closed.add(series.slice(1, count + depth))
  const { next } = closed
  const { h, l } = series[0]
  if (search.latest?.next !== next || search.latest.h !== h || search.latest.l !== l) {
    search.latest = { next, h, l, swings: closed.copy().add(series.slice(0, depth)).finish() }
  }
  return pointsOf(search.latest.swings, panel, 0, barCount, most)
}
