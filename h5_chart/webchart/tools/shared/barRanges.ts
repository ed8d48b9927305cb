/**
 * Finds the bars between two points of a drawing, and caches what drawing tools compute from these bars. A paint
 * repeats the computation only if the bars or the other arguments may have changed.
 */
import { getXaxisIdx } from '../../axes/viewport'
import { barsOfPanel, seriesVersion } from '../../bars/barStore'
import type { _PanelParam, ChartObject, KLinePoint, Point } from '../../state/records'

/** A range of bars, given by their indices in the series. Both bars belong to the range. */
export interface BarRange {
  readonly newest: number
  readonly oldest: number
}

/**
 * Returns the bars in the slots from one point to the other. Undefined if all these slots are in the future or
 * before the oldest loaded bar.
 */
export function barRangeBetween(a: Point, b: Point, panel: _PanelParam): BarRange | undefined {
  const indexA = getXaxisIdx(a.x, panel).idx
  const indexB = getXaxisIdx(b.x, panel).idx
  // The newest bar has the index 0, older bars have larger indices, and future slots negative ones.
  const newest = Math.max(Math.min(indexA, indexB), 0)
  const oldest = Math.min(Math.max(indexA, indexB), barsOfPanel(panel).length - 1)
  return newest <= oldest ? { newest, oldest } : undefined
}

interface CachedResult<Args, Result> {
  /** The bars at both ends of the range. A tick replaces the newest bar by a new record. */
  readonly oldestBar: KLinePoint
  readonly newestBar: KLinePoint
  /**
   * The version of the series. It changes with each batch of bars from the server, because a batch may replace any bar.
   */
  readonly version: number
  readonly args: Args
  readonly result: Result
}

/**
 * Returns a function that calls `compute` for a range of bars, and caches the last result of each drawing. The result
 * is computed again when the range contains other bars, or when one of the `args` has changed. A new bar changes the
 * indices of all bars, but not the range, so a result that contains indices needs `range.newest` among the `args`.
 *
 * `compute` gets the whole series and should read it by index: copying a long series takes
 * longer than most computations.
 */
export function cacheByBarRange<Args extends readonly unknown[], Result>(
  compute: (bars: readonly KLinePoint[], range: BarRange, ...args: Args) => Result,
): (drawing: ChartObject, panel: _PanelParam, range: BarRange, ...args: Args) => Result {
  const cachedResults = new WeakMap<ChartObject, CachedResult<Args, Result>>()
  return (drawing, panel, range, ...args) => {
    const bars = barsOfPanel(panel)
    const oldestBar = bars[range.oldest]
    const newestBar = bars[range.newest]
    const version = seriesVersion(bars)
    const cached = cachedResults.get(drawing)
    if (cached) {
      // Compares the bars themselves, because each new bar changes their indices.
      const hasSameBars = cached.oldestBar === oldestBar && cached.newestBar === newestBar && cached.version === version
      if (hasSameBars && args.every((value, i) => value === cached.args[i])) return cached.result
    }

    const result = compute(bars, range, ...args)
    cachedResults.set(drawing, { oldestBar, newestBar, version, args, result })
    return result
  }
}
