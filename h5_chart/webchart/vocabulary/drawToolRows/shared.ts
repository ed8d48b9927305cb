/**
 * Types and building blocks for the options of drawing tools. Field names, types of values and even the spaces in
 * colour texts are part of the format of stored drawings.
 */
import { webChart_LineType } from '../enumerations'
import { primaryColor } from '../primaryColor'

/**
 * Options of one tool. A new drawing gets a copy of them as its own fields. Null means that the
 * user can't edit the option.
 */
export type DrawToolOption = Record<string, unknown>

/** Properties of a drawing tool that are needed before its code has loaded. */
export interface ToolRow {
  /** Number of points that the user places. The default is 1; 0 means any number. */
  readonly points?: number
  readonly isInAllPanels?: boolean
  /** Whether a drawing needs only a price, so that it's painted even if its time isn't on the time axis. */
  readonly needsNoTime?: boolean
  /**
   * Whether the tool is a brush. Points of a stroke are closer together than bars, so they are stored as bar times
   * with a fraction of the slot.
   */
  readonly isStroke?: boolean
  /**
   * Whether the user decides how many points to place. A tap on the first point or on a button finishes the drawing.
   */
  readonly isMultiPoint?: boolean
  /** Whether a drawing has a text, which the user writes after placing it, and edits with another tap. */
  readonly hasEditor?: boolean
  /** Whether a drawing always has a price tag on the price axis, also during a drag. */
  readonly hasPriceTag?: boolean
  /** Whether the price tags follow the finger during a drag. */
  readonly dragsPriceTags?: boolean
  readonly hasTimeTag?: boolean
  /** Whether a drawing can only be started in a main panel, because it needs bars and sub-panels have none. */
  readonly needsBars?: boolean
  readonly isBarredFromTicks?: boolean
  readonly isNeverHit?: boolean
  readonly isNeverDragged?: boolean
  /** Options that a new drawing has in addition to the base style. */
  readonly options?: DrawToolOption
  /**
   * Options that belong to a single drawing, with their initial values. They aren't part of the tool's
   * defaults or of templates.
   */
  readonly content?: DrawToolOption
  /** Fields that painting computes from other ones. They don't count as changes by the user. */
  readonly painted?: {
    readonly fields?: readonly string[]
    /** Indexes of points whose price is computed. */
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

/** Position of the level labels of a Fibonacci tool. */
export const textPosition = { LEFT: 1, RIGHT: 2, TOP: 3, MIDDLE: 4, BOTTOM: 5 } as const

/** Position of the info box of a trend line. */
export const infoPosition = { LEFT: 1, CENTER: 2, RIGHT: 3, AUTO: 4 } as const

/** Display of the copied bars in the bars-pattern tool. */
export const barsPatternMode = {
  HIGH_LOW: 1,
  OPEN_CLOSE: 2,
  CLOSE: 3,
  OPEN: 4,
  HIGH: 5,
  LOW: 6,
  HALF_HIGH_LOW: 7,
} as const

/**
 * Styles of handles, for hosts. The engine only uses `size`, for hit tests of handles and for
 * the length of arrow heads.
 */
export const webChart_ToolType_custom_point_styles = {
  size: 16,
  lineWidth: 1,
  lineWidthActive: 2,
  lineColor: '#adadad',
  lineColorActive: primaryColor,
  background: '#fff',
}

/** Opacity of the fill of a level that the user adds to the Fibonacci angle tool. */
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

/** Returns a new random key for an entry of a settings list. */
export function _webChart_getRandomKey(): string {
  return `key_${Math.random()}_${Math.random()}`.replaceAll('.', '')
}

/** Creates levels from pairs of a ratio and a colour. Levels are selected unless the third value is false. */
export function levelLines(levels: readonly (readonly [ratio: number, lineColor: string, selected?: boolean])[]) {
  return levels.map(
    ([ratio, lineColor, selected = true]): LevelLine => ({ selected, ratio, lineColor, lineWidth: 2, lineStyle: 1 }),
  )
}

/** Creates the eleven default Fibonacci levels. */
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

/** For tools without a line. */
export const noLine = { lineWidth: null, lineStyle: null, lineColor: null }

/** For tools whose lines have different colours. */
export const multicoloured = { lineColor: 'multiple' }

export const filled = { fillColor: defaultFillColor, showBg: true }
