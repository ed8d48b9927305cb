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
import type { _PanelParam, KLinePoint } from '../state/records'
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
  if (periodMs > HOUR && periodMs <= 4 * HOUR) {
    // Weeks are counted in the time zone of the exchange. Summer time only counts if this is the server's time zone.
    const { trading_session: session } = mainPanel
    const isServerZone = session.timezone === specialTimezone
    return (time) => {
      const localTime = time + (isServerZone ? serverOffsetHours(time, session) : session.utc) * HOUR
      return `${yearOf(localTime)}-${weekNumberOf(localTime)}`
    }
  }
  // The key of an hour has 4 date parts (year, month, day and hour), the key of a day has 3, of a
  // month 2, and of a year 1.
  const partCount = periodMs <= MINUTE ? 4 : periodMs <= HOUR ? 3 : periodMs <= DAY ? 2 : 1
  return (time) => {
    const { year, month, day, hours } = parseTimeByTimeZone(time, getTimeZoneByPanelName(time, mainPanel.name))
    return [year, month, day, hours].slice(0, partCount).join('-')
  }
}

/** Returns the x positions of the visible bars that begin a new hour, day, week, month or year. */
function separatorPositions(mainPanel: _PanelParam): number[] {
  const bars = barsOfPanel(mainPanel)
  const timeOf = ({ t, te }: KLinePoint) => (webChart_OperateHabit.kLineTime === 2 ? te : t)
  const calendarKeyOf = calendarKeyFunction(mainPanel)
  const positions: number[] = []
  const oldestIndex = Math.min(getLastElementIdx(mainPanel), bars.length - 1)
  let newerKey: string | undefined
  for (let index = Math.max(getFirstElementIdx(mainPanel), 0); index <= oldestIndex; index++) {
    const key = calendarKeyOf(timeOf(bars[index]))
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
