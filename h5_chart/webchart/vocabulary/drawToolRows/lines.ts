/** Options of the lines, channels, pitchforks, and Fibonacci and Gann tools. */
import { webChart_LineArrow, webChart_LineType } from '../enumerations'
import { primaryColor } from '../primaryColor'
import { webChart_ToolType as T } from '../toolTypes'
import {
  _webChart_getRandomKey,
  defaultFillColor,
  fibonacci_lineList,
  infoPosition,
  levelLines,
  lineOf,
  multicoloured,
  type ToolRows,
  textPosition,
} from './shared'

/**
 * Builds `lineRows`, a table that maps tool codes to the points, flags and starting options of
 * each tool. Small constant objects and builder functions supply the shared fields, and a row
 * spreads them and then writes its own values, so the later field wins. Builders are functions
 * where their result contains lists, so that each row gets its own entries. All of this runs once,
 * when the module loads, and a new drawing then starts from a copy of its row's options.
 */
const { NORMAL, ARROW } = webChart_LineArrow
/**
 * `levelLines` writes the line style as the plain number 1, which is the value of `SOLID`. Both
 * forms therefore end up as the same code in a drawing.
 */
const { SOLID, DASHED } = webChart_LineType

/** The options that trend lines and trend angles share. */
const lineOptions = {
  extendLeft: false,
  extendRight: false,
  showCenter: false,
  priceLabel: false,
  showPriceRange: false,
  showPercent: false,
  showPoints: false,
  showKLineRange: false,
}
/**
 * `infoPosition` and `textPosition` number their sides differently: `RIGHT` is 3 here, but 2 in
 * `textPosition`. The two must not be mixed up.
 */
const infoBox = { alwaysShowInfo: false, position: infoPosition.RIGHT }
/**
 * Lacks the arrows and the switches for time range, distance and angle that `trendLine` has.
 */
const trendAngle = { ...lineOptions, ...infoBox }
/**
 * Base of the slash, ray, extended line, arrow and info line. Each of them spreads it first and
 * overrides single fields afterwards; in the reverse order the defaults here would undo the
 * change. `T.SLASH` uses the object itself, so it must not be modified in place.
 */
const trendLine = {
  lineLeftArrow: NORMAL,
  lineRightArrow: NORMAL,
  ...lineOptions,
  showTimeRange: false,
  showDistance: false,
  showAngle: false,
  ...infoBox,
}

/**
 * Turns on the whole set of measurements and keeps the box visible. The extensions, `showCenter`
 * and `priceLabel` stay false, as inherited from `trendLine`.
 */
const infoLine = {
  ...trendLine,
  showPriceRange: true,
  showPercent: true,
  showPoints: true,
  showKLineRange: true,
  showTimeRange: true,
  showDistance: true,
  showAngle: true,
  alwaysShowInfo: true,
  position: infoPosition.CENTER,
}

/**
 * The two channels that use this differ only in the colour of their price text. No line colour or
 * width is set here, so those come from the base style. The price text has a colour and a size
 * from the start, although `priceSelect` is off.
 */
const slopedChannelOptions = (priceColor: string) => ({
  lineLeftArrow: NORMAL,
  lineRightArrow: NORMAL,
  extendLeft: false,
  extendRight: false,
  fillColor: defaultFillColor,
  showBg: true,
  priceSelect: false,
  priceColor,
  priceFontSize: 12,
  priceFontWeight: false,
  priceFontItalic: false,
})

/**
 * Ascending by `val`. Only 0.5 and 1 are selected in a new drawing; the others are there for the
 * user to turn on.
 */
const pitchforkSteps: readonly (readonly [val: number, select: boolean, lineColor: string])[] = [
  [0.25, false, '#ffb74d'],
  [0.382, false, '#81c784'],
  [0.5, true, '#089981'],
  [0.618, false, '#089981'],
  [0.75, false, '#00bcd4'],
  [1, true, '#2962ff'],
  [1.5, false, '#9c27b0'],
  [1.75, false, '#e91e63'],
  [2, false, '#f77c80'],
]

/**
 * A function, so that the four pitchforks don't share step objects or keys. The entry `[0.5, true,
 * '#089981']` becomes `{ val: 0.5, select: true, lineWidth: 2, lineColor: '#089981', lineStyle: 1,
 * key }`. The keys are random and change with each load of the module, so they can tell entries of
 * a list apart but can't identify a default step. The outer `lineColor` is only the marker
 * 'multiple'; the real colours are in `channel` and `steps`.
 */
