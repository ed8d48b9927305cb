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
  const defaultSettings = getValueFromIndexObjByString({ strandOption: webChart_IndexOptions[obj.type] })
  // The indicator of a single pattern has no such list. It detects the pattern of its own type.
  const patternTypes = [settings.formType, defaultSettings.formType].find(Array.isArray) ?? [obj.type]
  return {
    quality: [0, 1, 2].find((grade) => String(grade) === String(settings.quality)) ?? 1,
    checkHistory: !['false', '0'].includes(String(settings.checkHistory)),
    formType: patternTypes.map(Number),
  }
}

/**
 * Updates the swings of a chart pattern after the newest bar has changed or a new bar has been added. Changes two lists
 * in place: `calcZigPointList`, which shows whether the newest swing has moved, and `rangeZigPointList`, in which
 * patterns are searched. `forbid` is true if there is nothing new to search.
 */
export function webchart_commonGetNewPointCalcList(
  indexObj: DrawObj,
  changeType: IndexNewDataType,
): { forbid: boolean; list: ZigZagPoint[] } {
  const data = indexDataMap[indexObj.name]
  const newestSwings: ZigZagPoint[] = data.calcZigPointList
  const searchedSwings: ZigZagPoint[] = data.rangeZigPointList
  const previous = newestSwings[0]
  if (changeType === indexNewDataType.ADD) {
    // The new bar has index 0, so all others move by one. The lists have separate copies of the points.
    for (const point of [...newestSwings, ...searchedSwings]) point.x = Number(point.x) + 1
  }

  const swingCount = Math.max(newestSwings.length, searchedSwings.length)
  const updatedSwings = updateZigZag(indexObj, data.end ?? 0, swingCount)
  if (updatedSwings.length === 0) return { forbid: true, list: [] }
  replaceSwings(newestSwings, updatedSwings)
  replaceSwings(searchedSwings, updatedSwings)

  const newest = updatedSwings[0]
  // Compares the start times of the bars. False if there was no swing before.
  const isNewestSwingRemoved = Number(newest.s) < Number(previous?.s)
  if (isNewestSwingRemoved) return { forbid: true, list: [] }
  const isUnchanged = newest.s === previous?.s && newest.value === previous?.value
  return { forbid: isUnchanged, list: searchedSwings }
}

/**
 * Replaces the swings in a list, which never gets longer. Copies them, because the indexes in each list are increased
 * with every new bar.
 */
function replaceSwings(list: ZigZagPoint[], updatedSwings: readonly ZigZagPoint[]): void {
  const swings = updatedSwings.slice(0, list.length).map((point) => ({ ...point }))
  list.splice(0, list.length, ...swings)
}

/** Shows the user a message that a pattern has been found. */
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
