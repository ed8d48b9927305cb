/**
 * Paints the cells of a bar's footprint as a small image: one pixel for each cell. `footprintPicture.ts` stretches the
 * image to its place in every frame, if there are too many rows to paint them one by one.
 */
import type { FootprintCells } from './footprintColumns'

const cachedStrips = new WeakMap<FootprintCells, HTMLCanvasElement>()

/** Returns the image of a footprint's cells. Each image is painted only once. */
export function footprintStrip(cells: FootprintCells): HTMLCanvasElement {
  const strip = cachedStrips.get(cells) ?? paintStrip(cells)
  cachedStrips.set(cells, strip)
  return strip
}

function paintStrip({ columns, valueArea, rowsPerCell, options }: FootprintCells): HTMLCanvasElement {
  const strip = document.createElement('canvas')
  strip.width = columns.length
  strip.height = columns[0].colors.length
  const ctx = strip.getContext('2d')
  const pocCell = options.showPOC && valueArea ? Math.floor(valueArea.midSize / rowsPerCell) : -1
  for (const [x, { colors }] of columns.entries()) {
    // Paints neighbouring cells of the same colour as one rectangle.
    for (let from = 0, to = 1; ctx && from < colors.length; from = to, to++) {
      while (to < colors.length && colors[to] === colors[from]) to++
      ctx.fillStyle = colors[from]
      ctx.fillRect(x, colors.length - to, 1, to - from)
    }
  }
  if (ctx && pocCell >= 0) {
    ctx.clearRect(0, strip.height - 1 - pocCell, strip.width, 1)
    ctx.fillStyle = options.pocColor
    ctx.fillRect(0, strip.height - 1 - pocCell, strip.width, 1)
  }
  return strip
}
