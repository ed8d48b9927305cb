/**
 * Stores volumes by price, for volume profiles, market profiles and volume deltas. Each indicator or drawing that
 * shows such data creates an entry, and requests the data from the page. The response is written into the entry
 * if the entry still exists.
 */
import type { pointState } from '../vocabulary/enumerations'
import { createNameMap } from './engine'
import type { MinuteTimer } from './minuteTimer'
import type { _PanelParam, DrawObj } from './records'

/** Start and end. In ms, except in requests for volume profiles and market profiles, where they are in s. */
export type TimePair = readonly [number, number]

/** Volumes by price in ascending order. Row i begins at `price[i]`; all rows have the same height. */
export interface VolumeRows {
  price: number[]
  volume: number[]
  /** The volume of each row as a fraction of the largest one, 0 to 1. */
  volumeRate: number[]
}

/** Row indexes: the row with the largest volume, and the first rows outside the value area, below and above it. */
export interface ValueArea {
  midSize: number
  beforeSize: number
  afterSize: number
}

interface ProfileEntry {
  /** The settings that the data was computed with. */
  key?: string
  minuteTimer?: MinuteTimer
}

/** A profile over one range of bars. */
export interface RangeProfile extends ProfileEntry, Partial<VolumeRows>, Partial<ValueArea> {
  /** The highest and the lowest price of the bars in the range. */
  high: number
  low: number
  /**
   * Bar indexes of the range's ends, oldest first. Indicators use `startXIdx` and `endXIdx`, drawings the other two.
   */
  startXIdx?: number
  endXIdx?: number
  leftIdx?: number
  rightIdx?: number
  /** Times of a drawing's anchor points. */
  anchors?: string
  /** Indexes of the newest and the oldest visible bar, for a range that follows the view. */
  firstIdx?: number
  lastIdx?: number
  /** The last ms of the calendar period that contains the range. `Infinity` if there is no such period. */
  nextBeginTime?: number
  /** Row height in price units. */
  step?: number
  /** In ms. */
  startTime?: number
  endTime?: number
  isNeedRequest?: boolean
}

/** One period of a periodic profile, which has separate volumes for each day, week or other period. */
export interface ProfileRangeItem extends Partial<VolumeRows>, Partial<ValueArea> {
  t: number
  te: number
  high?: number
  low?: number
  /** Row height in price units. */
  priceOffset?: number
  isNeedRequest: boolean
}

export interface PeriodicProfile extends ProfileEntry {
  /** Newest first. */
  timeDataList: ProfileRangeItem[]
  /**
   * The number of bars between the start of the year and the oldest loaded bar, which starts at `endTime`. While this
   * number is being requested, `countPendingFor` is the start of the oldest loaded bar.
   */
  olderBars?: { readonly endTime: number; readonly count: number }
  countPendingFor?: number
  /**
   * Despite its name, the row height in points (units of the price's last decimal). Only for profiles that compute
   * their row height themselves.
   */
  lastRowCount?: number
}

export type PointState = (typeof pointState)[keyof typeof pointState]

export interface DeltaSlot {
  t: number
  te: number
  state: PointState
}

/**
 * Bought minus sold volume within a bar, or since the start of an anchor period. The values are missing until the
 * response arrives.
 */
export interface DeltaBar extends DeltaSlot {
  o?: number
  h?: number
  l?: number
  c?: number
}

/** Volume deltas: bought minus sold volume. Each list has one entry for every bar of the panel, newest first. */
export interface DeltaProfile extends ProfileEntry {
  timeRanges: DeltaSlot[]
  deltaMap: DeltaBar[]
  cvdMap: DeltaBar[]
}

/**
 * Time price opportunities (TPO): the time blocks in which each price was traded. The matrix has one column for each
 * time block, oldest first. Row i contains the prices from `priceRange[i]` to `priceRange[i + 1]`.
 */
export interface TpoRows {
  /** 1 where a price was traded, otherwise 0. */
  readonly tpoMatrix: readonly (readonly number[])[]
  /** The edges of the rows in ascending order. There is one more edge than there are rows. */
  readonly priceRange: readonly number[]
  /** The highest and the lowest price. */
  readonly high: number
  readonly low: number
}

/** A range of a market profile in ms, with the responses to its two requests. */
export interface TpoRangeData {
  readonly t: number
  readonly te: number
  /** Whether a request for the range is queued or pending. */
  isRequested?: boolean
  tpoDatas?: TpoRows
  vpDatas?: VolumeRows
}

export interface MarketProfile extends ProfileEntry {
  /** Newest first. */
  tRdata: TpoRangeData[]
  /** Row height in points (units of the price's last decimal). */
  TPOPricePoint: number
  /** Parameters of the requests: the duration of a time block, and the row height. */
  params: { readonly period: number; readonly periodNum: number; readonly priceStep: number }
  /** Queued and pending requests, made with the settings in `key`. Replaced when the settings change. */
  requestInfo: { readonly key: string; chunks: TpoRangeData[][]; requesting: boolean; tokens: AbortController[] }
}

