/** The sums under the bars of a footprint: what was sold and bought below the columns, and a board with delta and total. */
import { setContext } from '../paint/lineStyle'
import { textWidth, writeLine } from '../paint/text'
import { webChart_FrameParam } from '../state/themes'
import { type FootprintOptions, footprintLayout } from '../vocabulary/footprintOptions'
import { page } from '../vocabulary/page'
import { deltaOf, type FootprintPlaces } from './footprintColumns'
import type { FootprintBar } from './footprintData'
import { transFormNum } from './volumeTexts'

type Context = CanvasRenderingContext2D

export interface SummedBar {
  readonly bar: FootprintBar
  /** The centre of the bar, and the foot of its lowest row. */
  readonly centre: number
  readonly bottom: number
}

interface Figures {
  /** Size of the figures in the cells. */
  readonly fontSize: number
  readonly isLabelled: boolean
  /** Decimals of a volume. */
  readonly digits: number
}

interface Line {
  readonly label: string
  readonly value: string
  readonly color: string
}

interface Board {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly fontSize: number
  readonly lines: readonly Line[]
  /** The middles of the lines, from the top of the board. */
  readonly lineY: (i: number) => number
  /** Side by side with its longest line, the board needs so much room more. */
  readonly margin: number
}

/** In px. */
const smallFont = 8
const fontOf = (fontSize: number, weight = 'normal'): string => `${weight} ${fontSize}px HarmonyOSRegular`

export function drawBoards(
  ctx: Context,
  bars: readonly SummedBar[],
  options: FootprintOptions,
  places: FootprintPlaces,
  figures: Figures,
): void {
  const isTwoColumns = options.type === footprintLayout.SELL_AND_BUY
  if (isTwoColumns && figures.isLabelled) drawSums(ctx, bars, options, places, figures)
  setContext(ctx, { font: fontOf(smallFont, 'bold') })
  const narrowest = textWidth(ctx, 'Delta 0')
  if (!options.showBoard || places.right - places.left < narrowest) return
  for (const each of bars) {
    const lines = linesOf(each.bar, options, figures.digits)
    if (isTwoColumns) drawBoard(ctx, shortBoard(each, places, figures.fontSize, lines), options)
    else if (!figures.isLabelled || !drawBoard(ctx, longBoard(each, places, figures, lines), options)) {
      drawBoard(ctx, shortBoard(each, places, 0, lines), options)
    }
  }
}

function drawSums(
  ctx: Context,
  bars: readonly SummedBar[],
  { sellBgs, buyBgs }: FootprintOptions,
  { columns, columnWidth, gap }: FootprintPlaces,
  { fontSize, digits }: Figures,
): void {
  setContext(ctx, { font: fontOf(fontSize), textAlign: 'center', textBaseline: 'middle' })
  const sides = [
    { sum: 'outV', fillStyle: sellBgs[1], left: columns[0] },
    { sum: 'inV', fillStyle: buyBgs[1], left: columns[1] },
  ] as const
  for (const { sum, fillStyle, left } of sides) {
    setContext(ctx, { fillStyle })
    for (const { bar, centre, bottom } of bars) {
      const text = transFormNum(bar[sum] ?? 0, true, { digits })
      ctx.fillText(text, centre + left + columnWidth / 2, bottom + 2 * gap + fontSize / 2)
    }
  }
}

function linesOf(bar: FootprintBar, options: FootprintOptions, digits: number): Line[] {
  const written = (volume = 0) => transFormNum(Math.abs(volume), true, { digits })
  const delta = deltaOf(bar)
  const { candlestick_rise_color: rise, candlestick_fall_color: fall } = webChart_FrameParam
  const deltaColor = delta === 0 ? options.pointColor : delta > 0 ? rise : fall
  const named = (key: string) => page.t?.(`chart.${key}`) ?? ''
  return [
    { label: 'Delta', value: (delta < 0 ? '-' : '') + written(delta), color: deltaColor },
    { label: named('total'), value: written(bar.v), color: options.boardColor },
    { label: named('totalBuyIn'), value: written(bar.inV), color: options.buyBgs[1] },
    { label: named('totalSellOut'), value: written(bar.outV), color: options.sellBgs[1] },
  ]
}

/** Delta and total alone, below the sums of two columns, or where there is no room for more. */
function shortBoard(
  { centre, bottom }: SummedBar,
  { left, right, gap }: FootprintPlaces,
  heightOfSums: number,
  lines: readonly Line[],
): Board {
  return {
    x: centre + left,
    y: bottom + 4 * gap + heightOfSums,
    width: right - left,
    height: 2 * smallFont + 8 * gap,
    fontSize: smallFont,
    lines: lines.slice(0, 2),
    lineY: (i) => 4 + 3 * gap + i * (smallFont + 2 * gap),
    margin: 8 * gap,
  }
}

function longBoard(
  { centre, bottom }: SummedBar,
  { left, right, gap }: FootprintPlaces,
  figures: Figures,
  lines: readonly Line[],
): Board {
  const fontSize = Math.min(0.8 * figures.fontSize, 32)
  return {
    x: centre + left,
    y: bottom + 2 * gap,
    width: right - left,
    height: 4 * fontSize + 48,
    fontSize,
    lines,
    lineY: (i) => 12 + 8 * i + (i + 0.5) * fontSize,
    margin: 2 * gap,
  }
}

/** False when its lines don't fit. */
function drawBoard(ctx: Context, board: Board, { boardBg, boardColor }: FootprintOptions): boolean {
  const { x, y, width, height, fontSize, lines, lineY, margin } = board
  const bold = fontOf(fontSize, 'bold')
  setContext(ctx, { font: bold })
  const widest = (texts: readonly string[]) => Math.max(...texts.map((text) => textWidth(ctx, text, bold)))
  const labelWidth = widest(lines.map(({ label }) => `${label} `))
  const lineWidth = labelWidth + widest(lines.map(({ value }) => value))
  if (width <= lineWidth + margin) return false
  Object.assign(ctx, { shadowBlur: 10, shadowColor: 'rgba(0, 0, 0, 0.1)', fillStyle: boardBg })
  ctx.fillRect(x, y, width, height)
  Object.assign(ctx, { shadowBlur: 0, shadowColor: 'transparent', textAlign: 'left', textBaseline: 'middle' })
  const start = x + (width - lineWidth) / 2
  for (const [i, { label, value, color }] of lines.entries()) {
    setContext(ctx, { fillStyle: boardColor, font: fontOf(fontSize) })
    writeLine(ctx, label, start, y + lineY(i))
    setContext(ctx, { fillStyle: color, font: bold })
    ctx.fillText(value, start + labelWidth, y + lineY(i))
  }
  return true
}
