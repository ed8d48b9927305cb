/**
 * Fits the price scale of a panel to its visible content on every redraw. Converts between prices and y positions, for
 * all painters and hit tests. The scale consists of grid cells with a fixed height in px (`hItemFixed`). `vItemFixed`
 * is the price step of a cell.
 */
import { barsOfPanel, getFirstElementIdx, isTickPeriod, widenRangeByBar } from '../bars/barStore'
import { emptyRange, type ValueRange } from '../bars/valueRange'
import { plotHeight } from '../state/plot'
import type { _PanelParam } from '../state/records'
import { webChart_KLineType, webChartPanelType } from '../vocabulary/enumerations'
import { getXValueByIdx } from './viewport'

/** Plot height in px from which a main panel has the full margins above and below its prices. */
const fullMarginHeight = 560

/**
 * Returns the number of decimals of a number as JavaScript writes it. Rounding errors count, too:
 * 0.1 + 0.2 has 17 decimals.
 */
export function decimalsOf(value: number): number {
  // JavaScript writes very small numbers like 1.5e-7. This one has 8 decimals.
  const [digits, exponent = '0'] = String(value).split('e')
  const [, decimals = ''] = digits.split('.')
  return Math.max(decimals.length - Number(exponent), 0)
}

/** Divides a range into grid cells and returns their price step. The range grows if the cells don't fit exactly. */
function fitGrid({ max, min }: ValueRange, cellCount: number, precision: number): ValueRange & { step: number } {
  // The smallest difference between two prices is `1 / factor`.
  const factor = 10 ** precision
  // A single price gets one cell below it, and the others above.
  if (max === min) return { max: min + (cellCount - 1) / factor, min: min - 1 / factor, step: 1 / factor }

  const step = (max - min) / cellCount
  const needsRounding = decimalsOf(step) > precision
  if (!needsRounding) return { max, min, step }
  const roundedStep = Math.ceil(step * factor) / factor
  return { max: min + roundedStep * cellCount, min, step: roundedStep }
}

/** Returns the margins in px above and below the prices. */
export function _webchart_get_yaxis_blankspace(panel: _PanelParam): { topSpace: number; bottomSpace: number } {
  const height = plotHeight(panel)
  const isMainPanel = panel.panel_type === webChartPanelType.main
  const subPanelMargin = height >= 200 ? 20 : 10
  const topSpace = isMainPanel ? mainPanelMargin(height, 170) : subPanelMargin
  const bottomSpace = isMainPanel ? mainPanelMargin(height, 120) : subPanelMargin
  // The footprint display writes the traded volumes below the bars.
  const footprintSpace = panel.k_line_type === webChart_KLineType.VOLUMEFOOT ? 100 : 0
  return { topSpace, bottomSpace: bottomSpace + footprintSpace }
}

/** Returns `fullMargin`, or in a low plot the same share of the height, but at least 32 px. */
const mainPanelMargin = (height: number, fullMargin: number): number =>
  height > fullMarginHeight ? fullMargin : Math.max(Math.floor((height / fullMarginHeight) * fullMargin), 32)

/** Multiplies the size of a range by `ratio`. The middle of the range stays the same. */
export function getNewYaxisPriceAround(max: number | string, min: number | string, ratio: number): ValueRange {
  const [high, low] = [Number(max), Number(min)]
  const middle = (high + low) / 2
  // Written as a change of each limit, so that a ratio of 1 returns exactly the same range, without rounding errors.
  return { max: high + (high - middle) * (ratio - 1), min: low + (low - middle) * (ratio - 1) }
}

function rangeOfVisibleBars(panel: _PanelParam): ValueRange {
  const range = emptyRange()
  const bars = barsOfPanel(panel)
  const isTick = isTickPeriod(panel.period)
  // The loop goes from the right edge of the plot to the left edge, which is at x = 0.
  const isVisible = (index: number) => getXValueByIdx(index, panel) + panel.wItem > 0
  for (let index = Math.max(getFirstElementIdx(panel), 0); index < bars.length && isVisible(index); index++) {
    // First the prices of the bar. The second call adds the bid and the ask, which the Tick period shows as well.
    widenRangeByBar(range, bars[index], false)
    if (isTick) widenRangeByBar(range, bars[index], true)
  }
  return range
}

/**
 * Fits the price scale to a range, by default that of the visible bars. If the user has dragged the scale (`fixed` is
 * false) or the range is empty, the previous scale is kept, and only follows vertical scrolling.
 */
export function _reCalcCurDisplayParam(panel: _PanelParam, maxMin?: ValueRange | null, isVolumes = false): void {
  const visibleRange = maxMin ?? rangeOfVisibleBars(panel)
  panel._yMaxPrice = visibleRange.max
  panel._yMinPrice = visibleRange.min

  const height = plotHeight(panel)
  const { y_axis } = panel
  // A scale that adapts to the visible bars (`fixed`) is fitted with every redraw, any other only once.
  if (y_axis.fixed) y_axis.calc_value_finish = false
  const mustFit = !y_axis.calc_value_finish
  const range = mustFit ? zoomedRange(panel, visibleRange, isVolumes) : undefined
  if (height > 0) {
    if (range) fitScale(panel, range, height)
    else keepVisiblePrices(panel, height)
  }
  placeLowestGridRow(panel, height)
}

