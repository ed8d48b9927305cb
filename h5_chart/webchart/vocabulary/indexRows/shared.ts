/**
 * Types and building blocks for the settings of indicators. Saved charts and templates contain these records, so names
 * and values must never change, even if they are misspelled.
 */
import { webChart_LineType } from '../enumerations'
import { applyToEnum } from '../priceSource'

type OptionValue = string | number | boolean | readonly (number | string)[]

export interface OptionChoice {
  readonly label?: string
  readonly labelLangKey?: string
  /** Short form for the title in the legend. */
  readonly alias?: string
  readonly value: number | boolean
}

/** The range of numbers that an input field accepts. */
export interface NumberRange {
  readonly minimum: number
  /** Whether only whole numbers are allowed, for example for a number of bars. */
  readonly isWhole: boolean
}

/**
 * One parameter. Input fields contain a number or its text, choices the value of the selected option, or a list
 * of values with `multiple`.
 */
export interface IndexOptionItem {
  name: string
  label: string
  labelLangKey?: string
  value: OptionValue
  type: 'input' | 'select'
  options?: readonly OptionChoice[]
  multiple?: boolean
  valueClass?: string
  /**
   * Never saved with a chart, so that a newer release can change the range. `webChart_IndexOptionsDefault` removes it.
   */
  numberRange?: NumberRange
}

/** The style of one painted series. */
export interface IndexStyleItem {
  name: string
  label: string
  lineColor: string
  lineStyle?: number
  lineWidth?: number
}

/** One horizontal level on the indicator's price axis. */
export interface IndexLevelLine {
  lineColor: string
  lineStyle: number
  lineWidth: number
  value: string
  show?: boolean
  label?: string
}

/**
 * Settings of an indicator. If the indicator has its own settings panel, `option` is `true`, and in most
 * cases `styleList` is, too. In the common settings panel, users can add levels if `horizontals` is a
 * list, even an empty one.
 */
export interface IndexOptionEntry {
  key: string
  label: string
  introKey?: string
  name: string
  /** Name in the indicator picker, if it differs from `name`. */
  aliasName?: string
  digitsType?: number
  option?: IndexOptionItem[] | true | null
  styleList?: IndexStyleItem[] | true
  horizontals?: IndexLevelLine[] | null
  batch?: number
  componentName?: string
  topLeftTitle?: string
  [field: string]: unknown
}

export type IndexRows = Record<number, IndexOptionEntry>

/**
 * Decimals of an indicator's values: a fixed number, or those of the symbol's price plus 0, 1 or 2.
 * Code 4 means five decimals.
 */
export const digitsType = {
  FIXED_ZERO: 0,
  FIXED_ONE: 1,
  FIXED_TWO: 2,
  FIXED_THREE: 3,
  FIXED_FIVE: 4,
  ADD_ONE: 5,
  ADD_TWO: 6,
  ORIGIN: 7,
} as const

export const ApplyToList: readonly OptionChoice[] = [
  { label: 'Close', alias: 'Close', value: applyToEnum.close },
  { label: 'Open', alias: 'Open', value: applyToEnum.open },
  { label: 'High', alias: 'High', value: applyToEnum.high },
  { label: 'Low', alias: 'Low', value: applyToEnum.low },
  { label: '(H+L)/2', alias: 'HL/2', value: applyToEnum.hl },
  { label: '(H+L+C/3)', alias: 'HLC/3', value: applyToEnum.hlc },
  { label: '(H+L+C+C/4)', alias: 'HLCC/4', value: applyToEnum.hlcc },
  { label: '(O+H+L+C/4)', alias: 'OHLC/4', value: applyToEnum.ohlc },
]

export const CalModeList: readonly OptionChoice[] = [
  { label: 'Simple', alias: 'SMA', value: 1 },
  { label: 'Exponential', alias: 'EMA', value: 2 },
  { label: 'Smoothed', alias: 'SMMA', value: 3 },
  { label: 'Linear Weighted', alias: 'LWMA', value: 4 },
]

export const PriceField: readonly OptionChoice[] = [
  { label: 'Low/High', alias: 'L/H', value: 1 },
  { label: 'Close/Close', alias: 'C/C', value: 2 },
]

/** Calendar units after which an anchored average starts again. */
export const PeriodList: readonly OptionChoice[] = [
  { labelLangKey: 'chart.dayUnit', value: 2 },
  { labelLangKey: 'chart.weekUnit', value: 3 },
  { labelLangKey: 'chart.monthUnit', value: 4 },
  { labelLangKey: 'chart.quarterUnit', value: 5 },
  { labelLangKey: 'chart.yearUnit', value: 6 },
]

export const QualityList: readonly OptionChoice[] = [
  { label: 'Low', alias: 'Low', value: 0 },
  { label: 'Median', alias: 'Median', value: 1 },
  { label: 'High', alias: 'High', value: 2 },
]

export const CheckHistoryList: readonly OptionChoice[] = [
  { label: 'True', alias: 'True', value: true },
  { label: 'False', alias: 'False', value: false },
]

const { SOLID, DASHED, DOTTED } = webChart_LineType

const createInput =
  (minimum: number, isWhole: boolean) =>
  (name: string, label: string, value: string | number): IndexOptionItem => ({
    name,
    label,
    value,
    type: 'input',
    numberRange: { minimum, isWhole },
  })
/** Creates an input for a number of bars, at least 1. */
export const lengthInput = createInput(1, true)
/** Creates an input for a number of bars, at least 0. */
export const countInput = createInput(0, true)
/**
 * Creates an input for the number of bars by which a series is shifted into the future, or into the past if negative.
 */
export const distanceInput = createInput(Number.NEGATIVE_INFINITY, true)
/** Creates an input for a number with decimals, at least 0. */
export const factorInput = createInput(0, false)
/** Creates an input for a number with decimals, which may be negative. */
export const deviationInput = (value: string | number, label = 'Deviation:') =>
  createInput(Number.NEGATIVE_INFINITY, false)('deviation', label, value)

export const select = (
  name: string,
  label: string,
  value: OptionValue,
  options: readonly OptionChoice[],
  labelLangKey?: string,
): IndexOptionItem => ({ name, label, ...(labelLangKey && { labelLangKey }), value, type: 'select', options })

export const periodInput = (value: string | number) => lengthInput('period', 'Period:', value)
export const shiftInput = (value: string | number = '0') => distanceInput('shift', 'Shift:', value)
export const calMode = (value: number) => select('calMode', 'Cal Mode:', value, CalModeList)
export const applyTo = (value: number, label = 'Apply to:') => select('applyTo', label, value, ApplyToList)

export const line = (
  name: string,
  label: string,
  lineColor: string,
  lineStyle: number = SOLID,
  lineWidth = 1,
): IndexStyleItem => ({ name, label, lineColor, lineStyle, lineWidth })

/** Style of a histogram or a mark, which has a colour but no line. */
export const colour = (name: string, label: string, lineColor: string): IndexStyleItem => ({ name, label, lineColor })

const level =
  (lineStyle: number) =>
  (value: string): IndexLevelLine => ({ lineColor: '#7f7f7f', lineStyle, lineWidth: 1, value })
export const solidLevel = level(SOLID)
export const dashedLevel = level(DASHED)
export const dottedLevel = level(DOTTED)
