/**
 * Paints the statistics of finished replays: a bar for the profit or loss of each replay, and a line for the win rates.
 * All positions are in CSS pixels. `useReplayStatsChart.ts` repaints the statistics after each change of the view.
 */
export interface ReplayStat {
  readonly profitLoss: number
  /** A fraction from 0 to 1. */
  readonly winRate: number
}

export interface StatsStyle {
  readonly rise: string
  readonly fall: string
  readonly line: string
  readonly text: string
  /** The background of the selected replay. */
  readonly selection: string
  readonly font: string
}

/**
 * The visible range of replays. `firstIndex` is the index of the first visible replay, with a fraction during a swipe.
 * `count` is the number of visible replays. `selectedIndex` is the index of the replay that was tapped.
 */
interface StatsView {
  readonly firstIndex: number
  readonly count: number
  readonly selectedIndex?: number
}

export const winRateColour = '#f5b97f'

const margin = { top: 15, side: 20, bottom: 20 }
const gap = 6
const barWidth = 12
/** The number of grid rows. The axes for profits and for win rates share the grid. */
const rowCount = 4

/** The axis for profits. It starts at a multiple of its step, and has `rowCount` steps. */
interface ValueAxis {
  readonly from: number
  readonly step: number
}

/** Returns an axis that contains zero and all values. Missing values are ignored. */
export function valueAxis(values: readonly number[]): ValueAxis {
  const numbers = values.filter((value) => !Number.isNaN(Number(value)))
  const low = Math.min(0, ...numbers)
  const high = Math.max(0, ...numbers)
  const minStep = (high - low) / rowCount || 1
  // The power of ten below the minimum step: 100 for 450.
  const magnitude = 10 ** Math.floor(Math.log10(minStep))

  const startOfAxis = (step: number) => Math.floor(low / step) * step
  const reachesHigh = (step: number) => startOfAxis(step) + rowCount * step >= high
  const roundSteps = [1, 2, 2.5, 5, 10].map((factor) => factor * magnitude)
  // Even the largest of these steps may be too small, because the start of the axis is rounded down.
  const step = roundSteps.find(reachesHigh) ?? 20 * magnitude
  return { from: startOfAxis(step), step }
}

/** Formats a value with as few decimals as the step of its axis needs, such as 0.5, 2.5 or 1000. */
function tickLabel(value: number, step: number): string {
  // One more than the first digit of the step needs: 2 for 0.25, 1 for 2.5, 0 for 10.
  const decimals = Math.max(0, 1 - Math.floor(Math.log10(step)))
  return String(Number(value.toFixed(decimals)))
}

/** Returns the heights of the grid lines, as fractions of the chart, and the labels at both ends of each line. */
const gridLinesOf = ({ from, step }: ValueAxis) =>
  Array.from({ length: rowCount + 1 }, (_, row) => ({
    fraction: row / rowCount,
    value: tickLabel(from + row * step, step),
    winRate: `${(row * 100) / rowCount}%`,
  }))

/** The area between the labels, in which the bars are painted. */
interface Plot {
  readonly left: number
  readonly right: number
  readonly top: number
  readonly bottom: number
  /** The width that each replay has for its bar. */
  readonly slotWidth: number
  readonly pixelRatio: number
}

interface PlottedReplay extends ReplayStat {
  readonly number: number
  /** The centre of the bar. */
  readonly x: number
}

const yOfFraction = ({ top, bottom }: Plot, fraction: number) => bottom - fraction * (bottom - top)
const snapToPixel = ({ pixelRatio }: Plot, position: number) => Math.round(position * pixelRatio) / pixelRatio

