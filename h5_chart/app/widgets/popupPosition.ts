/** Computes the positions of floating lists, tips and toolbars. All lengths are in px. */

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

export interface Position {
  readonly left: number
  readonly top: number
}

/** The list's position in the window, for CSS. Sides without a value are `auto`. */
export interface ListPosition {
  left?: number
  right?: number
  top?: number
  bottom?: number
  maxHeight?: number
  minWidth?: number
}

/**
 * Puts a list below its opener if it fits there, otherwise above. If it fits on neither side, puts it on the
 * side with more space, and limits its height, or returns undefined if both sides have the same space: the
 * list then stays where it is.
 */
function computeVerticalPosition(opener: Rect, height: number, viewport: Size, gap: number): ListPosition | undefined {
  const spaceAbove = opener.top - gap
  const spaceBelow = viewport.height - opener.bottom - gap
  const fitsNowhere = height > spaceAbove && height > spaceBelow
  const maxHeight = fitsNowhere ? Math.max(spaceAbove, spaceBelow) : undefined
  if (height <= spaceBelow || (fitsNowhere && spaceBelow > spaceAbove)) return { top: opener.bottom + gap, maxHeight }
  if (height <= spaceAbove || (fitsNowhere && spaceAbove > spaceBelow))
    return { bottom: viewport.height - opener.top + gap, maxHeight }
  return undefined
}

const dropdownGap = 6
/**
 * Aligns the right edge of the list with its opener, or the left edge if the opener is too near the left edge of the
 * window. The list stays between the left and the right edge of the window.
 */
export function computeDropdownPosition(opener: Rect, list: Size, viewport: Size): ListPosition | undefined {
  const vertical = computeVerticalPosition(opener, list.height + 8, viewport, dropdownGap)
  const alignsLeft = opener.right < list.width + 40
  const left = Math.max(Math.min(opener.left, viewport.width - list.width - dropdownGap), dropdownGap)
  return vertical && { ...(alignsLeft ? { left } : { right: viewport.width - opener.right }), ...vertical }
}

const selectorGap = 4
const maxSelectorHeight = 240
/**
 * Aligns the left edge of the list with its field, unless the list would leave the window. The list is at
 * least as wide as the field.
 */
export function computeSelectorPosition(field: Rect, list: Size, viewport: Size): ListPosition | undefined {
  const vertical = computeVerticalPosition(field, Math.min(list.height, maxSelectorHeight), viewport, selectorGap)
  const minWidth = field.right - field.left
  const width = Math.max(list.width, minWidth)
  const left = field.left + width > viewport.width ? viewport.width - width - selectorGap : field.left
  return vertical && { left, minWidth, ...vertical, maxHeight: vertical.maxHeight ?? maxSelectorHeight }
}

const toolbarGap = 8
/**
 * Returns the free position for a floating toolbar that is nearest to `target`. The toolbar stays inside `area`, and
 * covers neither other toolbars nor the `avoided` areas. If there isn't enough space, it may cover `avoided` areas, the
 * last ones in the list first, and finally other toolbars.
 */
export function findFreePosition(
  target: Position,
  size: Size,
  area: Size,
  toolbars: readonly Rect[],
  avoided: readonly Rect[] = [],
): Position {
  const { width, height } = size
  const obstacles = [...toolbars, ...avoided]
  const clamp = (value: number, max: number) => Math.max(Math.min(value, max), 0)
  const [maxLeft, maxTop] = [area.width - width, area.height - height]
  const start = { left: clamp(target.left, maxLeft), top: clamp(target.top, maxTop) }
  const candidateLefts = obstacles.flatMap(({ left, right }) => [left - toolbarGap - width, right + toolbarGap])
  const candidateTops = obstacles.flatMap(({ top, bottom }) => [top - toolbarGap - height, bottom + toolbarGap])
  const isFree = ({ left, top }: Position) =>
    left === clamp(left, maxLeft) &&
    top === clamp(top, maxTop) &&
    obstacles.every((o) => left >= o.right || left + width <= o.left || top >= o.bottom || top + height <= o.top)
  const distanceToTarget = ({ left, top }: Position) => Math.hypot(left - target.left, top - target.top)
  const [nearest] = [start.left, ...candidateLefts]
    .flatMap((left) => [start.top, ...candidateTops].map((top) => ({ left, top })))
    .filter(isFree)
    .sort((a, b) => distanceToTarget(a) - distanceToTarget(b))
  return nearest ?? (avoided.length > 0 ? findFreePosition(target, size, area, toolbars, avoided.slice(0, -1)) : start)
}

export interface TipLayout {
  /** Left edge of the arrow in the window. */
  readonly arrow: number
  /** Left margin of the bubble. */
  readonly margin: number
}

const halfArrowWidth = 8
const minArrowLeft = 16
/**
 * Centres a tip on its anchor, but keeps it `padding` px away from the sides of the window. The layer around the bubble
 * begins at the left edge of the window, and has this padding.
 */
export function computeTipLayout(anchor: Rect, bubbleWidth: number, windowWidth: number, padding: number): TipLayout {
  const centre = (anchor.left + anchor.right) / 2
  const maxMargin = windowWidth - bubbleWidth - 2 * padding
  const margin = Math.min(Math.max(centre - bubbleWidth / 2 - padding, 0), maxMargin)
  return { arrow: Math.max(centre - halfArrowWidth, minArrowLeft), margin }
}
