/**
 * Functions for all chart and candlestick patterns: settings, the newest swings, and the message about a new pattern.
 */
import { getValueFromIndexObjByString } from '../../objects/indicatorOptions'
import { indexDataMap } from '../../state/engine'
import { webChart_GetPanelParamByName } from '../../state/lookups'
import type { DrawObj } from '../../state/records'
import { type IndexNewDataType, indexNewDataType } from '../../vocabulary/enumerations'
import { webChart_IndexOptions } from '../../vocabulary/indexOptions'
import { page } from '../../vocabulary/page'
import { webchart_getChartLangStr } from '../../vocabulary/symbolTexts'
import { updateZigZag, type ZigZagPoint } from './zigzag'

interface PatternSettings {
  /** 0 detects the most patterns, 2 only the clearest ones. */
  readonly quality: number
  readonly checkHistory: boolean
  /** Type codes of the patterns to detect. */
  readonly formType: readonly number[]
}

/**
 * Returns the settings of a pattern indicator. Missing and invalid settings, which saved charts may have,
 * get their default values.
 */
export function patternSettings(obj: DrawObj): PatternSettings {
  const settings = getValueFromIndexObjByString(obj)
  const quality = String(settings.quality)
  const patternTypes = Array.isArray(settings.formType) ? settings.formType : defaultPatternTypes(obj.type)
  return {
    quality: ['0', '1', '2'].includes(quality) ? Number(quality) : 1,
    checkHistory: !['false', '0'].includes(String(settings.checkHistory)),
    formType: patternTypes.map(Number),
  }
}

function defaultPatternTypes(indicatorType: number): unknown[] {
  const { formType } = getValueFromIndexObjByString({ strandOption: webChart_IndexOptions[indicatorType] })
  // The indicator of a single pattern has no list of patterns. It detects the pattern of its own type.
  return Array.isArray(formType) ? formType : [indicatorType]
}

/**
 * Updates the swings of a chart pattern after the newest bar has changed or a new bar has been added. Returns the
 * swings in which patterns must be searched as `list`. `forbid` is true if no search is needed, because there is no new
 * swing.
 */
export function webchart_commonGetNewPointCalcList(
  indexObj: DrawObj,
  changeType: IndexNewDataType,
): { forbid: boolean; list: ZigZagPoint[] } {
  // Both lists begin with the newest swing. They differ in length, and have separate copies of the swings.
  const { calcZigPointList, rangeZigPointList, end = 0 } = indexDataMap[indexObj.name]
  const previous: ZigZagPoint | undefined = calcZigPointList[0]
  if (changeType === indexNewDataType.ADD) {
    // The new bar has index 0, so the indexes of all others increase.
    for (const point of [...calcZigPointList, ...rangeZigPointList]) point.x = Number(point.x) + 1
  }

  const maxSwings = Math.max(calcZigPointList.length, rangeZigPointList.length)
  const updatedSwings = updateZigZag(indexObj, end, maxSwings)
  if (updatedSwings.length === 0) return { forbid: true, list: [] }
  replaceSwings(calcZigPointList, updatedSwings)
  replaceSwings(rangeZigPointList, updatedSwings)

  if (!previous) return { forbid: false, list: rangeZigPointList }

  const [newest] = updatedSwings
  // `s` is the start time of the swing's bar. Patterns that end with an older swing were searched before.
  const isPreviousRemoved = Number(newest.s) < Number(previous.s)
  if (isPreviousRemoved) return { forbid: true, list: [] }
  const isUnchanged = newest.s === previous.s && newest.value === previous.value
  return { forbid: isUnchanged, list: rangeZigPointList }
}

/**
 * Replaces the swings in a list by the same number of newer ones. Copies them, because the indexes in each list are
 * increased with every new bar.
 */
function replaceSwings(list: ZigZagPoint[], updatedSwings: readonly ZigZagPoint[]): void {
  const swings = updatedSwings.slice(0, list.length).map((point) => ({ ...point }))
  list.splice(0, list.length, ...swings)
}

/** Shows the user a message that a pattern has been found. */
export function webchart_commonNewCreateChartIndexDialog(obj: Pick<DrawObj, 'belong' | 'strandOption'>): void {
  const panel = webChart_GetPanelParamByName(obj.belong)
  const chartTitle = `${panel?.stock?.name}, ${panel?.period}`
  const { label, name } = obj.strandOption
  const patternName = label ? webchart_getChartLangStr(label) : name
  page.showToast?.(webchart_getChartLangStr('show_newChartIndex_dialog', { x: chartTitle, y: patternName }))
}
