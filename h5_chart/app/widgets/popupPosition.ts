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
  const below = { top: opener.bottom + gap }
  const above = { bottom: viewport.height - opener.top + gap }
  if (height <= spaceBelow) return below
  if (height <= spaceAbove) return above
  if (spaceBelow > spaceAbove) return { ...below, maxHeight: spaceBelow }
  if (spaceAbove > spaceBelow) return { ...above, maxHeight: spaceAbove }
  return undefined
}

const dropdownGap = 6
/** Extra space in px that a list needs below or above its opener. */
const dropdownMargin = 8
/** Minimum space in px to the left of a list whose right edge is aligned. */
const minSpaceAtLeft = 40
/**
 * Aligns the right edge of the list with its opener, or the left edge if the opener is too near the left edge of the
 * window. The list stays between the left and the right edge of the window.
 */
export function computeDropdownPosition(opener: Rect, list: Size, viewport: Size): ListPosition | undefined {
  const vertical = computeVerticalPosition(opener, list.height + dropdownMargin, viewport, dropdownGap)
  if (!vertical) return undefined
  const isNearLeftEdge = opener.right < list.width + minSpaceAtLeft
  if (!isNearLeftEdge) return { right: viewport.width - opener.right, ...vertical }
  const maxLeft = viewport.width - list.width - dropdownGap
  return { left: Math.max(Math.min(opener.left, maxLeft), dropdownGap), ...vertical }
}

const selectorGap = 4
const maxSelectorHeight = 240
/**
 * Aligns the left edge of the list with its field, unless the list would leave the window. The list is at
 * least as wide as the field.
 */
export function computeSelectorPosition(field: Rect, list: Size, viewport: Size): ListPosition | undefined {
  const vertical = computeVerticalPosition(field, Math.min(list.height, maxSelectorHeight), viewport, selectorGap)
  if (!vertical) return undefined
  const minWidth = field.right - field.left
  const width = Math.max(list.width, minWidth)
  const leavesWindow = field.left + width > viewport.width
  const left = leavesWindow ? viewport.width - width - selectorGap : field.left
  return { left, minWidth, maxHeight: maxSelectorHeight, ...vertical }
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
  for (let avoidedCount = avoided.length; avoidedCount >= 0; avoidedCount--) {
    const obstacles = [...toolbars, ...avoided.slice(0, avoidedCount)]
    const position = nearestFreePosition(target, size, area, obstacles)
    if (position) return position
  }
  return moveIntoArea(target, size, area)
}

function nearestFreePosition(
  target: Position,
  size: Size,
  area: Size,
  obstacles: readonly Rect[],
): Position | undefined {
  const start = moveIntoArea(target, size, area)
  // In each direction, the nearest free position is either at `start` or beside an obstacle. So it is enough to try the
  // combinations of these coordinates.
  const lefts = [start.left]
  const tops = [start.top]
  for (const { left, top, right, bottom } of obstacles) {
    lefts.push(left - toolbarGap - size.width, right + toolbarGap)
    tops.push(top - toolbarGap - size.height, bottom + toolbarGap)
  }
  const positions = lefts.flatMap((left) => tops.map((top) => ({ left, top })))

  const distanceToTarget = ({ left, top }: Position) => Math.hypot(left - target.left, top - target.top)
  return positions
    .filter((position) => isFree(position, size, area, obstacles))
    .sort((a, b) => distanceToTarget(a) - distanceToTarget(b))
    .at(0)
}

function isFree(position: Position, size: Size, area: Size, obstacles: readonly Rect[]): boolean {
  const { left, top } = position
  const nearestInArea = moveIntoArea(position, size, area)
  const isInArea = left === nearestInArea.left && top === nearestInArea.top
  const toolbar = { left, top, right: left + size.width, bottom: top + size.height }
  return isInArea && !obstacles.some((obstacle) => overlaps(toolbar, obstacle))
}

/** Returns the position in the area that is nearest to `position`. */
const moveIntoArea = ({ left, top }: Position, size: Size, area: Size): Position => ({
  left: clamp(left, area.width - size.width),
  top: clamp(top, area.height - size.height),
})

const clamp = (value: number, max: number): number => Math.max(Math.min(value, max), 0)

const overlaps = (a: Rect, b: Rect): boolean =>
  a.left < b.right && a.right > b.left && a.top < b.bottom && a.bottom > b.top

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
  const arrow = Math.max(centre - halfArrowWidth, minArrowLeft)
  // The margin begins after the padding at the left.
  const centredMargin = centre - bubbleWidth / 2 - padding
  const maxMargin = windowWidth - bubbleWidth - 2 * padding
  return { arrow, margin: Math.min(Math.max(centredMargin, 0), maxMargin) }
}
