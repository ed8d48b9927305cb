/**
 * Keeps the points of a drawing in progress at the bars and prices that the user tapped, because live prices may change
 * the price scale or open a new bar between two taps.
 */
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { webChart_getTimeStampByXInPanel, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import type { _PanelParam, DrawPoint, Point } from '../state/records'

interface Anchor {
  readonly time: number
  readonly price: string
  /** Where this time and price were on the display canvas when this anchor was stored. */
  readonly position: Point
}

const anchors = new WeakMap<DrawPoint, Anchor>()

function positionOf(time: number, price: string, panel: _PanelParam): Point | undefined {
  const x = webChart_getXInPanelByTimeStamp(time, panel)
  return x === 'N/A' ? undefined : { x: x + panel.x, y: getYaxisValue(price, panel) + panel.y }
}

/** Stores the bar and the price of a new point, for `movePointsWithChart`. */
export function anchorNewPoint(point: DrawPoint, panel: _PanelParam): void {
  const time = webChart_getTimeStampByXInPanel(point.x - panel.x, panel).s
  const price = getValueByY(point.y - panel.y, panel)
  const position = positionOf(time, price, panel)
  if (position) anchors.set(point, { time, price, position })
}

/**
 * Moves points by the distance that their bars and prices have moved. Other changes to the points, made by their
 * drawing tool, are kept.
 */
export function movePointsWithChart(points: readonly DrawPoint[], panel: _PanelParam): void {
  for (const point of points) {
    const anchor = anchors.get(point)
    const position = anchor && positionOf(anchor.time, anchor.price, panel)
    if (!position) continue
    point.x += position.x - anchor.position.x
    point.y += position.y - anchor.position.y
    anchors.set(point, { ...anchor, position })
  }
}
