/** Chart patterns that may have more swings or fewer: which runs of swings are tried, and which of them count. */
import type { ZigZagPoint } from '../../shared/zigzag'
import type { ChartPattern, ChartPatternMatch } from './chartPattern'
import { runsOf } from './swingForm'

/** In the order of time. */
type Run = readonly ZigZagPoint[]

export const sizesDown = (longest: number, shortest: number): number[] =>
  Array.from({ length: longest - shortest + 1 }, (_, k) => longest - k)

/** Long runs first, and of one length the oldest first. */
export const runsByLength = (swings: readonly ZigZagPoint[], longest: number, shortest: number): Run[] =>
  sizesDown(longest, shortest).flatMap((size) => runsOf(swings, size, false).reverse())

/** The patterns among some runs. One whose core lies within that of a pattern found before it is only a part of that. */
export function wholePatterns(
  runs: readonly Run[],
  judge: (run: Run) => ChartPatternMatch | undefined,
  coreOf = (run: Run): Run => run,
): ChartPatternMatch[] {
  const cores: Run[] = []
  return runs.flatMap((run) => {
    const match = judge(run)
    const core = coreOf(run)
    const [first, last] = [core[0], core[core.length - 1]]
    if (!match || cores.some((known) => known.includes(first) && known.includes(last))) return []
    cores.push(core)
    return match
  })
}

const spanOf = ({ points }: ChartPatternMatch) => ({ first: points[0].x, last: points[points.length - 1].x })

const isWithin = (inner: ChartPatternMatch, outer: ChartPatternMatch): boolean =>
  spanOf(inner).first <= spanOf(outer).first && spanOf(inner).last >= spanOf(outer).last

/**
 * On live bars, a pattern takes the place of all that lie within its time. It is still the same one when it begins where
 * another of as many swings began. Once the first swings of a long one are out of sight, what is left of it is nothing new.
 */
export const replaceWithin: ChartPattern['merge'] = (kept, [found]) => {
  const isSame = ({ points }: ChartPatternMatch) =>
    points[0].x === found.points[0].x && points.length === found.points.length
  const isKnown = kept.some(isSame)
  if (!isKnown && kept.some((match) => isWithin(found, match))) return { points: [...kept], isNew: false }
  return { points: [...kept.filter((match) => !isSame(match) && !isWithin(match, found)), found], isNew: !isKnown }
}
