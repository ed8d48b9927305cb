/** Formats times for the time axis, and for the time tags and tips on the chart. */
import { webChart_OperateHabit } from '../state/engine'
import type { _PanelParam, TimeSlot } from '../state/records'
import { peiodUnitType } from '../vocabulary/enumerations'
import { webchart_timeFormat_type } from '../vocabulary/timeTexts'
import { parseTimeByTimeZone } from './calendar'
import { DAY, HOUR } from './lengths'
import { getPeriodDate } from './periodCodes'
import { formatDate } from './timeTexts'
import { getTimeZoneByPanelName, getTimezoneType } from './zones'

type DateParts = ReturnType<typeof parseTimeByTimeZone>

const { MM_DD, HH_MM, MM_DD_HH_MM, YYYY_MM_DD, YYYY_MM_DD_HH_MM, YYYY_MM_DD_HH_MM_SS } = webchart_timeFormat_type
const intradayFormats = { shortFormat: HH_MM, longFormat: MM_DD_HH_MM }

/**
 * Label formats by the length of the period. `calendarKeyOf` returns the day, week, month or year of a label. A label
 * has the short format if the label on its left has the same key.
 */
const axisRules: readonly {
  maxLength: number
  calendarKeyOf: (date: DateParts) => string
  shortFormat: number
  longFormat: number
}[] = [
  { maxLength: HOUR, calendarKeyOf: (at) => `${at.year}-${at.month}-${at.day}`, ...intradayFormats },
  { maxLength: 4 * HOUR, calendarKeyOf: (at) => `${at.year} week ${at.weekNumber}`, ...intradayFormats },
  { maxLength: DAY - 1, calendarKeyOf: (at) => `${at.year}-${at.month}`, ...intradayFormats },
  { maxLength: Number.POSITIVE_INFINITY, calendarKeyOf: (at) => at.year, shortFormat: MM_DD, longFormat: YYYY_MM_DD },
]

/**
 * The day, week, month or year of the label on the left of the next one (see `calendarKeyOf`). One variable is enough,
 * because only one axis is labelled at a time.
 */
let keyOnLeft = ''

interface AxisTime {
  time: number
  period: string
  /** The user's offset from UTC in hours. */
  offsetHours: number
  /** Index of the label from the left. The first label, 0, always has the long format. */
  i: number
  /** Selects the format for tags and tips: a complete date, in most languages with the weekday. */
  iscrossTipText?: boolean
  /** The main panel, which has the time zone of the exchange. */
  panelParam: _PanelParam
}

export function axisX_time_text_format(label: AxisTime): string {
  const { time, period, offsetHours, i: labelIndex, iscrossTipText, panelParam } = label
  const { type: unit, v: periodMs } = getPeriodDate(period)
  const date = datePartsOf(time, unit, offsetHours, panelParam)
  if (iscrossTipText) return formatDateParts(date, tipFormatOf(unit), true)
  // One rule always matches, because the last one has no maximum.
  const rule = axisRules.find(({ maxLength }) => periodMs <= maxLength) ?? axisRules[0]
  const key = rule.calendarKeyOf(date)
  // Labels are formatted from left to right.
  if (labelIndex === 0) keyOnLeft = ''
  const format = key === keyOnLeft ? rule.shortFormat : rule.longFormat
  keyOnLeft = key
  return formatDateParts(date, format)
}

function tipFormatOf(unit: number): number {
  if (unit < peiodUnitType.min) return YYYY_MM_DD_HH_MM_SS
  return unit < peiodUnitType.day ? YYYY_MM_DD_HH_MM : YYYY_MM_DD
}

/** Returns the parts of a date. Periods below one day use the user's time zone, all others the exchange's. */
function datePartsOf(time: number, unit: number, offsetHours: number, panel: _PanelParam): DateParts {
  const isIntraday = unit < peiodUnitType.day
  const zone = isIntraday ? `UTC${getTimezoneType(offsetHours)}` : getTimeZoneByPanelName(time, panel.name)
  return parseTimeByTimeZone(time, zone)
}

/** Formats a time for tags and tips, in most languages with the weekday. `panelParam` is the main panel. */
export function tipTimeText(time: number, panelParam: _PanelParam): string {
  const { period, cur_utc: offsetHours } = panelParam
  return axisX_time_text_format({ time, period, offsetHours, i: 0, iscrossTipText: true, panelParam })
}

/** Returns the time that represents a slot: its start, or its end if the user has chosen that in the settings. */
export const displayedTime = ({ s, e }: TimeSlot): number => (webChart_OperateHabit.kLineTime === 2 ? e : s)

/**
 * Formats the start of a bar for short labels: the date, and the time for periods below one day. `panel` is the main
 * panel.
 */
export function barTimeText(time: number, panel: _PanelParam): string {
  const { type: unit } = getPeriodDate(panel.period)
  const date = datePartsOf(time, unit, panel.cur_utc, panel)
  return formatDateParts(date, unit < peiodUnitType.day ? YYYY_MM_DD_HH_MM : YYYY_MM_DD)
}

function formatDateParts(date: DateParts, format: number, showsWeekday = false): string {
  const { year, month, day, hours, minutes, seconds, dayOfWeek } = date
  const parts = { y: year, m: month, d: day, h: hours, mu: minutes, s: seconds }
  return formatDate(parts, format, showsWeekday ? dayOfWeek : undefined)
}
