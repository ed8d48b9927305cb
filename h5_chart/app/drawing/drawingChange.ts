/** Changes one property of a drawing from the edit bar: in all its lines, on the chart, for undo, and for new drawings. */
import {
  changeObject,
  type DrawObj,
  webChart_DrawToolOptionsDefault,
  webChart_GetPanelParamByName,
  webChart_modifyDrawToolOption,
} from '../../webchart/engine'
import { faded } from '../format/colours'
import { DrawToolType as D } from '../tables/drawTools'

/** Their pin goes with the border. */
const notes: readonly number[] = [D.NOTE, D.ANCHORED_NOTE]

/** The same with another value in each line that it holds. */
function withValue(part: unknown, property: string, next: (value: unknown) => unknown): unknown {
  if (Array.isArray(part)) return part.map((item) => withValue(item, property, next))
  if (typeof part !== 'object' || part === null) return part
  return { ...part, [property]: next(Reflect.get(part, property)) }
}

/** A line, or a list of them. */
const hasLines = (part: unknown): boolean =>
  Array.isArray(part) ? part.some(hasLines) : typeof part === 'object' && part !== null && 'lineWidth' in part

/** The fields that hold the lines of a drawing. */
const linesOf = (drawing: DrawObj): string[] =>
  Object.entries(webChart_DrawToolOptionsDefault[drawing.type] ?? {}).flatMap(([field, option]) =>
    hasLines(option) && drawing[field] ? [field] : [],
  )

const linesWith = (drawing: DrawObj, property: string, next: (value: unknown) => unknown) =>
  Object.fromEntries(linesOf(drawing).map((field) => [field, withValue(drawing[field], property, next)]))

/** ms between two changes of one drag, at most. */
const dragPause = 500
let newest: { drawing: DrawObj; property: string; time: number; step: object } | undefined

/** A finger that drags a colour changes it in every frame: all of that is one step for undo. */
function stepOf(drawing: DrawObj, property: string): object {
  const time = performance.now()
  const goesOn = newest?.drawing === drawing && newest.property === property && time - newest.time < dragPause
  newest = { drawing, property, time, step: (goesOn && newest?.step) || {} }
  return newest.step
}

export function applyDrawObjectProperty(drawing: DrawObj, property: string, value: unknown): void {
  if (property === 'lock' && webChart_GetPanelParamByName(drawing.belong)?.draw_edit_lock) return
  const isFillAlone = drawing.type === D.CHANNEL_EQUIDISTANCE && property === 'fillColor'
  const tintsBand = drawing.type === D.ANCHORED_VWAP && property === 'lineColor' && String(value).length === 9
  const tintsPin = property === 'lineColor' && notes.includes(drawing.type)
  change(drawing, property, {
    ...(!isFillAlone && linesWith(drawing, property, () => value)),
    ...(tintsBand && { tendency: { ...drawing.tendency, lineColor: `${String(value).slice(0, 7)}33` } }),
    ...(tintsPin && { iconColor: value }),
    [property]: value,
  })
}

/** The opacity of a drawing in many colours: each of its lines keeps its own. `alpha` in percent. */
export const fadeDrawing = (drawing: DrawObj, alpha: number): void =>
  change(
    drawing,
    'opacity',
    linesWith(drawing, 'lineColor', (colour) => faded(String(colour), alpha)),
  )

function change(drawing: DrawObj, property: string, values: Partial<DrawObj>): void {
  changeObject(drawing, values, stepOf(drawing, property))
  webChart_modifyDrawToolOption(drawing.type, drawing)
}
