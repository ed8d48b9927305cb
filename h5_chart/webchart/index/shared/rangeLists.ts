/**
 * Functions for profile indicators that show a histogram for each session or period: requests, painting and the legend.
 */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { barsOfPanel, findBarIndexByTime } from '../../bars/barStore'
import { calcPocHandle } from '../../objects/valueArea'
import { plotArea } from '../../paint/geometry'
import { findBarSpan, getSpanPosition, isPriceRangeVisible } from '../../profiles/barSpans'
import {
  boxBetweenPrices,
  type Histogram,
  hasExtendedLines,
  hasRows,
  ProfileShapes,
  type ProfileStyle,
} from '../../profiles/histogram'
import { findXIdxByPrice, lineEndIndex } from '../../profiles/lineEnds'
import { objSelAssistMap } from '../../state/engine'
import { webChart_sendMsg } from '../../state/messages'
import { MinuteTimer } from '../../state/minuteTimer'
import type { _PanelParam, DrawObj, KLinePoint } from '../../state/records'
import {
  deleteProfile,
  type PeriodicProfile,
  type ProfileRangeItem,
  periodicProfileOf,
  type RangeListRequest,
  type RowLayout,
  type ValueArea,
  type VolumeRows,
  volumnDistributionData,
} from '../../state/volumeProfiles'
import { webChart_msgType } from '../../vocabulary/enumerations'
import { writeLegend } from './profileIndicators'

interface ListOptions extends ProfileStyle {
  readonly volumnPoint: number
  readonly bgFillColor: string
}

/**
 * Returns the volume profile of an indicator. If it doesn't exist yet, or was created for other settings than those in
 * `key`, creates an empty one, with the fields that `createFields` returns.
 */
export function getOrCreateProfile(obj: DrawObj, key: string, createFields?: () => Partial<PeriodicProfile>) {
  const current = periodicProfileOf(obj)
  if (current?.key === key) return current
  deleteProfile(obj)
  const profile = { key, timeDataList: [], minuteTimer: new MinuteTimer(), ...createFields?.() }
  volumnDistributionData[obj.name] = profile
  return profile
}

/** Requests the volumes of all ranges that are marked for a request. A response clears the mark of its range. */
export function requestDueRanges(drawObj: DrawObj, panelParam: _PanelParam, params: RowLayout): void {
  const ranges = periodicProfileOf(drawObj)?.timeDataList ?? []
  const timeRanges = ranges.filter(({ isNeedRequest }) => isNeedRequest)
  if (timeRanges.length === 0) return

  const request: RangeListRequest = { drawObj, panelParam, params, timeRanges }
  webChart_sendMsg(webChart_msgType.CALC_PROFILES_LIST, request)
}

/**
 * Writes the title into the legend. If the crosshair is visible, pass its `time` and `price` to add the volume at that
 * position.
 */
export function writePeriodicLegend(obj: DrawObj, title: string, time?: number, price?: number): void {
  const ranges = periodicProfileOf(obj)?.timeDataList
  const range = time === undefined ? undefined : ranges?.find(({ t, te }) => t <= time && time < te)
  writeLegend(obj, title, price, { ...range, step: range?.priceOffset })
}

interface ListLayout extends Pick<Histogram, 'emptyRows'> {
  /** Returns the price at the upper edge of a range's background. */
  topPrice(range: ProfileRangeItem): number
  /** A range with fewer rows shows only its background. */
  readonly minRows: number
  /** Extended lines stay visible after their range has left the view. */
  readonly keepsExtendedLines: boolean
}

/**
 * Paints the profiles of the visible ranges. Leaves out a range that began before the oldest loaded bar, because it
 * would be painted in the wrong place.
 */
export function paintProfiles(ctx: CanvasRenderingContext2D, panel: _PanelParam, obj: DrawObj, layout: ListLayout) {
  const bars = barsOfPanel(panel)
  // The first index is negative if future slots are visible.
  const newestVisibleBar = bars[Math.max(panel.first_element_idx, 0)]
  // Includes one more bar at the left edge.
  const oldestVisibleBar = bars[Math.min(panel.last_element_idx + 1, bars.length - 1)]
  const ranges = periodicProfileOf(obj)?.timeDataList
  if (!ranges?.length || !newestVisibleBar || !oldestVisibleBar) return

  const options = obj.strandOption as ListOptions
  const keepsLines = layout.keepsExtendedLines && hasExtendedLines(options)
  const oldestLoadedTime = bars[bars.length - 1].t
  const shapes = new ProfileShapes(panel)
  for (const range of ranges) {
    const beginsBeforeBars = range.t < oldestLoadedTime
    const isNewerThanView = range.t >= newestVisibleBar.te
    if (beginsBeforeBars || isNewerThanView || !hasRows(range)) continue

    const hasVisibleBars = range.te > oldestVisibleBar.t
    const isVisible = hasVisibleBars || (keepsLines && hasLineAfter(oldestVisibleBar.t, range, panel, options))
    if (isVisible) addRange(shapes, range, options, layout)
  }
  shapes.paint(ctx)
  objSelAssistMap[obj.name] = { list: shapes.hits, begin: 0, end: 0 }
}

