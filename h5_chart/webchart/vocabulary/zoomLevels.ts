/** The 91 horizontal zoom levels, from 0 (narrowest bars) to 90 (widest). */

interface ZoomLevel {
  readonly rateLevel: number
  /** Width of a bar's body. */
  readonly wItemRect: number
  /** Empty space on each side of the body. */
  readonly space: number
  /** Width of the bar's slot. */
  readonly wItem: number
}

/** Body and space of the levels where they grow in turns, 19 to 50. */
const middleLevels: readonly (readonly [number, number])[] = [
  [5, 1.1],
  [5, 1.2],
  [5.5, 1.2],
  [6, 1.2],
  [6, 1.3],
  [6, 1.4],
  [6.5, 1.4],
  [7, 1.4],
  [7, 1.5],
  [7, 1.6],
  [7, 1.7],
  [7.5, 1.7],
  [8, 1.7],
  [8, 1.8],
  [8, 1.9],
  [8.5, 1.9],
  [9, 1.9],
  [9, 2],
  [9, 2.1],
  [9, 2.2],
  [9.5, 2.2],
  [10, 2.2],
  [10, 2.3],
  [10, 2.4],
  [10.5, 2.4],
  [11, 2.4],
  [11, 2.5],
  [11, 2.6],
  [11, 2.7],
  [11, 2.8],
  [11, 2.9],
  [11.5, 2.9],
]

function bodyAndSpace(level: number): readonly [number, number] {
  if (level <= 10) return [1, level / 10]
  if (level <= 18) return [1 + (level - 10) / 2, 1]
  if (level <= 50) return middleLevels[level - 19]
  if (level === 90) return [51, 13]
  const odd = level % 2 === 1 ? level : level - 1
  return [13 + (odd - 51) + (level - odd) / 2, 3 + (odd - 51) / 4]
}

/** Index = level. */
export const webchart_rateLevel_origin_range = Array.from({ length: 91 }, (_, level) => bodyAndSpace(level))

/** Widths are exact decimals: 5 + 2 × 1.2 is 7.4, without the noise of binary fractions. */
export const webchart_rateLevel_range: readonly ZoomLevel[] = webchart_rateLevel_origin_range.map(
  ([wItemRect, space], rateLevel) => ({
    rateLevel,
    wItemRect,
    space,
    wItem: Math.round((wItemRect + 2 * space) * 10) / 10,
  }),
)

/** The widths of a level; out of range, those of the nearest one. */
export function webchart_getkLineWidth_by_rateLevel(level: number | string): ZoomLevel {
  const last = webchart_rateLevel_range.length - 1
  const wanted = Math.trunc(Number.parseFloat(String(level)))
  return webchart_rateLevel_range[Math.min(Math.max(wanted || 0, 0), last)]
}