const pitchforkOptions = () => ({
  channel: { select: true, ...lineOf(2, '#f23645', SOLID) },
  extendLine: false,
  showBg: true,
  ...multicoloured,
  lineWidth: 2,
  lineStyle: SOLID,
  opacity: 19,
  steps: pitchforkSteps.map(([val, select, lineColor]) => ({
    val,
    select,
    ...lineOf(2, lineColor, SOLID),
    key: _webChart_getRandomKey(),
  })),
})

/** Fills the areas between neighbouring levels. */
const bandOptions = { showBg: true, fillAlpha: 27 }
/**
 * The line is nested under `tendency`, so its colour doesn't overwrite the 'multiple' that most
 * callers have at the top level. The parameters are in a different order from those of `lineOf`:
 * style first, then colour.
 */
const trendLineOptions = (lineStyle: number, lineColor: string) => ({
  showTendency: true,
  tendency: lineOf(2, lineColor, lineStyle),
})

/**
 * `fibonacci_lineList` creates new levels at each call, so the tools built from this can't change
 * each other's list. The channels use it as it is, without a trend line.
 */
const priceLevelOptions = () => ({
  ...multicoloured,
  lineList: fibonacci_lineList(),
  showRatio: true,
  showPrice: false,
  textPosition: textPosition.LEFT,
  extendLeft: false,
  extendRight: false,
  ...bandOptions,
})

/**
 * Adds a dashed trend line and the `overturn` switch to the price levels. Retracement and
 * extension each call it for their own copy.
 */
const retracementOptions = () => ({ ...priceLevelOptions(), ...trendLineOptions(DASHED, '#787b86'), overturn: false })

/**
 * Can be a plain constant because it contains no nested objects. Its users add their own
 * `lineList`. `textAlign` takes its code from `textPosition` as well, so `RIGHT` is 2 here.
 */
const timeLevelOptions = {
  ...multicoloured,
  textPosition: textPosition.BOTTOM,
  textAlign: textPosition.RIGHT,
  ...bandOptions,
}

/**
 * `slice(1)` relies on 0 being the first level of the default list. Ten levels remain, from 0.236
 * to 4.236, and 4.618 is added at the end, which makes eleven again. `lastColor` applies to that
 * added level only.
 */
const fibonacciArcOptions = (lastColor: string) => ({
  ...multicoloured,
  ...trendLineOptions(DASHED, '#787b86'),
  ...bandOptions,
  // An arc for the ratio 0 would be a point.
  lineList: [...fibonacci_lineList().slice(1), ...levelLines([[4.618, lastColor]])],
})

/**
 * A level before its line style is added. Whether it is selected isn't part of the pair, because
 * both users of this type select all their levels.
 */
type ColouredLevel = readonly [value: number, lineColor: string]

/**
 * Similar to `levelLines`, but the number is stored as `value` instead of `ratio`, and no level
 * starts unselected. `[0.25, 'rgb(245, 185, 127)']` becomes `{ selected: true, value: 0.25,
 * lineWidth: 2, lineColor: 'rgb(245, 185, 127)', lineStyle: 1 }`.
 */
const angleLevels = (levels: readonly ColouredLevel[]) =>
  levels.map(([value, lineColor]) => ({ selected: true, value, ...lineOf(2, lineColor, SOLID) }))

/**
 * Used for both the price and the time steps of the Gann box, so a change here affects both
 * directions.
 */
const gannBoxLevels: readonly ColouredLevel[] = [
  [0, '#979797'],
  [0.25, '#ffa940'],
  [0.382, '#ffdf3d'],
  [0.5, '#a0d911'],
  [0.618, '#1bcf3b'],
  [0.75, '#13c2c2'],
  [1, '#1890ff'],
]
/**
 * Called once for prices and once for times, so that the two lists have separate objects and keys.
 * The fields are named `val` and `select`, unlike `ratio` and `selected` of the Fibonacci levels;
 * since names are part of the stored format, they can't be unified.
 */
