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
  const settingsRecord = (): object => (isIndicator ? editedObj.strandOption : editedObj)
  const copySettings = () => {
    const settings = isIndicator ? copy(settingsRecord()) : undoableState(editedObj)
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
    const changes = _h_filterDifferentValue(previewedSettings, toRaw(settings))?.to ?? {}
    previewFields(editedObj, changes, getSavedFields)
    Object.assign(previewedSettings, changes)
    for (const name of Object.keys(changes)) editedNames.add(name)
  }
  /**
   * Copies changes from the chart into the sheet, for example after the user has dragged the drawing, or after an undo.
   * `cancel` doesn't revert these changes.
   */
  function updateSheetFromChart(): void {
    if (isFinished) return
    const currentObj = _drawObjArray.find(({ name }) => name === initialObj.name)
    if (!currentObj) {
      close()
      return
    }
    // A change on another device replaces the object with a new record, which lacks the preview. So the
    // preview is repeated below.
    const isReplaced = currentObj !== editedObj
    editedObj = currentObj
    const currentSettings = copySettings()
    const changes = _h_filterDifferentValue(isReplaced ? original.settings : previewedSettings, currentSettings)?.to
    const periodChanges = _h_filterDifferentValue(
      isReplaced ? original.periodList : toRaw(periodList),
      editedObj.periodList,
    )?.to
    if (isReplaced) Object.assign(previewedSettings, currentSettings)
    if (periodChanges) for (const list of [original.periodList, periodList]) Object.assign(list, copy(periodChanges))
    for (const record of [previewedSettings, original.settings]) Object.assign(record, copy(changes))
    isPreviewEnabled = false
    Object.assign(settings, changes)
    isPreviewEnabled = true
    if (!isReplaced) return
    previewSettings()
    previewFields(editedObj, { periodList: toRaw(periodList) }, getSavedFields)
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

  return {
    settings,
    periodList,

    save() {
      const currentSettings = copySettings()
      const hasChanged = [...editedNames].some((name) =>
        _h_filterDifferentValue(original.settings, currentSettings, [name]),
      )
      // The object may have been deleted while the sheet was open.
      if (_drawObjArray.includes(editedObj))
        changeObject(editedObj, { ...(hasChanged && currentSettings), periodList: editedObj.periodList })
      finishEdit()
      if (isIndicator) Object.assign(webChart_IndexOptions[editedObj.type], copy(settingsRecord()))
      else webChart_modifyDrawToolOption(editedObj.type, editedObj)
      close()
    },

    cancel() {
      if (isFinished) return
      // Also revert the fields that the drawing has derived from its previewed settings.
      Object.assign(previewedSettings, copySettings())
      isPreviewEnabled = false
      Object.assign(settings, copy(original.settings))
      isPreviewEnabled = true
      previewSettings()
      Object.assign(periodList, copy(original.periodList))
      finishEdit()
    },
  }
}
