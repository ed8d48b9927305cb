/** The 91 horizontal zoom levels, from 0 (narrowest bars) to 90 (widest). */

interface ZoomLevel {
  readonly rateLevel: number
  /** Width of a bar's body in px. */
  readonly wItemRect: number
  /** Margin on each side of the body in px. */
  readonly space: number
  /** Width of the slot in px. */
  readonly wItem: number
}

/** Widths of body and margin for the zoom levels 19 to 50, in which they grow alternately. */
const middleLevels = `
  5+1.1 5+1.2 5.5+1.2 6+1.2 6+1.3 6+1.4 6.5+1.4 7+1.4 7+1.5 7+1.6 7+1.7 7.5+1.7 8+1.7 8+1.8 8+1.9 8.5+1.9
  9+1.9 9+2 9+2.1 9+2.2 9.5+2.2 10+2.2 10+2.3 10+2.4 10.5+2.4 11+2.4 11+2.5 11+2.6 11+2.7 11+2.8 11+2.9 11.5+2.9
`
  .trim()
  .split(/\s+/)
  .map((widths) => widths.split('+').map(Number) as [bodyWidth: number, margin: number])

function barWidthAndGap(zoomLevel: number): readonly [bodyWidth: number, margin: number] {
  if (zoomLevel <= 10) return [1, zoomLevel / 10]
  if (zoomLevel <= 18) return [1 + (zoomLevel - 10) / 2, 1]
  if (zoomLevel <= 50) return middleLevels[zoomLevel - 19]
  if (zoomLevel === 90) return [51, 13]
  // The margin grows with every odd level. An even level adds half a px to the body of the level before it.
  if (zoomLevel % 2 === 1) return [13 + (zoomLevel - 51), 3 + (zoomLevel - 51) / 4]
  const [bodyWidth, margin] = barWidthAndGap(zoomLevel - 1)
  return [bodyWidth + 0.5, margin]
}

/** Width of a bar's body, and of the margin on each side of it, by zoom level. */
export const webchart_rateLevel_origin_range = Array.from({ length: 91 }, (_, level) => barWidthAndGap(level))

/** All widths by zoom level. The width of the slot has one decimal. */
export const webchart_rateLevel_range: readonly ZoomLevel[] = webchart_rateLevel_origin_range.map(
  ([wItemRect, space], rateLevel) => ({
    rateLevel,
    wItemRect,
    space,
    wItem: Math.round((wItemRect + 2 * space) * 10) / 10,
  }),
)

/** Returns the widths for a zoom level. Levels out of range use the nearest one. */
export function webchart_getkLineWidth_by_rateLevel(level: number | string): ZoomLevel {
  const lastLevel = webchart_rateLevel_range.length - 1
  const wantedLevel = Math.trunc(Number.parseFloat(String(level))) || 0
  const validLevel = Math.min(Math.max(wantedLevel, 0), lastLevel)
  return webchart_rateLevel_range[validLevel]
}
