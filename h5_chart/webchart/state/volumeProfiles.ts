/**
 * What profiles know of the volume at each price. The profile objects make their entries and ask for data by message; the
 * app writes the answers into entries that still exist.
 */
import type { pointState } from '../vocabulary/enumerations'
import type { MinuteTimer } from './minuteTimer'
import type { _PanelParam, DrawObj } from './records'

/** Start and end in ms. */
export type TimePair = readonly [number, number]

/** The volume at each price: row i begins at `price[i]`, ascending, all of one height. */
export interface VolumeRows {
  price: number[]
  volume: number[]
  /** Each row's share of the largest one, 0 to 1. */
  volumeRate: number[]
}

/** The row with the most volume, and the rows on both sides that no longer belong to the value area. */
export interface ValueArea {
  midSize: number
  beforeSize: number
  afterSize: number
}

interface ProfileEntry {
  /** The settings that the data was made for. */
  key?: string
  minuteTimer?: MinuteTimer
}

/** A profile over one range of bars. */
export interface RangeProfile extends ProfileEntry, Partial<VolumeRows>, Partial<ValueArea> {
  /** The highest and the lowest price of the range's bars. */
  high: number
  low: number
  /** Bar indices of the range's ends, the oldest first: of an indicator, and of a drawing. */
  startXIdx?: number
  endXIdx?: number
  leftIdx?: number
  rightIdx?: number
  /** The times of a drawing's anchors. */
  anchors?: string
  /** The newest and the oldest visible bar, where the range follows the view. */
  firstIdx?: number
  lastIdx?: number
  /** The last ms of the calendar period to which the range belongs; infinite without one. */
  nextBeginTime?: number
  /** Row height. */
  step?: number
  /** ms */
  startTime?: number
  endTime?: number
  isNeedRequest?: boolean
}

/** One period of a profile that begins anew with every period. */
export interface ProfileRangeItem extends Partial<VolumeRows>, Partial<ValueArea> {
  t: number
  te: number
  high?: number
  low?: number
  /** Row height. */
  priceOffset?: number
  isNeedRequest: boolean
}

export interface RangeListProfile extends ProfileEntry {
  /** Newest first. */
  timeDataList: ProfileRangeItem[]
  /** How many bars the year of the oldest loaded bar had before it; and the bar for which that is being asked. */
  counted?: { readonly t: number; readonly before: number }
  counting?: number
  /** Row height in points, where the trader doesn't choose it. */
  lastRowCount?: number
}

export type PointState = (typeof pointState)[keyof typeof pointState]

export interface DeltaSlot {
  t: number
  te: number
  state: PointState
}

/** Buys less sells within a bar, or since the start of an anchor period; without figures until they are answered. */
export interface DeltaBar extends DeltaSlot {
  o?: number
  h?: number
  l?: number
  c?: number
}

/** One slot and one bar of either series for each bar of the panel, newest first. */
export interface DeltaProfile extends ProfileEntry {
  timeRanges: DeltaSlot[]
  deltaMap: DeltaBar[]
  cvdMap: DeltaBar[]
}

/** How often the price was at each row: a column for each stretch of time, oldest first. Row i begins at `priceRange[i]`. */
export interface TpoRows {
  readonly tpoMatrix: readonly (readonly number[])[]
  readonly priceRange: readonly number[]
  readonly high: number
  readonly low: number
}

/** A range of a market profile, ms, with the answers to its two questions. */
export interface TpoRangeData {
  readonly t: number
  readonly te: number
  /** It waits in the queue, or for its answer. */
  isAsked?: boolean
  tpoDatas?: TpoRows
  vpDatas?: VolumeRows
}

export interface MarketProfile extends ProfileEntry {
  /** Newest first. */
  tRdata: TpoRangeData[]
  /** Row height in points. */
  TPOPricePoint: number
  /** What the services are told of the rows: how long a letter lasts, and how high a row is. */
  params: { readonly period: number; readonly periodNum: number; readonly priceStep: number }
  /** Lives as long as the settings that `key` names. */
  requestInfo: { readonly key: string; chunks: TpoRangeData[][]; requesting: boolean; tokens: AbortController[] }
}

type VolumnDistributionEntry = RangeProfile | RangeListProfile | DeltaProfile | MarketProfile

/** By the name of the chart object; null once cleared, until the object builds its entry again. */
export const volumnDistributionData: Record<string, VolumnDistributionEntry | null | undefined> = {}

/** The data of a profile over one range; nothing until the object has made it. */
export function rangeProfileOf({ name }: { readonly name: string }): RangeProfile | undefined {
  const entry = volumnDistributionData[name]
  return entry && 'high' in entry ? entry : undefined
}

export function rangeListOf({ name }: { readonly name: string }): RangeListProfile | undefined {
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

/** The refresh of the auto-anchored profiles, which keep a minute of their own, by their names. */
export const requestTimer: Record<string, ReturnType<typeof setInterval>> = {}

/** Forgets what is known for an object, and asks no more. */
export function dropProfile({ name }: { readonly name: string }): void {
  volumnDistributionData[name]?.minuteTimer?.stop()
  clearInterval(requestTimer[name])
  delete requestTimer[name]
  delete volumnDistributionData[name]
}

interface EventTime {
  readonly state: boolean
  /** ms */
  readonly time: number | undefined
}

/** When a symbol last had news of its own: 7 earnings, 8 a dividend, 9 a split. */
interface EventTimeEntry {
  /** The symbol's latest data, ms. */
  readonly lastTime: number
  readonly 7: EventTime
  readonly 8: EventTime
  readonly 9: EventTime
}

/** By the name of the indicator; the app fills it. */
export const eventTimeList: Record<string, EventTimeEntry | undefined> = {}

/** A message that asks for data. */
interface VolumeProfileRequest<Params, Obj = DrawObj> {
  readonly drawObj: Obj
  readonly panelParam: _PanelParam
  readonly params: Params
}

/** `setType` 0 asks for `setSize` rows, 1 for rows that are `setSize` points high. */
export interface RowLayout {
  readonly setType: 0 | 1
  readonly setSize: number
  readonly name?: string
  /** The service counts on to the latest trade, whenever it is asked. */
  readonly setTime?: boolean
}

/** Times in seconds. */
export type RangeRequest = VolumeProfileRequest<RowLayout & { readonly startTime: number; readonly endTime: number }>
export type RangeListRequest = VolumeProfileRequest<RowLayout> & { readonly timeRanges: readonly ProfileRangeItem[] }
export type DeltaRequest = VolumeProfileRequest<{ readonly timeRanges: readonly DeltaSlot[] }>
/** Times in ms; `high` is the row height. */
export type FootprintRequest = VolumeProfileRequest<
  {
    readonly high: number
    readonly startTime: number
    readonly endTime: number
    readonly timeRanges: readonly TimePair[]
  },
  { readonly name: string }
>
