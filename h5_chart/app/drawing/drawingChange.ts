/** Changes one property of a drawing from the edit bar: in all its lines, on the chart, for undo, and for new drawings. */
import {
  _h_filterDifferentValue,
  _webchart_obj_copy,
  contentOf,
  type Difference,
  type DrawObj,
  HISTORY_EVENTS,
  webChart_DrawToolOptionsDefault,
  webChart_GetPanelParamByName,
  webChart_modifyDrawToolOption,
  webChart_refresh_now,
  webchart_history_center,
} from '../../webchart/engine'
import { faded } from '../format/colours'
import { onceAFrame } from '../screens/onceAFrame'
import { useChartStore } from '../stores/chart'
import { DrawToolType as D } from '../tables/drawTools'

/** Their pin goes with the border. */
const notes: readonly number[] = [D.NOTE, D.ANCHORED_NOTE]

function putInto(part: unknown, property: string, next: (value: unknown) => unknown): void {
  if (Array.isArray(part)) for (const item of part) putInto(item, property, next)
  else if (typeof part === 'object' && part !== null) {
    Object.assign(part, { [property]: next(Reflect.get(part, property)) })
  }
}

/** A line, or a list of them. */
const hasLines = (part: unknown): boolean =>
  Array.isArray(part) ? part.some(hasLines) : typeof part === 'object' && part !== null && 'lineWidth' in part

/** The fields that hold the lines of a drawing. */
const linesOf = (drawing: DrawObj): string[] =>
  Object.entries(webChart_DrawToolOptionsDefault[drawing.type] ?? {}).flatMap(([field, option]) =>
    hasLines(option) && drawing[field] ? [field] : [],
  )

const copied = (drawing: DrawObj, fields: readonly string[]) =>
  Object.fromEntries(fields.map((field) => [field, _webchart_obj_copy(drawing[field], true)]))

/** ms between two changes of one drag, at most. */
const dragPause = 500
let newest: { drawing: DrawObj; property: string; time: number; changes: Difference } | undefined

/** A finger that drags a colour changes it in every frame: all of that is one step for undo. */
function record(drawing: DrawObj, property: string, changes: Difference): void {
  const time = performance.now()
  const goesOn = newest?.drawing === drawing && newest.property === property && time - newest.time < dragPause
  if (newest && goesOn) {
    newest.changes.to = changes.to
    newest.time = time
    return
  }
  newest = { drawing, property, time, changes }
  webchart_history_center.set(drawing.draw_where || drawing.belong, drawing.name, HISTORY_EVENTS.CHANGE, changes)
}

/** Whatever `put` changes of a drawing is one step for undo. */
export function recordChange(drawing: DrawObj, put: () => void): void {
  const before = contentOf(drawing)
  put()
  const changes = _h_filterDifferentValue(before, contentOf(drawing))
  if (!changes) return
  newest = undefined
  webchart_history_center.set(drawing.belong, drawing.name, HISTORY_EVENTS.CHANGE, changes)
}

const redraw = onceAFrame(webChart_refresh_now)

export function applyDrawObjectProperty(drawing: DrawObj, property: string, value: unknown): void {
  if (property === 'lock' && webChart_GetPanelParamByName(drawing.belong)?.draw_edit_lock) return
  const isFillAlone = drawing.type === D.CHANNEL_EQUIDISTANCE && property === 'fillColor'
  const lines = isFillAlone ? [] : linesOf(drawing)
  const tintsBand = drawing.type === D.ANCHORED_VWAP && property === 'lineColor' && String(value).length === 9
  const tintsPin = property === 'lineColor' && notes.includes(drawing.type)
  const fields = [property, ...lines, ...(tintsBand ? ['tendency'] : []), ...(tintsPin ? ['iconColor'] : [])]

  change(drawing, property, fields, () => {
    drawing[property] = value
    for (const field of lines) putInto(drawing[field], property, () => value)
    if (tintsPin) drawing.iconColor = value
    if (tintsBand) drawing.tendency.lineColor = `${String(value).slice(0, 7)}33`
  })
}

/** The opacity of a drawing in many colours: each of its lines keeps its own. `alpha` in percent. */
export function fadeDrawing(drawing: DrawObj, alpha: number): void {
  const lines = linesOf(drawing)
  change(drawing, 'opacity', lines, () => {
    for (const field of lines) putInto(drawing[field], 'lineColor', (colour) => faded(String(colour), alpha))
  })
}

function change(drawing: DrawObj, property: string, fields: readonly string[], put: () => void): void {
  const from = copied(drawing, fields)
  put()
  record(drawing, property, { from, to: copied(drawing, fields) })
  redraw(webChart_GetPanelParamByName(drawing.belong))
  useChartStore().syncUserChart()
  webChart_modifyDrawToolOption(drawing.type, drawing)
}
