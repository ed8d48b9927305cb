/** Where lists and tips go that float beside what opened them: pure geometry, in px of the window. */

export interface Rect {
  readonly left: number
  readonly right: number
  readonly top: number
  readonly bottom: number
}
export interface Size {
  readonly width: number
  readonly height: number
}

export interface Place {
  readonly left: number
  readonly top: number
}

/** A side that isn't given is free. */
export interface ListPlace {
  left?: number
  right?: number
  top?: number
  bottom?: number
  maxHeight?: number
  minWidth?: number
}

/** Below its opener when the list fits there, else above; a list that fits nowhere takes the larger side, or stays. */
function placeVertically(opener: Rect, need: number, window: Size, gap: number): ListPlace | undefined {
  const above = opener.top - gap
  const below = window.height - opener.bottom - gap
  const fitsNowhere = need > above && need > below
  const maxHeight = fitsNowhere ? Math.max(above, below) : undefined
  if (need <= below || (fitsNowhere && below > above)) return { top: opener.bottom + gap, maxHeight }
  if (need <= above || (fitsNowhere && above > below)) return { bottom: window.height - opener.top + gap, maxHeight }
  return undefined
}

const dropdownGap = 6
/** The list ends with its title, or begins with it where that stands too close to the window's left edge. It never leaves the window. */
export function placeDropdown(title: Rect, list: Size, window: Size): ListPlace | undefined {
  const vertical = placeVertically(title, list.height + 8, window, dropdownGap)
  const begins = title.right < list.width + 40
  const left = Math.max(Math.min(title.left, window.width - list.width - dropdownGap), dropdownGap)
  return vertical && { ...(begins ? { left } : { right: window.width - title.right }), ...vertical }
}

const selectorGap = 4
const selectorHeight = 240
/** The list begins with its field and is no narrower, unless it would leave the window. */
export function placeSelector(field: Rect, list: Size, window: Size): ListPlace | undefined {
  const vertical = placeVertically(field, Math.min(list.height, selectorHeight), window, selectorGap)
  const minWidth = field.right - field.left
  const width = Math.max(list.width, minWidth)
  const left = field.left + width > window.width ? window.width - width - selectorGap : field.left
  return vertical && { left, minWidth, ...vertical, maxHeight: vertical.maxHeight ?? selectorHeight }
}

const holderGap = 8
/**
 * Where a holder stands in its area: as near as possible to where it is wanted, and beside the others. Of what it had better
 * not cover, as many of the first count as leave a place.
 */
export function freePlace(
  wanted: Place,
  size: Size,
  area: Size,
  holders: readonly Rect[],
  better: readonly Rect[] = [],
): Place {
  const { width, height } = size
  const others = [...holders, ...better]
  const within = (value: number, end: number) => Math.max(Math.min(value, end), 0)
  const [maxLeft, maxTop] = [area.width - width, area.height - height]
  const start = { left: within(wanted.left, maxLeft), top: within(wanted.top, maxTop) }
  const lefts = others.flatMap(({ left, right }) => [left - holderGap - width, right + holderGap])
  const tops = others.flatMap(({ top, bottom }) => [top - holderGap - height, bottom + holderGap])
  const isFree = ({ left, top }: Place) =>
    left === within(left, maxLeft) &&
    top === within(top, maxTop) &&
    others.every((o) => left >= o.right || left + width <= o.left || top >= o.bottom || top + height <= o.top)
  const way = ({ left, top }: Place) => Math.hypot(left - wanted.left, top - wanted.top)
  const [nearest] = [start.left, ...lefts]
    .flatMap((left) => [start.top, ...tops].map((top) => ({ left, top })))
    .filter(isFree)
    .sort((a, b) => way(a) - way(b))
  return nearest ?? (better.length > 0 ? freePlace(wanted, size, area, holders, better.slice(0, -1)) : start)
}

export interface TipPlace {
  /** The arrow's left edge in the window. */
  readonly arrow: number
  /** The bubble's margin at its left. */
  readonly margin: number
}

const arrowHalf = 8
const arrowEdge = 16
/** Centred on its anchor, but inside the window, which the tip's layer fills up to its padding. */
export function placeTip(anchor: Rect, bubbleWidth: number, windowWidth: number, padding: number): TipPlace {
  const centre = (anchor.left + anchor.right) / 2
  const room = windowWidth - bubbleWidth - 2 * padding
  const margin = Math.min(Math.max(centre - bubbleWidth / 2 - padding, 0), room)
  return { arrow: Math.max(centre - arrowHalf, arrowEdge), margin }
}
