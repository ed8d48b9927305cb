/**
 * Paints period separators: vertical lines where a new hour, day, week, month or year begins. Also shows and hides the
 * grid.
 */
import { getXValueByIdx } from '../axes/viewport'
import { barsOfPanel, getFirstElementIdx, getLastElementIdx } from '../bars/barStore'
import { crispPen, traceVertical } from '../paint/crispLines'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { webChart_OperateHabit } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, TradingSession } from '../state/records'
import { services } from '../state/services'
import { parseTimeByTimeZone } from '../time/calendar'
import { weekNumberOf, yearOf } from '../time/dates'
import { DAY, HOUR, MINUTE } from '../time/lengths'
import { getPeriodDate } from '../time/periodCodes'
import { serverOffsetHours } from '../time/serverClock'
import { getTimeZoneByPanelName } from '../time/zones'
import { specialTimezone, webChartPanelType } from '../vocabulary/enumerations'

type CalendarUnit = 'hour' | 'day' | 'week' | 'month' | 'year'

/** Returns what the separators of a chart with this period mark. */
function separatorUnit(periodMs: number): CalendarUnit {
  if (periodMs <= MINUTE) return 'hour'
  if (periodMs <= HOUR) return 'day'
  if (periodMs <= 4 * HOUR) return 'week'
  return periodMs <= DAY ? 'month' : 'year'
}

/** Returns a text that is the same for all times in the same hour, day, week, month or year. */
function calendarKey(time: number, unit: CalendarUnit, mainPanel: _PanelParam): string {
  if (unit === 'week') return weekKey(time, mainPanel.trading_session)
  const { year, month, day, hours } = parseTimeByTimeZone(time, getTimeZoneByPanelName(time, mainPanel.name))
  if (unit === 'year') return year
  if (unit === 'month') return `${year}-${month}`
  return unit === 'day' ? `${year}-${month}-${day}` : `${year}-${month}-${day}-${hours}`
}

function weekKey(time: number, session: TradingSession): string {
  // Weeks are counted in the time zone of the exchange. Summer time only counts if this is the server's time zone.
  const isServerZone = session.timezone === specialTimezone
  const offsetHours = isServerZone ? serverOffsetHours(time, session) : session.utc
  const localTime = time + offsetHours * HOUR
  // Because of the year, a new year also begins with a separator, even in the middle of a week.
  return `${yearOf(localTime)}-${weekNumberOf(localTime)}`
}

/** Returns the x positions of the visible bars that begin a new hour, day, week, month or year. */
function separatorPositions(mainPanel: _PanelParam): number[] {
  const bars = barsOfPanel(mainPanel)
  const newestIndex = Math.max(getFirstElementIdx(mainPanel), 0)
  const oldestIndex = Math.min(getLastElementIdx(mainPanel), bars.length - 1)
  const usesEndTimes = webChart_OperateHabit.kLineTime === 2
  const unit = separatorUnit(getPeriodDate(mainPanel.period).v)
  const positions: number[] = []
  // The key of the bar to the right. If it differs, that bar is the first of its hour, day, week, month or year.
  let newerKey: string | undefined
  for (let index = newestIndex; index <= oldestIndex; index++) {
    const { t, te } = bars[index]
    const key = calendarKey(usesEndTimes ? te : t, unit, mainPanel)
    if (newerKey !== undefined && key !== newerKey) positions.push(getXValueByIdx(index - 1, mainPanel))
    newerKey = key
  }
  return positions
}

export function draw_timeDivisionLine(ctx: CanvasRenderingContext2D, panel: _PanelParam): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel?.timeDivisionLine_visibility || panel.panel_type === webChartPanelType.h_child) return
  const { lineWidth, lineStyle } = mainPanel.timeDivisionLineStyle
  const pen = crispPen(ctx, lineWidth)
  setContext(ctx, { strokeStyle: mainPanel._themeOption.timeDivisionLineColor, lineWidth: pen.lineWidth })
  setLineStyle(ctx, lineStyle, lineWidth)
  ctx.beginPath()
  for (const x of separatorPositions(mainPanel)) traceVertical(ctx, pen, x, panel.height)
  ctx.stroke()
  ctx.setLineDash([])
}

/** Shows or hides the grid in all panels of a chart. */
export function webchart_show_panel_coordLine(panel: _PanelParam, isShown: boolean): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return
  for (const chartPanel of [mainPanel, ...mainPanel.child]) chartPanel.coodGrid_visibility = isShown
  services.refreshNow(mainPanel)
}
