/** Paints the profile indicators over one range of bars: the visible ones, or those since an anchor. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { calcPocHandle } from '../../objects/valueArea'
import { plotArea } from '../../paint/geometry'
import { barSpan } from '../../profiles/barSpans'
import { ProfileSheet, type ProfileStyle } from '../../profiles/histogram'
import { objSelAssistMap } from '../../state/engine'
import type { _PanelParam, DrawObj } from '../../state/records'
import type { RangeProfile } from '../../state/volumeProfiles'
import { rowLayoutOf } from './profileIndicators'

interface RangeOptions extends ProfileStyle {
  volumnPoint: number
  /** Bars and lines reach over the whole panel. */
  spaceBetween: boolean
}

const optionsOf = ({ strandOption }: DrawObj) => strandOption as RangeOptions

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
