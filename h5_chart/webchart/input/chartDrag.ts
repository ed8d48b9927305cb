/**
 * Scrolls the chart with one finger on the plot area. Outside full screen, a touch that begins vertically may scroll
 * the page instead.
 */
import { webChart_ChangePanelDisplayArea } from '../axes/viewport'
import { webChart_TryNeedMoreData } from '../objects/historyRequests'
import { webchart_kLineJump_flash } from '../render/jumpFlash'
import { engine } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { fullScreenMode } from '../vocabulary/enumerations'
import { startCoasting } from './coasting'
import type { ChartTouch, Gesture } from './gesture'

/**
 * The longest pause within a movement. If the finger rests longer before it lifts, the chart
 * stops instead of coasting on.
 */
const maxPauseMs = 30
/**
 * The direction of a touch is judged after this many px, because a finger rolls a little first. Until then,
 * the chart doesn't scroll.
 */
const directionThreshold = 5
/** The speed at which the chart starts to coast is computed from at most this many finger positions. */
const maxPositions = 6

let pauseTimer: ReturnType<typeof setTimeout> | undefined

/** Makes the frame loop redraw the chart continuously until the finger pauses. */
function redrawWhileMoving(): void {
  engine.need_refresh = true
  engine.is_mouse_draging = true
  clearTimeout(pauseTimer)
  pauseTimer = setTimeout(() => {
    engine.is_mouse_draging = false
  }, maxPauseMs)
}

type FingerPosition = Pick<ChartTouch, 'clientX' | 'clientY' | 'time'>

/** Returns the horizontal speed in px per ms, positive to the right. */
function speedOf(positions: readonly FingerPosition[]): number {
  const first = positions[0]
  const last = positions[positions.length - 1]
  const duration = last.time - first.time
  return duration > 0 ? (last.clientX - first.clientX) / duration : 0
}

export class ChartDrag implements Gesture {
  /**
   * Whether the touch scrolls the chart and not the page. Undefined until its direction is clear, and if the
   * direction doesn't matter.
   */
  private scrollsChart: boolean | undefined
  /** The `clientX` from which the scroll distance is measured. */
  private originX: number
  /** The last positions of the finger, oldest first. */
  private readonly fingerPositions: FingerPosition[]

  constructor(
    private readonly panel: _PanelParam,
    private readonly start: FingerPosition,
  ) {
    this.originX = start.clientX
    this.fingerPositions = [start]
  }

  move(touch: ChartTouch): boolean {
    if (!this.detectScroll(touch)) return false
    const { panel, fingerPositions } = this
    redrawWhileMoving()
    if (engine.customXOffset) {
      // Other code has scrolled the chart. The drag continues from there, as if the finger had come down just now.
      engine.customXOffset = false
      const previousTouch = fingerPositions[fingerPositions.length - 1]
      this.originX = previousTouch.clientX
    }
    fingerPositions.push(touch)
    if (fingerPositions.length > maxPositions) fingerPositions.shift()
    webChart_ChangePanelDisplayArea(panel, touch.clientX - this.originX, touch.clientY - this.start.clientY)
    const mainPanel = webChart_GetMainPanelByPanel(panel)
    if (mainPanel) webchart_kLineJump_flash.update(mainPanel)
    webChart_TryNeedMoreData(panel)
    return true
  }

  /**
   * Returns whether the touch scrolls the chart. With an automatic price scale, the chart scrolls only horizontally, so
   * a touch that begins vertically is left to the page, except in full screen.
   */
  private detectScroll({ clientX, clientY }: FingerPosition): boolean {
    // Despite its name, `fixed` means that the price scale is automatic: it adapts to the visible bars.
    if (!this.panel.y_axis.fixed || engine._chartFullScreen !== fullScreenMode.NONE) return true
    const dx = Math.abs(clientX - this.start.clientX)
    const dy = Math.abs(clientY - this.start.clientY)
    // The first movement that is long enough decides for the whole touch.
    if (Math.hypot(dx, dy) >= directionThreshold) this.scrollsChart ??= dx >= dy
    return this.scrollsChart ?? false
  }

  end({ time }: ChartTouch): void {
    const { fingerPositions } = this
    const lastPosition = fingerPositions[fingerPositions.length - 1]
    const isMoving = fingerPositions.length > 1 && time - lastPosition.time <= maxPauseMs
    if (isMoving) startCoasting(this.panel, speedOf(fingerPositions))
  }
}
