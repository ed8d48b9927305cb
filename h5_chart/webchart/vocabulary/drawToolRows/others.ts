/**
 * Options of all other tools: patterns, waves, cycles, forecasts, volume tools, ranges, marks,
 * shapes, brushes and texts.
 */
import { webChart_KLineType, webChart_LineArrow, webChart_LineType, webChart_WaveType } from '../enumerations'
import { applyToEnum } from '../priceSource'
import { primaryColor } from '../primaryColor'
import { pocLineAndBackground, valueAreaLines } from '../profileStyles'
import { webChart_ToolType as T } from '../toolTypes'
import {
  barsPatternMode,
  defaultFillColor,
  filled,
  noLine,
  type ToolRow,
  type ToolRows,
  tool_style_text,
} from './shared'

/**
 * Builds `otherRows`, a table from tool codes to the points, flags and starting options of each
 * tool. Fragments for texts, boxes, fills and marks are spread into the rows, and the order
 * matters, because a later field replaces an earlier one of the same name. Some fragments appear
 * twice in a row: in `options`, so that a new drawing has the fields, and in `content`, so that
 * they stay out of the tool's defaults and templates.
 */
const { SOLID, DASHED } = webChart_LineType
/**
 * `T.PATH` starts with an arrow at its right end only, and the curves have plain ends on both
 * sides.
 */
const { NORMAL, ARROW } = webChart_LineArrow

/**
 * Creates the options of a wave tool. `textList` contains the labels for the large, the middle and the small degrees of
 * waves. There are three degrees of each size.
 */
const waveOptions = (...textList: readonly string[][]) => ({
  fontSize: 14,
  waveType: webChart_WaveType.MIDDLE,
  textList,
})
/**
 * Splits into UTF-16 units. The Roman numerals of the impulsive wave, such as 'Ⅳ', are single
 * characters of one unit, so each stays one label. A character that takes two units, such as an
 * emoji, would be torn into two halves.
 */
const lettersOf = (text: string) => text.split('')
/**
 * '0abc' gives the lists 0 a b c, 0 A B C and 0 a b c; `toUpperCase` leaves the 0 unchanged. The 0
 * labels the starting point, so a text needs as many characters as the row has points, here 4. The
 * large and the small degrees look the same and only the middle ones have capitals.
 */
const letterWaveOptions = (letters: string) =>
  waveOptions(lettersOf(letters), lettersOf(letters.toUpperCase()), lettersOf(letters))

/** Fields of a planned position that are computed when it is painted. */
const computedFields = { lotSize: '', entryPrice: '', profitPrice: '', stopPrice: '', profitTicks: '', stopTicks: '' }
/**
 * Spreads `computedFields`, so that a new position has these fields as empty texts until they are
 * computed. The spelling of `acountSize` has to stay, because drawings are stored with that name.
 */
const positionOptions = () => ({
  lineWidth: 1,
  lineColor: '#787b86',
  acountSize: 1000,
  risk: 25,
  riskMode: 1,
  ...computedFields,
  stopColor: 'rgba(242,54,69,0.2)',
  targetColor: 'rgba(8,153,129, 0.2)',
  textColor: '#ffffff',
  entryColor: 'rgba(120,123,134,1)',
  showPriceLabel: true,
  showStatsMode: false,
  alwaysShowInfo: false,
  hideLineWidth: true,
  hideLineStyle: true,
})

/**
 * Returns two separate objects, so that either line of a band can be restyled without the other.
 * The anchored VWAP calls it three times, once for each of its three bands.
 */
const vwapBandLines = (lineColor: string) => [
  { selected: true, lineColor, lineWidth: 1 },
  { selected: true, lineColor, lineWidth: 1 },
]

/**
 * Each of the two profile tools calls this for its own object and then adds `spaceBetween` and
 * `direction`. The last two digits of a colour are its opacity: b3 is 179 of 255, about 70%, and
 * 40 is 64 of 255, about 25%. The value area and the rest of the profile thus share one blue in
 * two strengths. Names with `volumn` are stored field names and have to keep their spelling.
 */
