/**
 * The price scale of a panel: fitted, on every redraw, to what the panel shows, in grid cells of a fixed height, and the
 * two conversions between price and pixel row that all painting and hit testing goes through.
 */
import { barsOfPanel, getFirstElementIdx, isTickPeriod, widenRangeByBar } from '../bars/barStore'
import { emptyRange, type ValueRange } from '../bars/valueRange'
import { plotHeight } from '../state/plot'
import type { _PanelParam } from '../state/records'
import { webChart_KLineType, webChartPanelType } from '../vocabulary/enumerations'

/** Drawing height from which a main panel's blank space no longer grows. */
const fullHeight = 560

/** Decimals of a number as it is written out. The noise of binary fractions counts: such steps get rounded as well. */
export function decimalsOf(value: number): number {
  const [digits, exponent = '0'] = String(value).split('e')
  return Math.max((digits.split('.')[1]?.length ?? 0) - Number(exponent), 0)
}

/** Price step of a grid cell, at most as fine as the symbol's prices; the range grows with it. A flat range gets one cell below. */
function fitCells({ max, min }: ValueRange, cells: number, precision: number): ValueRange & { step: number } {
  const step = (max - min) / cells
  const unit = 10 ** precision
  if (decimalsOf(step) > precision) {
    const rounded = Math.ceil(step * unit) / unit
    return { max: min + rounded * cells, min, step: rounded }
  }
  if (max === min) return { max: min + (cells - 1) / unit, min: min - 1 / unit, step: 1 / unit }
  return { max, min, step }
}

/** Pixels to keep free above and below the prices. */
export function _webchart_get_yaxis_blankspace(panel: _PanelParam): { topSpace: number; bottomSpace: number } {
  const height = plotHeight(panel)
  const space =
    panel.panel_type === webChartPanelType.main
      ? { topSpace: mainPanelSpace(height, 170), bottomSpace: mainPanelSpace(height, 120) }
      : { topSpace: height >= 200 ? 20 : 10, bottomSpace: height >= 200 ? 20 : 10 }
  if (panel.k_line_type === webChart_KLineType.VOLUMEFOOT) space.bottomSpace += 100
  return space
}

const mainPanelSpace = (height: number, full: number): number =>
  height > fullHeight ? full : Math.max(Math.floor((height / fullHeight) * full), 32)

/** Stretches a range about its middle. */
export function getNewYaxisPriceAround(max: number | string, min: number | string, ratio: number): ValueRange {
  const [high, low] = [Number(max), Number(min)]
  const middle = (high + low) / 2
  return { max: high + (high - middle) * (ratio - 1), min: low + (low - middle) * (ratio - 1) }
}

function rangeOfVisibleBars(panel: _PanelParam): ValueRange {
  const range = emptyRange()
  const bars = barsOfPanel(panel)
  const isTick = isTickPeriod(panel.period)
  const rightEdge = panel.width - panel.y_axis.width + panel.xOffset
  const first = Math.max(getFirstElementIdx(panel), 0)
  for (let index = first; index < bars.length && rightEdge - index * panel.wItem + panel.wItem > 0; index++) {
    widenRangeByBar(range, bars[index], false)
    if (isTick) widenRangeByBar(range, bars[index], true)
  }
  return range
}

/**
 * Fits the scale to a range, or to the visible bars. While the user holds the scale (`fixed` false), and for an empty
 * range, the last one stays and only follows the vertical pan.
 */
