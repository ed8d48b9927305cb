/**
 * Applies a change from the edit toolbar to all lines of a drawing. The change becomes an undo step, and new drawings
 * of the same tool start with the changed style.
 */
import {
  changeObject,
  type DrawObj,
  webChart_DrawToolOptionsDefault,
  webChart_GetPanelParamByName,
  webChart_modifyDrawToolOption,
} from '../../webchart/engine'
import { replaceOpacity } from '../format/colours'
import { DrawToolType as D } from '../tables/drawTools'

/** Tools whose pin gets the colour of the border. */
const noteTools: readonly number[] = [D.NOTE, D.ANCHORED_NOTE]

/** The last two digits of the colour between the bands of an anchored VWAP: an opacity of 20 %. */
const bandOpacity = '33'
/** Whether a value is a colour such as "#2962ffcc". */
const isHexWithOpacity = (value: unknown): value is string => typeof value === 'string' && value.length === 9

type Update = (value: unknown) => unknown

/** Returns a copy of a line style, or of a list of line styles, in which `update` has changed one property. */
function withUpdatedProperty(lineOrList: unknown, property: string, update: Update): unknown {
  if (Array.isArray(lineOrList)) return lineOrList.map((item) => withUpdatedProperty(item, property, update))
  if (typeof lineOrList !== 'object' || lineOrList === null) return lineOrList
  return { ...lineOrList, [property]: update(Reflect.get(lineOrList, property)) }
}

/** Whether a value is a line style, or a list that contains one. */
const containsLine = (value: unknown): boolean =>
  Array.isArray(value) ? value.some(containsLine) : typeof value === 'object' && value !== null && 'lineWidth' in value

/** Returns the names of the fields that contain the line styles of a drawing. */
function lineFieldsOf(drawing: DrawObj): string[] {
  const defaults = webChart_DrawToolOptionsDefault[drawing.type] ?? {}
  return Object.keys(defaults).filter((field) => containsLine(defaults[field]) && drawing[field])
}

/** Returns the fields of a drawing that contain line styles, with one property of each style changed by `update`. */
function lineFieldsWithUpdate(drawing: DrawObj, property: string, update: Update): Partial<DrawObj> {
  const fields: Partial<DrawObj> = {}
  for (const field of lineFieldsOf(drawing)) fields[field] = withUpdatedProperty(drawing[field], property, update)
  return fields
}

/** Maximum time between two changes of a property that belong to one drag, for example over the colour picker. */
const maxDragPauseMs = 500
let lastChange: { drawing: DrawObj; property: string; time: number; stepKey: object } | undefined

/**
 * Returns the key of the undo step to which a change belongs. While the user drags a finger over the colour picker, the
 * colour changes in every frame. All these changes get the same key, and become one step.
 */
function undoStepKeyFor(drawing: DrawObj, property: string): object {
  const time = performance.now()
  const previous = lastChange
  const isSameDrag =
    previous?.drawing === drawing && previous.property === property && time - previous.time < maxDragPauseMs
  const stepKey = isSameDrag ? previous.stepKey : {}
  lastChange = { drawing, property, time, stepKey }
  return stepKey
}

/** Sets a property of a drawing and of all its lines. Ignores a change of `lock` while the whole chart is locked. */
export function applyDrawObjectProperty(drawing: DrawObj, property: string, value: unknown): void {
  if (property === 'lock' && webChart_GetPanelParamByName(drawing.belong)?.draw_edit_lock) return

  // Lines have no fill colour.
  const values = property === 'fillColor' ? {} : lineFieldsWithUpdate(drawing, property, () => value)
  values[property] = value
  if (property === 'lineColor') {
    if (noteTools.includes(drawing.type)) values.iconColor = value
    if (drawing.type === D.ANCHORED_VWAP && isHexWithOpacity(value))
      values.tendency = { ...drawing.tendency, lineColor: value.slice(0, 7) + bandOpacity }
  }
  changeDrawing(drawing, property, values)
}

/** Changes the opacity (in percent) of a drawing with several colours. Each line keeps its colour. */
export function setDrawingOpacity(drawing: DrawObj, alpha: number): void {
  const colours = lineFieldsWithUpdate(drawing, 'lineColor', (colour) => replaceOpacity(String(colour), alpha))
  changeDrawing(drawing, 'opacity', colours)
}

/**
 * Changes fields of a drawing. `property` is the setting that the user changes, and decides which
 * changes become one undo step.
 */
function changeDrawing(drawing: DrawObj, property: string, values: Partial<DrawObj>): void {
  changeObject(drawing, values, undoStepKeyFor(drawing, property))
  webChart_modifyDrawToolOption(drawing.type, drawing)
}
