/** Properties of the drawing tools that are available before the tools' code has loaded. */
import { lineRows } from './drawToolRows/lines'
import { otherRows } from './drawToolRows/others'
import type { ToolRow, ToolRows } from './drawToolRows/shared'

export const toolRows: ToolRows = { ...lineRows, ...otherRows }

const rowsByCode = new Map(Object.entries(toolRows).map(([code, row]) => [Number(code), row]))
const noInfo: ToolRow = {}

export const toolInfoOf = ({ type }: { readonly type: number }): ToolRow => rowsByCode.get(type) ?? noInfo

const toolTypesWith = (field: keyof ToolRow): number[] =>
  [...rowsByCode.keys()].filter((code) => toolInfoOf({ type: code })[field])

// Lists that the page and hosts know by these names.
export const anchorUnlimitedList = toolTypesWith('isMultiPoint')
export const webchart_needDragMsg_in_yaxis_tools = toolTypesWith('hasPriceTag')
export const webchart_needDragMsg_in_xaxis_tools = toolTypesWith('hasTimeTag')
export const webchart_intersect_allPanel_tools = toolTypesWith('hasTimeTag')
export const tickDisabledTools = toolTypesWith('isBarredFromTicks')
/** Used only by hosts. The engine determines with the `bounds` of a tool where a drawing is visible. */
export const alwaysVisibleList: readonly number[] = [
  6, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 37, 42, 49,
  50, 51, 53, 54, 58, 59, 60, 74, 80, 81, 82, 83, 84, 85, 86, 87, 88, 90, 91, 92,
]

export const getDrawObjTotalPointNum = (toolType: number): number => toolInfoOf({ type: toolType }).points ?? 1

export const isBrushStroke = (drawing: { readonly type: number }): boolean => toolInfoOf(drawing).isStroke ?? false
