/**
 * After a jump to a time, the bar that holds it is marked: a line through the chart with the time at its foot, shown three
 * times. It lies on the cover canvas, so the chart isn't redrawn.
 */
import { webChart_getTimeStampByXInPanel, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { webChart_GetDataAtBothEnds } from '../bars/barStore'
import { paintTimeTag } from '../paint/axisTags'
import { setContext } from '../paint/lineStyle'
import { parentBoxInfoMap } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { shownTime } from '../time/axisText'
import { page } from '../vocabulary/page'
import { clearedCover } from './coverCanvas'

const showings = 3
const [shownFor, hiddenFor, startsAfter] = [500, 300, 500]
const lineColor = '#476DF7'

interface Flash {
  count: number
  readonly time: number
  timer?: ReturnType<typeof setTimeout>
  /** From the first showing to the end; a drag brings the mark back between two showings. */
  show: boolean
}

class JumpFlash {
  /** By main panel. */
  private readonly flashes = new Map<string, Flash>()

  /** Marks the time that the jump screen left on the page. */
  render(panelName: string): void {
    const time = page._current_is_kLineJump_time
    delete page._current_is_kLineJump_time
    const mainPanel = webChart_GetMainPanelByPanel(webChart_GetPanelParamByName(panelName))
    if (!mainPanel) return
    this.end(mainPanel.name)
    if (!parentBoxInfoMap[mainPanel.name] || time === undefined) return
    const flash: Flash = { count: 0, time, show: false }
    this.flashes.set(mainPanel.name, flash)
    flash.timer = setTimeout(() => this.step(mainPanel, flash), startsAfter)
  }

  /** Keeps a mark on its bar while the chart is dragged. */
  update(panel: _PanelParam): void {
    const flash = this.flashes.get(panel.name)
    if (flash?.show) this.paint(panel, flash.time)
  }

  private end(name: string): void {
    clearTimeout(this.flashes.get(name)?.timer)
    this.flashes.delete(name)
  }

  private step(panel: _PanelParam, flash: Flash): void {
    if (flash.count === showings || !this.paint(panel, flash.time)) {
      clearedCover(panel)
      this.end(panel.name)
      return
    }
    flash.show = true
    flash.timer = setTimeout(() => {
      flash.count += 1
      clearedCover(panel)
      flash.timer = setTimeout(() => this.step(panel, flash), hiddenFor)
    }, shownFor)
  }

  /** False for a chart without bars. A time outside the view marks the nearest visible bar. */
  private paint(panel: _PanelParam, time: number): boolean {
    const cover = clearedCover(panel)
    const ends = webChart_GetDataAtBothEnds(panel.name)
    if (!cover || !ends) return false
    const x = webChart_getXInPanelByTimeStamp(
      Math.min(Math.max(time, ends.left?.t ?? time), ends.right?.t ?? time),
      panel,
    )
    if (x === 'N/A') return false
    if (x >= panel.width - panel.y_axis.width) return true

    const { ctx, height } = cover
    const { x_axis, _themeOption } = panel
    const bottom = Math.trunc(height) - x_axis.height
    setContext(ctx, { strokeStyle: lineColor, lineWidth: 2 })
    ctx.beginPath()
    ctx.moveTo(x, 0)
    ctx.lineTo(x, bottom)
    ctx.stroke()

    const slotTime = shownTime(webChart_getTimeStampByXInPanel(x, panel))
    const { crossTipBackground: fill, crossTipTextColor: color } = _themeOption
    paintTimeTag(ctx, panel, { time: slotTime, x, top: bottom + x_axis.hPtTag, right: panel.width, fill, color })
    return true
  }
}

export const webchart_kLineJump_flash = new JumpFlash()
