/** Sets the dash pattern, fonts, colours and similar properties of a canvas context. Used by most painters. */
import { webChart_LineType } from '../vocabulary/enumerations'

type Context = CanvasRenderingContext2D
type Settings = Partial<
  Pick<Context, 'font' | 'textBaseline' | 'textAlign' | 'fillStyle' | 'strokeStyle' | 'lineWidth' | 'lineJoin'>
>

/** Lengths of dashes and gaps, as multiples of the line width. */
const dashPatterns: Readonly<Record<number, readonly number[]>> = {
  [webChart_LineType.SOLID]: [],
  [webChart_LineType.DASHED]: [6, 6],
  [webChart_LineType.DOTTED]: [1, 2],
  [webChart_LineType.DASHED_DOT]: [6, 3, 2, 3],
  [webChart_LineType.DASHED_DOT_DOT]: [6, 2, 1, 2, 1, 2],
}

/** Sets the dash pattern of a `webChart_LineType`. Without a type, or for an unknown one, the pattern stays. */
export function setLineStyle(ctx: Context, lineStyle: number | false | null | undefined, lineWidth: number): void {
  const pattern = lineStyle && dashPatterns[lineStyle]
  if (pattern) ctx.setLineDash(pattern.map((length) => length * lineWidth))
}

/** Sets properties of a context. The font is only assigned if it changes. */
export function setContext(ctx: Context, settings: Settings): void {
  const { font, ...otherSettings } = settings
  if (font !== undefined && ctx.font !== font) ctx.font = font
  Object.assign(ctx, otherSettings)
}
