/**
 * Editing what lies on the chart. A screen gets a reactive copy of the object's settings; the chart follows every change at
 * once, and the engine's record stays plain. Drawings keep their settings as fields, indicators in `strandOption`.
 */
import { reactive, toRaw, watch } from 'vue'
import {
  _drawObjArray,
  _h_filterDifferentValue,
  _webchart_obj_copy,
  contentOf,
  type DrawObj,
  HISTORY_EVENTS,
  indexModules,
  isIndexType,
  noteChanged,
  reset_draw_top_left_hocl_text,
  webChart_CalcIndexData,
  webChart_GetPanelParamByName,
  webChart_IndexOptions,
  webChart_modifyDrawToolOption,
  webChart_refresh_now,
  webchart_history_center,
} from '../../webchart/engine'
import { useChartStore } from '../stores/chart'
import { onceAFrame } from './onceAFrame'

const copy = <Value>(value: Value): Value => _webchart_obj_copy(value, true)

interface ObjectEdit<Settings extends object> {
  /** Bound to the screen's fields. */
  readonly settings: Settings
  /** On which periods the object shows. */
  readonly periodList: DrawObj['periodList']
  /** Keeps the changes, as one step for undo, and makes them the default of the kind. */
  save(): void
  /** Puts everything back as it was when the screen opened. */
  cancel(): void
}

/** The screen closes when the object has been removed beside it, as by undo or by another device. */
export function useObjectEdit<Settings extends object>(given: DrawObj, close: () => void): ObjectEdit<Settings> {
  const chart = useChartStore()
  let obj = given
  const isIndicator = isIndexType(obj)
  const inputs = indexModules.find(obj.type)?.inputs ?? ['option']
  const target = (): object => (isIndicator ? obj.strandOption : obj)
  const settingsNow = () => {
    const settings = isIndicator ? copy(target()) : contentOf(obj)
    // These have a list of their own here.
    Reflect.deleteProperty(settings, 'periodList')
    return settings as Settings
  }
  const opening = { settings: settingsNow(), periodList: copy(obj.periodList) }
  /** What screen and object agreed on last. */
  const known = settingsNow()
  const settings = reactive(copy(opening.settings)) as Settings
  const periodList = reactive(copy(opening.periodList))
  const show = onceAFrame(() => {
    webChart_refresh_now(webChart_GetPanelParamByName(obj.belong))
    // The legend has the colours of the lines.
    if (isIndicator) reset_draw_top_left_hocl_text()
  })

  /** What is changed here. While the screen is open, bars and paints change an object as well: that is no step for undo. */
  const edited = new Set<string>()
  /** Another change may have the chart saved while the screen tries something on the object. */
  const savedBefore = chart.panelData.updateTime

  /** Several settings change as one: what the chart showed in between would be no setting of the user's. */
  let isWhole = true
  function takeSettings(): void {
    if (!isWhole) return
    const changes: Partial<DrawObj> = _h_filterDifferentValue(known, toRaw(settings))?.to ?? {}
    const { points = [], ...others } = copy(changes)
    Object.assign(target(), others)
    // Their pixels and handles stay with them.
    for (const [i, point] of points.entries()) Object.assign(obj.points[i], point)
    Object.assign(known, changes)
    for (const name of Object.keys(changes)) edited.add(name)
    // What an indicator computes depends on its parameters alone, not on its look.
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (isIndicator && panel && inputs.some((name) => name in others)) webChart_CalcIndexData(obj, panel, true)
    show()
  }
  /** A finger may drag the object beside the screen, and undo may take a step back: both stay, whatever the screen does next. */
  function readBack(): void {
    // Another device puts records of its own in the place of all objects.
    const found = _drawObjArray.find(({ name }) => name === given.name)
    if (!found) {
      close()
      return
    }
    obj = found
    const periodChanges = _h_filterDifferentValue(toRaw(periodList), obj.periodList)?.to
    if (periodChanges) for (const list of [opening.periodList, periodList]) Object.assign(list, copy(periodChanges))
    const changes = _h_filterDifferentValue(known, settingsNow())?.to
    if (!changes) return
    for (const record of [known, opening.settings]) Object.assign(record, copy(changes))
    isWhole = false
    Object.assign(settings, changes)
    isWhole = true
  }
  watch(() => chart.panelChanges, readBack)

  watch(settings, takeSettings, { deep: true, flush: 'sync' })
  watch(
    periodList,
    () => {
      obj.periodList = copy(toRaw(periodList))
      edited.add('periodList')
      show()
    },
    { deep: true, flush: 'sync' },
  )

  return {
    settings,
    periodList,

    save() {
      const now = settingsNow()
      const isEdited = [...edited].some((name) => _h_filterDifferentValue(opening.settings, now, [name]))
      const changes = isEdited ? _h_filterDifferentValue(opening.settings, now) : undefined
      const periodChanges = _h_filterDifferentValue(opening.periodList, obj.periodList)
      // It may have been deleted under the open screen.
      if (_drawObjArray.includes(obj) && (changes || periodChanges)) {
        const panelName = obj.draw_where || obj.belong
        webchart_history_center.set(panelName, obj.name, HISTORY_EVENTS.CHANGE, changes, periodChanges)
      }
      if (isIndicator) Object.assign(webChart_IndexOptions[obj.type], copy(target()))
      else webChart_modifyDrawToolOption(obj.type, obj)
      chart.syncUserChart()
    },

    cancel() {
      // What a drawing made of its new settings while it was painted goes back with them.
      Object.assign(known, settingsNow())
      isWhole = false
      Object.assign(settings, copy(opening.settings))
      isWhole = true
      takeSettings()
      Object.assign(periodList, copy(opening.periodList))
      const { needSync, updateTime } = chart.panelData
      if (!needSync || updateTime === savedBefore || edited.size === 0 || !_drawObjArray.includes(obj)) return
      noteChanged(obj.belong, [obj.name])
      chart.syncUserChart()
    },
  }
}
