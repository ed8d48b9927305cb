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
export const alwaysVisibleList = toolsWith('isAlwaysVisible')
export const anchorUnlimitedList = toolsWith('canBeClosed')
export const webchart_needDragMsg_in_yaxis_tools = toolsWith('tagsPrice')
export const webchart_needDragMsg_in_xaxis_tools = toolsWith('tagsTime')
export const webchart_intersect_allPanel_tools = toolsWith('tagsTime')
export const tickDisabledTools = toolsWith('isBarredFromTicks')

export const getDrawObjTotalPointNum = (toolType: number): number => factsOf({ type: toolType }).points ?? 1

export const isBrushStroke = (drawing: { readonly type: number }): boolean => factsOf(drawing).isStroke ?? false
