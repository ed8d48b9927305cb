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

/** Width of a bar's body + margin on each side of it, in px. Each row has ten zoom levels, beginning with level 0. */
const widthsByLevel = `
  1+0 1+0.1 1+0.2 1+0.3 1+0.4 1+0.5 1+0.6 1+0.7 1+0.8 1+0.9
  1+1 1.5+1 2+1 2.5+1 3+1 3.5+1 4+1 4.5+1 5+1 5+1.1
  5+1.2 5.5+1.2 6+1.2 6+1.3 6+1.4 6.5+1.4 7+1.4 7+1.5 7+1.6 7+1.7
  7.5+1.7 8+1.7 8+1.8 8+1.9 8.5+1.9 9+1.9 9+2 9+2.1 9+2.2 9.5+2.2
  10+2.2 10+2.3 10+2.4 10.5+2.4 11+2.4 11+2.5 11+2.6 11+2.7 11+2.8 11+2.9
  11.5+2.9 13+3 13.5+3 15+3.5 15.5+3.5 17+4 17.5+4 19+4.5 19.5+4.5 21+5
  21.5+5 23+5.5 23.5+5.5 25+6 25.5+6 27+6.5 27.5+6.5 29+7 29.5+7 31+7.5
  31.5+7.5 33+8 33.5+8 35+8.5 35.5+8.5 37+9 37.5+9 39+9.5 39.5+9.5 41+10
  41.5+10 43+10.5 43.5+10.5 45+11 45.5+11 47+11.5 47.5+11.5 49+12 49.5+12 51+12.5
  51+13
`

export const webchart_rateLevel_origin_range = widthsByLevel
  .trim()
  .split(/\s+/)
  .map((widths) => widths.split('+').map(Number) as [bodyWidth: number, margin: number])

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
