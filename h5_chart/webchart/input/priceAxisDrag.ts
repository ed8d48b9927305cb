/** Scales the price axis with a finger on it: a drag down shows a larger price range, a drag up a smaller one. */
import { showResetButton } from '../render/boxButtons'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import type { _PanelParam } from '../state/records'
import type { ChartTouch, Gesture } from './gesture'

/** The finger must move farther than this many px for each step. */
const stepDistance = 5

/**
 * Returns the scale ratio after one step: a larger one for a drag down (positive `direction`). A step is 5 % of a ratio
 * up to 1, 0.05 for ratios up to 4, and 0.1 for larger ones.
 */
function nextScaleRatio(ratio: number, direction: number): number {
  const maxStep = ratio > 4 ? 0.1 : 0.05
  return ratio + Math.sign(direction) * Math.min(ratio / 20, maxStep)
}

export class PriceAxisDrag implements Gesture {
  private lastStepY: number
  private hasScaled = false

  constructor(
    private readonly panel: _PanelParam,
    start: ChartTouch,
  ) {
    this.lastStepY = start.offsetY
  }

  move({ offsetX, offsetY }: ChartTouch): boolean {
    const distance = offsetY - this.lastStepY
    if (Math.abs(distance) > stepDistance && this.isOnPriceAxis(offsetX, offsetY)) {
      this.lastStepY = offsetY
      this.scalePriceAxis(distance)
    }
    return true
  }

  private isOnPriceAxis(offsetX: number, offsetY: number): boolean {
    const { x, y, width, height, y_axis } = this.panel
    const panelX = offsetX - x
    const panelY = offsetY - y
    const isWithinAxisWidth = width - y_axis.width < panelX && panelX < width
    const isWithinHeight = 0 <= panelY && panelY <= height
    return isWithinAxisWidth && isWithinHeight
  }

  /** Scales the axis by one step. Until `end` is called, the axis still adapts to the visible bars. */
  private scalePriceAxis(direction: number): void {
    const { panel } = this
    this.hasScaled = true
    // Despite its name, `fixed` means that the axis adapts to the visible bars.
    panel.y_axis.fixed = true
    panel._y_scale_ratio = nextScaleRatio(panel._y_scale_ratio, direction)
    webChart_RedrawPanel(panel)
    showResetButton(panel)
  }

  /** Stops the axis from adapting to the visible bars, so that it stays as the user has scaled it. */
  end(): void {
    if (this.hasScaled) this.panel.y_axis.fixed = false
  }
}
