/** A finger on the price axis stretches the range of prices when it goes down and squeezes it when it goes up. */
import { showResetButton } from '../render/boxButtons'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import type { _PanelParam } from '../state/records'
import type { ChartTouch, Gesture } from './gesture'

/** px that the finger must go for a step. */
const stepDistance = 5

/** The stretch after a step: bigger steps for a range that is stretched far, smaller ones for a squeezed one. */
function nextStretch(ratio: number, direction: number): number {
  return ratio + Math.sign(direction) * Math.min(ratio / 20, ratio > 4 ? 0.1 : 0.05)
}

export class PriceAxisDrag implements Gesture {
  private y: number
  private hasStretched = false

  constructor(
    private readonly panel: _PanelParam,
    start: ChartTouch,
  ) {
    this.y = start.offsetY
  }

  move({ offsetX, offsetY }: ChartTouch): boolean {
    const way = offsetY - this.y
    if (Math.abs(way) > stepDistance && this.isOnAxis(offsetX, offsetY)) {
      this.y = offsetY
      this.stretch(way)
    }
    return true
  }

  private isOnAxis(offsetX: number, offsetY: number): boolean {
    const { x, y, width, height, y_axis } = this.panel
    const [inPanelX, inPanelY] = [offsetX - x, offsetY - y]
    return inPanelX > width - y_axis.width && inPanelX < width && inPanelY >= 0 && inPanelY <= height
  }

  /** The scale follows the visible bars while the finger is on it. */
  private stretch(way: number): void {
    const { panel } = this
    this.hasStretched = true
    panel.y_axis.fixed = true
    panel._y_scale_ratio = nextStretch(panel._y_scale_ratio, way)
    webChart_RedrawPanel(panel)
    showResetButton(panel)
  }

  /** From now on the scale stays as the user left it. */
  end(): void {
    if (this.hasStretched) this.panel.y_axis.fixed = false
  }
}
