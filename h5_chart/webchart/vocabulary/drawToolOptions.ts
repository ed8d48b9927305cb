/**
 * Default options of all drawing tools, in two tables. The factory options never change. The applied options are
 * copied into new drawings. When the user changes the style of a drawing, the applied options of its tool change, too,
 * until the page is closed.
 */
import { baseSetting, type DrawToolOption } from './drawToolRows/shared'
import { toolInfoOf, toolRows } from './toolFacts'
import { webChart_ToolType as T } from './toolTypes'

export * from './drawToolRows/shared'

const deepCopy = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value))

/**
 * The factory options of all types of drawings, and of overlaid symbols. An image has no line,
 * so it has only an opacity.
 */
export const webChart_DrawToolOptionsDefault: Record<number, DrawToolOption> = {
  ...Object.fromEntries(Object.entries(toolRows).map(([type, { options }]) => [type, { ...baseSetting, ...options }])),
  [T.IMAGE]: { alpha: 100 },
}

export const webChart_DrawToolOptions = deepCopy(webChart_DrawToolOptionsDefault)

/** Returns the initial values of options that belong to a single drawing, not to its style. */
export const nonStyleOptionsOf = (type: number): DrawToolOption => ({ lock: false, ...toolInfoOf({ type }).content })

/** Makes the style of a drawing the default of its tool. Returns the tool's options for new drawings. */
export function webChart_modifyDrawToolOption(type: number, data: DrawToolOption): DrawToolOption | undefined {
  const defaults = webChart_DrawToolOptions[type]
  if (!defaults) return undefined
  const style = deepCopy(data)
  for (const field of Object.keys(defaults)) defaults[field] = style[field]
  // A new drawing must not get the text or the lock of this one.
  return Object.assign(defaults, deepCopy(nonStyleOptionsOf(type)))
}
