/**
 * Paints the totals below the bars of a footprint: the sold and the bought volume below their columns, and a small
 * table with the delta and the total volume. The settings call this table a board.
 */
import { setContext } from '../paint/lineStyle'
import { fillTextLine, textWidth } from '../paint/text'
import { webChart_FrameParam } from '../state/themes'
import { type FootprintOptions, footprintLayout } from '../vocabulary/footprintOptions'
import { page } from '../vocabulary/page'
import { deltaOf, type FootprintMetrics } from './footprintColumns'
import type { FootprintBar } from './footprintData'
import { transFormNum } from './volumeTexts'

type Context = CanvasRenderingContext2D

/** A bar of a footprint and its position in px. */
export interface PlacedBar {
  readonly bar: FootprintBar
  /** x of the bar's centre. */
  readonly centreX: number
  /** y of the lower edge of the lowest row. */
  readonly bottomY: number
}

/** How the numbers in the cells of a footprint are painted. */
interface CellNumbers {
  readonly fontSize: number
  readonly areVisible: boolean
  /** Number of decimals of a volume. */
  readonly digits: number
}

type TableLine = ReturnType<typeof createTableLines>[number]

/** The table of totals below a bar. */
interface TotalsTable {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly fontSize: number
  readonly lines: readonly TableLine[]
  /** Returns the distance from the top of the table to the middle of its line `i`. */
  readonly lineMiddle: (i: number) => number
  /** Minimum free width beside the longest line. */
  readonly minFreeWidth: number
}

/** In px. */
const smallFontSize = 8
const getFont = (fontSize: number, weight = 'normal'): string => `${weight} ${fontSize}px HarmonyOSRegular`

/**
 * Paints the totals of all visible bars: the sums below the columns, and the tables. Leaves out a
 * table whose texts don't fit.
 */
export function drawTotals(
  ctx: Context,
  bars: readonly PlacedBar[],
  options: FootprintOptions,
  metrics: FootprintMetrics,
  cellNumbers: CellNumbers,
): void {
  const isTwoColumns = options.type === footprintLayout.SELL_AND_BUY
  if (isTwoColumns && cellNumbers.areVisible) drawVolumeSums(ctx, bars, options, metrics, cellNumbers)
  setContext(ctx, { font: getFont(smallFontSize, 'bold') })
  // Every table has a line that is at least as long as this one.
  const minTableWidth = textWidth(ctx, 'Delta 0')
  if (!options.showBoard || metrics.right - metrics.left < minTableWidth) return
  const mayHaveFullTable = !isTwoColumns && cellNumbers.areVisible
  const sumsHeight = isTwoColumns ? cellNumbers.fontSize : 0
  for (const placedBar of bars) {
    const lines = createTableLines(placedBar.bar, options, cellNumbers.digits)
    const isFullTableDrawn =
      mayHaveFullTable && drawFittingTable(ctx, createFullTable(placedBar, metrics, cellNumbers, lines), options)
    if (!isFullTableDrawn) drawFittingTable(ctx, createSmallTable(placedBar, metrics, sumsHeight, lines), options)
  }
}

function drawVolumeSums(
  ctx: Context,
  bars: readonly PlacedBar[],
  { sellBgs, buyBgs }: FootprintOptions,
  { columnLefts, columnWidth, gap }: FootprintMetrics,
  { fontSize, digits }: CellNumbers,
): void {
  const [sellLeft, buyLeft] = columnLefts
  // The left edges of the columns are relative to the centre of the bar.
  const drawSum = (volume: number, columnLeft: number, { centreX, bottomY }: PlacedBar) => {
    const x = centreX + columnLeft + columnWidth / 2
    const y = bottomY + 2 * gap + fontSize / 2
    ctx.fillText(transFormNum(volume, true, { digits }), x, y)
  }

  // Texts have the second of the four shades.
  setContext(ctx, { font: getFont(fontSize), textAlign: 'center', textBaseline: 'middle', fillStyle: sellBgs[1] })
  for (const placedBar of bars) drawSum(placedBar.bar.outV ?? 0, sellLeft, placedBar)
  setContext(ctx, { fillStyle: buyBgs[1] })
  for (const placedBar of bars) drawSum(placedBar.bar.inV ?? 0, buyLeft, placedBar)
}

