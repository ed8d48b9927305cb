/** Paints profile indicators that cover a single range of bars: the visible bars, or those since an anchor. */
import { calcPocHandle } from '../../objects/valueArea'
import { plotArea } from '../../paint/geometry'
import { type BarSpan, findBarSpan, getSpanPosition } from '../../profiles/barSpans'
import {
  boxBetweenPrices,
  type Histogram,
  hasRows,
  heightOfPriceStep,
  ProfileShapes,
  type ProfileStyle,
} from '../../profiles/histogram'
import { objSelAssistMap } from '../../state/engine'
import type { _PanelParam, DrawObj } from '../../state/records'
import { type RangeProfile, rangeProfileOf } from '../../state/volumeProfiles'
import { rowLayoutOf } from './profileIndicators'

interface RangeOptions extends ProfileStyle {
  volumnPoint: number
  /** Bars and lines may use the whole width of the panel, instead of the width of the range. */
  spaceBetween: boolean
}

interface Layout {
  /** Right edge of the profile. */
  readonly right: 'axis' | 'newest bar'
  readonly growsFrom: 'left' | 'right'
  readonly background?: string
}

/**
 * Finds the bar indexes of a range by its times, because each new bar shifts the indexes. If the range ended with the
 * newest bar, it now includes the new bars.
 */
function currentBarSpan(profile: RangeProfile, panel: _PanelParam): BarSpan {
  const { startTime = Number.NaN, endTime = Number.NaN, firstIdx = 0 } = profile
  const span = findBarSpan(panel, { startTime, endTime: endTime - 1 })
  // `firstIdx` was the index of the range's newest bar. If it is above 0, the chart already had a newer bar. Profiles
  // since an anchor have no `firstIdx`, and always end with the newest bar.
  return firstIdx > 0 ? span : { ...span, endXIdx: 0 }
}

export function paintRangeProfile(ctx: CanvasRenderingContext2D, panel: _PanelParam, obj: DrawObj, layout: Layout) {
  const profile = rangeProfileOf(obj)
  if (!profile) return
  const span = currentBarSpan(profile, panel)
  Object.assign(profile, span)

  const { left, width } = getSpanPosition(span, panel)
  const shapes = new ProfileShapes(panel)
  if (layout.background) {
    shapes.addBox(layout.background, boxBetweenPrices(panel, left, width, profile.high, profile.low))
  }
  if (hasRows(profile)) {
    const options = obj.strandOption as RangeOptions
    // `setSize` is the number of rows with `setType` 0, and their height otherwise.
    const { setType, setSize } = rowLayoutOf(obj)
    const histogram: Histogram = {
      rows: profile,
      area: calcPocHandle(profile, options.volumnPoint, setType === 0 ? setSize : undefined),
      rowHeight: heightOfPriceStep(profile.step ?? 0, panel),
      left,
      right: layout.right === 'axis' ? plotArea(panel).right : left + width,
      growsFrom: layout.growsFrom,
      // With `spaceBetween`, bars can be as long as the panel is wide, and lines cross the whole panel.
      baseWidth: options.spaceBetween ? panel.width : width,
      lineRange: options.spaceBetween ? { left: 0, right: panel.width } : undefined,
      emptyRows: 'lines',
      labelSizes: 'shared',
    }
    shapes.addHistogram(histogram, options)
  }
  shapes.paint(ctx)
  objSelAssistMap[obj.name] = { list: shapes.hits, begin: 0, end: 0 }
}