const gannBoxSteps = () =>
  gannBoxLevels.map(([val, lineColor]) => ({
    val,
    select: true,
    ...lineOf(1, lineColor, SOLID),
    key: _webChart_getRandomKey(),
  }))

/**
 * All four sides of the Gann box refer to this one object. Changing it in place through one side
 * would change the other three too.
 */
const sideLabel = { text: '', select: true }

/**
 * `val` is a text such as '1/8' here, not a number as in the other step lists.
 */
const gannFanSteps: readonly (readonly [val: string, lineColor: string])[] = [
  ['1/8', '#ffa940'],
  ['1/4', '#ffdf3d'],
  ['1/3', '#a0d911'],
  ['1/2', '#1bcf3b'],
  ['1/1', '#13c2c2'],
  ['2/1', '#1890ff'],
  ['3/1', '#2f54eb'],
  ['4/1', '#722ed1'],
  ['8/1', '#f759ab'],
]

/**
 * The label counts fifths while `val` is the fraction: '2' stands for 2 / 5 = 0.4. Both outer
 * edges, 0 and 1, have the same grey.
 */
const gannGrid: readonly (readonly [text: string, val: number, lineColor: string])[] = [
  ['0', 0, '#979797'],
  ['1', 1 / 5, '#ffa940'],
  ['2', 2 / 5, '#ffdf3d'],
  ['3', 3 / 5, '#a0d911'],
  ['4', 4 / 5, '#1bcf3b'],
  ['5', 1, '#979797'],
]

/**
 * `val` is the first number of the text divided by the second: '1x8' gives 0.125 and '2x1' gives
 * 2. `gannSquareOptions` selects angles by their text, so renaming one can change whether it
 * starts selected.
 */
const gannAngles: readonly (readonly [text: string, val: number, lineColor: string])[] = [
  ['1x8', 1 / 8, '#722ed1'],
  ['1x5', 1 / 5, '#ff4d4f'],
  ['1x4', 1 / 4, '#979797'],
  ['1x3', 1 / 3, '#ffa940'],
  ['1x2', 1 / 2, '#a0d911'],
  ['1x1', 1, '#1bcf3b'],
  ['2x1', 2, '#1bcf3b'],
  ['3x1', 3, '#a0d911'],
  ['4x1', 4, '#2f54eb'],
  ['5x1', 5, '#722ed1'],
  ['8x1', 8, '#722ed1'],
]

/**
 * The label is made from both numbers, so `[1.5, 0]` gets '1.5x0'. A pair must therefore occur
 * only once to keep the labels distinct.
 */
const gannCircles: readonly (readonly [val1: number, val2: number, lineColor: string])[] = [
  [1, 0, '#ff4d4f'],
  [1, 1, '#ffa940'],
  [1.5, 0, '#ffa940'],
  [2, 0, '#ffdf3d'],
  [2, 1, '#ffdf3d'],
  [3, 0, '#a0d911'],
  [3, 1, '#a0d911'],
  [4, 0, '#1bcf3b'],
  [4, 1, '#1bcf3b'],
  [5, 0, '#13c2c2'],
  [5, 1, '#13c2c2'],
]

/**
 * The line width and style here are top-level defaults; lines in the lists have their own.
 */
const gannStyle = { lineWidth: 1, lineStyle: SOLID, ...multicoloured, opacity: 19, showBg: true }

/**
 * `gridLineWidth` sets the width of lines, angles and circles, while the top-level `lineWidth`
 * stays 1 from `gannStyle`. All lines and circles start selected, but only three of the eleven
 * angles: '1x2' (0.5), '1x1' (1) and '2x1' (2). The label's `fontSize` is a text with a unit,
 * unlike the numeric font sizes of other tools.
 */
const gannSquareOptions = (gridLineWidth: number) => ({
  ...gannStyle,
  showLabel: true,
  labelStyle: { offset: 14, fontSize: '12px', color: '#5b616e', fontWeight: 'normal', fontStyle: 'normal' },
  lines: gannGrid.map(([text, val, lineColor]) => ({
    select: true,
    text,
    val,
    ...lineOf(gridLineWidth, lineColor, SOLID),
  })),
  angles: gannAngles.map(([text, val, lineColor]) => ({
    select: ['1x2', '1x1', '2x1'].includes(text),
    text,
    val,
    ...lineOf(gridLineWidth, lineColor, SOLID),
  })),
  circles: gannCircles.map(([val1, val2, lineColor]) => ({
    select: true,
    text: `${val1}x${val2}`,
    val1,
    val2,
    ...lineOf(gridLineWidth, lineColor, SOLID),
  })),
})

