/**
 * The cells of a footprint whose rows are too many to be painted one by one: a small picture with a column for each of the
 * bar's and a pixel for each cell. It is painted once, and stretched to its place in every frame.
 */
import type { FootprintCells } from './footprintColumns'

const strips = new WeakMap<FootprintCells, HTMLCanvasElement>()

export function footprintStrip(cells: FootprintCells): HTMLCanvasElement {
  const strip = strips.get(cells) ?? paintStrip(cells)
  strips.set(cells, strip)
  return strip
}

function paintStrip({ columns, area, shared, options }: FootprintCells): HTMLCanvasElement {
  const strip = document.createElement('canvas')
  strip.width = columns.length
  strip.height = columns[0].colors.length
  const ctx = strip.getContext('2d')
  const busiest = options.showPOC && area ? Math.floor(area.midSize / shared) : -1
  for (const [x, { colors }] of columns.entries()) {
    // Neighbours of one colour are painted together.
    for (let from = 0, to = 1; ctx && from < colors.length; from = to, to++) {
      while (to < colors.length && colors[to] === colors[from]) to++
      ctx.fillStyle = colors[from]
      ctx.fillRect(x, colors.length - to, 1, to - from)
    }
  }
  if (ctx && busiest >= 0) {
    ctx.clearRect(0, strip.height - 1 - busiest, strip.width, 1)
    ctx.fillStyle = options.pocColor
    ctx.fillRect(0, strip.height - 1 - busiest, strip.width, 1)
  }
  return strip
}