function createTableLines(bar: FootprintBar, options: FootprintOptions, digits: number) {
  const formatVolume = (volume = 0) => transFormNum(Math.abs(volume), true, { digits })
  const translate = (key: string) => page.t?.(`chart.${key}`) ?? ''
  const delta = deltaOf(bar)
  const sign = delta < 0 ? '-' : ''
  return [
    { label: 'Delta', value: sign + formatVolume(delta), color: deltaColor(delta, options) },
    { label: translate('total'), value: formatVolume(bar.v), color: options.boardColor },
    { label: translate('totalBuyIn'), value: formatVolume(bar.inV), color: options.buyBgs[1] },
    { label: translate('totalSellOut'), value: formatVolume(bar.outV), color: options.sellBgs[1] },
  ]
}

function deltaColor(delta: number, { pointColor }: FootprintOptions): string {
  if (delta === 0) return pointColor
  return delta > 0 ? webChart_FrameParam.candlestick_rise_color : webChart_FrameParam.candlestick_fall_color
}

/**
 * Returns a table with only the delta and the total volume. Used if the footprint has two columns, whose sums are
 * painted above the table, or if the full table doesn't fit. `sumsHeight` is the height of these sums, or 0 without
 * them.
 */
function createSmallTable(
  { centreX, bottomY }: PlacedBar,
  { left, right, gap }: FootprintMetrics,
  sumsHeight: number,
  lines: readonly TableLine[],
): TotalsTable {
  return {
    x: centreX + left,
    y: bottomY + 4 * gap + sumsHeight,
    width: right - left,
    // Two lines, with 2 gaps between them, and 3 gaps above and below.
    height: 2 * smallFontSize + 8 * gap,
    fontSize: smallFontSize,
    lines: lines.slice(0, 2),
    lineMiddle: (i) => smallFontSize / 2 + 3 * gap + i * (smallFontSize + 2 * gap),
    minFreeWidth: 8 * gap,
  }
}

/** Returns a table with the delta and the total, bought and sold volume. */
function createFullTable(
  { centreX, bottomY }: PlacedBar,
  { left, right, gap }: FootprintMetrics,
  cellNumbers: CellNumbers,
  lines: readonly TableLine[],
): TotalsTable {
  const fontSize = Math.min(0.8 * cellNumbers.fontSize, 32)
  return {
    x: centreX + left,
    y: bottomY + 2 * gap,
    width: right - left,
    // Four lines, with 8 px between them, and 12 px above and below.
    height: 4 * fontSize + 48,
    fontSize,
    lines,
    lineMiddle: (i) => 12 + 8 * i + (i + 0.5) * fontSize,
    minFreeWidth: 2 * gap,
  }
}

/** Returns the width of the longest label, and the width of the longest label and value together. */
function measureTexts(ctx: Context, { fontSize, lines }: TotalsTable) {
  const font = getFont(fontSize, 'bold')
  setContext(ctx, { font })
  const labelWidth = Math.max(...lines.map(({ label }) => textWidth(ctx, `${label} `, font)))
  const valueWidth = Math.max(...lines.map(({ value }) => textWidth(ctx, value, font)))
  return { labelWidth, contentWidth: labelWidth + valueWidth }
}

/** Paints a table if its texts fit. Returns whether they do. */
function drawFittingTable(ctx: Context, table: TotalsTable, { boardBg, boardColor }: FootprintOptions): boolean {
  const { x, y, width, height, fontSize, lines, lineMiddle } = table
  const { labelWidth, contentWidth } = measureTexts(ctx, table)
  if (width <= contentWidth + table.minFreeWidth) return false

  Object.assign(ctx, { shadowBlur: 10, shadowColor: 'rgba(0, 0, 0, 0.1)', fillStyle: boardBg })
  ctx.fillRect(x, y, width, height)
  Object.assign(ctx, { shadowBlur: 0, shadowColor: 'transparent', textAlign: 'left', textBaseline: 'middle' })

  const labelX = x + (width - contentWidth) / 2
  for (const [i, { label, value, color }] of lines.entries()) {
    setContext(ctx, { fillStyle: boardColor, font: getFont(fontSize) })
    fillTextLine(ctx, label, labelX, y + lineMiddle(i))
    setContext(ctx, { fillStyle: color, font: getFont(fontSize, 'bold') })
    ctx.fillText(value, labelX + labelWidth, y + lineMiddle(i))
  }
  return true
}
