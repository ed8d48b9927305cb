/**
 * Merges provisional charts into the user's own charts.
 *
 * In full screen, a symbol has one chart. A guest or an offline user may create a second one, because the page hasn't
 * loaded the user's own charts yet: this second chart is provisional. When the user's own chart for the symbol has been
 * loaded, the items of the provisional chart are moved there, as if the user had just drawn them. A provisional chart
 * that other devices may already have stays separate.
 */
import { type DrawObj, isIndexType, isSameObject } from '../../../webchart/engine'
import type { SyncRecord } from '../../records'
import {
  autoSymbolKey,
  changeTimesOf,
  isSettingKey,
  itemKeyOf,
  nextVersion,
  objectsByName,
  pickSymbolFields,
  settingFieldsOf,
  sharingKey,
  symbolIdOf,
  symbolKey,
} from './changeTimes'
import { drawnSymbols, findSymbolChart } from './chartSymbols'

/**
 * Returns the symbol for which a provisional chart was created. Returns undefined if the chart isn't provisional, or
 * doesn't belong to that symbol any more.
 */
function provisionalSymbolOf(record: SyncRecord): string | undefined {
  const { begunFor } = record
  return findSymbolChart(begunFor, [record]) && begunFor
}

/**
 * Returns the symbols to which a chart belongs: those with drawings. A chart without drawings belongs to the symbol
 * that it showed when it was saved.
 */
function mainSymbolIdsOf(record: SyncRecord): readonly (string | undefined)[] {
  const drawnSymbolIds = [...drawnSymbols(record).keys()]
  return drawnSymbolIds.length > 0 ? drawnSymbolIds : [symbolIdOf(record)]
}

/**
 * Returns the list of charts after the user has changed one of them. If the changed chart now belongs to another
 * symbol, provisional charts for that symbol stay separate from now on. Otherwise, they would be merged into the
 * changed chart, although they were created before it belonged to the symbol.
 */
export function replaceChart(charts: readonly SyncRecord[], previous: SyncRecord | undefined, current: SyncRecord) {
  const previousSymbolIds = previous ? mainSymbolIdsOf(previous) : [current.begunFor]
  const addedSymbolIds = mainSymbolIdsOf(current).filter((symbolId) => !previousSymbolIds.includes(symbolId))
  const otherCharts = charts.filter((record) => record !== previous)
  const stopsBeingProvisional = ({ begunFor }: SyncRecord) =>
    begunFor !== undefined && addedSymbolIds.includes(begunFor)
  return [
    current,
    ...otherCharts.map((chart) => (stopsBeingProvisional(chart) ? { ...chart, begunFor: undefined } : chart)),
  ]
}

/**
 * Returns the keys of all items that are on a chart, or were changed or deleted there. The chart's own name is included
 * so that `findMergeTarget` also finds the target of a chart without drawings.
 */
const allItemKeysOf = (record: SyncRecord) =>
  new Set([record.name, ...objectsByName(record).keys(), ...changeTimesOf(record).itemTimes.keys()])

/**
 * Finds the chart into which `mergedChart` was merged: the one that has, or had, a drawing or an indicator of
 * `mergedChart`. If `mergedChart` had none, the merge has left its name among the item keys of that chart.
 */
export function findMergeTarget(mergedChart: SyncRecord, charts: readonly SyncRecord[]): SyncRecord | undefined {
  const itemKeys = allItemKeysOf(mergedChart)
  return charts.find((chart) => [...allItemKeysOf(chart)].some((key) => !isSettingKey(key) && itemKeys.has(key)))
}

/**
 * Moves objects to a main panel with another name. Objects refer to their panels by name. The names of sub-panels stay.
 */
export function moveToMainPanel(
  drawList: readonly DrawObj[],
  panelName: string,
  previousPanelName: string | undefined,
): DrawObj[] {
  return renamePanels(drawList, new Map([[previousPanelName, panelName]])).map((obj) => ({
    ...obj,
    belong: obj.belong ?? panelName,
  }))
}

const renamePanels = (drawList: readonly DrawObj[], newNames: ReadonlyMap<string | undefined, string>): DrawObj[] =>
  drawList.map((obj) => ({
    ...obj,
    belong: newNames.get(obj.belong) ?? obj.belong,
    draw_where: newNames.get(obj.draw_where) ?? obj.draw_where,
    y_control: newNames.get(obj.y_control) ?? obj.y_control,
  }))

/**
 * Removes indicators that `targetChart` already has with the same settings, and moves drawings on them to the
 * panels of `targetChart`.
 */
