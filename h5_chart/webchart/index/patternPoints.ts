/** What chart patterns share on live bars: their newest swings, and the notice that a new pattern has been found. */
import { getElementsFrom } from '../bars/barStore'
import { indexDataMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { DrawObj } from '../state/records'
import { type IndexNewDataType, indexNewDataType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webchart_getChartLangStr } from '../vocabulary/symbolTexts'
import { calcZigZag, type ZigZagPoint } from './zigzag'

/**
 * Brings the swings of a pattern up to date: `calcZigPointList`, from which the newest swing is worked out, and
 * `rangeZigPointList`, in which patterns are sought. `forbid` says that no swing has moved.
 */
export function webchart_commonGetNewPointCalcList(
  indexObj: DrawObj,
  type: IndexNewDataType,
): { forbid: boolean; list: ZigZagPoint[] } {
  const data = indexDataMap[indexObj.name]
  const known: ZigZagPoint[] = data.calcZigPointList
  const range: ZigZagPoint[] = data.rangeZigPointList
  if (type === indexNewDataType.ADD) {
    for (const point of [...known, ...range]) point.x = Number(point.x) + 1
  }
  const end = known.at(-1)?.x || (data.end ?? 0)
  const points = calcZigZag(indexObj, getElementsFrom(indexObj.belong ?? '', 0, end), 0)
  const [newest, second] = points
  if (!newest || Number(newest.s) < Number(range[0]?.s)) return { forbid: true, list: [] }

  const before = known[0]
  const hasMoved =
    (second !== undefined && known[1]?.s === second.s) ||
    (known.length === 1 && points.length === 1) ||
    newest.s === range[0]?.s
  for (const list of [known, range]) {
    if (list.length === 0) continue
    if (hasMoved) list.shift()
    else list.pop()
    // Each list moves its own records with every new bar.
    list.unshift({ ...newest })
  }
  return { forbid: known[0]?.s === before?.s && known[0]?.value === before?.value, list: range }
}

/** Tells the trader that a pattern has been found. */
export function webchart_commonNewCreateChartIndexDialog({
  belong,
  strandOption: { label, name },
}: Pick<DrawObj, 'belong' | 'strandOption'>): void {
  const panel = webChart_GetPanelParamByName(belong)
  page.showToast?.(
    webchart_getChartLangStr('show_newChartIndex_dialog', {
      x: `${panel?.stock?.name}, ${panel?.period}`,
      y: label ? webchart_getChartLangStr(label) : name,
    }),
  )
}
