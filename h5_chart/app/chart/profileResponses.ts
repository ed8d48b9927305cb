/** Parses responses of the quotes service with volumes by price. Used by the profile loaders. */
import { DecimalSub, type RowLayout, relativeVolumes, type VolumeRows } from '../../webchart/engine'

/** Parses a response that has arrived as a JSON text, and returns all others unchanged. */
export const parseResponse = <Data>(response: Data | string): Data =>
  typeof response === 'string' ? JSON.parse(response) : response

/** The volumes by price of one time range, as in a response. */
export interface VolDistResult {
  /** The price at which each row begins, ascending. */
  readonly price?: number[]
  readonly volume?: number[]
}

/**
 * Returns the rows of one range. Omits the additional row that the service often returns when a certain
 * number of rows is requested.
 */
export function readRows({ price = [], volume = [] }: VolDistResult, { setType, setSize }: RowLayout): VolumeRows {
  const rowCount = setType === 0 ? setSize : volume.length
  const rowVolumes = volume.slice(0, rowCount)
  return { price: price.slice(0, rowCount), volume: rowVolumes, volumeRate: relativeVolumes(rowVolumes) }
}

export const rowHeight = ([firstRowPrice, secondRowPrice]: readonly number[], fallback: number): number =>
  secondRowPrice === undefined ? fallback : Math.abs(DecimalSub(secondRowPrice, firstRowPrice))
