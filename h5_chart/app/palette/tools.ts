/** What the drawing palette offers: its groups, and the icon of each tool. Names come from `drawToolLabel`. */
import { DrawToolType as D, DrawToolGroup } from '../tables/chartObjects'
import type { IconName } from '../widgets/icons'

/**
 * One tool as the palette and the favourites show it. `paletteTool` and `favouriteEntries` return
 * the same objects that the groups contain, not copies, so a changed entry would change in both
 * places.
 */
export interface PaletteToolEntry {
  /**
   * The tool's code from `DrawToolType`. It is also the key by which saved favourites are found
   * again.
   */
  readonly value: number
  readonly icon: IconName
}

/**
 * One section of the palette, built by `group` below.
 */
interface PaletteGroup {
  /**
   * A code from `DrawToolGroup`, not a tool's code. The lookup by tool ignores it.
   */
  readonly type: number
  /** Text key. */
  readonly label: string
  /**
   * The order matters, because the first entry lends its icon to the group. An empty list would
   * leave the group without one.
   */
  readonly list: readonly PaletteToolEntry[]
}

/**
 * Turns short pairs into entries, so that the table below stays readable. For example, the pair
 * `[D.ICON, 'smile']` becomes `{ value: D.ICON, icon: 'smile' }`. The label is passed on as a key
 * and not translated here, since this runs once when the module loads.
 */
const group = (type: number, label: string, tools: readonly (readonly [value: number, icon: IconName])[]) => ({
  type,
  label,
  list: tools.map(([value, icon]) => ({ value, icon })),
})

