/** What the profile indicators over one range of bars have in common: their rows, their picture, and the volume in the legend. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { calcPocHandle } from '../objects/valueArea'
import { plotArea } from '../paint/geometry'
import { barSpan } from '../profiles/barSpans'
import { ProfileSheet, type ProfileStyle } from '../profiles/histogram'
import { rowAt } from '../profiles/liveRows'
import { indexDataMap, objSelAssistMap } from '../state/engine'
import { webChart_GetObjByName } from '../state/lookups'
import type { _PanelParam, DrawObj, TopLeftTextItem } from '../state/records'
import { type RangeProfile, type RowLayout, rangeProfileOf } from '../state/volumeProfiles'
import { page } from '../vocabulary/page'

interface RangeOptions extends ProfileStyle {
  layout?: unknown
  rowCount?: unknown
  volumnPoint: number
  /** Bars and lines reach over the whole panel. */
  spaceBetween: boolean
}

const optionsOf = ({ strandOption }: DrawObj) => strandOption as RangeOptions

/** After an undo another record may have the indicator's name. A new one isn't listed yet when it first asks. */
export const recordOf = (obj: DrawObj): DrawObj => webChart_GetObjByName(obj.name) ?? obj

/** A saved chart may hold a text, or an emptied field. */
export function rowLayoutOf(obj: DrawObj): RowLayout {
  const { layout, rowCount } = optionsOf(obj)
  const size = Number(rowCount)
  return { setType: Number(layout) === 1 ? 1 : 0, setSize: size > 0 ? size : 24 }
}

interface Look {
  /** Up to the price axis, or to the end of the newest bar. */
  readonly right: 'axis' | 'newest bar'
  readonly growsFrom: 'left' | 'right'
  readonly background?: string
}

/** New bars move a range on. One that reached the newest bar takes them in. */
function spanOf({ startTime = Number.NaN, endTime = Number.NaN, firstIdx = 0 }: RangeProfile, panel: _PanelParam) {
  const span = barSpan(panel, { startTime, endTime: endTime - 1 })
  return firstIdx > 0 ? span : { ...span, endXIdx: 0 }
}

export function paintRangeProfile(
  ctx: CanvasRenderingContext2D,
  panel: _PanelParam,
  obj: DrawObj,
  entry: RangeProfile,
  look: Look,
): void {
  const sheet = new ProfileSheet(panel)
  const { high, low, step = 0, price, volume, volumeRate } = entry
  const { startXIdx, endXIdx } = Object.assign(entry, spanOf(entry, panel))
  const left = getXValueByIdx(startXIdx, panel) - panel.wItem / 2
  const width = (startXIdx - endXIdx + 1) * panel.wItem
  const right = look.right === 'axis' ? plotArea(panel).right : left + width
  if (look.background) {
    const y = getYaxisValue(high, panel)
    sheet.addBox(look.background, { x: left, y, width, height: getYaxisValue(low, panel) - y })
  }
  if (price?.length && volume && volumeRate) {
    const options = optionsOf(obj)
    const { setType, setSize } = rowLayoutOf(obj)
    const { spaceBetween, volumnPoint } = options
    sheet.addHistogram(
      {
        price,
        volume,
        volumeRate,
        area: calcPocHandle(entry, volumnPoint, setType === 0 ? setSize : undefined),
        rowHeight: getYaxisValue(0, panel) - getYaxisValue(step, panel),
        left,
        right,
        growsFrom: look.growsFrom,
        baseWidth: spaceBetween ? panel.width : width,
        lines: spaceBetween ? [0, panel.width] : undefined,
        emptyRows: 'lines',
        labelSizes: 'shared',
      },
      options,
    )
  }
  sheet.paint(ctx)
  objSelAssistMap[obj.name] = { list: sheet.hits, begin: 0, end: 0 }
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
