/** The text of a time on the time axis, and in the tips and tags that point at it. */
import { webChart_OperateHabit } from '../state/engine'
import type { _PanelParam, TimeSlot } from '../state/records'
import { peiodUnitType } from '../vocabulary/enumerations'
import { webchart_timeFormat_type } from '../vocabulary/timeTexts'
import { parseTimeByTimeZone } from './calendar'
import { getPeriodDate } from './periodCodes'
import { webchart_timeFormat_by_lang } from './timeTexts'
import { getTimeZoneByPanelName, getTimezoneType } from './zones'

type DateParts = ReturnType<typeof parseTimeByTimeZone>

const hour = 3_600_000
const { MM_DD, HH_MM, MM_DD_HH_MM, YYYY_MM_DD, YYYY_MM_DD_HH_MM, YYYY_MM_DD_HH_MM_SS } = webchart_timeFormat_type

/** How labels are written by the period's length: short while the label to the left lies in the same span. */
const axisRules: readonly { maxLength: number; span: (date: DateParts) => string; short: number; long: number }[] = [
  { maxLength: hour, span: (at) => `${at.year}-${at.month}-${at.day}`, short: HH_MM, long: MM_DD_HH_MM },
  { maxLength: 4 * hour, span: (at) => `${at.year} week ${at.weekNumber}`, short: HH_MM, long: MM_DD_HH_MM },
  { maxLength: 24 * hour - 1, span: (at) => `${at.year}-${at.month}`, short: HH_MM, long: MM_DD_HH_MM },
  { maxLength: Number.POSITIVE_INFINITY, span: (at) => at.year, short: MM_DD, long: YYYY_MM_DD },
]

/** The span of the label to the left. Only one axis is labelled at a time. */
let previousSpan = ''

interface AxisTime {
  time: number
  period: string
  /** The viewer's offset from UTC. */
  offsetHours: number
  /** The label's place from the left; 0 begins an axis. */
  i: number
  /** The long text of tips and tags, with the weekday. */
  iscrossTipText?: boolean
  /** The main panel. */
  panelParam: _PanelParam
}

export function axisX_time_text_format(label: AxisTime): string {
  const { time, period, offsetHours, i, iscrossTipText, panelParam } = label
  const { type: unit, v: length } = getPeriodDate(period)
  const date = readTime(time, unit, offsetHours, panelParam)
  if (iscrossTipText) {
    const clock = unit < peiodUnitType.min ? YYYY_MM_DD_HH_MM_SS : YYYY_MM_DD_HH_MM
    return write(date, unit < peiodUnitType.day ? clock : YYYY_MM_DD, true)
  }
  const rule = axisRules.find(({ maxLength }) => length <= maxLength) ?? axisRules[0]
  const span = rule.span(date)
  const isShort = i > 0 && span === previousSpan
  previousSpan = span
  return write(date, isShort ? rule.short : rule.long)
}

/** Within a day the viewer's clock counts, from a day on the exchange's calendar. */
function readTime(time: number, unit: number, offsetHours: number, panel: _PanelParam): DateParts {
  const isIntraday = unit < peiodUnitType.day
  return parseTimeByTimeZone(
    time,
    isIntraday ? `UTC${getTimezoneType(offsetHours)}` : getTimeZoneByPanelName(time, panel.name),
  )
}

/** The long text of a time on a main panel's chart, for tags and tips. */
export const tipTimeText = (time: number, panelParam: _PanelParam): string =>
  axisX_time_text_format({
    time,
    period: panelParam.period,
    offsetHours: panelParam.cur_utc,
    i: 0,
    iscrossTipText: true,
    panelParam,
  })

/** The time that a slot goes by: its start, or its end if the user wishes. */
export const shownTime = ({ s, e }: TimeSlot): number => (webChart_OperateHabit.kLineTime === 2 ? e : s)

/** The date of a bar of a main panel, and within a day its time: short enough for a label on the chart. */
export function barTimeText(time: number, panel: _PanelParam): string {
  const { type: unit } = getPeriodDate(panel.period)
  return write(readTime(time, unit, panel.cur_utc, panel), unit < peiodUnitType.day ? YYYY_MM_DD_HH_MM : YYYY_MM_DD)
}

function write(date: DateParts, format: number, showWeek = false): string {
  const { year: y, month: m, day: d, hours: h, minutes: mu, seconds: s, dayOfWeek: w } = date
  return webchart_timeFormat_by_lang({ y, m, d, h, mu, s, w }, format, { showWeek, w })
}