/** Each group shows the icon of its first tool. */
export const paletteGroups: readonly PaletteGroup[] = [
  group(DrawToolGroup.LINE, 'chart.type_line', [
    [D.LINE_HORIZONTAL, 'horizontal'],
    [D.LINE_VERTICAL, 'vertical'],
    [D.LINE_CROSS, 'cross-line'],
    [D.LINE_OBLIQUE, 'drawing'],
    [D.LINE_RAY, 'ray'],
    [D.LINE_H_RAY, 'h-ray'],
    [D.LINE_INFO, 'info-line'],
    [D.LINE_EXTENDED, 'extended'],
    [D.LINE_ANGLE, 'angle-line'],
  ]),
  group(DrawToolGroup.CHANNEL, 'chart.type_channel', [
    [D.CHANNEL_EQUIDISTANCE, 'equidistance'],
    [D.CHANNEL_LINEAR, 'linear'],
    [D.FLAT_TOP_BOTTOM, 'flat-top-bottom'],
    [D.DISJOINT_CHANNEL, 'disjoint-channel'],
  ]),
  group(DrawToolGroup.PITCHFORK, 'chart.type_bifurcation', [
    [D.CHANNEL_ANDREW, 'andrew'],
    [D.SCHIFF_PITCHFORK, 'schiff'],
    [D.MODIFIED_SCHIFF_PITCHFORK, 'modify-schiff'],
    [D.INSIDE_PITCHFORK, 'inside'],
  ]),
  group(DrawToolGroup.FIBONACCI, 'chart.type_fibonacci', [
    [D.FIBONACCI_CALLBACK, 'callback'],
    [D.FIBONACCI_EXTEND, 'extend'],
    [D.FIBONACCI_TIME, 'time'],
    [D.FIBONACCI_CHANNEL, 'channel'],
    [D.FIBONACCI_ARC, 'arc'],
    [D.FIBONACCI_ANGLE, 'angle'],
    [D.FIBONACCI_TREND_TIME, 'trend-time'],
    [D.FIBONACCI_CIRCLES, 'circles'],
    [D.FIBONACCI_SPIRAL, 'spiral'],
    [D.FIBONACCI_WEDGE, 'wedge'],
    [D.PITCHFAN, 'pitchfan'],
  ]),
  group(DrawToolGroup.GAAN, 'chart.type_gann', [
    [D.GANN_BOX, 'box'],
    [D.GANN_FAN, 'fan'],
    [D.GANN_SQUARE, 'square'],
    [D.GANN_SQUARE_FIXED, 'square-fixed'],
  ]),
  group(DrawToolGroup.ELLIOTT, 'chart.type_elliott', [
    [D.ELLIOTT_DRIVE_WAVE, 'drive-wave'],
    [D.ELLIOTT_ADJUST_WAVE, 'adjust-wave'],
    [D.ELLIOTT_TRIANGLE_WAVE, 'triangle-wave'],
    [D.ELLIOTT_DOUBLE_WAVE, 'double-wave'],
    [D.ELLIOTT_TREBLING_WAVE, 'trebling-wave'],
  ]),
  group(DrawToolGroup.PERIOD, 'chart.type_cycle', [
    [D.CHANNEL_CIRCULATION, 'circulation'],
    [D.TIME_CYCLES, 'time-cycles'],
    [D.SINE_LINE, 'sine'],
  ]),
  group(DrawToolGroup.VOLUME, 'chart.type_volume', [
    [D.ANCHORED_VWAP, 'vwap'],
    [D.FIXED_RANGE_VOLUME_PROFILE, 'fixed-volume'],
    [D.ANCHORED_VOLUME_PROFILE, 'anchored-volume'],
  ]),
  group(DrawToolGroup.BRUSH, 'chart.type_brush', [
    [D.LINE_FREEDOM, 'freedom'],
    [D.HIGHLIGHTER, 'highlighter'],
  ]),
  group(DrawToolGroup.ANNOTATION, 'chart.type_marker', [
    [D.ARROW, 'arrow'],
    [D.ARROW_MARKER, 'direction'],
    [D.ARROW_MARK_UP, 'mark-up'],
    [D.ARROW_MARK_DOWN, 'mark-down'],
    [D.PATH, 'path'],
  ]),
  group(DrawToolGroup.SHAPE, 'chart.type_shape', [
    [D.SHAPE_BROKEN_LINE, 'broken1'],
    [D.SHAPE_RECTANGLE, 'rectangle'],
    [D.SHAPE_ROTATED_RECTANGLE, 'rotated-rectangle'],
    [D.SHAPE_TRIANGLE, 'triangle'],
    [D.SHAPE_CIRCLE, 'circle'],
    [D.SHAPE_ELLIPSE, 'ellipse'],
    [D.SHAPE_ARC, 'camber'],
    [D.SHAPE_CURVE_LINE, 'curve'],
    [D.SHAPE_DOUBLE_CURVE, 'double-curve'],
    [D.SHAPE_POLYGON, 'polygon'],
  ]),
  group(DrawToolGroup.TEXT, 'chart.type_text', [
    [D.TEXT, 'text'],
    [D.ANCHORED_TEXT, 'anchored-text'],
    [D.NOTE, 'note'],
    [D.ANCHORED_NOTE, 'anchored-note'],
  ]),
  group(DrawToolGroup.ICON, 'chart.type_icon', [[D.ICON, 'smile']]),
]

/**
 * Finds an entry by its tool code without searching the groups. It is filled once from
 * `paletteGroups` and must therefore stay below it; a tool added to a group there can be found
 * here without further changes. A code should appear in one group only: with a duplicate, the map
 * keeps the later entry, so a favourite could show another icon than the earlier group does. An
 * unknown code yields undefined, which `favouriteEntries` filters out, so two saved codes of which
 * one is unknown give a list of one entry.
 */
const entries = new Map(paletteGroups.flatMap(({ list }) => list).map((entry) => [entry.value, entry]))

/** A code that the palette doesn't offer has none. */
export const paletteTool = (value: number | undefined): PaletteToolEntry | undefined =>
  value === undefined ? undefined : entries.get(value)

/** The favourites in the user's order. Codes that the palette doesn't know stay stored, and aren't shown. */
export const favouriteEntries = (codes: readonly number[]): PaletteToolEntry[] =>
  codes.map(paletteTool).filter((entry) => entry !== undefined)
