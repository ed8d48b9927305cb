/**
 * Functions for profile indicators that show a histogram for each session or period: requests, painting and the legend.
 */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { barsOfPanel, findBarIndexByTime } from '../../bars/barStore'
import { calcPocHandle } from '../../objects/valueArea'
import { plotArea } from '../../paint/geometry'
import { findBarSpan, isPriceRangeVisible } from '../../profiles/barSpans'
import { type Histogram, ProfileShapes, type ProfileStyle } from '../../profiles/histogram'
import { findXIdxByPrice, lineEndIndex } from '../../profiles/lineEnds'
import { indexDataMap, objSelAssistMap } from '../../state/engine'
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
  volumnDistributionData,
} from '../../state/volumeProfiles'
import { webChart_msgType } from '../../vocabulary/enumerations'
import { errorLegend, writeLegend } from './profileIndicators'

interface ListOptions extends ProfileStyle {
  readonly volumnPoint: number
  readonly bgFillColor: string
}

/**
 * Returns the volume profile of an indicator. If it doesn't exist yet, or was created for other settings than those in
 * `key`, creates an empty one, with the fields that `createFields` returns.
 */
export function getOrCreateProfile(
  obj: DrawObj,
  key: string,
  createFields?: () => Partial<PeriodicProfile>,
): PeriodicProfile {
  const current = periodicProfileOf(obj)
  if (current?.key === key) return current
  deleteProfile(obj)
  const profile = { key, timeDataList: [], minuteTimer: new MinuteTimer(), ...createFields?.() }
  volumnDistributionData[obj.name] = profile
  return profile
}

/** Requests the volumes of all ranges that are marked for a request. */
export function requestDueRanges(drawObj: DrawObj, panelParam: _PanelParam, params: RowLayout): void {
  const timeRanges = periodicProfileOf(drawObj)?.timeDataList.filter(({ isNeedRequest }) => isNeedRequest) ?? []
  if (timeRanges.length === 0) return
  const request: RangeListRequest = { drawObj, panelParam, params, timeRanges }
  webChart_sendMsg(webChart_msgType.CALC_PROFILES_LIST, request)
}

/**
 * Writes the title into the legend. If the crosshair is visible, pass its `time` and `price` to add the
 * volume at that position.
 */
export function writePeriodicLegend(obj: DrawObj, title: string, time?: number, price?: number): void {
  const range =
    time === undefined ? undefined : periodicProfileOf(obj)?.timeDataList.find(({ t, te }) => t <= time && time < te)
  writeLegend(obj, title, price, { ...range, step: range?.priceOffset })
}

