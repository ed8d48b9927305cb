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

/**
 * Paints a pixel for each cell, with the lowest cell at the bottom. Neighbours of the same colour become one rectangle.
 */
function paintColumn(ctx: CanvasRenderingContext2D, x: number, colors: readonly string[]): void {
  let start = 0
  while (start < colors.length) {
    let end = start + 1
    while (end < colors.length && colors[end] === colors[start]) end++
    ctx.fillStyle = colors[start]
    ctx.fillRect(x, colors.length - end, 1, end - start)
    start = end
  }
}

function paintStrip({ columns, valueArea, rowsPerCell, options }: FootprintCells): HTMLCanvasElement {
  const strip = document.createElement('canvas')
  strip.width = columns.length
  strip.height = columns[0].colors.length
  const ctx = strip.getContext('2d')
  if (!ctx) return strip

  for (const [x, { colors }] of columns.entries()) paintColumn(ctx, x, colors)
  // The point of control is the row with the largest volume.
  const pocRow = valueArea?.midSize ?? -1
  if (options.showPOC && pocRow >= 0) {
    const pocCell = Math.floor(pocRow / rowsPerCell)
    const y = strip.height - 1 - pocCell
    // The colour may be translucent, so the previous colour of the cells is removed.
    ctx.clearRect(0, y, strip.width, 1)
    ctx.fillStyle = options.pocColor
    ctx.fillRect(0, y, strip.width, 1)
  }
  return strip
}
