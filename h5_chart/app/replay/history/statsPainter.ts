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

/**
 * Returns the start and the step of the axis for profits. The axis contains zero and all values, and starts at a
 * multiple of its step. Missing values are ignored.
 */
export function valueAxis(values: readonly number[]): { readonly from: number; readonly step: number } {
  const numbers = values.filter((value) => !Number.isNaN(Number(value)))
  const [low, high] = [Math.min(0, ...numbers), Math.max(0, ...numbers)]
  const magnitude = 10 ** Math.floor(Math.log10((high - low) / rowCount || 1))
  const candidates = [1, 2, 2.5, 5, 10, 20].map((factor) => {
    const step = factor * magnitude
    return { from: Math.floor(low / step) * step, step }
  })
  return candidates.find(({ from, step }) => from + rowCount * step >= high) ?? candidates[candidates.length - 1]
}

const decimalsOf = (step: number) => Math.max(0, 1 - Math.floor(Math.log10(step)))
/** Formats a value with as few decimals as its step needs, such as 0.5, 2.5 or 1000. */
const tickLabel = (value: number, step: number) => String(Number(value.toFixed(decimalsOf(step))))

/** The left and the right edge of the plot area, in which the bars are painted. */
interface Plot {
  readonly left: number
  readonly right: number
}

export const slotWidth = ({ left, right }: Plot, { count }: StatsView): number => (right - left) / count

/** Paints the chart. Returns the edges of its plot area, for hit tests. */
export function paintStats(
  ctx: CanvasRenderingContext2D,
  { width, height }: { readonly width: number; readonly height: number },
  stats: readonly ReplayStat[],
  view: StatsView,
  style: StatsStyle,
): Plot {
  const pixelRatio = ctx.canvas.width / width
  const snapToPixel = (position: number) => Math.round(position * pixelRatio) / pixelRatio
  ctx.setTransform(pixelRatio, 0, 0, pixelRatio, 0, 0)
  ctx.clearRect(0, 0, width, height)
  ctx.font = style.font
  // Keeps the minus sign in front of numbers, also in right-to-left languages.
  ctx.direction = 'ltr'
  ctx.textBaseline = 'middle'

  const from = Math.max(0, Math.floor(view.firstIndex))
  const to = Math.min(stats.length, Math.ceil(view.firstIndex + view.count))
  const axis = valueAxis(stats.slice(from, to).map(({ profitLoss }) => profitLoss))
  const ticks = Array.from({ length: rowCount + 1 }, (_, row) => ({
    value: tickLabel(axis.from + row * axis.step, axis.step),
    rate: `${(row * 100) / rowCount}%`,
  }))
  const maxTextWidth = (texts: readonly string[]) =>
    Math.ceil(Math.max(...texts.map((text) => ctx.measureText(text).width)))
  const left = margin.side + maxTextWidth(ticks.map(({ value }) => value)) + gap
  const right = width - margin.side - maxTextWidth(ticks.map(({ rate }) => rate)) - gap
  const [top, bottom] = [margin.top, height - margin.bottom]
  const yOfFraction = (fraction: number) => bottom - fraction * (bottom - top)
  const yOfValue = (value: number) => yOfFraction((value - axis.from) / (axis.step * rowCount))
  const slotSize = slotWidth({ left, right }, view)
  const xOfIndex = (index: number) => left + (index + 0.5 - view.firstIndex) * slotSize

  if (view.selectedIndex !== undefined) {
    ctx.fillStyle = style.selection
    ctx.fillRect(snapToPixel(xOfIndex(view.selectedIndex) - slotSize / 2), top, snapToPixel(slotSize), bottom - top)
  }
  ctx.fillStyle = style.text
  ctx.strokeStyle = style.line
  ctx.lineWidth = 1 / pixelRatio
  ctx.beginPath()
  for (const [row, { value, rate }] of ticks.entries()) {
    const y = yOfFraction(row / rowCount)
    const lineY = snapToPixel(y) + 0.5 / pixelRatio
    ctx.moveTo(left, lineY)
    ctx.lineTo(right, lineY)
    ctx.textAlign = 'right'
    ctx.fillText(value, left - gap, y)
    ctx.textAlign = 'left'
    ctx.fillText(rate, right + gap, y)
  }
  ctx.stroke()

  ctx.save()
  ctx.beginPath()
  ctx.rect(left, 0, right - left, height)
  ctx.clip()
  ctx.textAlign = 'center'
  const zero = snapToPixel(yOfValue(0))
  for (let i = from; i < to; i++) {
    const x = xOfIndex(i)
    const { profitLoss } = stats[i]
    ctx.fillStyle = profitLoss < 0 ? style.fall : style.rise
    ctx.fillRect(snapToPixel(x - barWidth / 2), zero, barWidth, snapToPixel(yOfValue(profitLoss)) - zero)
    ctx.fillStyle = style.text
    ctx.fillText(String(i + 1), x, bottom + margin.bottom / 2 + 2)
  }

  // The line of the win rates extends to the next replay beyond each edge.
  ctx.strokeStyle = winRateColour
  ctx.fillStyle = winRateColour
  ctx.lineWidth = 2
  ctx.lineJoin = 'round'
  ctx.beginPath()
  for (let i = Math.max(0, from - 1); i < Math.min(stats.length, to + 1); i++)
    ctx.lineTo(xOfIndex(i), yOfFraction(stats[i].winRate))
  ctx.stroke()
  for (let i = from; i < to; i++) {
    ctx.beginPath()
    ctx.arc(xOfIndex(i), yOfFraction(stats[i].winRate), 3, 0, 2 * Math.PI)
    ctx.fill()
  }
  ctx.restore()
  return { left, right }
}
