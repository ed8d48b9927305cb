/**
 * After a jump to a time, marks the bar at that time: a vertical line with a time tag flashes three times. The marker
 * is on the cover canvas, so the chart isn't redrawn.
 */
import { webChart_getTimeStampByXInPanel, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { webChart_GetDataAtBothEnds } from '../bars/barStore'
import { paintTimeTag } from '../paint/axisTags'
import { setContext } from '../paint/lineStyle'
import { strokeLine } from '../paint/paths'
import { parentBoxInfoMap } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { displayedTime } from '../time/axisText'
import { page } from '../vocabulary/page'
import { type CoverCanvas, clearCoverCanvas } from './coverCanvas'

const flashesPerJump = 3
const [visibleMs, hiddenMs, startDelayMs] = [500, 300, 500]
const lineColor = '#476DF7'

interface Flash {
  /** How often the marker has already flashed. */
  count: number
  readonly time: number
  timer?: ReturnType<typeof setTimeout>
  /**
   * Whether the first flash has begun. From then on, the marker is also repainted while the chart is dragged,
   * even between two flashes.
   */
  show: boolean
}

class JumpFlash {
  /** Maps the names of main panels to their running flashes. */
  private readonly flashes = new Map<string, Flash>()

  /** Starts to flash a marker at the bar whose time the page has stored in `_current_is_kLineJump_time`. */
  render(panelName: string): void {
    const time = page._current_is_kLineJump_time
    delete page._current_is_kLineJump_time
    const mainPanel = webChart_GetMainPanelByPanel(webChart_GetPanelParamByName(panelName))
    if (!mainPanel) return
    this.stop(mainPanel.name)
    if (!parentBoxInfoMap[mainPanel.name] || time === undefined) return
    const flash: Flash = { count: 0, time, show: false }
    this.flashes.set(mainPanel.name, flash)
    flash.timer = setTimeout(() => this.flashOnce(mainPanel, flash), startDelayMs)
  }

  /** Call with every movement of the chart. Paints the marker at the new position of its bar. */
  update(panel: _PanelParam): void {
    const flash = this.flashes.get(panel.name)
    if (flash?.show) this.paintMarker(panel, flash.time)
  }

  private stop(name: string): void {
    clearTimeout(this.flashes.get(name)?.timer)
    this.flashes.delete(name)
  }

  private flashOnce(panel: _PanelParam, flash: Flash): void {
    if (flash.count === flashesPerJump) {
      // `update` may have painted the marker after the last flash.
      clearCoverCanvas(panel)
      this.stop(panel.name)
      return
    }
    const hasBars = this.paintMarker(panel, flash.time)
    if (!hasBars) {
      this.stop(panel.name)
      return
    }
    flash.show = true
    flash.timer = setTimeout(() => {
      flash.count += 1
      clearCoverCanvas(panel)
      flash.timer = setTimeout(() => this.flashOnce(panel, flash), hiddenMs)
    }, visibleMs)
  }

  /** Marks the visible bar that is nearest to `time`. Returns false if the chart has no bars. */
  private paintMarker(panel: _PanelParam, time: number): boolean {
    const coverCanvas = clearCoverCanvas(panel)
    const x = nearestBarX(panel, time)
    if (!coverCanvas || x === 'N/A') return false
    // Behind the price axis, nothing is painted, but the flashes go on.
    const isBesidePlot = x >= panel.width - panel.y_axis.width
    if (!isBesidePlot) paintTimeLine(coverCanvas, panel, x)
    return true
  }
}

/** Returns the x position of the visible bar that is nearest to `time`, or "N/A" if the chart has no bars. */
function nearestBarX(panel: _PanelParam, time: number): number | 'N/A' {
  const ends = webChart_GetDataAtBothEnds(panel.name)
  if (!ends) return 'N/A'
  // The ends of the visible range.
  const oldestTime = ends.left?.t ?? time
  const newestTime = ends.right?.t ?? time
  return webChart_getXInPanelByTimeStamp(Math.min(Math.max(time, oldestTime), newestTime), panel)
}

/** Paints a vertical line with a time tag below it. */
function paintTimeLine({ ctx, height }: CoverCanvas, panel: _PanelParam, x: number): void {
  const { x_axis, _themeOption } = panel
  const bottom = Math.trunc(height) - x_axis.height
  setContext(ctx, { strokeStyle: lineColor, lineWidth: 2 })
  strokeLine(ctx, x, 0, x, bottom)

  const time = displayedTime(webChart_getTimeStampByXInPanel(x, panel))
  const { crossTipBackground: fill, crossTipTextColor: color } = _themeOption
  paintTimeTag(ctx, panel, { time, x, top: bottom + x_axis.hPtTag, right: panel.width, fill, color })
}

export const webchart_kLineJump_flash = new JumpFlash()