/**
 * The fill of the equidistant channel is this colour written out as rgba: f7, 59 and ab are 247,
 * 89 and 171. Both need to change together.
 */
const pink = '#f759ab'

/**
 * A row without `points` takes one point. The type accepts any number as a key, so the compiler
 * doesn't report a tool that has no row. `painted.prices` counts from 0: for the trend angle, the
 * price of the second point is computed, and for the regression channel those of both points. The
 * time cycle builds its levels from a list of numbers, where 0 becomes grey and the others blue.
 */
export const lineRows: ToolRows = {
  [T.HORIZONTAL_LINE]: { needsNoTime: true, hasPriceTag: true },
  [T.VERTICAL_LINE]: { isInAllPanels: true, hasTimeTag: true },
  [T.CROSS_LINE]: { hasPriceTag: true, hasTimeTag: true },
  [T.SLASH]: { points: 2, options: trendLine },
  [T.RAY]: { points: 2, options: { ...trendLine, extendRight: true } },
  [T.H_RAY]: { hasPriceTag: true },
  [T.INFO_LINE]: { points: 2, options: infoLine },
  [T.EXTENDED_LINE]: { points: 2, options: { ...trendLine, extendLeft: true, extendRight: true } },
  [T.TREND_ANGLE]: { points: 2, options: trendAngle, painted: { prices: [1] } },
  [T.ARROW]: { points: 2, options: { ...trendLine, lineRightArrow: ARROW } },

  [T.EQUIDISTANT_CHANNEL]: {
    points: 3,
    options: {
      ...lineOf(1, pink, SOLID),
      channel: lineOf(1, pink, SOLID),
      mid: lineOf(1, pink, SOLID),
      showBg: true,
      fillColor: 'rgba(247, 89, 171, 0.19)',
      extendLeft: true,
      extendRight: true,
    },
  },
  [T.LINEAR_REGRESSION_CHANNEL]: {
    points: 2,
    needsBars: true,
    painted: { prices: [0, 1] },
    options: {
      ...multicoloured,
      opacity: 19,
      showBg: true,
      extendLeft: true,
      extendRight: true,
      topOffset: { label: '', val: 2 },
      bottomOffset: { label: '', val: -2 },
      dataOrigin: 'c',
      topChannel: lineOf(1, '#1890ff', SOLID),
      midChannel: lineOf(1, '#ff4d4f', DASHED),
      bottomChannel: lineOf(1, pink, SOLID),
    },
  },
  [T.FLAT_TOP_BOTTOM]: { points: 3, options: slopedChannelOptions('#ff9800') },
  [T.DISJOINT_CHANNEL]: { points: 3, options: slopedChannelOptions('#089981') },

  [T.ANDREW_S_BIFURCATION_LINE]: { points: 3, options: pitchforkOptions() },
  [T.SCHIFF_PITCHFORK]: { points: 3, options: pitchforkOptions() },
  [T.MODIFIED_SCHIFF_PITCHFORK]: { points: 3, options: pitchforkOptions() },
  [T.INSIDE_PITCHFORK]: { points: 3, options: pitchforkOptions() },

  [T.FIBONACCI_RETRACEMENT_LEVELS]: { points: 2, options: retracementOptions() },
  [T.FIBONACCI_EXTENSION]: { points: 3, options: retracementOptions() },
  [T.FIBONACCI_TIME_CYCLE]: {
    points: 2,
    options: {
      ...timeLevelOptions,
      ...trendLineOptions(DASHED, '#7f7f7f'),
      lineList: levelLines([0, 1, 2, 3, 5, 8, 13, 21, 34, 55, 89].map((n) => [n, n === 0 ? '#7f7f7f' : '#2962ff'])),
    },
  },
  [T.FIBONACCI_CHANNELS]: { points: 3, options: priceLevelOptions() },
  [T.FIBONACCI_ARC]: { points: 2, options: fibonacciArcOptions('#e91e63') },
  [T.FIBONACCI_ANGLES]: {
    points: 2,
    options: {
      ...multicoloured,
      fanshou: false,
      opacity: 27,
      showGridLine: true,
      grid: lineOf(1, '#153899', SOLID),
      showBg: true,
      labelOptions: [
        { type: 1, value: true, key: 'left' },
        { type: 2, value: false, key: 'right' },
        { type: 3, value: false, key: 'top' },
        { type: 4, value: true, key: 'bottom' },
      ],
      priceLevels: angleLevels([
        [0, 'rgb(23, 199, 132)'],
        [0.25, 'rgb(245, 185, 127)'],
        [0.382, 'rgb(138, 63, 252)'],
        [0.5, 'rgb(31, 215, 240)'],
        [0.618, 'rgb(255, 118, 96)'],
        [0.75, 'rgb(71, 109, 247)'],
        [1, '#7f7f7f'],
      ]),
      timeLevels: angleLevels([
        [0, 'rgb(63, 204, 197)'],
        [0.25, 'rgb(63, 204, 197)'],
        [0.382, 'rgb(114, 174, 25)'],
        [0.5, 'rgb(247, 139, 2)'],
        [0.618, 'rgb(63, 204, 197)'],
        [0.75, 'rgb(155, 160, 255)'],
        [1, '#7f7f7f'],
      ]),
    },
  },
  [T.FIBONACCI_TREND_TIME]: {
    points: 3,
    options: {
      ...timeLevelOptions,
      ...trendLineOptions(DASHED, '#7f7f7f'),
      lineList: levelLines([
        [0, '#787b86'],
        [0.382, '#ff9800'],
        [0.5, '#4caf50', false],
        [0.618, '#089981'],
        [1, '#787b86'],
        [1.382, '#2962ff'],
        [1.618, '#2962ff'],
        [2, '#9c27b0'],
        [2.382, '#2962ff'],
        [2.618, '#2962ff'],
        [3, '#e91e63'],
      ]),
    },
  },
  [T.FIBONACCI_CIRCLES]: {
    points: 2,
    options: { ...fibonacciArcOptions('#f44336'), showHorizontalPosition: true },
  },
  [T.FIBONACCI_SPIRAL]: {
    points: 2,
    options: { maxSegments: 9, isClockwise: false, lineWidth: 2, lineColor: primaryColor },
  },
  [T.FIBONACCI_WEDGE]: {
    points: 3,
    options: {
      ...multicoloured,
      ...trendLineOptions(SOLID, '#787b86'),
      ...bandOptions,
      lineList: levelLines([
        [0.236, '#f23645'],
        [0.382, '#ff9800'],
        [0.5, '#4caf50'],
        [0.618, '#089981'],
        [0.786, '#00bcd4'],
        [1, '#787b86'],
        [1.618, '#2962ff', false],
        [2.618, '#f23645', false],
        [3.618, '#9c27b0', false],
        [4.236, '#e91e63', false],
        [4.618, '#e91e63', false],
      ]),
      showHorizontalPosition: true,
    },
  },
  [T.PITCHFAN]: {
    points: 3,
    options: {
      ...trendLineOptions(SOLID, primaryColor),
      ...bandOptions,
      lineList: levelLines([
        [0.25, '#ffb74d', false],
        [0.382, '#81c784', false],
        [0.5, '#00bcd4'],
        [0.618, '#089981', false],
        [0.75, '#00bcd4', false],
        [1, '#2962ff'],
        [1.5, '#9c27b0', false],
        [1.75, '#e91e63', false],
        [2, '#f77c80', false],
      ]),
    },
  },

  [T.GANN_BOX]: {
    points: 2,
    options: {
      ...gannStyle,
      labels: { left: sideLabel, right: sideLabel, top: sideLabel, bottom: sideLabel },
      priceSteps: gannBoxSteps(),
      timeSteps: gannBoxSteps(),
    },
  },
  [T.GANN_ANGLE_LINE]: {
    points: 2,
    options: {
      ...gannStyle,
      showLabel: true,
      steps: gannFanSteps.map(([val, lineColor]) => ({ val, select: true, ...lineOf(1, lineColor, SOLID) })),
    },
  },
  [T.GANN_SQUARE]: { points: 2, options: gannSquareOptions(1) },
  [T.GANN_SQUARE_FIXED]: { points: 2, options: gannSquareOptions(2) },
}
