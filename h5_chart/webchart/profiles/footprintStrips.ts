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
  if (!ctx) return strip

  for (const [x, { colors }] of columns.entries()) {
    // Paints neighbouring cells of the same colour as one rectangle.
    // The last step, beyond the end of the list, paints the uppermost cells.
    let from = 0
    for (let to = 1; to <= colors.length; to++) {
      if (colors[to] === colors[from]) continue
      ctx.fillStyle = colors[from]
      ctx.fillRect(x, colors.length - to, 1, to - from)
      from = to
    }
  }

  if (options.showPOC && valueArea && valueArea.midSize >= 0) {
    const pocCell = Math.floor(valueArea.midSize / rowsPerCell)
    const y = strip.height - 1 - pocCell
    // The colour may be translucent, so the previous colour of the cells is removed.
    ctx.clearRect(0, y, strip.width, 1)
    ctx.fillStyle = options.pocColor
    ctx.fillRect(0, y, strip.width, 1)
  }
  return strip
}
