/** Functions for all profile indicators: the current object of an indicator, the row settings and the legend. */
import { rowIndexAt } from '../../profiles/liveRows'
import { indexDataMap } from '../../state/engine'
import { webChart_GetObjByName } from '../../state/lookups'
import type { DrawObj, TopLeftTextItem } from '../../state/records'
import { type RangeProfile, type RowLayout, rangeProfileOf } from '../../state/volumeProfiles'
import { page } from '../../vocabulary/page'

/**
 * Returns the current object of an indicator. Undo replaces the object by a new one with the same name, so `obj` may be
 * outdated. Returns `obj` if the indicator isn't on the chart.
 */
export const currentObjectOf = (obj: DrawObj): DrawObj => webChart_GetObjByName(obj.name) ?? obj

/**
 * Returns the row settings. A saved chart may contain a text instead of a number, or an empty field, which gets its
 * default value.
 */
export function rowLayoutOf(obj: DrawObj): RowLayout {
  const { layout, rowCount } = obj.strandOption
  const size = Number(rowCount)
  return { setType: Number(layout) === 1 ? 1 : 0, setSize: size > 0 ? size : 24 }
}

const errorColor = '#ff0000'

/** Returns the legend of a profile that can't be shown: the title, and the translated text that says why. */
export const errorLegend = (title: string, reasonKey: string): TopLeftTextItem[] => [
  { text: title, color: '' },
  { text: page.t?.(reasonKey) ?? '', color: errorColor },
]

/** Writes the title into the legend, with a message that the chart's bars are too long for the profile. */
export function writePeriodError(obj: DrawObj, title: string): void {
  const data = indexDataMap[obj.name]
  if (data) data._top_left_TextArr = errorLegend(title, 'chart.profileCalcFailed')
}

/**
 * Writes the title into the legend. Adds the volume of the row at the crosshair if the crosshair is visible
 * and the rows are loaded.
 */
export function writeLegend(
  obj: DrawObj,
  title: string,
  crosshairPrice: number | undefined,
  profile: Partial<Pick<RangeProfile, 'price' | 'volume' | 'step'>> | undefined = rangeProfileOf(obj),
): void {
  const data = indexDataMap[obj.name]
  if (!data) return
  const legend: TopLeftTextItem[] = [{ text: title, color: '' }]
  data._top_left_TextArr = legend
  if (!profile?.price || !profile.volume || crosshairPrice === undefined) return

  const row = rowIndexAt(profile.price, profile.step ?? 0, Number(crosshairPrice))
  // No row contains a price above or below the profile.
  const rowVolume = profile.volume[row] ?? 0
  legend.push({ text: String(rowVolume), color: '', typeLabel: 'Volume' })
}
