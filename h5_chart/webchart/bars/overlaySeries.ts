/**
 * The bars of a second symbol laid over a chart: pages and live bars. They are drawn at the x index of their place in the
 * series, so there has to be one for each slot of the chart's own bars.
 */
import { engine } from '../state/engine'
import type { _PanelParam, TimeSlot } from '../state/records'
import { changeSince, getPointObj, webChart_GetSuperpositionPoints } from './barStore'
import { getTimestampInPanel } from './futureSlots'
import { mergeBars } from './mergeBars'

/** Adds a page of bars in their array form: behind the oldest bar with `type` 0, else in front of the newest. */
export function webChart_addSuperpositionPoints(
  panel: _PanelParam,
  symbolId: string,
  points: readonly (readonly number[])[],
  type?: number,
): void {
  if (points.length === 0) return
  mergeBars(webChart_GetSuperpositionPoints(panel.name, symbolId), points.map(getPointObj), type === 0, true)
  engine.need_refresh = true
}

/** Folds a live bar in its array form into the slot of the chart that holds its time: the newest one or the next. */
export function webChart_addNewSuperpositionPoints(
  panel: _PanelParam | undefined,
  symbolId: string,
  point: readonly number[],
): void {
  if (!panel) return
  const bars = webChart_GetSuperpositionPoints(panel.name, symbolId)
  if (bars.length === 0) return
  const live = getPointObj(point)
  const contains = ({ s, e }: TimeSlot): boolean => s <= live.t && live.t < e
  const current = getTimestampInPanel(0, panel)
  const slot = contains(current) ? current : getTimestampInPanel(-1, panel)
  if (!contains(slot)) return
  const [newest, previous] = bars
  const { s: t, e: te } = slot
  const { c, v, a } = live
  // The chart may have opened this slot's bar already, with a tick of its own symbol.
  const isNewBar = slot !== current || newest.te <= t
  if (isNewBar) bars.unshift({ ...live, t, te, o: c, h: c, l: c, ...changeSince(newest.c, c) })
  else {
    const [h, l] = [Math.max(newest.h, c), Math.min(newest.l, c)]
    bars[0] = { t, te, o: newest.o, h, l, c, v, a, ...changeSince(previous?.c, c) }
  }
}