function withoutDuplicateIndicators(drawList: readonly DrawObj[], targetChart: SyncRecord): DrawObj[] {
  const targetObjects = objectsByName(targetChart)
  const targetIndicators = [...targetObjects.values()].filter(isIndexType)
  const matchedPanels = new Map<string | undefined, string>([[targetChart.name, targetChart.name]])
  /**
   * Whether a panel of the objects in `drawList` can correspond to a panel of `targetChart`. The two charts name their
   * sub-panels differently, so a sub-panel can correspond to any other until one of its indicators has been matched.
   */
  const canMatchPanel = (panelName: string, targetPanelName: string) =>
    (matchedPanels.get(panelName) ?? targetPanelName) === targetPanelName &&
    (targetPanelName !== targetChart.name || panelName === targetPanelName)
  const duplicates = new Set<DrawObj>()
  for (const obj of drawList) {
    if (!isIndexType(obj) || targetObjects.has(obj.name)) continue
    const match = targetIndicators.find((indicator) => {
      const { name, draw_where, y_control } = indicator
      const isOnSamePanels = canMatchPanel(obj.draw_where, draw_where) && canMatchPanel(obj.y_control, y_control)
      return isOnSamePanels && isSameObject({ ...obj, name, draw_where, y_control }, indicator)
    })
    if (!match) continue
    duplicates.add(obj)
    matchedPanels.set(obj.draw_where, match.draw_where).set(obj.y_control, match.y_control)
  }
  return renamePanels(
    drawList.filter((obj) => !duplicates.has(obj)),
    matchedPanels,
  )
}

/**
 * Merges a provisional chart into the user's own chart (`target`). If `itemKeys` is passed, only these items are
 * merged, with the indicators that they need.
 */
export function mergeProvisional(
  target: SyncRecord,
  provisional: SyncRecord,
  itemKeys: Iterable<string> = allItemKeysOf(provisional),
): SyncRecord {
  const objects = [...objectsByName(provisional).values()]
  const movedKeys = new Set([...itemKeys].map(itemKeyOf))
  for (const key of [sharingKey, symbolKey, autoSymbolKey]) movedKeys.delete(key)
  // A drawing on a sub-panel needs the indicator of that sub-panel.
  const subPanels = new Set(objects.flatMap(({ name, belong }) => (movedKeys.has(name) ? belong : [])))
  subPanels.delete(provisional.name)
  for (const { name, draw_where } of objects) if (subPanels.has(draw_where)) movedKeys.add(name)
  const keptObjects = [...objectsByName(target).values()].filter(({ name }) => !movedKeys.has(name))
  const movedObjects = objects.filter(({ name }) => movedKeys.has(name))
  const drawList = [
    ...keptObjects,
    ...withoutDuplicateIndicators(moveToMainPanel(movedObjects, target.name, provisional.name), target),
  ]
  // The target takes over the symbol of the provisional chart only if the provisional chart was created for this
  // symbol. Otherwise, the user has only viewed the symbol there, and the target keeps its own.
  const switchesSymbol =
    symbolIdOf(provisional) === provisionalSymbolOf(provisional) && symbolIdOf(target) !== symbolIdOf(provisional)
  const panelInfo = { ...target.panelInfo, ...(switchesSymbol && pickSymbolFields(provisional)) }
  for (const field of [...movedKeys].flatMap(settingFieldsOf)) {
    if (field in provisional.panelInfo) Object.assign(panelInfo, { [field]: Reflect.get(provisional.panelInfo, field) })
    else Reflect.deleteProperty(panelInfo, field)
  }
  return nextVersion(target, { panelInfo, drawList }, [...movedKeys])
}

interface ChartStatus {
  /** Whether the server has a chart, or other devices may know it. */
  mayBeOnServer(record: SyncRecord): boolean
  /** Whether the user has just deleted a chart. */
  isBeingDeleted(record: SyncRecord): boolean
  /** Returns the saved chart that full screen opens for a symbol, if any. */
  fullScreenChartFor(symbolId: string, charts: readonly SyncRecord[]): SyncRecord | undefined
}

/**
 * Merges each provisional chart into the user's own chart for the same symbol, if there is one. Returns the same
 * list if nothing was merged.
 */
export function mergeAllProvisionalCharts(
  charts: readonly SyncRecord[],
  { mayBeOnServer, isBeingDeleted, fullScreenChartFor }: ChartStatus,
) {
  let mergedCharts = charts
  for (const provisional of charts) {
    const symbolId = provisionalSymbolOf(provisional)
    if (!symbolId || mayBeOnServer(provisional) || isBeingDeleted(provisional)) continue
    const wasOnlyViewed = (record: SyncRecord) =>
      symbolIdOf(record) === symbolId && !mainSymbolIdsOf(record).includes(symbolId)
    const target = fullScreenChartFor(
      symbolId,
      mergedCharts.filter((record) => mayBeOnServer(record) && !isBeingDeleted(record) && !wasOnlyViewed(record)),
    )
    // Skips charts with a public link: private drawings must not get onto a public chart, and a shared provisional
    // chart must keep its own link.
    if (!target || target.share || provisional.share) continue
    mergedCharts = [
      mergeProvisional(target, provisional),
      ...mergedCharts.filter((record) => record !== provisional && record !== target),
    ]
  }
  return mergedCharts
}
