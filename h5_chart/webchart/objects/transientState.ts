/**
 * Removes transient state from chart objects when they are saved, copied, undone or restored: the selection, touches,
 * the open text editor, and the hit areas of the last paint. Otherwise, a text that is saved while the user writes it
 * would stay hidden when the chart is opened again.
 */
import { _drawObjArray, engine } from '../state/engine'
import type { DrawObj, DrawPoint } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { isBrushStroke, toolInfoOf } from '../vocabulary/toolFacts'
import { _webchart_obj_copy } from './drawObj'

/**
 * Returns the transient fields that saved objects contain. Their values are those of an object that is neither selected
 * nor touched, whatever the object's current state.
 */
const createIdleFields = () => ({
  status: webChart_DrawObjStatus.normal,
  edit_status: '',
  assistSelect: [],
  assistEraser: [],
  dataRemember: {},
})
/** Fields that describe the current touch or the open text editor. Saved objects don't contain them. */
const touchFields = ['isEditing', '_isDraging', '_isMouseDowning']
const transientFields = [...Object.keys(createIdleFields()), ...touchFields]

/** Whether the user is creating or dragging a drawing, or writing a text on the chart. */
export const isUserEditing = (): boolean =>
  Boolean(engine._curDrawingObj || engine._curEditDrawObj) || _drawObjArray.some(({ isEditing }) => isEditing)

/**
 * Deletes the exact position that a dragged point has in addition to its snapped one. In a brush stroke, `xEditing` is
 * the point's position within its slot, and stays.
 */
function clearDragPosition(point: DrawPoint, keepsX: boolean): void {
  delete point.yEditing
  if (!keepsX) delete point.xEditing
}

export function resetTransientState<Obj extends DrawObj>(obj: Obj): Obj {
  for (const field of touchFields) Reflect.deleteProperty(obj, field)
  const keepsX = isBrushStroke(obj)
  for (const point of [...(obj.points ?? []), ...(obj.absolutePoints ?? [])]) {
    point.ing = 0
    clearDragPosition(point, keepsX)
  }
  return Object.assign(obj, createIdleFields())
}

type Fields = Readonly<Record<string, unknown>>

/**
 * Maps each object or panel whose settings are being previewed to a function that returns the fields to save
 * instead of the previewed ones.
 */
const previews = new WeakMap<object, () => Fields>()

export const beginPreview = (record: object, getSavedFields: () => Fields): unknown =>
  previews.set(record, getSavedFields)
export const endPreview = (record: object): unknown => previews.delete(record)

/** Returns a copy of a record with its saved fields in place of previewed ones. */
export const withoutPreview = <Item extends object>(record: Item): Item => ({ ...record, ...previews.get(record)?.() })

/** Returns a copy of an object as saved charts contain it. */
export const savedCopy = (obj: DrawObj): DrawObj => resetTransientState(_webchart_obj_copy(withoutPreview(obj), true))

/**
 * Returns a copy of the fields of a drawing that undo can restore. The pixels of its points aren't included, as they
 * follow from times and prices.
 */
export function undoableState(drawing: DrawObj): DrawObj {
  const fields = Object.entries(drawing).filter(([field]) => !transientFields.includes(field))
  const copy: DrawObj = _webchart_obj_copy(Object.fromEntries(fields), true) as DrawObj
  const keepsX = isBrushStroke(drawing)
  for (const point of copy.points) {
    for (const field of ['x', 'y', 'ing']) Reflect.deleteProperty(point, field)
    clearDragPosition(point, keepsX)
  }
  return copy
}

/**
 * Returns the fields of a drawing's points that don't depend on the loaded bars, for comparisons. `computedPrices` are
 * the indexes of points whose price is computed.
 */
function comparablePoints(drawing: DrawObj, computedPrices: readonly number[]): object[] {
  return validPoints(drawing.points).map((point, i) => {
    // Fields are left out here, because objects with deleted fields are slow to compare.
    const { x, y, ing, xIdx, xEditing, yEditing, yPrice, ...fields } = point
    if (!computedPrices.includes(i)) Object.assign(fields, { yPrice })
    // The slot follows from the time, so it is compared only if the point has no time.
    if (fields.t === undefined) Object.assign(fields, { xIdx, xEditing })
    return fields
  })
}

/** Returns a value as JSON stores it: numbers that aren't finite become null. */
const toJsonValue = (value: unknown) => (typeof value === 'number' && !Number.isFinite(value) ? null : value)
const isObject = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null

/** Whether two values are equal when they are stored as JSON. The order of fields doesn't matter. */
export function isSameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (!isObject(a) || !isObject(b)) return toJsonValue(a) === toJsonValue(b)
  if (Array.isArray(a) !== Array.isArray(b)) return false
  // Merging the keys would be slow, because each save compares the points of all drawings.
  const isSameField = (field: string) => isSameValue(a[field], b[field])
  return Object.keys(a).every(isSameField) && Object.keys(b).every((field) => field in a || isSameField(field))
}

/** Returns the valid points of a list. In damaged records, the list may have holes or be missing. */
const validPoints = (points: DrawPoint[] | undefined): DrawPoint[] =>
  Array.isArray(points) ? points.filter(Boolean) : []
const getScreenPositions = ({ absolutePoints }: DrawObj) => validPoints(absolutePoints).map(({ x, y }) => ({ x, y }))

/**
 * Whether two records of an object are equal, apart from transient state and from what calculations and paints write
 * into them. A field that only one record has is ignored: it comes from a newer release, and not from a change by the
 * user.
 */
export function isSameObject(a: DrawObj, b: DrawObj): boolean {
  const { fields: computedFields = [], prices: computedPrices = [] } = toolInfoOf(a).painted ?? {}
  if (!isSameValue(comparablePoints(a, computedPrices), comparablePoints(b, computedPrices))) return false
  if (!isSameValue(getScreenPositions(a), getScreenPositions(b))) return false

  const ignoredFields = ['dataKey', 'points', 'absolutePoints', ...transientFields, ...computedFields]
  const comparedFields = Object.keys(a).filter((field) => field in b && !ignoredFields.includes(field))
  return comparedFields.every((field) => isSameValue(Reflect.get(a, field), Reflect.get(b, field)))
}
