/**
 * What the rows of the drawing tools are built from: their fields, the base style, level lists and the shared enumerations.
 * Field names, value kinds and the spacing inside colour texts are part of the stored drawing format.
 */
import { webChart_LineType } from '../enumerations'
import { primaryColor } from '../primaryColor'

/** One tool's options: a flat record that a new drawing carries as its own fields. Null hides the field's editor. */
export type DrawToolOption = Record<string, unknown>

/** What must be known of a drawing tool before its code has loaded. */
export interface ToolRow {
  /** How many points the user places: 1 unless it says so, 0 for any number. */
  readonly points?: number
  /** It stands in every panel of its chart. */
  readonly isInAllPanels?: boolean
  /** It stands at a price, whether or not the time axis reaches its point. */
  readonly needsNoTime?: boolean
  /** A line of the free hand: its points stand at bars and fractions of a slot, since a time could not tell them apart. */
  readonly isStroke?: boolean
  /** It ends at its first point, or when the user ends it. */
  readonly canBeClosed?: boolean
  /** It holds a text, which is written when the drawing is finished and when it is tapped again. */
  readonly hasEditor?: boolean
  /** Its price is tagged while it is dragged, too. */
  readonly tagsPrice?: boolean
  /** Its tags go with the finger that drags it. */
  readonly movesPriceTags?: boolean
  /** Its time is tagged at the foot of the chart. */
  readonly tagsTime?: boolean
  /** It is made of bars, which only main panels have: elsewhere it would be saved and never seen. */
  readonly needsBars?: boolean
  readonly isBarredFromTicks?: boolean
  readonly isNeverHit?: boolean
  readonly isNeverDragged?: boolean
  /** What a new drawing carries besides the base style. */
  readonly options?: DrawToolOption
  /** Options that belong to the one drawing: no default and no template has them. With what they begin as. */
  readonly content?: DrawToolOption
  /** What its paints write into a drawing, since it follows from all else: no user has changed that. */
  readonly painted?: {
    readonly fields?: readonly string[]
    /** The points of which they work out the price. */
    readonly prices?: readonly number[]
  }
}

export type ToolRows = Readonly<Record<number, ToolRow>>

export interface LevelLine {
  selected: boolean
  ratio: number
  lineColor: string
  lineWidth: number
  lineStyle: number
}

/** Where a Fibonacci tool writes its level texts. */
export const textPosition = { LEFT: 1, RIGHT: 2, TOP: 3, MIDDLE: 4, BOTTOM: 5 } as const

/** Where the info box of a trend line stands. */
export const infoPosition = { LEFT: 1, CENTER: 2, RIGHT: 3, AUTO: 4 } as const

/** How the bars-pattern tool draws its copied bars. */
export const barsPatternMode = {
  HIGH_LOW: 1,
  OPEN_CLOSE: 2,
  CLOSE: 3,
  OPEN: 4,
  HIGH: 5,
  LOW: 6,
  HALF_HIGH_LOW: 7,
} as const

/** The anchor handles of a drawing that is edited. */
export const webChart_ToolType_custom_point_styles = {
  size: 16,
  lineWidth: 1,
  lineWidthActive: 2,
  lineColor: '#adadad',
  lineColorActive: primaryColor,
  background: '#fff',
}

/** Alpha of the fill of a Fibonacci-angle level that the user adds. */
export const opacity_num = 0.3
export const defaultFillColor = '#FBDC1B44'
export const defaultLineColor = primaryColor

export const baseSetting = {
  lineWidth: 2,
  lineStyle: webChart_LineType.SOLID,
  lineColor: defaultLineColor,
  fontSize: 12,
  lock: false,
}

export const tool_style_text = {
  lineColor: primaryColor,
  lineStyle: null,
  lineWidth: null,
  fillColor: '#01e0af44',
  textColor: primaryColor,
  fontSize: 14,
  lineSpace: 4,
  lineHeight: 1.2,
  placeHolder: 'chart.type_text',
  textPosition: 1,
  paddingSize: 8,
  iconColor: primaryColor,
}

/** A new key for an entry of a settings list, unique within the list. */
export function _webChart_getRandomKey(): string {
  return `key_${Math.random()}_${Math.random()}`.replaceAll('.', '')
}

/** Levels from pairs of ratio and colour; all are selected unless the third value says otherwise. */
export function levelLines(levels: readonly (readonly [ratio: number, lineColor: string, selected?: boolean])[]) {
  return levels.map(
    ([ratio, lineColor, selected = true]): LevelLine => ({ selected, ratio, lineColor, lineWidth: 2, lineStyle: 1 }),
  )
}

/** The eleven default Fibonacci levels, made anew for every caller. */
export function fibonacci_lineList(): LevelLine[] {
  return levelLines([
    [0, '#787b86'],
    [0.236, '#f23645'],
    [0.382, '#ff9800'],
    [0.5, '#4caf50'],
    [0.618, '#089981'],
    [0.786, '#00bcd4'],
    [1, '#787b86'],
    [1.618, '#2962ff'],
    [2.618, '#f23645'],
    [3.618, '#9c27b0'],
    [4.236, '#e91e63'],
  ])
}

export const lineOf = (lineWidth: number, lineColor: string, lineStyle: number) => ({ lineWidth, lineColor, lineStyle })

/** For tools without a line of their own. */
export const noLine = { lineWidth: null, lineStyle: null, lineColor: null }

/** For tools whose lines each have their own colour. */
export const manyColours = { lineColor: 'multiple' }

export const filled = { fillColor: defaultFillColor, showBg: true }
