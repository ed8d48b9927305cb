/** What the drawing palette offers: the tools that have an icon, in their groups. Names come from `drawToolLabel`. */
import { DrawToolGroup, drawToolOf, drawTools } from '../tables/drawTools'
import type { IconName } from '../widgets/icons'

interface PaletteToolEntry {
  readonly value: number
  readonly icon: IconName
}

interface PaletteGroup {
  readonly type: number
  /** Text key. */
  readonly label: string
  readonly list: readonly PaletteToolEntry[]
}

/** Text keys. The groups without one aren't shown. */
const groupLabels: readonly (readonly [group: keyof typeof DrawToolGroup, label: string])[] = [
  ['LINE', 'chart.type_line'],
  ['CHANNEL', 'chart.type_channel'],
  ['PITCHFORK', 'chart.type_bifurcation'],
  ['FIBONACCI', 'chart.type_fibonacci'],
  ['GAAN', 'chart.type_gann'],
  ['ELLIOTT', 'chart.type_elliott'],
  ['PERIOD', 'chart.type_cycle'],
  ['VOLUME', 'chart.type_volume'],
  ['BRUSH', 'chart.type_brush'],
  ['ANNOTATION', 'chart.type_marker'],
  ['SHAPE', 'chart.type_shape'],
  ['TEXT', 'chart.type_text'],
  ['ICON', 'chart.type_icon'],
]

/** A code that the palette doesn't offer has none. */
export function paletteTool(value: number | undefined): PaletteToolEntry | undefined {
  const tool = drawToolOf(value)
  return tool?.icon && { value: tool.type, icon: tool.icon }
}

/** The favourites in the user's order. Codes that the palette doesn't know stay stored, and aren't shown. */
export const favouriteEntries = (codes: readonly number[]): PaletteToolEntry[] =>
  codes.map(paletteTool).filter((entry) => entry !== undefined)

/** Each group shows the icon of its first tool. */
export const paletteGroups: readonly PaletteGroup[] = groupLabels.map(([name, label]) => ({
  type: DrawToolGroup[name],
  label,
  list: favouriteEntries(drawTools.flatMap(({ type, group }) => (group === name ? [type] : []))),
}))