type VolumnDistributionEntry = RangeProfile | PeriodicProfile | DeltaProfile | MarketProfile

/** Profile data by object name. */
export const volumnDistributionData = createNameMap<VolumnDistributionEntry | null | undefined>()

/** Returns the volume profile that a chart object shows for one time range, or undefined while it has none yet. */
export function rangeProfileOf({ name }: { readonly name: string }): RangeProfile | undefined {
  const entry = volumnDistributionData[name]
  return entry && 'high' in entry ? entry : undefined
}

export function periodicProfileOf({ name }: { readonly name: string }): PeriodicProfile | undefined {
  const entry = volumnDistributionData[name]
  return entry && 'timeDataList' in entry ? entry : undefined
}

export function deltaProfileOf({ name }: { readonly name: string }): DeltaProfile | undefined {
  const entry = volumnDistributionData[name]
  return entry && 'deltaMap' in entry ? entry : undefined
}

export function marketProfileOf({ name }: { readonly name: string }): MarketProfile | undefined {
  const entry = volumnDistributionData[name]
  return entry && 'tRdata' in entry ? entry : undefined
}

/** Refresh timers of auto-anchored profiles by object name. These profiles don't use `MinuteTimer`. */
export const requestTimer = createNameMap<ReturnType<typeof setInterval>>()

/** Deletes the data of an object and stops its refresh timers. */
export function deleteProfile({ name }: { readonly name: string }): void {
  volumnDistributionData[name]?.minuteTimer?.stop()
  clearInterval(requestTimer[name])
  delete requestTimer[name]
  delete volumnDistributionData[name]
}

interface EventTime {
  readonly state: boolean
  /** In ms. */
  readonly time: number | undefined
}

/** The latest events of a symbol by event type: 7 earnings, 8 dividend, 9 split. */
interface EventTimeEntry {
  /** Time of the symbol's latest data in ms. */
  readonly lastTime: number
  readonly 7: EventTime
  readonly 8: EventTime
  readonly 9: EventTime
}

/** Event times by indicator name, written by the page. */
export const eventTimeList = createNameMap<EventTimeEntry | undefined>()

/** A message that requests data for a volume profile. */
interface VolumeProfileRequest<Params, Obj = DrawObj> {
  readonly drawObj: Obj
  readonly panelParam: _PanelParam
  readonly params: Params
}

/**
 * With `setType` 0, `setSize` is the number of rows. With 1, it is the row height in points (units of
 * the price's last decimal).
 */
export interface RowLayout {
  readonly setType: 0 | 1
  readonly setSize: number
  /** The kind of profile, such as "pvp". Services can ignore it. */
  readonly name?: string
  /** Whether the service also counts trades after the end of the range, up to the latest one. */
  readonly setTime?: boolean
}

/** Times in seconds. */
export type RangeRequest = VolumeProfileRequest<RowLayout & { readonly startTime: number; readonly endTime: number }>
export type RangeListRequest = VolumeProfileRequest<RowLayout> & { readonly timeRanges: readonly ProfileRangeItem[] }
export type DeltaRequest = VolumeProfileRequest<DeltaParams>
export type FootprintRequest = VolumeProfileRequest<
  FootprintParams & { readonly startTime: number; readonly endTime: number },
  { readonly name: string }
>

/** Parameters of a request for volume deltas. Units of periods are values of `PeriodUnit`. */
export interface DeltaParams {
  /** The chart's period: its unit, and the number of units. */
  readonly period: number
  readonly periodNum: number
  /** The name of the chart's period, such as "M15". */
  readonly insidePeriod: string
  /** The name of the period for cumulative deltas. */
  readonly anchorPeriod: string
  /** 1 if the chart shows the delta of each bar, 3 if it shows the cumulative delta. */
  readonly flag: 1 | 3
  /** The reason for the request: 0 for a new indicator, 1 for older bars, 2 for newer ones. */
  readonly postType: number
  /**
   * Only for cumulative deltas: the period in which deltas are added up. At the start of each of these periods, the sum
   * begins again at 0.
   */
  readonly outsidePeriod?: number
  readonly outsidePeriodNum?: number
  /** All bars whose deltas are missing, newest first. The page requests them in groups. Times are in ms. */
  readonly timeRanges: readonly DeltaSlot[]
}

export interface FootprintParams {
  /** The height of a row, in price units. */
  readonly high: number
  /** All bars whose volumes are missing, newest first. The page requests them in groups. */
  readonly timeRanges: readonly TimePair[]
}