type LoadedRange = ProfileRangeItem & VolumeRows

/** Whether an extended line of a range is visible, and continues after `time`. */
function hasLineAfter(time: number, range: LoadedRange, panel: _PanelParam, options: ListOptions): boolean {
  // `high` may be the lower edge of the highest row.
  const highestPrice = Number(range.high) + Number(range.priceOffset)
  // Compares the prices first, because there may be thousands of ranges older than the visible bars, most
  // of them at other prices.
  if (!isPriceRangeVisible(highestPrice, Number(range.low), panel)) return false
  const cachedArea = getValueArea(range, options.volumnPoint)
  if (!cachedArea.area) return false
  // New bars may have ended the line before the cached time. Then it is painted although it is invisible.
  cachedArea.lastLineEndTime ??= findLastLineEnd(range, cachedArea.area, barsOfPanel(panel))
  return cachedArea.lastLineEndTime > time
}

interface CachedArea {
  readonly volumnPoint: number
  readonly area: ValueArea | undefined
  /** Time at which the last extended line ends. */
  lastLineEndTime?: number
}

/** The value area of each range, by the range's `volumeRate` list. */
const areaCache = new WeakMap<readonly number[], CachedArea>()

/**
 * Returns the value area of a range: the rows that together have about `volumnPoint` percent of its volume. The area is
 * cached, because every frame needs it, and a range may have thousands of rows.
 */
function getValueArea({ volume, volumeRate }: VolumeRows, volumnPoint: number): CachedArea {
  // A tick changes the `volume` list itself, but replaces the `volumeRate` list. So an outdated area isn't found.
  const cached = areaCache.get(volumeRate)
  if (cached?.volumnPoint === volumnPoint) return cached
  const entry = { volumnPoint, area: calcPocHandle({ volume }, volumnPoint) }
  areaCache.set(volumeRate, entry)
  return entry
}

/** Returns the time at which the last extended line ends, or infinity if a line hasn't ended. */
function findLastLineEnd(range: LoadedRange, area: ValueArea, bars: readonly KLinePoint[]): number {
  const { te, price, priceOffset = 0 } = range
  const lastIndexInRange = findBarIndexByTime(bars, te - 1)
  // The lines lie in the busiest row, and in the lowest and the highest row of the value area. `beforeSize` and
  // `afterSize` are the rows next to that area.
  const lineRows = [area.midSize, area.beforeSize + 1, area.afterSize - 1]
  const endTimes = lineRows.map((row) => lineEndTime(price[row] + priceOffset / 2, bars, lastIndexInRange))
  return Math.max(...endTimes)
}

/** Returns the start of the first bar after a range that trades through a price, or infinity if there is none. */
function lineEndTime(linePrice: number, bars: readonly KLinePoint[], lastIndexInRange: number): number {
  const endIndex = findXIdxByPrice(linePrice, bars, lastIndexInRange - 1)
  // 0 means that there is none, or that it is the newest bar, which can't end a line yet, because it isn't closed.
  return endIndex > 0 ? bars[endIndex].t : Number.POSITIVE_INFINITY
}

function addRange(shapes: ProfileShapes, range: LoadedRange, options: ListOptions, layout: ListLayout): void {
  const { panel } = shapes
  const hasVolume = range.volume.some((rowVolume) => rowVolume > 0)
  if (!hasVolume) return
  const span = findBarSpan(panel, { startTime: range.t, endTime: range.te - 1 })
  const { startXIdx, endXIdx } = span
  // Indexes count back from the newest bar, so the start has the larger one. False if one of them is NaN, because the
  // time axis doesn't reach that far.
  const hasBars = startXIdx >= endXIdx
  if (!hasBars) return

  const { left, width } = getSpanPosition(span, panel)
  const { price, priceOffset = 0, low = 0 } = range
  shapes.addBox(options.bgFillColor, boxBetweenPrices(panel, left, width, layout.topPrice(range), low))
  if (price.length < layout.minRows) return

  const rowBottom = getYaxisValue(price[0], panel)
  const rowTop = getYaxisValue(price[0] + priceOffset, panel)
  const profile: Histogram = {
    rows: range,
    area: getValueArea(range, options.volumnPoint).area,
    rowHeight: rowBottom - rowTop,
    left,
    right: left + width,
    growsFrom: 'left',
    baseWidth: width,
    extendedEndX(rowPrice) {
      const rowMiddle = rowPrice + priceOffset / 2
      // The search begins with the first bar after the range.
      const endIndex = lineEndIndex(rowMiddle, barsOfPanel(panel), endXIdx - 1)
      return endIndex === undefined ? plotArea(panel).right : getXValueByIdx(endIndex, panel)
    },
    emptyRows: layout.emptyRows,
    labelSizes: 'shrinking',
  }
  shapes.addHistogram(profile, options)
}
