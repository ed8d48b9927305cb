/**
 * The points that a drawing in progress already has. Between two taps live prices may stretch the scale or open a new bar:
 * the points then go with the chart, and stay at the bars and prices that the user tapped.
 */
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { webChart_getTimeStampByXInPanel, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import type { _PanelParam, DrawPoint, Point } from '../state/records'

interface Anchor {
  readonly time: number
  readonly price: string
  /** Where on the display canvas it was when last seen. */
  readonly place: Point
}

const anchors = new WeakMap<DrawPoint, Anchor>()

function placeOf(time: number, price: string, panel: _PanelParam): Point | undefined {
  const x = webChart_getXInPanelByTimeStamp(time, panel)
  return x === 'N/A' ? undefined : { x: x + panel.x, y: getYaxisValue(price, panel) + panel.y }
}

export function rememberTap(point: DrawPoint, panel: _PanelParam): void {
  const time = webChart_getTimeStampByXInPanel(point.x - panel.x, panel).s
  const price = getValueByY(point.y - panel.y, panel)
  const place = placeOf(time, price, panel)
  if (place) anchors.set(point, { time, price, place })
}

/** Moves the points by as much as their bars and prices have moved, so that what a tool has made of them is kept. */
export function followChart(points: readonly DrawPoint[], panel: _PanelParam): void {
  for (const point of points) {
    const anchor = anchors.get(point)
    const place = anchor && placeOf(anchor.time, anchor.price, panel)
    if (!place) continue
    point.x += place.x - anchor.place.x
    point.y += place.y - anchor.place.y
    anchors.set(point, { ...anchor, place })
  }
}
