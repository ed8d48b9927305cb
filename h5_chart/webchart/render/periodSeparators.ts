/** Period separators: lines where a new hour, day, week, month or year begins among the bars. And the switch of the grid. */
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
import { serverOffset } from '../time/serverClock'
import { getTimeZoneByPanelName } from '../time/zones'
import { specialTimezone, webChartPanelType } from '../vocabulary/enumerations'

/** Names the period that a time lies in; what is separated depends on the length of the bars. */
function periodNamer(mainPanel: _PanelParam): (time: number) => string {
  const { v: length } = getPeriodDate(mainPanel.period)
  if (length > HOUR && length <= 4 * HOUR) {
    // Weeks go by the base offset of the exchange; only that of the server changes with its clocks.
    const { trading_session: session } = mainPanel
    const isServer = session.timezone === specialTimezone
    return (time) => {
      const wall = time + (isServer ? serverOffset(time, session) : session.utc) * HOUR
      return `${yearOf(wall)}-${weekNumberOf(wall)}`
    }
  }
  // Hours are told apart by four parts of the date, years by one.
  const parts = length <= MINUTE ? 4 : length <= HOUR ? 3 : length <= DAY ? 2 : 1
  return (time) => {
    const { year, month, day, hours } = parseTimeByTimeZone(time, getTimeZoneByPanelName(time, mainPanel.name))
    return [year, month, day, hours].slice(0, parts).join('-')
  }
}

/** The x of the first bar of every period that begins in view; every panel of the chart shares them. */
function separatorPositions(mainPanel: _PanelParam): number[] {
  const bars = barsOfPanel(mainPanel)
  const timeOf = ({ t, te }: KLinePoint) => (webChart_OperateHabit.kLineTime === 2 ? te : t)
  const nameOf = periodNamer(mainPanel)
  const positions: number[] = []
  const oldest = Math.min(getLastElementIdx(mainPanel), bars.length - 1)
  let newer: string | undefined
  for (let index = Math.max(getFirstElementIdx(mainPanel), 0); index <= oldest; index++) {
    const name = nameOf(timeOf(bars[index]))
    if (newer !== undefined && name !== newer) positions.push(getXValueByIdx(index - 1, mainPanel))
    newer = name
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
    const x = pen.at(position)
    ctx.moveTo(x, 0)
    ctx.lineTo(x, panel.height)
  }
  ctx.stroke()
  ctx.setLineDash([])
}

/** Switches the grid of a whole chart. */
export function webchart_show_panel_coordLine(panel: _PanelParam, isShown: boolean): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return
  for (const each of [mainPanel, ...mainPanel.child]) each.coodGrid_visibility = isShown
  services.refreshNow(mainPanel)
}
