/** What all patterns share: how strictly and where they are sought, their newest swings, and the notice of a new one. */
import { getValueFromIndexObjByString } from '../../objects/indicatorOptions'
import { indexDataMap } from '../../state/engine'
import { webChart_GetPanelParamByName } from '../../state/lookups'
import type { DrawObj } from '../../state/records'
import { type IndexNewDataType, indexNewDataType } from '../../vocabulary/enumerations'
import { webChart_IndexOptions } from '../../vocabulary/indexOptions'
import { page } from '../../vocabulary/page'
import { webchart_getChartLangStr } from '../../vocabulary/symbolTexts'
import { renewZigZag, type ZigZagPoint } from './zigzag'

interface PatternSettings {
  /** 0 takes the most patterns, 2 only the clearest. */
  readonly quality: number
  readonly checkHistory: boolean
  /** The kinds that are sought. */
  readonly formType: readonly number[]
}

/** A saved chart may have lost a setting, or hold what nobody can choose: then the usual one counts. */
export function patternSettings(obj: DrawObj): PatternSettings {
  const { quality, checkHistory, formType } = getValueFromIndexObjByString(obj)
  const usual = getValueFromIndexObjByString({ strandOption: webChart_IndexOptions[obj.type] }).formType
  const chosen = [formType, usual].find(Array.isArray) ?? [obj.type]
  return {
    quality: [0, 1, 2].find((grade) => String(grade) === String(quality)) ?? 1,
    checkHistory: !['false', '0'].includes(String(checkHistory)),
    formType: chosen.map(Number),
  }
}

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
  const [before] = known
  const renewed = renewZigZag(indexObj, data.end ?? 0, Math.max(known.length, range.length))
  if (renewed.length === 0) return { forbid: true, list: [] }
  // Each list moves its own records with every new bar.
  for (const list of [known, range]) {
    list.splice(0, list.length, ...renewed.slice(0, list.length).map((point) => ({ ...point })))
  }
  const [newest] = renewed
  // With a swing undone, what is left has been searched before.
  if (Number(newest.s) < Number(before?.s)) return { forbid: true, list: [] }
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
