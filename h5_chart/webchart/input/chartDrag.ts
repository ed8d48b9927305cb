/** One finger on the plot moves the chart. Outside full screen the page may take the touch instead: how it begins decides. */
import { webChart_ChangePanelDisplayArea } from '../axes/viewport'
import { webChart_TryNeedMoreData } from '../objects/historyRequests'
import { webchart_kLineJump_flash } from '../render/jumpFlash'
import { engine } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { fullScreenMode } from '../vocabulary/enumerations'
import { startCoasting } from './coasting'
import type { ChartTouch, Gesture } from './gesture'

/** A finger that has rested this long, in ms, before it lifts leaves the chart where it is. */
const restsAfter = 30
/** px that tell where a finger goes: it rolls a little before that. Page and chart rest until then. */
const tellsDirection = 5
/** Places of the finger that tell how fast it was: five steps. */
const trailLength = 6

let restTimer: ReturnType<typeof setTimeout> | undefined

/** The frame loop follows the finger from here on, at its own pace. */
function noteMovement(): void {
  engine.need_refresh = true
  engine.is_mouse_draging = true
  clearTimeout(restTimer)
  restTimer = setTimeout(() => {
    engine.is_mouse_draging = false
  }, restsAfter)
}

type Place = Pick<ChartTouch, 'clientX' | 'clientY' | 'time'>

/** px per ms sideways. */
function speedOf(trail: readonly Place[]): number {
  const [from, to] = [trail[0], trail[trail.length - 1]]
  return to.time > from.time ? (to.clientX - from.clientX) / (to.time - from.time) : 0
}

export class ChartDrag implements Gesture {
  private isForChart: boolean | undefined
  /** Where the finger was when the view had its committed position. */
  private origin: Place
  private readonly trail: Place[]

  constructor(
    private readonly panel: _PanelParam,
    private readonly start: Place,
  ) {
    this.origin = start
    this.trail = [start]
  }

  move(touch: ChartTouch): boolean {
    if (!this.belongsToChart(touch)) return false
    const { panel, trail } = this
    noteMovement()
    if (engine.customXOffset) {
      // The view has got another position meanwhile: that is where the finger held it last.
      engine.customXOffset = false
      this.origin = { ...this.origin, clientX: trail[trail.length - 1].clientX }
    }
    trail.push(touch)
    if (trail.length > trailLength) trail.shift()
    webChart_ChangePanelDisplayArea(panel, touch.clientX - this.origin.clientX, touch.clientY - this.origin.clientY)
    const mainPanel = webChart_GetMainPanelByPanel(panel)
    if (mainPanel) webchart_kLineJump_flash.update(mainPanel)
    webChart_TryNeedMoreData(panel)
    return true
  }

  /** While the price scale is automatic, the chart has no use for a finger that moves up or down. */
  private belongsToChart({ clientX, clientY }: Place): boolean {
    if (!this.panel.y_axis.fixed || engine._chartFullScreen !== fullScreenMode.NONE) return true
    const [x, y] = [clientX - this.start.clientX, clientY - this.start.clientY].map(Math.abs)
    if (Math.hypot(x, y) >= tellsDirection) this.isForChart ??= x >= y
    return this.isForChart ?? false
  }

  end({ time }: ChartTouch): void {
    const { trail } = this
    const isMoving = trail.length > 1 && time - trail[trail.length - 1].time <= restsAfter
    if (isMoving) startCoasting(this.panel, speedOf(trail))
  }
}
