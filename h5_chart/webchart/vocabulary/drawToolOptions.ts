/**
 * The default look of every drawing tool: the factory table, which never changes, and the applied table, from which new
 * drawings copy their options and which follows the style that the user last saved for a tool. Neither is stored.
 */
import { baseSetting, type DrawToolOption } from './drawToolRows/shared'
import { factsOf, toolRows } from './toolFacts'
import { webChart_ToolType as T } from './toolTypes'

export * from './drawToolRows/shared'

const deepCopy = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value))

/** Every drawing tool from 6 on, the test tool and the second symbol. An image has no line of its own. */
export const webChart_DrawToolOptionsDefault: Record<number, DrawToolOption> = {
  ...Object.fromEntries(Object.entries(toolRows).map(([type, { options }]) => [type, { ...baseSetting, ...options }])),
  [T.IMAGE]: { alpha: 100 },
}

export const webChart_DrawToolOptions = deepCopy(webChart_DrawToolOptionsDefault)

/** What belongs to the one drawing and to no style, with what a new one begins with. */
export const ownOptionsOf = (type: number): DrawToolOption => ({ lock: false, ...factsOf({ type }).content })

/** Makes a drawing's style the default of its tool. Returns the live row. */
export function webChart_modifyDrawToolOption(type: number, data: DrawToolOption): DrawToolOption | undefined {
  const row = webChart_DrawToolOptions[type]
  if (!row) return undefined
  const style = deepCopy(data)
  for (const field of Object.keys(row)) row[field] = style[field]
  return Object.assign(row, deepCopy(ownOptionsOf(type)))
}
