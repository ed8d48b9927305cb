/** Handles the touches on the chart: starts and runs their gestures, and decides whether the page may scroll. */
import { webChart_GetPanelParamByCoordinate } from '../axes/panelAt'
import { webChart_EndChangeElemntPos } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { getCurExistMouseSelectedDrawObj } from '../objects/hitTest'
import { webChart_CalcAllIndexData } from '../objects/indicatorResults'
import { indexModules } from '../objects/kinds'
import { BecauseCanvasElementSizeChange, cancelDragAndUnselect } from '../panels/fullScreen'
import { webChart_clearCrossLine } from '../render/crosshair'
import { webChart_refresh_now } from '../render/frameLoop'
import { engine } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam } from '../state/records'
import { services } from '../state/services'
import { webChart_msgType, webChartWorkAreaType } from '../vocabulary/enumerations'
import { isKLineEvent } from '../vocabulary/toolTypes'
import { stopCoasting } from './coasting'
import { CrosshairDrag } from './crosshairDrag'
import { type ChartTouch, type Gesture, idleGesture } from './gesture'
import { closeMiniWindow } from './miniWindow'
import { Pinch } from './pinch'
import { startGesture } from './startGesture'
import { TapOrDrag } from './tapOrDrag'

/** The crosshair shows when a finger has rested this long. */
const longPressMs = 500

const idsOf = (touches: TouchList): number[] => Array.from(touches, ({ identifier }) => identifier)

/** Allows or prevents the selection of text. A long press would select the text that is nearest to the chart. */
const setTextSelectable = (isSelectable: boolean): void =>
  document.body.style.setProperty('-webkit-user-select', isSelectable ? 'auto' : 'none')

export class MouseEventHandler {
  private gesture: Gesture | null = null
  /** The identifiers of the fingers that make the gesture. */
  private fingerIds: number[] = []
  /** The panel on which the gesture began. */
  private touchedPanel: _PanelParam | undefined
  /**
   * The position of the display canvas in the window. Measured when a finger comes down, because measuring would delay
   * each movement.
   */
  private canvasCorner = { left: 0, top: 0 }
  /**
   * Whether the last finger that came down has stopped a coasting chart. Set by a listener that runs before
   * `touchStart`.
   */
  private hasStoppedCoasting = false
  private longPress: ReturnType<typeof setTimeout> | undefined

  /** Adds the touch listeners to the chart container, which has the position and the size of `displayCanvas`. */
  constructor(private readonly displayCanvas: HTMLElement) {
    if (!(displayCanvas instanceof HTMLElement)) throw new Error('传入的 targetElement 不是一个dom元素')
    const container = engine._parentDiv
    container?.addEventListener('touchstart', (event) => this.touchStart(event), { passive: true })
    container?.addEventListener('touchmove', (event) => this.touchMove(event), { passive: false })
    container?.addEventListener('click', (event) => this.openChartEvent(event))
    const stopCoastingChart = () => {
      this.hasStoppedCoasting = stopCoasting()
    }
    // This listener captures the event, so it runs before that of the container.
    document.addEventListener('touchstart', stopCoastingChart, { capture: true, passive: true })
    document.addEventListener('touchmove', preventScrollWhileDrawing, { passive: false })
    const reportTouchEnd = () => {
      closeMiniWindow()
      // False means that the finger no longer moves on the chart.
      webChart_sendMsg(webChart_msgType.CHART_TOUCH_MOVE, false)
    }
    for (const end of ['touchend', 'touchcancel'] as const) {
      container?.addEventListener(end, (event) => this.touchEnd(event))
      document.addEventListener(end, reportTouchEnd)
    }
    new ResizeObserver(() => {
      if (engine._curEditDrawObj) cancelDragAndUnselect()
      requestAnimationFrame(BecauseCanvasElementSizeChange)
    }).observe(displayCanvas)
  }

  private toChartTouch({ type, timeStamp, targetTouches }: TouchEvent, { clientX, clientY }: Touch): ChartTouch {
    const offsetX = clientX - this.canvasCorner.left
    const offsetY = clientY - this.canvasCorner.top
    const { e: hitPanel, t: area } = webChart_GetPanelParamByCoordinate(offsetX, offsetY)
    const hasBars = hitPanel && barsOfPanel(hitPanel).length > 0
    // A cancelled touch ends like one that has left the chart, so that it isn't a tap.
    const panel = hasBars && type !== 'touchcancel' ? hitPanel : undefined
    return { clientX, clientY, offsetX, offsetY, time: timeStamp, panel, area, fingers: targetTouches }
  }

