/**
 * Edits a drawing or an indicator in a sheet. The sheet gets a reactive copy of the settings, so the engine's record
 * itself isn't reactive. Each change is shown on the chart at once, as a preview. The settings of a drawing are its own
 * fields, those of an indicator are in `strandOption`.
 */
import { reactive, toRaw, watch } from 'vue'
import {
  _drawObjArray,
  _h_filterDifferentValue,
  _webchart_obj_copy,
  changeObject,
  type DrawObj,
  endPreview,
  isIndexType,
  previewFields,
  undoableState,
  webChart_IndexOptions,
  webChart_modifyDrawToolOption,
} from '../../webchart/engine'
import { useChartStore } from '../stores/chart'

const copy = <Value>(value: Value): Value => _webchart_obj_copy(value, true)
/** Returns copies of the fields of `current` that differ from those of `previous`. */
const changedFields = (previous: object, current: object) => _h_filterDifferentValue(previous, current)?.to ?? {}

interface ObjectEdit<Settings extends object> {
  /** The settings that the sheet's fields show and change. */
  readonly settings: Settings
  /** The periods on which the object is visible. */
  readonly periodList: DrawObj['periodList']
  /** Saves the changes as one undo step, makes them the defaults for new objects of this type, and closes the sheet. */
  save(): void
  /** Reverts the changes of the sheet, unless they have been saved. Call whenever the sheet closes. */
  cancel(): void
}

/**
 * Starts the editing of an object in a sheet. `close` must close the sheet. It is also called if the object is deleted
 * while the sheet is open, for example by an undo or on another device.
 */
export function useObjectEdit<Settings extends object>(initialObj: DrawObj, close: () => void): ObjectEdit<Settings> {
  const chart = useChartStore()
  let editedObj = initialObj
  const isIndicator = isIndexType(editedObj)
  /** Returns a copy of the settings that the object now has on the chart. */
  const copySettings = () => {
    const settings: object = isIndicator ? copy(editedObj.strandOption) : undoableState(editedObj)
    // `periodList` is edited separately.
    Reflect.deleteProperty(settings, 'periodList')
    return settings as Settings
  }
  /** The settings without the changes that the user makes in the sheet. `cancel` restores them. */
  const original = { settings: copySettings(), periodList: copy(editedObj.periodList) }
  const getSavedFields = () => ({
    ...(isIndicator ? { strandOption: original.settings } : original.settings),
    periodList: original.periodList,
  })
  /**
   * The settings at the last preview, when those of the sheet and of the object were the same. A comparison with them
   * shows what has changed since.
   */
  const previewedSettings = copySettings()
  const settings = reactive(copy(original.settings)) as Settings
  const periodList = reactive(copy(original.periodList))

  /**
   * The names of the settings that the user has changed in the sheet. Only these create an undo step, because new bars
   * and paints also change an object.
   */
  const editedNames = new Set<string>()

  /**
   * Whether the changes have been saved or reverted. Later changes are ignored, because the user can still touch
   * the sheet while it closes.
   */
  let isFinished = false
  function finishEdit(): void {
    isFinished = true
    endPreview(editedObj)
  }

  /** False while several settings are being replaced, so that the chart doesn't show only a part of them. */
  let isPreviewEnabled = true
  function previewSettings(): void {
    if (isFinished || !isPreviewEnabled) return
    const changes = changedFields(previewedSettings, toRaw(settings))
    previewFields(editedObj, changes, getSavedFields)
    Object.assign(previewedSettings, changes)
    for (const name of Object.keys(changes)) editedNames.add(name)
  }
  /**
   * Copies changes from the chart into the sheet. `cancel` doesn't revert them, because they are also copied into
   * `original`. The parameters are the settings and the periods that the object had before these changes.
   */
  function copyChangesFromChart(previousSettings: object, previousPeriods: object): void {
    const changes = changedFields(previousSettings, copySettings())
    const periodChanges = changedFields(previousPeriods, editedObj.periodList)
    Object.assign(original.periodList, copy(periodChanges))
    Object.assign(periodList, periodChanges)

    Object.assign(original.settings, copy(changes))
    Object.assign(previewedSettings, copy(changes))
    // No preview is needed, because the chart already shows these changes.
    isPreviewEnabled = false
    Object.assign(settings, changes)
    isPreviewEnabled = true
  }
  /** Continues with a new record of the object. It has the changes of another device, but not those of the sheet. */
  function replaceEditedObj(newObj: DrawObj): void {
    editedObj = newObj
    // Nothing of the sheet has been previewed on the new record.
    Object.assign(previewedSettings, copySettings())
    copyChangesFromChart(original.settings, original.periodList)
    previewSettings()
    previewFields(editedObj, { periodList: toRaw(periodList) }, getSavedFields)
  }
  /** Runs after each change on the chart, for example when the user has dragged the drawing, or after an undo. */
  function updateSheetFromChart(): void {
    if (isFinished) return
    const currentObj = _drawObjArray.find(({ name }) => name === initialObj.name)
    if (!currentObj) close()
    else if (currentObj === editedObj) copyChangesFromChart(previewedSettings, toRaw(periodList))
    else replaceEditedObj(currentObj)
  }
  watch(() => chart.panelRevision, updateSheetFromChart)

  watch(settings, previewSettings, { deep: true, flush: 'sync' })
  watch(
    periodList,
    () => {
      if (isFinished) return
      previewFields(editedObj, { periodList: toRaw(periodList) }, getSavedFields)
      editedNames.add('periodList')
    },
    { deep: true, flush: 'sync' },
  )

  /** Adds an undo step if the user has changed anything. */
  function addUndoStep(): void {
    const currentSettings = copySettings()
    const changes = changedFields(original.settings, currentSettings)
    // New bars and paints also change settings. Such changes alone are not saved.
    const hasUserChanges = [...editedNames].some((name) => name in changes)
    const savedSettings = hasUserChanges ? currentSettings : {}
    changeObject(editedObj, { ...savedSettings, periodList: editedObj.periodList })
  }
  function saveAsDefaults(): void {
    if (isIndicator) Object.assign(webChart_IndexOptions[editedObj.type], copy(editedObj.strandOption))
    else webChart_modifyDrawToolOption(editedObj.type, editedObj)
  }

  return {
    settings,
    periodList,

    save() {
      const isDeleted = !_drawObjArray.includes(editedObj)
      if (!isDeleted) addUndoStep()
      finishEdit()
      saveAsDefaults()
      close()
    },

    cancel() {
      if (isFinished) return
      // Includes fields that the drawing has derived from the changes in the sheet.
      const revertedSettings = changedFields(copySettings(), original.settings)
      previewFields(editedObj, revertedSettings, getSavedFields)
      // The watcher of `periodList` also reverts the periods of the object.
      Object.assign(periodList, copy(original.periodList))
      finishEdit()
      // The sheet is still visible while it closes.
      Object.assign(settings, copy(original.settings))
    },
  }
}
