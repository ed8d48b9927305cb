/** A held finger shows the crosshair and carries it from there on. It stays when the finger lifts, until the next touch. */
import { selectNothing } from '../objects/selection'
import { _drawCrossLine } from '../render/crosshair'
import { engine } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import { webChart_msgType } from '../vocabulary/enumerations'
import type { ChartTouch, Gesture } from './gesture'

export class CrosshairDrag implements Gesture {
  constructor(start: ChartTouch) {
    // What is selected would keep the legend with the values from showing.
    selectNothing({ targetTouches: start.fingers })
    engine.showCrossLine = true
    webChart_sendMsg(webChart_msgType.TOGGLE_MOUSE_CROSS, true)
    this.move(start)
  }

  move({ panel, clientX, clientY, offsetX, offsetY }: ChartTouch): boolean {
    // It may have been taken away meanwhile, with the chart's bars for instance.
    if (!engine.showCrossLine || !panel) return true
    const isLeft = offsetX < (panel.width - panel.y_axis.width) / 2
    webChart_sendMsg(webChart_msgType.CROSS_POSITION_CHANGE, isLeft ? 'left' : 'right')
    // New bars repaint the crosshair from here, and the legend stays with the bar under it.
    engine.webchartContainerAreaMouseMove_event = { clientX, clientY, offsetX, offsetY }
    _drawCrossLine(panel, offsetX, offsetY)
    return true
  }
}