  private touchStart(event: TouchEvent): void {
    const { targetTouches } = event
    this.canvasCorner = this.displayCanvas.getBoundingClientRect()
    const touch = this.toChartTouch(event, targetTouches[0])
    const { panel, area } = touch
    if (!panel || targetTouches.length > 2) return
    const isPinch = targetTouches.length === 2
    if (isPinch && this.gesture?.ignoresNewFinger?.()) return

    this.endFirstFinger(touch)
    setTextSelectable(false)
    webChart_EndChangeElemntPos(panel)
    this.fingerIds = idsOf(targetTouches)
    this.touchedPanel = panel
    this.gesture = isPinch ? new Pinch(touch) : startGesture(touch, panel, this.hasStoppedCoasting)
    // Must follow `startGesture`, which checks whether the crosshair is visible.
    if (engine.showCrossLine) webChart_clearCrossLine(panel)
    if (area !== webChartWorkAreaType.Y_AREA) this.awaitLongPress(this.gesture)
  }

  /** Ends the gesture of the first finger when a second one comes down. */
  private endFirstFinger(touch: ChartTouch): void {
    this.gesture?.end?.(touch)
    // `end` may have flung the chart, which must not coast on during the pinch.
    stopCoasting()
    clearTimeout(this.longPress)
  }

  /** Shows the crosshair if the finger rests. */
  private awaitLongPress(gesture: Gesture): void {
    if (!(gesture instanceof TapOrDrag)) return
    this.longPress = setTimeout(() => {
      this.gesture = new CrosshairDrag(gesture.lastTouch)
    }, longPressMs)
  }

  private touchMove(event: TouchEvent): void {
    const isHandled = this.moveGesture(event)
    // The event can't be cancelled any more once the page has begun to scroll.
    if (isHandled && event.cancelable) event.preventDefault()
  }

  /** Passes a movement on to the gesture. Returns true if the page must not scroll. */
  private moveGesture(event: TouchEvent): boolean {
    const { gesture } = this
    if (!gesture) return false
    const { targetTouches } = event
    const touch = this.toChartTouch(event, targetTouches[0])
    const hasIgnoredFinger = targetTouches.length !== this.fingerIds.length
    if (hasIgnoredFinger) {
      // The gesture pauses. It only stores the position from which it continues when the ignored finger has lifted.
      gesture.resumeFrom?.(touch)
      return true
    }
    services.hideIntroduce()
    webChart_sendMsg(webChart_msgType.CHART_TOUCH_MOVE, true)
    const isHandled = gesture.move(touch)
    if (gesture instanceof TapOrDrag && gesture.isDrag) clearTimeout(this.longPress)
    return isHandled
  }

  private touchEnd(event: TouchEvent): void {
    const { gesture: endedGesture, touchedPanel, fingerIds } = this
    const liftedFinger = Array.from(event.changedTouches).find(({ identifier }) => fingerIds.includes(identifier))
    if (!endedGesture || !liftedFinger) return
    clearTimeout(this.longPress)
    engine.webchart_cross_draw_measure_startInfo = null
    webChart_sendMsg(webChart_msgType.CHART_TOUCH_MOVE, false)
    // Comes first, so that an error in `end` can't block the next touch.
    this.forgetGesture(event.targetTouches)

    endedGesture.end?.(this.toChartTouch(event, liftedFinger))
    if (touchedPanel) commitScroll(touchedPanel)
  }

  private forgetGesture(remainingFingers: TouchList): void {
    const hasRemainingFinger = remainingFingers.length > 0
    this.fingerIds = idsOf(remainingFingers)
    this.touchedPanel = undefined
    // A finger that remains on the chart does nothing until another one comes down.
    this.gesture = hasRemainingFinger ? idleGesture : null
    if (!hasRemainingFinger) setTextSelectable(true)
  }

  /** Opens the event whose marker was hit when the finger came down. */
  private openChartEvent({ clientX, clientY }: MouseEvent): void {
    const { left, top } = this.displayCanvas.getBoundingClientRect()
    const x = clientX - left
    const y = clientY - top
    const { e: panel } = webChart_GetPanelParamByCoordinate(x, y)
    const hitObject = panel && getCurExistMouseSelectedDrawObj(panel)
    if (hitObject && isKLineEvent(hitObject)) {
      indexModules.find(hitObject.type)?.click?.(x - panel.x, y - panel.y, hitObject, panel)
    }
  }
}

/** Prevents the page from scrolling while the user draws or drags a drawing, wherever on the page the finger is. */
function preventScrollWhileDrawing(event: TouchEvent): void {
  const isDrawing = engine._curEditDrawObj !== null || engine._curDrawingObj !== null
  if (isDrawing && event.cancelable) event.preventDefault()
}

/**
 * Saves the scroll position as the start of the next scroll, and computes missing indicator values of the visible bars.
 */
function commitScroll(panel: _PanelParam): void {
  const mainPanelName = webChart_GetMainPanelByPanel(panel)?.name
  // The chart may have been closed during the touch.
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel) return
  webChart_EndChangeElemntPos(panel)
  webChart_CalcAllIndexData(mainPanel.name)
  webChart_refresh_now(mainPanel)
}