/** Writes the title into the legend, and a message that the chart's bars are too long for the profile. */
export function writeErrorLegend(obj: DrawObj, title: string): void {
  const data = indexDataMap[obj.name]
  if (data) data._top_left_TextArr = errorLegend(title, 'chart.profileCalcFailed')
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
export function paintProfiles(
  ctx: CanvasRenderingContext2D,
  panel: _PanelParam,
  obj: DrawObj,
  firstIndex: number,
  lastIndex: number,
  layout: ListLayout,
): void {
  const bars = barsOfPanel(panel)
  const newest = bars[Math.max(firstIndex, 0)]
  const oldestBar = bars[Math.min(lastIndex + 1, bars.length - 1)]
  const ranges = periodicProfileOf(obj)?.timeDataList
  if (!ranges?.length || !newest || !oldestBar) return
  const { extendPOC, extendVAH, extendVAL, volumnPoint } = obj.strandOption as ListOptions
  const showsOldLines = layout.keepsExtendedLines && (extendPOC || extendVAH || extendVAL)
  // Compares the prices first, because there may be thousands of ranges older than the visible bars, most
  // of them at other prices.
  const hasLineInView = (range: ProfileRangeItem) =>
    isPriceRangeVisible(Number(range.high) + Number(range.priceOffset), Number(range.low), panel) &&
    extendedLinesEndTime(range, bars, volumnPoint) > oldestBar.t
  const shapes = new ProfileShapes(panel)
  for (const range of ranges) {
    if (range.t < bars[bars.length - 1].t || range.t >= newest.te) continue
    if (range.te > oldestBar.t || (showsOldLines && hasLineInView(range))) addRange(shapes, panel, obj, range, layout)
  }
  shapes.paint(ctx)
  objSelAssistMap[obj.name] = { list: shapes.hits, begin: 0, end: 0 }
}

interface CachedArea {
  readonly volumnPoint: number
  readonly area: ValueArea | undefined
  /** Time at which the last extended line ends. */
  lastLineEndTime?: number
}

/**
 * Caches the value area of each range. The key is the range's `volumeRate` list, which is
 * replaced when a volume changes.
 */
const areaCache = new WeakMap<readonly number[], CachedArea>()

/**
 * Returns the value area of a range: the rows that together have about `volumnPoint` percent of its volume. The area is
 * cached, because every frame needs it, and a range may have thousands of rows.
 */
function getValueArea(volume: readonly number[], cacheKey: readonly number[], volumnPoint: number): CachedArea {
  const cached = areaCache.get(cacheKey)
  if (cached?.volumnPoint === volumnPoint) return cached
  const entry = { volumnPoint, area: calcPocHandle({ volume }, volumnPoint) }
  areaCache.set(cacheKey, entry)
  return entry
}

/**
 * Returns a time by which all extended lines of a range have ended. It is cached and stays right, because new bars can
 * only make the lines shorter.
 */
function extendedLinesEndTime(range: ProfileRangeItem, bars: readonly KLinePoint[], volumnPoint: number): number {
  const { te, price = [], volume = [], volumeRate = [], priceOffset = 0 } = range
  const cachedArea = getValueArea(volume, volumeRate, volumnPoint)
  const { area } = cachedArea
  if (area && cachedArea.lastLineEndTime === undefined) {
    const nextIndex = findBarIndexByTime(bars, te - 1) - 1
    const endTimes = [area.midSize, area.beforeSize + 1, area.afterSize - 1].map((row) => {
      const endIndex = findXIdxByPrice(price[row] + priceOffset / 2, bars, nextIndex)
      return endIndex > 0 ? bars[endIndex].t : Number.POSITIVE_INFINITY
    })
    cachedArea.lastLineEndTime = Math.max(...endTimes)
  }
  return cachedArea.lastLineEndTime ?? 0
}

function addRange(
  shapes: ProfileShapes,
  panel: _PanelParam,
  obj: DrawObj,
  range: ProfileRangeItem,
  layout: ListLayout,
): void {
  const { price, volume, volumeRate, priceOffset = 0, low = 0 } = range
  if (!price?.length || !volumeRate || !volume?.some((size) => size > 0)) return
  const options = obj.strandOption as ListOptions
  const { startXIdx, endXIdx } = findBarSpan(panel, { startTime: range.t, endTime: range.te - 1 })
  if (!(startXIdx >= endXIdx)) return
  const left = getXValueByIdx(startXIdx, panel) - panel.wItem / 2
  const width = (startXIdx - endXIdx + 1) * panel.wItem
  const y = getYaxisValue(layout.topPrice(range), panel)
  shapes.addBox(options.bgFillColor, { x: left, y, width, height: getYaxisValue(low, panel) - y })
  if (price.length < layout.minRows) return
  shapes.addHistogram(
    {
      price,
      volume,
      volumeRate,
      area: getValueArea(volume, volumeRate, options.volumnPoint).area,
      rowHeight: getYaxisValue(price[0], panel) - getYaxisValue(price[0] + priceOffset, panel),
      left,
      right: left + width,
      growsFrom: 'left',
      baseWidth: width,
      extendedEndX(linePrice) {
        const endIndex = lineEndIndex(linePrice + priceOffset / 2, barsOfPanel(panel), endXIdx - 1)
        return endIndex === undefined ? plotArea(panel).right : getXValueByIdx(endIndex, panel)
      },
      emptyRows: layout.emptyRows,
      labelSizes: 'shrinking',
    },
    options,
  )
}
