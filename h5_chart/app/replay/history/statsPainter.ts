/**
 * Paints the statistics of finished replays: a bar up or down for what each came to, and a line for its win rate. Places are
 * CSS pixels; `useReplayStatsChart.ts` calls it for every change of the view.
 */
export interface ReplayStat {
  readonly profitLoss: number
  /** A part of one. */
  readonly winRate: number
}

export interface StatsLook {
  readonly rise: string
  readonly fall: string
  readonly line: string
  readonly text: string
  /** Behind the chosen one. */
  readonly mark: string
  readonly font: string
}

/** How many replays are in sight, the first of them, and the one that was tapped. */
interface StatsView {
  readonly first: number
  readonly count: number
  readonly chosen?: number
}

export const winRateColour = '#f5b97f'

const margin = { top: 15, side: 20, bottom: 20 }
const gap = 6
const barWidth = 12
/** Both axes have so many, so that they share their grid. */
const rows = 4

/** The value axis: it begins at a whole step, and its rows hold zero and all values. One that is missing has no bar. */
export function valueAxis(values: readonly number[]): { readonly from: number; readonly step: number } {
  const known = values.filter((value) => !Number.isNaN(Number(value)))
  const [low, high] = [Math.min(0, ...known), Math.max(0, ...known)]
  const power = 10 ** Math.floor(Math.log10((high - low) / rows || 1))
  const steps = [1, 2, 2.5, 5, 10, 20].map((factor) => {
    const step = factor * power
    return { from: Math.floor(low / step) * step, step }
  })
  return steps.find(({ from, step }) => from + rows * step >= high) ?? steps[steps.length - 1]
}

const decimalsOf = (step: number) => Math.max(0, 1 - Math.floor(Math.log10(step)))
/** As short as a step needs: 0.5, 2.5, 1000. */
const labelOf = (value: number, step: number) => String(Number(value.toFixed(decimalsOf(step))))

/** Where the bars stand, for the painter and the finger: left and right end of the plot. */
interface Plot {
  readonly left: number
  readonly right: number
}

export const slotWidth = ({ left, right }: Plot, { count }: StatsView): number => (right - left) / count

export function paintStats(
  ctx: CanvasRenderingContext2D,
  { width, height }: { readonly width: number; readonly height: number },
  stats: readonly ReplayStat[],
  view: StatsView,
  look: StatsLook,
): Plot {
  const ratio = ctx.canvas.width / width
  const sharp = (place: number) => Math.round(place * ratio) / ratio
  ctx.setTransform(ratio, 0, 0, ratio, 0, 0)
  ctx.clearRect(0, 0, width, height)
  ctx.font = look.font
  // Figures have their minus in front in every language.
  ctx.direction = 'ltr'
  ctx.textBaseline = 'middle'

  const from = Math.max(0, Math.floor(view.first))
  const to = Math.min(stats.length, Math.ceil(view.first + view.count))
  const axis = valueAxis(stats.slice(from, to).map(({ profitLoss }) => profitLoss))
  const ticks = Array.from({ length: rows + 1 }, (_, row) => ({
    value: labelOf(axis.from + row * axis.step, axis.step),
    rate: `${(row * 100) / rows}%`,
  }))
  const widest = (texts: readonly string[]) => Math.ceil(Math.max(...texts.map((text) => ctx.measureText(text).width)))
  const left = margin.side + widest(ticks.map(({ value }) => value)) + gap
  const right = width - margin.side - widest(ticks.map(({ rate }) => rate)) - gap
  const [top, bottom] = [margin.top, height - margin.bottom]
  const yOf = (part: number) => bottom - part * (bottom - top)
  const yOfValue = (value: number) => yOf((value - axis.from) / (axis.step * rows))
  const slot = slotWidth({ left, right }, view)
  const xOf = (index: number) => left + (index + 0.5 - view.first) * slot

  if (view.chosen !== undefined) {
    ctx.fillStyle = look.mark
    ctx.fillRect(sharp(xOf(view.chosen) - slot / 2), top, sharp(slot), bottom - top)
  }
  ctx.fillStyle = look.text
  ctx.strokeStyle = look.line
  ctx.lineWidth = 1 / ratio
  ctx.beginPath()
  for (const [row, { value, rate }] of ticks.entries()) {
    const y = yOf(row / rows)
    const line = sharp(y) + 0.5 / ratio
    ctx.moveTo(left, line)
    ctx.lineTo(right, line)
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
  const zero = sharp(yOfValue(0))
  for (let i = from; i < to; i++) {
    const x = xOf(i)
    const { profitLoss } = stats[i]
    ctx.fillStyle = profitLoss < 0 ? look.fall : look.rise
    ctx.fillRect(sharp(x - barWidth / 2), zero, barWidth, sharp(yOfValue(profitLoss)) - zero)
    ctx.fillStyle = look.text
    ctx.fillText(String(i + 1), x, bottom + margin.bottom / 2 + 2)
  }

  // The line goes on to those beside the view.
  ctx.strokeStyle = winRateColour
  ctx.fillStyle = winRateColour
  ctx.lineWidth = 2
  ctx.lineJoin = 'round'
  ctx.beginPath()
  for (let i = Math.max(0, from - 1); i < Math.min(stats.length, to + 1); i++) ctx.lineTo(xOf(i), yOf(stats[i].winRate))
  ctx.stroke()
  for (let i = from; i < to; i++) {
    ctx.beginPath()
    ctx.arc(xOf(i), yOf(stats[i].winRate), 3, 0, 2 * Math.PI)
    ctx.fill()
  }
  ctx.restore()
  return { left, right }
}
