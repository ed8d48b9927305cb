/** Chart patterns that are always made of the same number of swings: tops, bottoms, and heads with their shoulders. */
import type { IndexModule } from '../../../objects/kinds'
import { webchart_samePricePointsGroup } from '../../shared/regression'
import type { ZigZagPoint } from '../../shared/zigzag'
import { type ChartPattern, chartPattern } from './chartPattern'

type LimitValues = Readonly<Record<string, number>>

/** Judges the prices of the swings, oldest first. */
export type Judge<Limits> = (prices: readonly number[], limits?: Partial<Limits>) => boolean

interface Form<Limits> {
  readonly title: string
  readonly tag: string
  readonly isForm: Judge<Limits>
}

/** All runs of `size` swings, the newest run first, each in the order of time. */
export function runsOf(swings: readonly ZigZagPoint[], size: number, newestOnly: boolean): ZigZagPoint[][] {
  const count = Math.max(swings.length - size + 1, 0)
  return Array.from({ length: newestOnly ? Math.min(count, 1) : count }, (_, k) => swings.slice(k, k + size).reverse())
}

/** The prices upside down: what makes a top of them makes a bottom of the real ones. */
export const upsideDown = (prices: readonly number[]): number[] => prices.map((price) => -price)

/** Whether the last low clearly breaks an earlier one, next to which a top stands. */
export const breaksThrough = (end: number, low: number, top: number, breakthrough = 0.236): boolean =>
  end < low - (top - low) * breakthrough

export function swingForm<Limits extends LimitValues>({
  size,
  quality,
  forms,
  figure,
}: {
  readonly size: number
  /** The limits of each grade. */
  readonly quality: readonly Limits[]
  /** By the codes of the indicators. */
  readonly forms: Readonly<Record<number, Form<Limits>>>
  readonly figure: ChartPattern['figure']
}): IndexModule {
  return chartPattern({
    title: (type) => forms[type].title,
    swingCount: size,
    find(swings, grade, { type }, newestOnly) {
      const { tag, isForm } = forms[type]
      const option = quality[grade]
      const prices = (points: readonly ZigZagPoint[]) => points.map(({ value }) => value)
      return runsOf(swings, size, newestOnly)
        .filter((points) => isForm(prices(points), option))
        .map((points) => ({ points, type: tag, option }))
    },
    /** The newest pattern whose last swing has moved is still the same one. */
    merge(kept, [found]) {
      const isKnown = kept.length > 0 && webchart_samePricePointsGroup(kept[0].points.slice(0, -1), found.points)
      return { points: [found, ...kept.slice(isKnown ? 1 : 0)], isNew: !isKnown }
    },
    figure,
  })
}
