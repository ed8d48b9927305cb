/**
 * What every profile indicator needs, whatever its shape: the record that it works for, the rows that it asks the services
 * for, and its legend.
 */
import { rowAt } from '../../profiles/liveRows'
import { indexDataMap } from '../../state/engine'
import { webChart_GetObjByName } from '../../state/lookups'
import type { DrawObj, TopLeftTextItem } from '../../state/records'
import { type RangeProfile, type RowLayout, rangeProfileOf } from '../../state/volumeProfiles'
import { page } from '../../vocabulary/page'

/** After an undo another record may have the indicator's name. A new one isn't listed yet when it first asks. */
export const recordOf = (obj: DrawObj): DrawObj => webChart_GetObjByName(obj.name) ?? obj

/** A saved chart may hold a text, or an emptied field. */
export function rowLayoutOf(obj: DrawObj): RowLayout {
  const { layout, rowCount } = obj.strandOption
  const size = Number(rowCount)
  return { setType: Number(layout) === 1 ? 1 : 0, setSize: size > 0 ? size : 24 }
}

const refusalColor = '#ff0000'

/** The legend of a profile that the chart can't show: the title, and the text of a catalog key that says why. */
export const refusedLegend = (title: string, reason: string): TopLeftTextItem[] => [
  { text: title, color: '' },
  { text: page.t?.(reason) ?? '', color: refusalColor },
]

/** The title, and the volume of the row under the crosshair. */
export function writeLegend(
  obj: DrawObj,
  title: string,
  price: number | undefined,
  profile: Partial<Pick<RangeProfile, 'price' | 'volume' | 'step'>> | undefined = rangeProfileOf(obj),
): void {
  const data = indexDataMap[obj.name]
  if (!data) return
  data._top_left_TextArr = [{ text: title, color: '' }]
  const { price: rows, volume, step = 0 } = profile ?? {}
  if (!rows || !volume || price === undefined) return
  const size = volume[rowAt(rows, step, Number(price))] ?? 0
  data._top_left_TextArr.push({ text: String(size), color: '', typeLabel: 'Volume' })
}
