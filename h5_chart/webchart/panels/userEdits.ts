/**
 * Changes charts and their objects for the user. Screens must make their changes with these functions: they update
 * dependent data, add an undo step, repaint the chart, and report the change, so that the page saves it.
 *
 * `addIndicator.ts`, `copyDrawing.ts` and `deletion.ts` do the same when they add or delete objects.
 */
import { reportChangeSoon } from '../history/changeHook'
import { type Difference, removedNames } from '../history/entries'
import { _h_filterDifferentValue, _h_isSameObj, HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { _webchart_obj_copy } from '../objects/drawObj'
import { beginPreview, undoableState, withoutPreview } from '../objects/transientState'
import { reset_draw_top_left_hocl_text } from '../render/crosshair'
import { engine } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { page } from '../vocabulary/page'
import { isIndexType } from '../vocabulary/toolTypes'
import { assignObjectFields, assignPanelFields, type Fields, settingsOf } from './assignFields'
import { requirePanel } from './changes'
import { deleteUserObjects } from './deletion'
import type { PanelStyle } from './panelParam'
import { webChart_InitDraw } from './restoreObjects'
import { webChart_GetPanelStyle } from './storedPanel'
import { deleteObjects } from './undoObjects'
import { applySavedStyle } from './undoPanelOptions'

/**
 * Identifies an undo step. Changes with the same key become one step, for example all changes of one drag or of one
 * open sheet.
 */
type StepKey = object

const stepChanges = new WeakMap<StepKey, Difference>()

/**
 * Adds a change to the undo step with the same key, reports the change, and returns true. If the changes of the step
 * now cancel each other out, removes the step.
 *
 * Returns false if there is no such step, if it was undone, or if one of its fields has been changed in another way
 * since.
 */
function mergeIntoUndoStep(panelName: string, stepKey: StepKey | undefined, { from, to }: Difference): boolean {
  const step = stepKey && stepChanges.get(stepKey)
  if (!step || !webchart_history_center.isApplied(panelName, step)) return false
  for (const [field, currentValue] of Object.entries(from)) {
    const wasChangedSince = field in step.to && !_h_isSameObj(currentValue, step.to[field])
    if (wasChangedSince) return false
  }

  for (const [field, value] of Object.entries(from)) {
    // Undo returns to the value before the first change.
    if (!(field in step.from)) step.from[field] = value
  }
  Object.assign(step.to, to)
  const isReverted = Object.keys(step.to).every((field) => _h_isSameObj(step.from[field], step.to[field]))
  if (isReverted) webchart_history_center.removeEntry(panelName, step)
  reportChangeSoon()
  return true
}

/**
 * Compares `values` with the fields of a record. Unlike `_h_filterDifferentValue`, includes fields that the record
 * lacks, because it may come from an older release.
 */
function findChanges(record: object, values: Fields): Difference | undefined {
  const changes: Difference = _h_filterDifferentValue(record, values) ?? { from: {}, to: {} }
  for (const [field, value] of Object.entries(values)) {
    const isAdded = value !== undefined && Reflect.get(record, field) === undefined
    if (!isAdded) continue
    changes.from[field] = undefined
    changes.to[field] = _webchart_obj_copy(value, true)
  }
  return Object.keys(changes.to).length > 0 ? changes : undefined
}

/**
 * Changes fields of a main panel, such as its switches, its colours and its bar display. Does nothing without a panel.
 * With `stepKey` false, the change isn't recorded for undo.
 */
export function changePanel(
  panel: _PanelParam | undefined,
  values: Partial<_PanelParam>,
  stepKey?: StepKey | false,
): void {
  const changes = panel && findChanges(withoutPreview(panel), values)
  if (!changes) return
  assignPanelFields(panel, changes.to)
  engine.need_refresh = true

  if (stepKey === false) {
    reportChangeSoon()
    return
  }
  const isMerged = mergeIntoUndoStep(panel.name, stepKey, changes)
  if (!isMerged) addPanelStep(panel, changes, stepKey)
}

/** Adds an undo step for changed fields of a panel. */
function addPanelStep(panel: _PanelParam, changes: Difference, stepKey: StepKey | undefined): void {
  const fields = Object.keys(changes.to)
  const isNewBarDisplay = fields.length === 1 && fields[0] === 'k_line_type'
  if (isNewBarDisplay) {
    addBarDisplayStep(panel, changes)
    return
  }
  const areAllSwitches = Object.values(changes.to).every((value) => typeof value === 'boolean')
  const type = areAllSwitches ? HISTORY_EVENTS.K_LINE_OPTION_CHANGE : HISTORY_EVENTS.CHANGE_THEME_SETTING
  webchart_history_center.set(panel.name, undefined, type, changes)
  if (stepKey) stepChanges.set(stepKey, changes)
}

function addBarDisplayStep({ name, _volume_foot_option: footprint }: _PanelParam, { from, to }: Difference): void {
  const displayChange = { from: Number(from.k_line_type), to: Number(to.k_line_type), footprint }
  webchart_history_center.set(name, undefined, HISTORY_EVENTS.CHANGE_LINE_STYLE, displayChange)
}

/** Changes the style, the settings or the points of an object, and the periods on which it is visible. */
export function changeObject(obj: DrawObj, { periodList, ...values }: Fields, stepKey?: StepKey): void {
  const savedObj = withoutPreview(obj)
  const changes = findChanges(comparableFields(savedObj, values), values)
  const periodChanges = _h_filterDifferentValue(savedObj.periodList, periodList as object)
  const panelName = obj.draw_where || obj.belong
  const hasChanges = changes || periodChanges
  if (!panelName || !hasChanges) return

  assignObjectFields(obj, changes?.to, periodChanges?.to)
  engine.need_refresh = true
  // The legend shows the colours of the indicator's lines.
  if (isIndexType(obj)) reset_draw_top_left_hocl_text()

  // A step with changed periods is never merged.
  const isMerged = changes && !periodChanges && mergeIntoUndoStep(panelName, stepKey, changes)
  if (isMerged) return
  webchart_history_center.set(panelName, obj.name, HISTORY_EVENTS.CHANGE, changes, periodChanges)
  // Later changes with the same key can be merged into this step.
  if (stepKey && changes && !periodChanges) stepChanges.set(stepKey, changes)
}

/** Returns the current fields of an object, for a comparison with new `values`. */
function comparableFields(obj: DrawObj, values: Fields): Fields {
  // Without the pixels of the points, which the new points don't have.
  if ('points' in values) return undoableState(obj)
  return settingsOf(obj)
}

/**
 * Replaces the style and the objects of a chart, for example by those of a template. Drawings of other symbols stay on
 * the main panel. When redo adds the objects again, they keep their names, so that later undo steps find them.
 */
export function replaceChartContent(panel: _PanelParam, objects: readonly DrawObj[], style: Partial<PanelStyle>): void {
  const { name, stock, _volume_foot_option } = panel
  const panelOptionDiff = _h_filterDifferentValue(webChart_GetPanelStyle(name), style)
  // The footprint settings aren't part of the style, but undo has to restore them.
  if (panelOptionDiff && _volume_foot_option) Object.assign(panelOptionDiff.from, { _volume_foot_option })

  // The undo step below contains the deleted objects, and `set` reports the change.
  const deletion = { symbolId: stock?.symbolId, isUndoable: false, isReported: false }
  const removeAllRecord = deleteUserObjects(name, deletion)
  const addNewContent = () => {
    // For redo: undo has restored the deleted objects.
    deleteObjects(removedNames(removeAllRecord))
    applySavedStyle(requirePanel(name), style)
    webChart_InitDraw(objects, name, true)
    page.webChart_create_boundaryLine?.()
  }
  const templateObjects = objects.map((obj) => obj.name)
  const changes = { removeAllRecord, templateObjects, fn: addNewContent, fnData: [], panelOptionDiff }
  webchart_history_center.set(name, undefined, HISTORY_EVENTS.USE_CHART_TEMP, changes)
  addNewContent()
}

/**
 * Shows settings of an open sheet on the chart before they are saved. Until `endPreview` is called, saved charts and
 * undo contain the fields that `getSavedFields` returns.
 */
export function previewFields(record: _PanelParam | DrawObj, values: Fields, getSavedFields: () => Fields): void {
  beginPreview(record, getSavedFields)
  // Only panels have a `panel_type`.
  if ('panel_type' in record) Object.assign(record, values)
  else {
    // The periods are stored in the object itself, and its settings may be in a record of their own.
    const { periodList, ...settings } = values
    assignObjectFields(record, settings, periodList as Fields)
  }
  engine.need_refresh = true
}
