/**
 * The one way in which a screen changes a chart for its user. Each change writes the fields and what hangs on them, is a step for
 * undo, and has the chart painted and saved. What adds or deletes objects
 * (`addIndicator.ts`, `copyDrawing.ts`, `deletion.ts`) does the same by itself.
 */
import { noteChanged } from '../history/changeHook'
import { type Difference, removedNames } from '../history/entries'
import { _h_filterDifferentValue, _h_isSameObj, HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { _webchart_obj_copy } from '../objects/drawObj'
import { asKept, beginTrial, contentOf } from '../objects/transientState'
import { reset_draw_top_left_hocl_text } from '../render/crosshair'
import { engine } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { page } from '../vocabulary/page'
import { isIndexType } from '../vocabulary/toolTypes'
import { putObjectFields, putPanelFields, settingsOf } from './assignFields'
import { existing } from './changes'
import { webChart_DeleteDrawIndex } from './deletion'
import type { PanelStyle } from './panelParam'
import { webChart_InitDraw } from './restoreObjects'
import { webChart_GetPanelStyle } from './storedPanel'
import { deleteObjects } from './undoObjects'
import { showKeptLook } from './undoPanelOptions'

/** Changes with the same record are one step, as long as anything is left of it: those of one drag, or of one open sheet. */
type Step = object

const steps = new WeakMap<Step, Difference>()

/** Makes a change a part of its step, unless that has been undone, or something else has changed the same since. */
function joinStep(panelName: string, step: Step | undefined, { from, to }: Difference): boolean {
  const whole = step && steps.get(step)
  if (!whole || !webchart_history_center.holds(panelName, whole)) return false
  if (Object.keys(from).some((field) => field in whole.to && !_h_isSameObj(from[field], whole.to[field]))) return false
  Object.assign(whole.from, { ...from, ...whole.from })
  Object.assign(whole.to, to)
  const isLeft = Object.keys(whole.to).some((field) => !_h_isSameObj(whole.from[field], whole.to[field]))
  if (!isLeft) webchart_history_center.withdraw(panelName, whole)
  return true
}

type Fields = Difference['from']

/** The fields that become others, also those that an older record never had. */
function differenceTo(record: object, values: Fields): Difference | undefined {
  const { from, to }: Difference = _h_filterDifferentValue(record, values) ?? { from: {}, to: {} }
  for (const [field, value] of Object.entries(values)) {
    if (value === undefined || Reflect.get(record, field) !== undefined) continue
    from[field] = undefined
    to[field] = _webchart_obj_copy(value, true)
  }
  return Object.keys(to).length > 0 ? { from, to } : undefined
}

/** Fields of a chart itself: its switches, colours and display. Without a chart there is nothing to change; `false` makes no step. */
export function changePanel(panel: _PanelParam | undefined, values: Partial<_PanelParam>, step?: Step | false): void {
  const changes = panel && differenceTo(asKept(panel), values)
  if (!changes) return
  const { name } = panel
  const { from, to } = changes
  const fields = Object.keys(to)
  putPanelFields(panel, to)
  engine.need_refresh = true
  if (step === false || joinStep(name, step, changes)) {
    noteChanged()
    return
  }
  if (fields.join() === 'k_line_type') {
    const { _volume_foot_option: footprint } = panel
    const display = { from: Number(from.k_line_type), to: Number(to.k_line_type), footprint }
    webchart_history_center.set(name, undefined, HISTORY_EVENTS.CHANGE_LINE_STYLE, display)
    return
  }
  const areSwitches = Object.values(to).every((value) => typeof value === 'boolean')
  const type = areSwitches ? HISTORY_EVENTS.K_LINE_OPTION_CHANGE : HISTORY_EVENTS.CHANGE_THEME_SETTING
  webchart_history_center.set(name, undefined, type, changes)
  if (step) steps.set(step, changes)
}

/** Another look, other settings or points of a drawing, or other settings of an indicator; also on which periods it shows. */
export function changeObject(obj: DrawObj, { periodList, ...values }: Fields, step?: Step): void {
  const kept = asKept(obj)
  const changes = differenceTo('points' in values ? contentOf(kept) : settingsOf(kept), values)
  const periodChanges = _h_filterDifferentValue(kept.periodList, periodList as object)
  const panelName = obj.draw_where || obj.belong
  if (!panelName || !(changes || periodChanges)) return
  putObjectFields(obj, changes?.to, periodChanges?.to)
  engine.need_refresh = true
  // The legend has the colours of the lines.
  if (isIndexType(obj)) reset_draw_top_left_hocl_text()
  if (changes && joinStep(panelName, step, changes)) {
    noteChanged()
    return
  }
  webchart_history_center.set(panelName, obj.name, HISTORY_EVENTS.CHANGE, changes, periodChanges)
  if (step && changes) steps.set(step, changes)
}

/**
 * Puts other objects and another look in the place of all that is on a chart, but for the drawings of other symbols. Redo brings the
 * same ones, so that later steps find them.
 */
export function replaceAll(panel: _PanelParam, objects: readonly DrawObj[], look: Partial<PanelStyle>): void {
  const { name, stock, _volume_foot_option } = panel
  const panelOptionDiff = _h_filterDifferentValue(webChart_GetPanelStyle(name), look)
  // It goes with the footprint.
  if (panelOptionDiff && _volume_foot_option) Object.assign(panelOptionDiff.from, { _volume_foot_option })
  const { record: removeAllRecord } = webChart_DeleteDrawIndex(name, undefined, true, true, false, stock?.symbolId)
  const layOver = () => {
    showKeptLook(existing(name), look)
    webChart_InitDraw(objects, name, true)
    page.webChart_create_boundaryLine?.()
  }
  const fn = () => {
    deleteObjects(removedNames(removeAllRecord))
    layOver()
  }
  const brought = objects.map((obj) => obj.name)
  const changes = { removeAllRecord, brought, fn, fnData: [], panelOptionDiff }
  webchart_history_center.set(name, undefined, HISTORY_EVENTS.USE_CHART_TEMP, changes)
  layOver()
}

/** Shows what an open sheet only tries on. Until `endTrial`, saved charts and undo have the fields that `kept` tells. */
export function tryOn(record: _PanelParam | DrawObj, values: Fields, kept: () => Fields): void {
  beginTrial(record, kept)
  if ('panel_type' in record) Object.assign(record, values)
  else {
    const { periodList, ...others } = values
    putObjectFields(record, others, periodList as Fields)
  }
  engine.need_refresh = true
}
