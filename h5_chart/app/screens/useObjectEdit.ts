/**
 * Editing what lies on the chart. A screen gets a reactive copy of the object's settings; the chart follows every change at
 * once, and the engine's record stays plain. Drawings keep their settings as fields, indicators in `strandOption`.
 */
import { reactive, toRaw, watch } from 'vue'
import {
  _drawObjArray,
  _h_filterDifferentValue,
  _webchart_obj_copy,
  changeObject,
  contentOf,
  type DrawObj,
  endTrial,
  isIndexType,
  tryOn,
  webChart_IndexOptions,
  webChart_modifyDrawToolOption,
} from '../../webchart/engine'
import { useChartStore } from '../stores/chart'

const copy = <Value>(value: Value): Value => _webchart_obj_copy(value, true)

interface ObjectEdit<Settings extends object> {
  /** Bound to the screen's fields. */
  readonly settings: Settings
  /** On which periods the object shows. */
  readonly periodList: DrawObj['periodList']
  /** Keeps the changes, as one step for undo, makes them the default of the kind, and closes the screen. */
  save(): void
  /** Puts everything back as it was when the screen opened, unless it has been saved: for whenever the screen closes. */
  cancel(): void
}

/** `close` is also called when the object has been removed beside the screen, as by undo or by another device. */
export function useObjectEdit<Settings extends object>(given: DrawObj, close: () => void): ObjectEdit<Settings> {
  const chart = useChartStore()
  let obj = given
  const isIndicator = isIndexType(obj)
  const target = (): object => (isIndicator ? obj.strandOption : obj)
  const settingsNow = () => {
    const settings = isIndicator ? copy(target()) : contentOf(obj)
    // These have a list of their own here.
    Reflect.deleteProperty(settings, 'periodList')
    return settings as Settings
  }
  const opening = { settings: settingsNow(), periodList: copy(obj.periodList) }
  const kept = () => ({
    ...(isIndicator ? { strandOption: opening.settings } : opening.settings),
    periodList: opening.periodList,
  })
  /** What screen and object agreed on last. */
  const known = settingsNow()
  const settings = reactive(copy(opening.settings)) as Settings
  const periodList = reactive(copy(opening.periodList))

  /** What is changed here. While the screen is open, bars and paints change an object as well: that is no step for undo. */
  const edited = new Set<string>()

  /** A screen on its way down can still be hit. */
  let isOver = false
  function end(): void {
    isOver = true
    endTrial(obj)
  }

  /** Several settings change as one: what the chart showed in between would be no setting of the user's. */
  let isWhole = true
  function takeSettings(): void {
    if (isOver || !isWhole) return
    const changes = _h_filterDifferentValue(known, toRaw(settings))?.to ?? {}
    tryOn(obj, changes, kept)
    Object.assign(known, changes)
    for (const name of Object.keys(changes)) edited.add(name)
  }
  /** A finger may drag the object beside the screen, and undo may take a step back: both stay, whatever the screen does next. */
  function readBack(): void {
    if (isOver) return
    const found = _drawObjArray.find(({ name }) => name === given.name)
    if (!found) {
      close()
      return
    }
    // Another device puts a record of its own in its place, without what is tried here: that goes onto it, too.
    const isOther = found !== obj
    obj = found
    const now = settingsNow()
    const changes = _h_filterDifferentValue(isOther ? opening.settings : known, now)?.to
    const periodChanges = _h_filterDifferentValue(isOther ? opening.periodList : toRaw(periodList), obj.periodList)?.to
    if (isOther) Object.assign(known, now)
    if (periodChanges) for (const list of [opening.periodList, periodList]) Object.assign(list, copy(periodChanges))
    for (const record of [known, opening.settings]) Object.assign(record, copy(changes))
    isWhole = false
    Object.assign(settings, changes)
    isWhole = true
    if (!isOther) return
    takeSettings()
    tryOn(obj, { periodList: toRaw(periodList) }, kept)
  }
  watch(() => chart.panelChanges, readBack)

  watch(settings, takeSettings, { deep: true, flush: 'sync' })
  watch(
    periodList,
    () => {
      if (isOver) return
      tryOn(obj, { periodList: toRaw(periodList) }, kept)
      edited.add('periodList')
    },
    { deep: true, flush: 'sync' },
  )

  return {
    settings,
    periodList,

    save() {
      const now = settingsNow()
      const isEdited = [...edited].some((name) => _h_filterDifferentValue(opening.settings, now, [name]))
      // It may have been deleted under the open screen.
      if (_drawObjArray.includes(obj)) changeObject(obj, { ...(isEdited && now), periodList: obj.periodList })
      end()
      if (isIndicator) Object.assign(webChart_IndexOptions[obj.type], copy(target()))
      else webChart_modifyDrawToolOption(obj.type, obj)
      close()
    },

    cancel() {
      if (isOver) return
      // What a drawing made of its new settings while it was painted goes back with them.
      Object.assign(known, settingsNow())
      isWhole = false
      Object.assign(settings, copy(opening.settings))
      isWhole = true
      takeSettings()
      Object.assign(periodList, copy(opening.periodList))
      end()
    },
  }
}