export function _reCalcCurDisplayParam(panel: _PanelParam, maxMin?: ValueRange | null, isVolumes = false): void {
  const { y_axis, hItemFixed } = panel
  const shown = maxMin ?? rangeOfVisibleBars(panel)
  panel._yMaxPrice = shown.max
  panel._yMinPrice = shown.min
  const height = plotHeight(panel)
  const cells = height / hItemFixed
  const range = rangeToFit(panel, shown, isVolumes)
  if (range && height > 0) {
    const { max, min, step } = fitCells(range, cells, y_axis.precision)
    const { topSpace, bottomSpace } = _webchart_get_yaxis_blankspace(panel)
    const top = max + (topSpace / hItemFixed) * step
    const bottom = min - (bottomSpace / hItemFixed) * step
    y_axis.calc_value_finish = true
    y_axis.idx0_value = roundTo(top, y_axis.precision + 1)
    y_axis.idxBottom_value = roundTo(bottom, y_axis.precision + 1)
    y_axis.fitted_height = height
    panel.vItemFixed = (top - bottom) / cells
  } else if (height > 0) {
    keepRange(panel, height)
  }
  const bottomValue = y_axis.idxBottom_value ?? y_axis.idx0_value - cells * panel.vItemFixed
  panel._yCurBottomPixel = height + (panel.yOffset % hItemFixed)
  panel._yCurBottomValue = bottomValue + Math.trunc(panel.yOffset / hItemFixed) * panel.vItemFixed
}

/** A scale that stays shows the same prices in a new height: grid cells keep their pixels, so each of them spans other prices. */
function keepRange(panel: _PanelParam, height: number): void {
  const { y_axis } = panel
  const growth = height / (y_axis.fitted_height ?? height)
  if (growth === 1) return
  y_axis.fitted_height = height
  panel.vItemFixed /= growth
  panel.yOffset *= growth
  panel.yOffset_prev *= growth
}

/** The same fit hung from the top edge, with a tenth of the range as blank space. */
export function _reCalcCurDisplayParam_origin(panel: _PanelParam, maxMin?: ValueRange | null, isVolumes = false): void {
  const { y_axis, hItemFixed } = panel
  const cells = Math.floor(plotHeight(panel) / hItemFixed)
  const range = rangeToFit(panel, maxMin ?? rangeOfVisibleBars(panel), isVolumes)
  if (range && cells > 0) {
    const space = (range.max - range.min) / 10
    const widened = { max: range.max + space, min: isVolumes ? 0 : range.min - space }
    const { max, step } = fitCells(widened, cells, y_axis.precision)
    y_axis.calc_value_finish = true
    y_axis.idx0_value = roundTo(max, y_axis.precision)
    panel.vItemFixed = step
  }
  panel._yCurTopPixel = y_axis.start_y + (panel.yOffset % hItemFixed)
  panel._yCurTopValue = y_axis.idx0_value + Math.trunc(panel.yOffset / hItemFixed) * panel.vItemFixed
}

/** The range with the user's stretch, or nothing when the scale has to stay. */
function rangeToFit(panel: _PanelParam, shown: ValueRange, isVolumes: boolean): ValueRange | undefined {
  const { y_axis } = panel
  if (y_axis.fixed) y_axis.calc_value_finish = false
  const { max, min } = getNewYaxisPriceAround(shown.max, shown.min, panel._y_scale_ratio || 1)
  if (!(max >= min) || y_axis.calc_value_finish) return undefined
  return { max, min: isVolumes ? 0 : min }
}

const roundTo = (value: number, decimals: number): number => Number(value.toFixed(decimals))

/** The pixel row of a price; it may lie outside the panel. */
export function getYaxisValue(price: number | string, panel: _PanelParam): number {
  const { _yCurBottomPixel = Number.NaN, _yCurBottomValue = Number.NaN, vItemFixed, hItemFixed } = panel
  return _yCurBottomPixel - ((Number(price) - _yCurBottomValue) / vItemFixed) * hItemFixed
}

/** The price at a pixel row, written with the panel's decimals; not a number without a row. */
export function getValueByY(row: number, panel: _PanelParam): string
export function getValueByY(row: number | null | undefined, panel: _PanelParam): string | number
export function getValueByY(row: number | null | undefined, panel: _PanelParam): string | number {
  if (row === undefined || row === null) return Number.NaN
  const { _yCurBottomPixel = Number.NaN, _yCurBottomValue = Number.NaN, vItemFixed, hItemFixed, y_axis } = panel
  return (_yCurBottomValue + ((_yCurBottomPixel - row) / hItemFixed) * vItemFixed).toFixed(y_axis.precision)
}
