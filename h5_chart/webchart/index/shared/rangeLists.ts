/** What the profile indicators with a histogram for each session or period have in common: their requests, picture and legend. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { barsOfPanel, findBarIndexByTime } from '../../bars/barStore'
import { calcPocHandle } from '../../objects/valueArea'
import { plotArea } from '../../paint/geometry'
import { barSpan, isInSight } from '../../profiles/barSpans'
import { type Histogram, ProfileSheet, type ProfileStyle } from '../../profiles/histogram'
import { findXIdxByPrice, lineEndIndex } from '../../profiles/lineEnds'
import { indexDataMap, objSelAssistMap } from '../../state/engine'
import { webChart_sendMsg } from '../../state/messages'
import { MinuteTimer } from '../../state/minuteTimer'
import type { _PanelParam, DrawObj, KLinePoint } from '../../state/records'
import {
  dropProfile,
  type ProfileRangeItem,
  type RangeListProfile,
  type RangeListRequest,
  type RowLayout,
  rangeListOf,
  type ValueArea,
  volumnDistributionData,
} from '../../state/volumeProfiles'
import { webChart_msgType } from '../../vocabulary/enumerations'
import { refusedLegend, writeLegend } from './profileIndicators'

interface ListOptions extends ProfileStyle {
  readonly volumnPoint: number
  readonly bgFillColor: string
}

/** The ranges made for these settings. Others are forgotten, and `renew` makes what the new ones begin with. */
export function listFor(obj: DrawObj, key: string, renew?: () => Partial<RangeListProfile>): RangeListProfile {
  const held = rangeListOf(obj)
  if (held?.key === key) return held
  dropProfile(obj)
  const entry = { key, timeDataList: [], minuteTimer: new MinuteTimer(), ...renew?.() }
  volumnDistributionData[obj.name] = entry
  return entry
}

export function requestDue(drawObj: DrawObj, panelParam: _PanelParam, params: RowLayout): void {
  const timeRanges = rangeListOf(drawObj)?.timeDataList.filter(({ isNeedRequest }) => isNeedRequest) ?? []
  if (timeRanges.length === 0) return
  const request: RangeListRequest = { drawObj, panelParam, params, timeRanges }
  webChart_sendMsg(webChart_msgType.CALC_PROFILES_LIST, request)
}

/** The title, and the volume at a time and price. */
export function writeListLegend(obj: DrawObj, title: string, time?: number, price?: number): void {
  const range =
    time === undefined ? undefined : rangeListOf(obj)?.timeDataList.find(({ t, te }) => t <= time && time < te)
  writeLegend(obj, title, price, { ...range, step: range?.priceOffset })
}

/** The title, and that the chart's bars are too long or too short. */
export function writeRefusal(obj: DrawObj, title: string): void {
  const data = indexDataMap[obj.name]
  if (data) data._top_left_TextArr = refusedLegend(title, 'chart.profileCalcFailed')
}

interface Look extends Pick<Histogram, 'emptyRows'> {
  /** The price up to which the background reaches. */
  top(range: ProfileRangeItem): number
  /** With fewer rows a range is a background alone. */
  readonly fewestRows: number
  /** Lines that are drawn on to the right stay when their range has left the view. */
  readonly linesStay: boolean
}

