/** Canvas settings that every painter makes: dash patterns, and fonts and colours that are assigned only when they change. */
import { webChart_LineType } from '../vocabulary/enumerations'

type Context = CanvasRenderingContext2D
type Settings = Partial<
  Pick<Context, 'font' | 'textBaseline' | 'textAlign' | 'fillStyle' | 'strokeStyle' | 'lineWidth' | 'lineJoin'>
>

/** Dash and gap lengths in line widths. */
const dashPatterns: Readonly<Record<number, readonly number[]>> = {
  [webChart_LineType.SOLID]: [],
  [webChart_LineType.DASHED]: [6, 6],
  [webChart_LineType.DOTTED]: [1, 2],
  [webChart_LineType.DASHED_DOT]: [6, 3, 2, 3],
  [webChart_LineType.DASHED_DOT_DOT]: [6, 2, 1, 2, 1, 2],
}

/** Sets the dash pattern of a `webChart_LineType`; an unknown code leaves the pattern as it is. */
export function setLineStyle(ctx: Context, lineStyle: number | false | null | undefined, lineWidth: number): void {
  const pattern = dashPatterns[Number(lineStyle)]
  if (pattern) ctx.setLineDash(pattern.map((length) => length * lineWidth))
}

export function setContext(ctx: Context, settings: Settings): void {
  const { font, ...rest } = settings
  if (font !== undefined && ctx.font !== font) ctx.font = font
  Object.assign(ctx, rest)
}
