/** Shows the crosshair after a long press, and moves it with the finger. The crosshair stays until the next touch. */
import { clearSelection } from '../objects/selection'
import { _drawCrossLine } from '../render/crosshair'
import { engine } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import { webChart_msgType } from '../vocabulary/enumerations'
import type { ChartTouch, Gesture } from './gesture'

export class CrosshairDrag implements Gesture {
  constructor(start: ChartTouch) {
    // Clears the selection, because the page hides the legend with the bar's values while a drawing is selected.
    clearSelection({ targetTouches: start.fingers })
    engine.showCrossLine = true
    webChart_sendMsg(webChart_msgType.TOGGLE_MOUSE_CROSS, true)
    this.move(start)
  }

  move({ panel, clientX, clientY, offsetX, offsetY }: ChartTouch): boolean {
    // The crosshair may have been hidden since the long press, for example because the chart's bars were removed.
    if (!engine.showCrossLine || !panel) return true
    const isLeft = offsetX < (panel.width - panel.y_axis.width) / 2
    webChart_sendMsg(webChart_msgType.CROSS_POSITION_CHANGE, isLeft ? 'left' : 'right')
    // Stores the position. After a new bar, the crosshair is painted there again, and the
    // legend shows the bar under it.
    engine.webchartContainerAreaMouseMove_event = { clientX, clientY, offsetX, offsetY }
    _drawCrossLine(panel, offsetX, offsetY)
    return true
  }
}
