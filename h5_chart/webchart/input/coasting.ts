/** Lets a chart coast after a fling: it scrolls on, ever slower, until it stops or a finger comes down. */
import { webChart_ChangePanelDisplayArea, webChart_EndChangeElemntPos } from '../axes/viewport'
import { webChart_TryNeedMoreData } from '../objects/historyRequests'
import { webChart_CalcAllIndexData } from '../objects/indicatorResults'
import { webchart_kLineJump_flash } from '../render/jumpFlash'
import { engine, webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { services } from '../state/services'

/** The movement of a coasting chart is computed in steps of this length. Frames in between show a part of a step. */
const stepMs = 20
/** The speed, px per ms, below which the chart stops. */
const minSpeed = 0.005

interface CoastState {
  /** px per ms, positive to the right. */
  readonly speed: number
  /**
   * Factor for the speed of the scrolling chart. It begins at 1 and becomes smaller with each step, so
   * that the chart slows down.
   */
  readonly damping: number
}

/**
 * Returns the distance of a step in px, and the state after the step. A quick fling towards older bars goes up to three
 * times as far.
 */
export function nextCoastStep({ speed, damping }: CoastState): CoastState & { distance: number } {
  const boost = speed > 1.5 ? Math.min(speed, 3) : 1
  return {
    // A step lasts 20 ms, but moves the chart only by the distance of 16 ms.
    distance: speed * 16 * damping * boost,
    speed: speed * 0.98 * damping,
    // Once it is about 0.62, the damping stays the same.
    damping: damping > 0.62 ? damping * 0.9955 : damping,
  }
}

/** The movement of a chart after a fling. */
class Coast {
  private step: ReturnType<typeof nextCoastStep>
  private stepEnd: number
  private completedStepsDistance = 0

  constructor(speed: number, startTime: number) {
    this.step = nextCoastStep({ speed, damping: 1 })
    this.stepEnd = startTime + stepMs
  }

  /** Moves on to `time`. Returns the distance since the start, and whether the chart has stopped. */
  advanceTo(time: number): { distance: number; hasStopped: boolean } {
    while (time >= this.stepEnd) {
      const isLastStep = Math.abs(this.step.speed) < minSpeed
      if (isLastStep) return { distance: this.completedStepsDistance + this.step.distance, hasStopped: true }
      this.completedStepsDistance += this.step.distance
      this.step = nextCoastStep(this.step)
      this.stepEnd += stepMs
    }
    const remainingFraction = (this.stepEnd - time) / stepMs
    // Not negative, because the time of the first frame may be before the start of the first step.
    const stepFraction = Math.max(1 - remainingFraction, 0)
    return { distance: this.completedStepsDistance + this.step.distance * stepFraction, hasStopped: false }
  }
}

/** The requested animation frame, or 0 while no chart is scrolling on after a fling. */
let frameRequest = 0

/** Stops a coasting chart. Returns whether there was one. */
export function stopCoasting(): boolean {
  const wasCoasting = frameRequest !== 0
  cancelAnimationFrame(frameRequest)
  frameRequest = 0
  return wasCoasting
}

export function startCoasting(panel: _PanelParam, speed: number): void {
  stopCoasting()
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (speed === 0 || !mainPanel) return
  const coast = new Coast(speed, performance.now())
  let movedDistance = 0
  const moveChart = (frameTime: number): void => {
    // This request is done. Without another one, the chart no longer counts as coasting.
    frameRequest = 0
    if (!webChartPanelArray.includes(panel)) return
    const { distance, hasStopped } = coast.advanceTo(frameTime)
    // Moves the chart from its current position, because a new bar may have moved it since the last frame.
    webChart_ChangePanelDisplayArea(panel, distance - movedDistance, 0)
    webChart_EndChangeElemntPos(panel)
    movedDistance = distance
    webchart_kLineJump_flash.update(mainPanel)
    webChart_TryNeedMoreData(panel)
    engine.need_refresh = true
    if (hasStopped) webChart_CalcAllIndexData(mainPanel.name)
    else frameRequest = requestAnimationFrame(moveChart)
  }
  frameRequest = requestAnimationFrame(moveChart)
}

services.stopInertia = stopCoasting
