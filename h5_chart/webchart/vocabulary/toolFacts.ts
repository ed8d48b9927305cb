/** What a drawing tool is known for, before its code has loaded and after. */
import { lineRows } from './drawToolRows/lines'
import { otherRows } from './drawToolRows/others'
import type { ToolRow, ToolRows } from './drawToolRows/shared'

export const toolRows: ToolRows = { ...lineRows, ...otherRows }

const rowsByCode = new Map(Object.entries(toolRows).map(([code, row]) => [Number(code), row]))
const plain: ToolRow = {}

export const factsOf = ({ type }: { readonly type: number }): ToolRow => rowsByCode.get(type) ?? plain

const toolsWith = (fact: keyof ToolRow): number[] => [...rowsByCode].flatMap(([code, row]) => (row[fact] ? [code] : []))

// The lists that the app and hosts know by name.
export const anchorUnlimitedList = toolsWith('canBeClosed')
export const webchart_needDragMsg_in_yaxis_tools = toolsWith('tagsPrice')
export const webchart_needDragMsg_in_xaxis_tools = toolsWith('tagsTime')
export const webchart_intersect_allPanel_tools = toolsWith('tagsTime')
export const tickDisabledTools = toolsWith('isBarredFromTicks')
/** For hosts alone: where a drawing shows, its tool tells (`bounds`). */
export const alwaysVisibleList: readonly number[] = [
  6, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 37, 42, 49,
  50, 51, 53, 54, 58, 59, 60, 74, 80, 81, 82, 83, 84, 85, 86, 87, 88, 90, 91, 92,
]

export const getDrawObjTotalPointNum = (toolType: number): number => factsOf({ type: toolType }).points ?? 1

export const isBrushStroke = (drawing: { readonly type: number }): boolean => factsOf(drawing).isStroke ?? false
