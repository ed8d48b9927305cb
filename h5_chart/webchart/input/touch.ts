/**
 * The fingers on the chart: where they are, which gesture they make, and whether the page may scroll under them. The first
 * finger's place and the chosen tool decide on the gesture, a second finger or a long rest change it, and it gets every
 * step of the touch until its end.
 */
import { webChart_GetPanelParamByCoordinate } from '../axes/panelAt'
import { webChart_EndChangeElemntPos } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { getCurExistMouseSelectedDrawObj } from '../objects/hitTest'
import { webChart_CalcAllIndexData } from '../objects/indicatorResults'
import { indexModules } from '../objects/kinds'
import { BecauseCanvasElementSizeChange, letDrawingGo } from '../panels/fullScreen'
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
import { type ChartTouch, type Gesture, idle } from './gesture'
import { closeMiniWindow } from './miniWindow'
import { Pinch } from './pinch'
import { beginGesture } from './startGesture'
import { ChartFinger } from './tapOrDrag'

/** ms that a finger rests before the crosshair shows. */
const longPressTime = 500

const idsOf = (fingers: TouchList): number[] => Array.from(fingers, ({ identifier }) => identifier)

/** Holding a finger still would select the text that stands nearest to the chart. */
const allowTextSelection = (allowed: boolean): void =>
  document.body.style.setProperty('-webkit-user-select', allowed ? 'auto' : 'none')

export class MouseEventHandler {
  private gesture: Gesture | null = null
  /** Who makes the gesture, and where it began. */
  private fingers: number[] = []
  private panel: _PanelParam | undefined
  /** Where the display canvas is in the window: measured when a finger comes down, since a move must not wait for it. */
  private corner = { left: 0, top: 0 }
  /** The finger that came down last has found the chart coasting. */
  private stopsChart = false
  private longPress: ReturnType<typeof setTimeout> | undefined

  /** Listens to the chart container, whose size is that of the display canvas. */
  constructor(private readonly displayCanvas: HTMLElement) {
    if (!(displayCanvas instanceof HTMLElement)) throw new Error('传入的 targetElement 不是一个dom元素')
    const container = engine._parentDiv
    container?.addEventListener('touchstart', (event) => this.touchStart(event), { passive: true })
    container?.addEventListener('touchmove', (event) => this.touchMove(event), { passive: false })
    container?.addEventListener('click', (event) => this.click(event))
    const stopChart = () => {
      this.stopsChart = stopCoasting()
    }
    document.addEventListener('touchstart', stopChart, { capture: true, passive: true })
    document.addEventListener('touchmove', keepPageStill, { passive: false })
    for (const end of ['touchend', 'touchcancel'] as const) {
      container?.addEventListener(end, (event) => this.touchEnd(event))
      document.addEventListener(end, () => {
        closeMiniWindow()
        webChart_sendMsg(webChart_msgType.CHART_TOUCH_MOVE, false)
      })
    }
    new ResizeObserver(() => {
      if (engine._curEditDrawObj) letDrawingGo()
      requestAnimationFrame(BecauseCanvasElementSizeChange)
    }).observe(displayCanvas)
  }

  private read({ timeStamp, targetTouches }: TouchEvent, { clientX, clientY }: Touch): ChartTouch {
    const [offsetX, offsetY] = [clientX - this.corner.left, clientY - this.corner.top]
    const { e, t: area } = webChart_GetPanelParamByCoordinate(offsetX, offsetY)
    const panel = e && barsOfPanel(e).length > 0 ? e : undefined
    return { clientX, clientY, offsetX, offsetY, time: timeStamp, panel, area, fingers: targetTouches }
  }

  private touchStart(event: TouchEvent): void {
    const { targetTouches } = event
    this.corner = this.displayCanvas.getBoundingClientRect()
    const touch = this.read(event, targetTouches[0])
    const { panel, area } = touch
    if (!panel || targetTouches.length > 2 || (targetTouches.length === 2 && this.gesture?.isFirm?.())) return

    // A second finger ends what the first one did; the chart doesn't coast under both.
    this.gesture?.end?.(touch)
    stopCoasting()
    allowTextSelection(false)
    webChart_EndChangeElemntPos(panel)
    clearTimeout(this.longPress)
    this.fingers = idsOf(targetTouches)
    this.panel = panel
    const gesture = targetTouches.length === 2 ? new Pinch(touch) : beginGesture(touch, panel, this.stopsChart)
    this.gesture = gesture
    if (engine.showCrossLine) webChart_clearCrossLine(panel)
    if (!(gesture instanceof ChartFinger) || area === webChartWorkAreaType.Y_AREA) return
    this.longPress = setTimeout(() => {
      this.gesture = new CrosshairDrag(gesture.last)
    }, longPressTime)
  }

  private touchMove(event: TouchEvent): void {
    const { gesture } = this
    if (!gesture) return
    const { targetTouches } = event
    let isTaken = true
    if (targetTouches.length !== this.fingers.length) gesture.wait?.(this.read(event, targetTouches[0]))
    else {
      services.hideIntroduce()
      webChart_sendMsg(webChart_msgType.CHART_TOUCH_MOVE, true)
      isTaken = gesture.move(this.read(event, targetTouches[0]))
      if (gesture instanceof ChartFinger && gesture.hasMoved) clearTimeout(this.longPress)
    }
    // Once the page scrolls, it can't be held any more.
    if (isTaken && event.cancelable) event.preventDefault()
  }

  private touchEnd(event: TouchEvent): void {
    const { gesture, panel, fingers } = this
    const finger = Array.from(event.changedTouches).find(({ identifier }) => fingers.includes(identifier))
    if (!gesture || !finger) return
    clearTimeout(this.longPress)
    engine.webchart_cross_draw_measure_startInfo = null
    webChart_sendMsg(webChart_msgType.CHART_TOUCH_MOVE, false)
    // A finger that is left does nothing until another one comes down.
    this.fingers = idsOf(event.targetTouches)
    this.gesture = this.fingers.length > 0 ? idle : null
    this.panel = undefined
    if (!this.gesture) allowTextSelection(true)

    const touch = this.read(event, finger)
    gesture.end?.(event.type === 'touchcancel' ? { ...touch, panel: undefined } : touch)
    if (panel) settle(panel)
  }

  /** The tap on an event marker; the marker itself was found when the finger came down. */
  private click({ clientX, clientY }: MouseEvent): void {
    const { left, top } = this.displayCanvas.getBoundingClientRect()
    const [x, y] = [clientX - left, clientY - top]
    const panel = webChart_GetPanelParamByCoordinate(x, y).e
    const touched = panel && getCurExistMouseSelectedDrawObj(panel)
    if (touched && isKLineEvent(touched)) {
      indexModules.find(touched.type)?.click?.(x - panel.x, y - panel.y, touched, panel)
    }
  }
}

/** A drawing keeps the page where it is, wherever on the page the finger is. */
function keepPageStill(event: TouchEvent): void {
  const isDrawing = engine._curEditDrawObj !== null || engine._curDrawingObj !== null
  if (isDrawing && event.cancelable) event.preventDefault()
}

/** The next touch starts from here. What the view shows now may need more results of the indicators. */
function settle(panel: _PanelParam): void {
  const mainPanel = webChart_GetPanelParamByName(webChart_GetMainPanelByPanel(panel)?.name)
  if (!mainPanel) return
  webChart_EndChangeElemntPos(panel)
  webChart_CalcAllIndexData(mainPanel.name)
  webChart_refresh_now(mainPanel)
}
