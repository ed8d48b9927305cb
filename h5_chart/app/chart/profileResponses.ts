/** Reads what the quote service answers about the volume at each price. */
import { DecimalSub, type RowLayout, sharesOf, type VolumeRows } from '../../webchart/engine'

/** Some answers come as JSON texts. */
export const readAnswer = <Answer>(answer: Answer | string): Answer =>
  typeof answer === 'string' ? JSON.parse(answer) : answer

/** One range as the service answers it. */
export interface VolDistResult {
  /** Where each row begins, ascending. */
  readonly price?: number[]
  readonly volume?: number[]
}

/** The rows of one range. A service that is asked for a count of rows often answers one more. */
export function readRows({ price = [], volume = [] }: VolDistResult, { setType, setSize }: RowLayout): VolumeRows {
  const count = setType === 0 ? setSize : volume.length
  const rows = volume.slice(0, count)
  return { price: price.slice(0, count), volume: rows, volumeRate: sharesOf(rows) }
}

/** The distance of two rows; `otherwise` with fewer than two. */
export const rowHeight = ([first, second]: readonly number[], otherwise: number): number =>
  second === undefined ? otherwise : Math.abs(DecimalSub(second, first))
