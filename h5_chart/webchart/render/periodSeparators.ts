/**
 * Paints period separators: vertical lines where a new hour, day, week, month or year begins. Also shows and hides the
 * grid.
 */
import { getXValueByIdx } from '../axes/viewport'
import { barsOfPanel, getFirstElementIdx, getLastElementIdx } from '../bars/barStore'
import { crispPen } from '../paint/crispLines'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { webChart_OperateHabit } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { services } from '../state/services'
import { parseTimeByTimeZone } from '../time/calendar'
import { weekNumberOf, yearOf } from '../time/dates'
import { DAY, HOUR, MINUTE } from '../time/lengths'
import { getPeriodDate } from '../time/periodCodes'
import { serverOffsetHours } from '../time/serverClock'
import { getTimeZoneByPanelName } from '../time/zones'
import { specialTimezone, webChartPanelType } from '../vocabulary/enumerations'

/**
 * Returns a function that converts a time to a key for its hour, day, week, month or year, depending on the period of
 * the chart. A separator is painted where the key changes.
 */
function calendarKeyFunction(mainPanel: _PanelParam): (time: number) => string {
  const { v: periodMs } = getPeriodDate(mainPanel.period)
  // Separators by period: up to a minute, they mark hours; up to an hour, days; up to four hours, weeks; up to a day,
  // months; and above that, years. Only weeks need another time zone.
  if (periodMs > HOUR && periodMs <= 4 * HOUR) {
    // Weeks are counted in the time zone of the exchange. Summer time only counts if this is the server's time zone.
    const { trading_session: session } = mainPanel
    const isServerZone = session.timezone === specialTimezone
    return (time) => {
      const offsetHours = isServerZone ? serverOffsetHours(time, session) : session.utc
      const localTime = time + offsetHours * HOUR
      // Because of the year, a new year also begins with a separator, even in the middle of a week.
      return `${yearOf(localTime)}-${weekNumberOf(localTime)}`
    }
  }
  return (time) => {
    const { year, month, day, hours } = parseTimeByTimeZone(time, getTimeZoneByPanelName(time, mainPanel.name))
    if (periodMs <= MINUTE) return `${year}-${month}-${day}-${hours}`
    if (periodMs <= HOUR) return `${year}-${month}-${day}`
    return periodMs <= DAY ? `${year}-${month}` : `${year}`
  }
}

/** Returns the x positions of the visible bars that begin a new hour, day, week, month or year. */
function separatorPositions(mainPanel: _PanelParam): number[] {
  const bars = barsOfPanel(mainPanel)
  const newestIndex = Math.max(getFirstElementIdx(mainPanel), 0)
  const oldestIndex = Math.min(getLastElementIdx(mainPanel), bars.length - 1)
  const usesEndTimes = webChart_OperateHabit.kLineTime === 2
  const calendarKeyOf = calendarKeyFunction(mainPanel)
  const positions: number[] = []
  // The key of the bar to the right. If it differs, that bar is the first of its hour, day, week, month or year.
  let newerKey: string | undefined
  for (let index = newestIndex; index <= oldestIndex; index++) {
    const { t, te } = bars[index]
    const key = calendarKeyOf(usesEndTimes ? te : t)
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
  for (const position of separatorPositions(mainPanel)) {
    const x = pen.lineCentre(position)
    ctx.moveTo(x, 0)
    ctx.lineTo(x, panel.height)
  }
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