const volumeProfile = () => ({
  showRow: 1,
  showNum: 0,
  fontColor: '#1F2533',
  layout: 0,
  rowCount: 24,
  volumnType: 1,
  volumnPoint: 70,
  extendRight: false,
  width: 30,
  valueAreaColor: '#2864FFb3',
  disValueAreaColor: '#2864FF40',
  volumnDownColor: '#FBC02D40',
  numberDownColor: '#FBC02Db3',
  ...valueAreaLines(false),
  showPOC: true,
  ...pocLineAndBackground(),
})

/**
 * Leaves out the extensions, because they depend on the direction: a date range extends to the top
 * and bottom, a price range to the left and right.
 */
const range = {
  lineStyle: false,
  ...filled,
  labelColor: '#1F2533',
  labelFontSize: 12,
  labelFillColor: '#ffffff',
  showLabelBg: true,
}

/**
 * `noLine` sets all three line fields to null, so the user can edit the fill of a mark but no
 * line.
 */
const markOptions = (fillColor: string) => ({ ...noLine, fillColor, showBg: true })
/**
 * Appends 30 as the opacity of the fill, which is 48 of 255 or about 19%: '#ffa940' gets the fill
 * '#ffa94030'. This only works for colours with six hex digits; an rgba text or a colour that
 * already has an opacity would become invalid.
 */
const shapeOptions = (lineColor: string) => ({ lineColor, fillColor: `${lineColor}30`, showBg: true })

/** The options that most tools with a text box share. Each tool adds its own look. */
const { lineHeight: _unused, iconColor, ...textStyle } = tool_style_text
/**
 * `textStyle` is `tool_style_text` without `lineHeight` and `iconColor`, so neither reaches a text
 * tool by this way. Tools that need an icon colour add `iconColor` themselves. The line width and
 * style are null and thus not editable, unless a tool such as the callout sets them after the
 * spread.
 */
const plainText = { value: '', ...textStyle, Bold: false, Underline: false, Italic: false }
/** A text box that gets the size of its text. */
const autoSize = { width: 'auto', textWidth: 0, textHeight: 0 }
/**
 * Has to come after `plainText`, which would otherwise bring back the primary colour and the font
 * size 14.
 */
const darkText = { textColor: '#1F2533', fontSize: 12 }
/**
 * Only turns the box off. The fill colour from `plainText` stays in the options, so there is a
 * colour if the user turns the background on.
 */
const withoutBox = { showBg: false, showBorder: false }
/**
 * Sets both switches explicitly, because `plainText` has neither of them.
 */
const withBox = { showBg: true, showBorder: true }
/**
 * In contrast to texts with `autoSize`, a note starts with a fixed width of 240 and a text width
 * of 200; only the height starts at 0. The two tools that use it add `fixed`, which is false for
 * the note and true for the anchored one.
 */
const note = {
  ...plainText,
  ...darkText,
  fillColor: '#ffffffff',
  showBg: true,
  showBorder: false,
  width: 240,
  textWidth: 200,
  textHeight: 0,
  iconColor,
}

/**
 * `mirror` and `overturn` are the settings, while the two `already` fields are also listed under
 * `painted` of the bars pattern. Painting may therefore update those two without it counting as a
 * change by the user, whereas a change of `mirror` or `overturn` does count.
 */
const unmirrored = { mirror: false, overturn: false, alreadyMirror: false, alreadyOverturn: false }
/**
 * Identifies the chosen icon. As `content` of the icon tool it belongs to a single drawing, while
 * colour, size and rotation are ordinary options that can become defaults.
 */
const picture = { draw_icon_bigType: 1, draw_icon_key: '', draw_icon_canChangeColor: 0, draw_icon_key_id: '' }
/**
 * As `content`, this keeps what the user wrote in one drawing from becoming the default text of
 * the next one.
 */
const emptyText = { value: '' }

/**
 * Long and short positions share this one row, so a difference between them can't come from here.
 * The names in `painted` are derived from `computedFields`: its six keys plus `topColor` and
 * `bottomColor` make eight. A field added to `computedFields` thus gets its initial value, stays
 * out of templates and doesn't count as a user change, without further edits.
 */
const positionRow: ToolRow = {
  dragsPriceTags: true,
  options: positionOptions(),
  content: computedFields,
  painted: { fields: [...Object.keys(computedFields), 'topColor', 'bottomColor'] },
}

