/** Triangles and wedges: two lines that come together, until the price breaks out. They may have more swings or fewer. */
import type { IndexModule } from '../../../objects/kinds'
import { webchart_includePricePointsGroup } from '../../shared/regression'
import type { ZigZagPoint } from '../../shared/zigzag'
import { type ChartPatternMatch, chartPattern } from './chartPattern'
import { linesAlong } from './sides'
import { runsOf } from './swingForm'
import { sizesDown, wholePatterns } from './swingRuns'

type Swings = readonly ZigZagPoint[]

const latestOf = (finds: readonly ChartPatternMatch[]): ChartPatternMatch | undefined => {
  const endOf = ({ points }: ChartPatternMatch) => points[points.length - 1].x
  return finds.reduce<ChartPatternMatch | undefined>(
    (latest, match) => (latest && endOf(latest) <= endOf(match) ? latest : match),
    undefined,
  )
}

export function convergingSides<Limits extends Readonly<Record<string, number>>>({
  title,
  longest,
  shortest,
  quality,
  lead = 0,
  judge,
}: {
  title(type: number): string
  readonly longest: number
  readonly shortest: number
  readonly quality: readonly Limits[]
  /** How many swings come before the lines begin. */
  readonly lead?: 0 | 2
  /** Judges swings in the order of time; may name the form. */
  judge(points: Swings, limits: Limits, type: number): string | boolean
}): IndexModule {
  // The swing that leads into the lines belongs to the pattern, the breakout doesn't.
  const coreOf = (points: Swings) => points.slice(lead && lead - 1, -1)

  return chartPattern({
    title: (type) => `${title(type)} `,
    swingCount: longest,
    find(swings, grade, { type }, newestOnly) {
      const option = quality[grade]
      const runs = sizesDown(longest, shortest).flatMap((size) => runsOf(swings, size, newestOnly))
      const judged = (points: Swings): ChartPatternMatch | undefined => {
        const form = judge(points, option, type)
        if (!form) return undefined
        return { points, times: points.length, option, ...(typeof form === 'string' && { type: form }) }
      }
      return wholePatterns(runs, judged, coreOf)
    },
    /** The latest pattern may have grown, or lost its first swings: it is still the same one. */
    merge(kept, [found]) {
      const latest = latestOf(kept)
      const isKnown = latest && webchart_includePricePointsGroup(coreOf(latest.points), coreOf(found.points)) > 0
      return isKnown
        ? { points: kept.map((match) => (match === latest ? found : match)), isNew: false }
        : { points: [found, ...kept], isNew: true }
    },
    figure(places) {
      const { lines, corners } = linesAlong(places.slice(lead, -1))
      return { lines, area: corners }
    },
  })
}
