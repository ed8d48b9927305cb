/** A chart that is let go while it moves coasts on, ever slower, until it rests or a finger comes down. */
import { webChart_ChangePanelDisplayArea, webChart_EndChangeElemntPos } from '../axes/viewport'
import { webChart_TryNeedMoreData } from '../objects/historyRequests'
import { webChart_CalcAllIndexData } from '../objects/indicatorResults'
import { webchart_kLineJump_flash } from '../render/jumpFlash'
import { engine, webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { services } from '../state/services'

/** The law below counts in steps of this many ms; the frames between them show parts of a step. */
const stepLength = 20
/** px per ms at which the chart stands still. */
const slowest = 0.005

interface Coast {
  /** px per ms, positive to the right. */
  readonly speed: number
  readonly damping: number
}

/** How far a step takes the chart, and what is left after it. A quick fling towards older bars takes it up to three times as far. */
export function coastStep({ speed, damping }: Coast): Coast & { distance: number } {
  const boost = speed > 1.5 ? Math.min(speed, 3) : 1
  return {
    distance: speed * 16 * damping * boost,
    speed: speed * 0.98 * damping,
    damping: damping > 0.62 ? damping * 0.9955 : damping,
  }
}

let frame = 0

/** Whether the chart was still moving. */
export function stopCoasting(): boolean {
  const wasMoving = frame !== 0
  cancelAnimationFrame(frame)
  frame = 0
  return wasMoving
}

export function startCoasting(panel: _PanelParam, speed: number): void {
  stopCoasting()
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (speed === 0 || !mainPanel) return
  let step = coastStep({ speed, damping: 1 })
  let stepEnds = performance.now() + stepLength
  let wholeSteps = 0
  let travelled = 0
  const go = (now: number): void => {
    frame = 0
    if (!webChartPanelArray.includes(panel)) return
    while (now >= stepEnds && Math.abs(step.speed) >= slowest) {
      wholeSteps += step.distance
      step = coastStep(step)
      stepEnds += stepLength
    }
    const share = Math.min(Math.max(1 - (stepEnds - now) / stepLength, 0), 1)
    const place = wholeSteps + step.distance * share
    // Each frame starts from where the view is: a new bar may have moved it since.
    webChart_ChangePanelDisplayArea(panel, place - travelled, 0)
    webChart_EndChangeElemntPos(panel)
    webchart_kLineJump_flash.update(mainPanel)
    webChart_TryNeedMoreData(panel)
    engine.need_refresh = true
    travelled = place
    if (share < 1) frame = requestAnimationFrame(go)
    else webChart_CalcAllIndexData(mainPanel.name)
  }
  frame = requestAnimationFrame(go)
}

services.stopInertia = stopCoasting