/** Paints the ranges between two visible bars. One that began before the oldest bar would show at the wrong place. */
export function paintRangeList(
  ctx: CanvasRenderingContext2D,
  panel: _PanelParam,
  obj: DrawObj,
  firstIndex: number,
  lastIndex: number,
  look: Look,
): void {
  const bars = barsOfPanel(panel)
  const newest = bars[Math.max(firstIndex, 0)]
  const oldest = bars[Math.min(lastIndex + 1, bars.length - 1)]
  const ranges = rangeListOf(obj)?.timeDataList
  if (!ranges?.length || !newest || !oldest) return
  const { extendPOC, extendVAH, extendVAL, volumnPoint } = obj.strandOption as ListOptions
  const linesStay = look.linesStay && (extendPOC || extendVAH || extendVAL)
  // Of thousands of ranges before the view most lie at other prices.
  const hasLineInView = (range: ProfileRangeItem) =>
    isInSight(Number(range.high) + Number(range.priceOffset), Number(range.low), panel) &&
    linesEnd(range, bars, volumnPoint) > oldest.t
  const sheet = new ProfileSheet(panel)
  for (const range of ranges) {
    if (range.t < bars[bars.length - 1].t || range.t >= newest.te) continue
    if (range.te > oldest.t || (linesStay && hasLineInView(range))) addRange(sheet, panel, obj, range, look)
  }
  sheet.paint(ctx)
  objSelAssistMap[obj.name] = { list: sheet.hits, begin: 0, end: 0 }
}

interface Levels {
  readonly volumnPoint: number
  readonly area: ValueArea | undefined
  linesEnd?: number
}

/** By the shares of a range's rows: a list that is replaced when a volume changes. */
const knownLevels = new WeakMap<readonly number[], Levels>()

/** A range may have thousands of rows, and the area is wanted in every frame: it is worked out once. */
function levelsOf(volume: readonly number[], shares: readonly number[], volumnPoint: number): Levels {
  const known = knownLevels.get(shares)
  if (known?.volumnPoint === volumnPoint) return known
  const levels = { volumnPoint, area: calcPocHandle({ volume }, volumnPoint) }
  knownLevels.set(shares, levels)
  return levels
}

/** When the last line of a range ends, with all of them drawn on. New bars can only make them shorter. */
function linesEnd(range: ProfileRangeItem, bars: readonly KLinePoint[], volumnPoint: number): number {
  const { te, price = [], volume = [], volumeRate = [], priceOffset = 0 } = range
  const levels = levelsOf(volume, volumeRate, volumnPoint)
  const { area } = levels
  if (area && levels.linesEnd === undefined) {
    const next = findBarIndexByTime(bars, te - 1) - 1
    const ends = [area.midSize, area.beforeSize + 1, area.afterSize - 1].map((row) => {
      const end = findXIdxByPrice(price[row] + priceOffset / 2, bars, next)
      return end > 0 ? bars[end].t : Number.POSITIVE_INFINITY
    })
    levels.linesEnd = Math.max(...ends)
  }
  return levels.linesEnd ?? 0
}

function addRange(sheet: ProfileSheet, panel: _PanelParam, obj: DrawObj, range: ProfileRangeItem, look: Look): void {
  const { price, volume, volumeRate, priceOffset = 0, low = 0 } = range
  if (!price?.length || !volumeRate || !volume?.some((size) => size > 0)) return
  const options = obj.strandOption as ListOptions
  const { startXIdx, endXIdx } = barSpan(panel, { startTime: range.t, endTime: range.te - 1 })
  if (!(startXIdx >= endXIdx)) return
  const left = getXValueByIdx(startXIdx, panel) - panel.wItem / 2
  const width = (startXIdx - endXIdx + 1) * panel.wItem
  const y = getYaxisValue(look.top(range), panel)
  sheet.addBox(options.bgFillColor, { x: left, y, width, height: getYaxisValue(low, panel) - y })
  if (price.length < look.fewestRows) return
  sheet.addHistogram(
    {
      price,
      volume,
      volumeRate,
      area: levelsOf(volume, volumeRate, options.volumnPoint).area,
      rowHeight: getYaxisValue(price[0], panel) - getYaxisValue(price[0] + priceOffset, panel),
      left,
      right: left + width,
      growsFrom: 'left',
      baseWidth: width,
      extendedTo(bound) {
        const end = lineEndIndex(bound + priceOffset / 2, barsOfPanel(panel), endXIdx - 1)
        return end === undefined ? plotArea(panel).right : getXValueByIdx(end, panel)
      },
      emptyRows: look.emptyRows,
      labelSizes: 'shrinking',
    },
    options,
  )
}