/** Stores the y position and the price of the lowest grid row. All other positions are computed from this row. */
function placeLowestGridRow(panel: _PanelParam, height: number): void {
  const { y_axis, hItemFixed: cellHeight, vItemFixed: cellPriceStep, yOffset } = panel
  // The price at the bottom of the plot before vertical scrolling. `idx0_value` is the price at the top.
  const bottomPrice = y_axis.idxBottom_value ?? y_axis.idx0_value - (height / cellHeight) * cellPriceStep
  // `yOffset` is how far the chart was scrolled down. After each whole cell, a higher row is the lowest one. The
  // remaining pixels move this row.
  const scrolledCells = Math.trunc(yOffset / cellHeight)
  panel._yCurBottomPixel = height + (yOffset % cellHeight)
  panel._yCurBottomValue = bottomPrice + scrolledCells * cellPriceStep
}

/** Fits the price scale to a range, with margins above and below. */
function fitScale(panel: _PanelParam, range: ValueRange, height: number): void {
  const { y_axis, hItemFixed } = panel
  const cellCount = height / hItemFixed
  // Without margins, the range would fill all cells, and each cell would cover `step`.
  const { max, min, step } = fitGrid(range, cellCount, y_axis.precision)
  const { topSpace, bottomSpace } = _webchart_get_yaxis_blankspace(panel)
  const topPrice = max + (topSpace / hItemFixed) * step
  const bottomPrice = min - (bottomSpace / hItemFixed) * step
  // With the margins, the same number of cells covers more prices.
  panel.vItemFixed = (topPrice - bottomPrice) / cellCount

  y_axis.idx0_value = roundTo(topPrice, y_axis.precision + 1)
  y_axis.idxBottom_value = roundTo(bottomPrice, y_axis.precision + 1)
  y_axis.fitted_height = height
  y_axis.calc_value_finish = true
}

/**
 * Adapts a scale to a new plot height, so that the panel shows the same prices as before. Grid cells keep their height
 * in px, so their price step changes.
 */
function keepVisiblePrices(panel: _PanelParam, height: number): void {
  const { y_axis } = panel
  // Set by `fitScale`. A scale that was never fitted shows no prices yet.
  const previousHeight = y_axis.fitted_height
  if (!previousHeight || previousHeight === height) return
  const heightRatio = height / previousHeight
  y_axis.fitted_height = height
  panel.vItemFixed /= heightRatio
  panel.yOffset *= heightRatio
  panel.yOffset_prev *= heightRatio
}

/**
 * Like `_reCalcCurDisplayParam`, but the grid cells begin at the top edge, and a tenth of the range is left blank above
 * and below.
 */
export function _reCalcCurDisplayParam_origin(panel: _PanelParam, maxMin?: ValueRange | null, isVolumes = false): void {
  const { y_axis, hItemFixed, yOffset } = panel
  const cellCount = Math.floor(plotHeight(panel) / hItemFixed)
  // A scale that adapts to the visible bars (`fixed`) is fitted with every redraw, any other only once.
  if (y_axis.fixed) y_axis.calc_value_finish = false
  const mustFit = !y_axis.calc_value_finish
  const range = zoomedRange(panel, maxMin ?? rangeOfVisibleBars(panel), isVolumes)
  if (mustFit && range && cellCount > 0) {
    const margin = (range.max - range.min) / 10
    const widenedRange = { max: range.max + margin, min: isVolumes ? 0 : range.min - margin }
    const { max, step } = fitGrid(widenedRange, cellCount, y_axis.precision)
    y_axis.calc_value_finish = true
    y_axis.idx0_value = roundTo(max, y_axis.precision)
    panel.vItemFixed = step
  }
  // After each whole cell of scrolling, another row is the top one. The remaining pixels move this row.
  const scrolledCells = Math.trunc(yOffset / hItemFixed)
  panel._yCurTopPixel = y_axis.start_y + (yOffset % hItemFixed)
  panel._yCurTopValue = y_axis.idx0_value + scrolledCells * panel.vItemFixed
}

/** Applies the user's zoom of the price axis to a range. Returns undefined for an empty range. */
function zoomedRange(panel: _PanelParam, range: ValueRange, isVolumes: boolean): ValueRange | undefined {
  const { max, min } = getNewYaxisPriceAround(range.max, range.min, panel._y_scale_ratio || 1)
  // `max < min` would be false for NaN.
  const isEmpty = !(max >= min)
  return isEmpty ? undefined : { max, min: isVolumes ? 0 : min }
}

const roundTo = (value: number, decimals: number): number => Number(value.toFixed(decimals))

/** Returns the y position of a price in panel pixels. It can lie outside the panel. */
export function getYaxisValue(price: number | string, panel: _PanelParam): number {
  const { _yCurBottomPixel = Number.NaN, _yCurBottomValue = Number.NaN, vItemFixed, hItemFixed } = panel
  // Counted in grid cells from the lowest row. A cell is `hItemFixed` px high and covers a price range of `vItemFixed`.
  return _yCurBottomPixel - ((Number(price) - _yCurBottomValue) / vItemFixed) * hItemFixed
}

/**
 * Returns the price at a y position, as a string with the decimals of the panel's prices. NaN if there is no y
 * position.
 */
export function getValueByY(y: number, panel: _PanelParam): string
export function getValueByY(y: number | null | undefined, panel: _PanelParam): string | number
export function getValueByY(y: number | null | undefined, panel: _PanelParam): string | number {
  if (y === undefined || y === null) return Number.NaN
  const { _yCurBottomPixel = Number.NaN, _yCurBottomValue = Number.NaN, vItemFixed, hItemFixed, y_axis } = panel
  // The reverse of `getYaxisValue`.
  return (_yCurBottomValue + ((_yCurBottomPixel - y) / hItemFixed) * vItemFixed).toFixed(y_axis.precision)
}
