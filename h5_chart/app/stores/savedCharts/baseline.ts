/**
 * Keeps the content that the current chart had when it was opened or last saved. Whatever differs from this baseline
 * was changed by the user. So no other module has to report what was changed, and undo needs no special handling.
 */
import {
  isSameObject,
  savedCopy,
  viewFields,
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetPanelSyncInfo,
  webChart_ToolType,
  withCurrentTheme,
  withoutPreview,
} from '../../../webchart/engine'
import type { SyncRecord } from '../../records'
import { objectsByName, pickSymbolFields, settingKey } from './changeTimes'

export type ChartContent = Pick<SyncRecord, 'name' | 'panelInfo' | 'drawList'>

export function useBaseline(getPanelName: () => string | undefined) {
  let baseline: ChartContent | undefined

  /**
   * Reads the content of the current chart. Only changed objects are copied, because a chart may have a thousand
   * drawings. All others keep their records from the baseline.
   */
  function readCurrentContent(): ChartContent | undefined {
    const name = getPanelName()
    const panelInfo = name && webChart_GetPanelSyncInfo(name)
    if (!panelInfo) return undefined
    const baselineObjects = baseline ? objectsByName(baseline) : new Map()
    const drawList = webChart_GetAllDrawIndexFromPanel(name)
      .filter(({ type }) => type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM)
      .map((obj) => {
        const baselineObj = baselineObjects.get(obj.name)
        return baselineObj && isSameObject(baselineObj, withoutPreview(obj)) ? baselineObj : savedCopy(obj)
      })
    return { name, panelInfo, drawList }
  }

  return {
    readCurrentContent,
    /**
     * Makes the current content the baseline, so that only later changes count as the user's. Call after
     * another chart was opened.
     */
    reset(): void {
      baseline = undefined
      baseline = readCurrentContent()
    },
    /** Removes the baseline. Until the next one, nothing counts as changed. */
    clear(): void {
      baseline = undefined
    },
    set(content: ChartContent): void {
      baseline = content
    },
    /**
     * Updates only the symbol in the baseline, so that the new symbol doesn't count as the user's change. Call when the
     * page has changed the symbol itself.
     */
    updateSymbol(): void {
      const content = readCurrentContent()
      if (baseline && content) Object.assign(baseline.panelInfo, pickSymbolFields(content))
    },
    /** Returns the keys of all drawings, indicators and settings that differ from the baseline. */
    changedKeys: (content: ChartContent): string[] =>
      baseline ? [...changedObjectNames(baseline, content), ...changedFields(baseline, content).map(settingKey)] : [],
  }
}

function changedObjectNames(previous: ChartContent, current: ChartContent): string[] {
  const [previousObjects, currentObjects] = [objectsByName(previous), objectsByName(current)]
  const deletedNames = [...previousObjects.keys()].filter((name) => !currentObjects.has(name))
  return [
    ...deletedNames,
    ...[...currentObjects].flatMap(([name, obj]) => (previousObjects.get(name) === obj ? [] : [name])),
  ]
}

/** Fields that aren't compared: each device has its own view, and the symbol is compared by its id. */
const ignoredFields: readonly string[] = [...viewFields, 'stock']

function changedFields(previous: ChartContent, current: ChartContent): string[] {
  // Ignores theme colours and dark mode, because the page changes them, not the user.
  const [previousSettings, currentSettings] = [previous, current].map(
    ({ panelInfo }): Record<string, unknown> => withCurrentTheme(panelInfo),
  )
  const isSameValue = (field: string) =>
    JSON.stringify(previousSettings[field]) === JSON.stringify(currentSettings[field])
  const fields = Object.keys({ ...previousSettings, ...currentSettings }).filter(
    (field) => !ignoredFields.includes(field) && !isSameValue(field),
  )
  if (previous.panelInfo.stock?.symbolId === current.panelInfo.stock?.symbolId) return fields
  // A new symbol also resets the price adjustment, so the adjustment doesn't count as a separate change.
  return ['stock', ...fields.filter((field) => field !== 'adjustment')]
}