/**
 * Where a pattern or wave has labels, their number must match `points`: head and shoulders has 7
 * of both, with empty texts for the points without a name. Each row with 0 points is either a
 * multi-point tool or a brush, which tells how its drawing ends. An empty row, as for the image,
 * means one point and no extra options. The anchored VWAP keeps its calculation in `dataRemember`,
 * which is also `content`, so cached results of one drawing don't get into templates.
 */
export const otherRows: ToolRows = {
  [T.HEAD_AND_SHOULDERS_PATTERN]: {
    points: 7,
    options: { ...filled, textList: ['', 'leftShoulder', '', 'head', '', 'rightShoulder', ''] },
  },
  [T.XABCD_PATTERN]: { points: 5, options: { ...filled, textList: lettersOf('XABCD') } },
  [T.ABCD_PATTERN]: { points: 4, options: { textList: lettersOf('ABCD') } },
  [T.SAIF_FORM]: { points: 5, options: { ...filled, textList: lettersOf('XABCD') } },
  [T.TRIANGULAR_STATE]: { points: 4, options: { ...filled, textList: lettersOf('ABCD') } },
  [T.THREE_DRIVE_FORM]: { points: 7 },

  [T.ELLIOTT_IMPULSIVE_WAVE_12345]: {
    points: 6,
    options: waveOptions(lettersOf('0ⅠⅡⅢⅣⅤ'), lettersOf('012345'), lettersOf('0ⅰⅱⅲⅳⅴ')),
  },
  [T.ELLIOTT_CORRECTIVE_WAVE_ABC]: { points: 4, options: letterWaveOptions('0abc') },
  [T.ELLIOTT_TRIANGLE_ABCDE]: { points: 6, options: letterWaveOptions('0abcde') },
  [T.ELLIOTT_DOUBLE_COMBINATION_WAVE_WXY]: { points: 4, options: letterWaveOptions('0wxy') },
  [T.ELLIOTT_TRIPLET_WAVE_WXYXZ]: { points: 6, options: letterWaveOptions('0wxyxz') },

  [T.CYCLIC_PERIODIC_LINE]: {
    points: 2,
    options: { lineWidth: 1, lineColor: '#f759ab', lineStyle: SOLID, linkLineStyle: DASHED },
  },
  [T.TIME_CYCLES]: { points: 2, options: { lineStyle: SOLID, ...filled } },
  [T.SINE_LINE]: { points: 2 },

  [T.FORECAST]: {
    points: 2,
    options: {
      arrowWidth: 10,
      arrowClose: true,
      sourceTextColor: '#ffffff',
      sourceBgColor: '#00B18AE6',
      sourceLineColor: '#00B18AE6',
      targetTextColor: '#ffffff',
      targetBgColor: '#00B18AE6',
      targetLineColor: '#00B18AE6',
      successTextColor: '#ffffff',
      successBgColor: '#3BCC6DE6',
      failedTextColor: '#ffffff',
      failedBgColor: '#EB413DE6',
    },
    painted: { fields: ['fail'] },
  },
  [T.LONG_POSITION]: positionRow,
  [T.SHORT_POSITION]: positionRow,
  [T.BARS_PATTERN]: {
    points: 2,
    needsBars: true,
    isBarredFromTicks: true,
    options: {
      lineWidth: null,
      lineStyle: null,
      mode: barsPatternMode.HIGH_LOW,
      ...unmirrored,
    },
    content: unmirrored,
    painted: { fields: ['kLineData', 'barsInfo', 'alreadyMirror', 'alreadyOverturn'], prices: [1] },
  },
  [T.GHOST_FEED]: {
    points: 0,
    isMultiPoint: true,
    isBarredFromTicks: true,
    options: {
      ...noLine,
      riseSolidColor: 'rgba(1,224,175,0.7)',
      riseFrameColor: 'rgba(1,224,175,1)',
      fallSolidColor: 'rgba(239,83,80, 0.7)',
      fallFrameColor: 'rgba(239,83,80, 1)',
      middleLineColor: '#787b86',
      opacity: 70,
    },
    painted: { fields: ['kLineStep', 'period'] },
  },
  [T.PROJECTION]: { points: 3 },

  [T.ANCHORED_VWAP]: {
    options: {
      lineColor: '#2088E6',
      lineStyle: null,
      lineWidth: 2,
      calcMode: 'Standard Deviation',
      sdMultiple: 1.68,
      bands0: true,
      bands0Multiple: 1,
      bands1: false,
      bands1Multiple: 2,
      bands2: false,
      bands2Multiple: 3,
      lineList: [vwapBandLines('#4CAF50'), vwapBandLines('#808103'), vwapBandLines('#03897B')],
      source: applyToEnum.hlc,
      maxPointCount: 20,
      showPriceLabel: true,
      tendency: { showBg: true, lineColor: '#07A96233' },
      timmer: null,
      dataRemember: {
        period: undefined,
        calcMode: undefined,
        source: undefined,
        bands0Multiple: undefined,
        bands1Multiple: undefined,
        bands2Multiple: undefined,
        startPointT: undefined,
        endPointT: undefined,
        startXIdx: undefined,
        dataK: [],
        data: { res: [], resLow: [[], [], []], resHight: [[], [], []] },
        dataHold: { base: [], 'BASE*v': [], 'total_BASE*v': [], total_v: [], 'total_BASE*v/total_v': [] },
      },
    },
    content: { dataRemember: {} },
    painted: { prices: [0] },
  },
  [T.FIXED_RANGE_VOLUME_PROFILE]: {
    points: 2,
    isBarredFromTicks: true,
    options: { ...volumeProfile(), spaceBetween: false, direction: 'left' },
    painted: { prices: [0, 1] },
  },
  [T.ANCHORED_VOLUME_PROFILE]: {
    isBarredFromTicks: true,
    options: { ...volumeProfile(), fillColor: '#00B18A', spaceBetween: true, direction: 'right' },
    painted: { prices: [0] },
  },

  [T.DATE_RANGE]: { points: 2, options: { ...range, extendTop: false, extendBottom: false } },
  [T.PRICE_RANGE]: { points: 2, options: { ...range, extendLeft: false, extendRight: false } },
  [T.DATE_PRICE_RANGE]: {
    points: 2,
    options: {
      ...range,
      extendLeft: false,
      extendRight: false,
      showFrame: false,
      frameLineColor: primaryColor,
      frameLineWidth: 1,
    },
  },

  [T.ARROW_MARKER]: { points: 2, options: markOptions(primaryColor) },
  [T.ARROW_MARK_UP]: { options: markOptions('#26A69A') },
  [T.ARROW_MARK_DOWN]: { options: markOptions('#ef5350') },
  [T.FLAG_MARK]: { options: markOptions('#f78b02') },
  [T.PATH]: { points: 0, isMultiPoint: true, options: { lineLeftArrow: NORMAL, lineRightArrow: ARROW } },

  [T.POLYLINE]: { points: 0, isMultiPoint: true },
  [T.RECTANGLE]: { points: 2, options: filled },
  [T.ROTATED_RECTANGLE]: { points: 3, options: filled },
  [T.TRIANGLE]: { points: 3, options: shapeOptions('#ffa940') },
  [T.CIRCLE]: { points: 2, options: filled },
  [T.OVAL]: { points: 3, options: shapeOptions('#ff4d4f') },
  [T.ARC]: { points: 3, options: filled },
  [T.CURVE]: { points: 2, options: { lineLeftArrow: NORMAL, lineRightArrow: NORMAL } },
  [T.DOUBLE_CURVE]: { points: 2, options: { lineLeftArrow: NORMAL, lineRightArrow: NORMAL } },
  [T.POLYGON]: { points: 0, isMultiPoint: true, options: shapeOptions('#722ed1') },

  [T.FREE_LINE_DRAWING]: { points: 0, isStroke: true, options: { lineStyle: null, lineWidth: 2 } },
  [T.HIGHLIGHTER]: {
    points: 0,
    isStroke: true,
    options: { lineWidth: null, lineStyle: null, lineColor: '#f2364533' },
  },

  [T.TEXT]: {
    hasEditor: true,
    options: { ...plainText, ...withoutBox, width: 'auto', maxWidth: 240, textWidth: 0, textHeight: 0 },
    content: emptyText,
  },
  [T.ANCHORED_TEXT]: {
    needsNoTime: true,
    hasEditor: true,
    options: { ...plainText, ...withoutBox, ...autoSize, fixed: true, absolutePoints: [] },
    content: { value: '', absolutePoints: [] },
  },
  [T.NOTE]: { options: { ...note, fixed: false }, content: emptyText },
  [T.ANCHORED_NOTE]: { needsNoTime: true, options: { ...note, fixed: true }, content: emptyText },
  [T.CALLOUT]: {
    points: 2,
    hasEditor: true,
    options: {
      ...plainText,
      lineColor: '#0097A7',
      lineWidth: 2,
      lineStyle: SOLID,
      fillColor: '#0097A7b3',
      textColor: '#ffffff',
      fontSize: 12,
      paddingSize: [8, 6],
      ...withBox,
      ...autoSize,
      hideLineStyle: true,
      borderRadiusList: [4, 4, 4, 4],
    },
    content: emptyText,
  },
  [T.COMMENT]: {
    hasEditor: true,
    options: {
      ...plainText,
      lineWidth: 2,
      fillColor: primaryColor,
      textColor: '#1F2533',
      lineSpace: 0,
      paddingSize: 12,
      ...withBox,
      ...autoSize,
      borderRadiusList: [20, 20, 20, 2],
    },
    content: emptyText,
  },
  [T.PRICE_LABEL]: {
    options: {
      lineWidth: null,
      lineStyle: null,
      fillColor: primaryColor,
      ...darkText,
      lineSpace: 3,
      Bold: true,
      paddingSize: [8, 6],
      ...withBox,
      borderRadiusList: [4, 4, 4, 4],
    },
    content: emptyText,
  },
  [T.PRICE_NOTE]: {
    points: 2,
    options: {
      ...plainText,
      ...darkText,
      fillColor: '#01e0afff',
      ...withBox,
      textWidth: 0,
      textHeight: 0,
      borderRadiusList: [4, 4, 4, 4],
      borderColor: tool_style_text.lineColor,
      comment: '',
      commentchecked: false,
      commentColor: '#01e0af4d',
      commentSize: 12,
      commentBold: false,
      commentItalic: false,
      verticallyAligned: 'center',
      horizontallyAligned: 'top',
    },
    content: { comment: '' },
  },
  [T.SIGNPOST]: {
    hasEditor: true,
    options: {
      ...plainText,
      ...darkText,
      lineColor: '#000000',
      fillColor: '#ffffffff',
      ...withBox,
      maxWidth: 240,
      textWidth: 200,
      textHeight: 0,
      iconColor,
    },
    content: emptyText,
  },

  [T.IMAGE]: {},
  [T.ICON]: {
    options: {
      ...noLine,
      ...picture,
      draw_icon_color: '',
      draw_icon_size: 50,
      outLineWidth: 1,
      outLineStyle: SOLID,
      outLineColor: primaryColor,
      fillColor: primaryColor,
      rotate: 0,
    },
    content: picture,
  },
  [T.MEASURE]: {
    points: 2,
    isNeverHit: true,
    isNeverDragged: true,
    options: {
      lineStyle: null,
      lineWidth: 1,
      lineColor: 'rgba(247,82,95,1)',
      fillColor: 'rgba(247,82,95,0.1)',
      labelColor: '#ffffff',
      labelFontSize: 12,
      labelFillColor: 'rgba(247,82,95,1)',
    },
  },
  [T.ZOOMIN]: {
    points: 2,
    isNeverHit: true,
    isNeverDragged: true,
    options: { lineWidth: 1, fillColor: defaultFillColor },
  },
  [T.TEST_THREE_POINTS_TO_LINE]: { isNeverDragged: true },
  [T.SUPERPOSITION]: {
    options: {
      lineType: webChart_KLineType.CANDLESTICKS,
      lineWidth: 1,
      priceType: 1,
      upColor: '#52c41a',
      upBorderColor: '#52c41a',
      downColor: '#eb2f96',
      downBorderColor: '#eb2f96',
    },
  },
}
