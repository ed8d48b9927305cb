/**
 * The drawing tools of the palette, in groups. The palette contains all tools that have an icon.
 * `drawToolLabel` returns their names.
 */
import { DrawToolGroup, drawToolOf, drawTools } from '../tables/drawTools'
import type { IconName } from '../widgets/icons'

interface PaletteToolEntry {
  readonly value: number
  readonly icon: IconName
}

interface PaletteGroup {
  readonly type: number
  /** The text key of the group's name. */
  readonly label: string
  readonly list: readonly PaletteToolEntry[]
}

/**
 * The groups of the palette in their order, with the text keys of their names. The palette
 * doesn't show any other groups.
 */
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

/** Returns the palette's entry for a type of drawing tool, or undefined if the palette doesn't offer the tool. */
export function paletteToolOf(toolType: number | undefined): PaletteToolEntry | undefined {
  const tool = drawToolOf(toolType)
  return tool?.icon && { value: tool.type, icon: tool.icon }
}

/**
 * Returns the palette's entries for a list of tool types, in the same order. Leaves out tools that the palette doesn't
 * offer; the user's saved favourites may contain some.
 */
export const paletteToolsOf = (toolTypes: readonly number[]): PaletteToolEntry[] =>
  toolTypes.map(paletteToolOf).filter((entry) => entry !== undefined)

const toolTypesOf = (groupName: string): number[] =>
  drawTools.filter(({ group }) => group === groupName).map(({ type }) => type)

/** The groups of the palette with their tools. Each group is shown with the icon of its first tool. */
export const paletteGroups: readonly PaletteGroup[] = groupLabels.map(([name, label]) => ({
  type: DrawToolGroup[name],
  label,
  list: paletteToolsOf(toolTypesOf(name)),
}))
