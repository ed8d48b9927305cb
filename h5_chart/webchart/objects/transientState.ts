/**
 * What passes on a chart object: selection, touches, the open text editor, and what paints leave for the next hit test.
 * None of it is saved, copied, undone or brought back: a text saved while it is written must show again.
 */
import { _drawObjArray, engine } from '../state/engine'
import type { DrawObj, DrawPoint } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { factsOf, isBrushStroke } from '../vocabulary/toolFacts'
import { _webchart_obj_copy } from './drawObj'

/** Stored, with these values. */
const resting = () => ({
  status: webChart_DrawObjStatus.normal,
  edit_status: '',
  assistSelect: [],
  assistEraser: [],
  dataRemember: {},
})
/** Not stored at all. */
const touchFields = ['isEditing', '_isDraging', '_isMouseDowning']
const passingFields = [...Object.keys(resting()), ...touchFields]

/** Whether the user is making a drawing, holds one, or writes a text on the chart. */
export const isHandAtWork = (): boolean =>
  Boolean(engine._curDrawingObj || engine._curEditDrawObj) || _drawObjArray.some(({ isEditing }) => isEditing)

/** The unsnapped places of a drag. A brush point keeps its place within the slot there. */
function forgetDrag(point: DrawPoint, isStroke: boolean): void {
  delete point.yEditing
  if (!isStroke) delete point.xEditing
}

/** Brings an object to rest. */
export function bringToRest<Obj extends DrawObj>(obj: Obj): Obj {
  for (const field of touchFields) Reflect.deleteProperty(obj, field)
  for (const point of [...(obj.points ?? []), ...(obj.absolutePoints ?? [])]) {
    point.ing = 0
    forgetDrag(point, isBrushStroke(obj))
  }
  return Object.assign(obj, resting())
}

type Fields = Readonly<Record<string, unknown>>

/** By an object or a panel on which an open sheet only tries something: tells its fields as they are kept. */
const trials = new WeakMap<object, () => Fields>()

export const beginTrial = (record: object, kept: () => Fields): unknown => trials.set(record, kept)
export const endTrial = (record: object): unknown => trials.delete(record)

/** Without what is only tried on. */
export const asKept = <Kept extends object>(record: Kept): Kept => ({ ...record, ...trials.get(record)?.() })

/** A copy of an object, as a saved chart keeps it. */
export const atRest = (obj: DrawObj): DrawObj => bringToRest(_webchart_obj_copy(asKept(obj), true))

/** What makes a drawing, as a copy: what an edit changes of it can be undone. Pixels follow from times and prices. */
export function contentOf(drawing: DrawObj): DrawObj {
  const content = Object.entries(drawing).filter(([field]) => !passingFields.includes(field))
  const copy: DrawObj = _webchart_obj_copy(Object.fromEntries(content), true) as DrawObj
  for (const point of copy.points) {
    for (const field of ['x', 'y', 'ing']) Reflect.deleteProperty(point, field)
    forgetDrag(point, isBrushStroke(drawing))
  }
  return copy
}

/** Where a point stands, whatever bars are loaded. */
function placeOf({ x, y, ing, xIdx, xEditing, yEditing, yPrice, ...place }: DrawPoint, hasPrice: boolean): object {
  return { ...place, ...(hasPrice && { yPrice }), ...(place.t === undefined && { xIdx, xEditing }) }
}

/** JSON knows no others. */
const asWritten = (value: unknown) => (typeof value === 'number' && !Number.isFinite(value) ? null : value)
const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null

/** Whether two values say the same once they are written out as JSON, in whatever order. */
function isSameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (!isRecord(a) || !isRecord(b)) return asWritten(a) === asWritten(b)
  if (Array.isArray(a) !== Array.isArray(b)) return false
  const fields = Object.keys(a)
  for (const field of fields) if (!isSameValue(a[field], b[field])) return false
  const others = Object.keys(b)
  return others.length === fields.length || others.every((field) => field in a || b[field] === undefined)
}

/** A damaged list may have holes, or be none. */
const pointsOf = ({ points }: DrawObj): DrawPoint[] => (Array.isArray(points) ? points.filter(Boolean) : [])
const screenPlacesOf = ({ absolutePoints }: DrawObj) =>
  pointsOf({ points: absolutePoints } as DrawObj).map(({ x, y }) => ({ x, y }))

/**
 * Whether two records of an object say the same, but for what calculations and paints write into it. What only one of them has
 * comes from a newer page, and no user has changed it.
 */
export function isSameObject(a: DrawObj, b: DrawObj): boolean {
  const { fields = [], prices = [] } = factsOf(a).painted ?? {}
  const left = ['dataKey', 'points', 'absolutePoints', ...passingFields, ...fields]
  const isSameField = (field: string) =>
    !(field in b) || left.includes(field) || isSameValue(Reflect.get(a, field), Reflect.get(b, field))
  const [points, others] = [pointsOf(a), pointsOf(b)]
  const isSamePlace = (point: DrawPoint, i: number) =>
    isSameValue(placeOf(point, !prices.includes(i)), placeOf(others[i], !prices.includes(i)))
  const areSamePlaces = points.length === others.length && points.every(isSamePlace)
  return areSamePlaces && isSameValue(screenPlacesOf(a), screenPlacesOf(b)) && Object.keys(a).every(isSameField)
}