/** Paints the chart. Returns its plot area, for hit tests. */
export function paintStats(
  ctx: CanvasRenderingContext2D,
  { width, height }: { readonly width: number; readonly height: number },
  stats: readonly ReplayStat[],
  { firstIndex, count, selectedIndex }: StatsView,
  style: StatsStyle,
): Plot {
  const pixelRatio = ctx.canvas.width / width
  ctx.setTransform(pixelRatio, 0, 0, pixelRatio, 0, 0)
  ctx.clearRect(0, 0, width, height)
  ctx.font = style.font
  // Keeps the minus sign in front of numbers, also in right-to-left languages.
  ctx.direction = 'ltr'
  ctx.textBaseline = 'middle'

  const from = Math.max(0, Math.floor(firstIndex))
  const to = Math.ceil(firstIndex + count)
  const axis = valueAxis(stats.slice(from, to).map(({ profitLoss }) => profitLoss))
  const gridLines = gridLinesOf(axis)
  const maxTextWidth = (texts: readonly string[]) =>
    Math.ceil(Math.max(...texts.map((text) => ctx.measureText(text).width)))
  const left = margin.side + maxTextWidth(gridLines.map(({ value }) => value)) + gap
  const right = width - margin.side - maxTextWidth(gridLines.map(({ winRate }) => winRate)) - gap
  const slotWidth = (right - left) / count
  const plot: Plot = { left, right, top: margin.top, bottom: height - margin.bottom, slotWidth, pixelRatio }
  const xOfIndex = (index: number) => left + (index + 0.5 - firstIndex) * slotWidth

  if (selectedIndex !== undefined) {
    const slotLeft = xOfIndex(selectedIndex) - slotWidth / 2
    ctx.fillStyle = style.selection
    ctx.fillRect(snapToPixel(plot, slotLeft), plot.top, snapToPixel(plot, slotWidth), plot.bottom - plot.top)
  }
  paintGrid(ctx, plot, gridLines, style)

  // Includes the next replay beyond each edge, because the line of the win rates extends to it. Its bar is clipped.
  const firstPainted = Math.max(0, from - 1)
  const replays = stats.slice(firstPainted, to + 1).map((stat, i) => {
    const index = firstPainted + i
    return { ...stat, number: index + 1, x: xOfIndex(index) }
  })
  ctx.save()
  ctx.beginPath()
  ctx.rect(left, 0, right - left, height)
  ctx.clip()
  paintProfits(ctx, plot, axis, replays, style)
  paintWinRates(ctx, plot, replays)
  ctx.restore()
  return plot
}

/** Paints the lines of the grid, with a profit on the left and a win rate on the right. */
function paintGrid(
  ctx: CanvasRenderingContext2D,
  plot: Plot,
  gridLines: ReturnType<typeof gridLinesOf>,
  { text, line }: StatsStyle,
): void {
  const { left, right, pixelRatio } = plot
  ctx.fillStyle = text
  ctx.strokeStyle = line
  ctx.lineWidth = 1 / pixelRatio
  ctx.beginPath()
  for (const { fraction, value, winRate } of gridLines) {
    const y = yOfFraction(plot, fraction)
    const lineY = snapToPixel(plot, y) + 0.5 / pixelRatio
    ctx.moveTo(left, lineY)
    ctx.lineTo(right, lineY)
    ctx.textAlign = 'right'
    ctx.fillText(value, left - gap, y)
    ctx.textAlign = 'left'
    ctx.fillText(winRate, right + gap, y)
  }
  ctx.stroke()
}

/** Paints a bar for the profit or loss of each replay, and the number of the replay below the bar. */
function paintProfits(
  ctx: CanvasRenderingContext2D,
  plot: Plot,
  { from, step }: ValueAxis,
  replays: readonly PlottedReplay[],
  style: StatsStyle,
): void {
  const yOfValue = (value: number) => snapToPixel(plot, yOfFraction(plot, (value - from) / (step * rowCount)))
  const zeroY = yOfValue(0)
  ctx.textAlign = 'center'
  for (const { number, x, profitLoss } of replays) {
    ctx.fillStyle = profitLoss < 0 ? style.fall : style.rise
    ctx.fillRect(snapToPixel(plot, x - barWidth / 2), zeroY, barWidth, yOfValue(profitLoss) - zeroY)
    ctx.fillStyle = style.text
    ctx.fillText(String(number), x, plot.bottom + margin.bottom / 2 + 2)
  }
}

/** Paints a line through the win rates, and a point for each of them. */
function paintWinRates(ctx: CanvasRenderingContext2D, plot: Plot, replays: readonly PlottedReplay[]): void {
  ctx.strokeStyle = winRateColour
  ctx.fillStyle = winRateColour
  ctx.lineWidth = 2
  ctx.lineJoin = 'round'
  ctx.beginPath()
  for (const { x, winRate } of replays) ctx.lineTo(x, yOfFraction(plot, winRate))
  ctx.stroke()
  for (const { x, winRate } of replays) {
    ctx.beginPath()
    ctx.arc(x, yOfFraction(plot, winRate), 3, 0, 2 * Math.PI)
    ctx.fill()
  }
}
