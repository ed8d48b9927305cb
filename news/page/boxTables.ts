/**
 * Tables that an article builds from boxes: one grid of cells, or rows that are flex boxes, grids or rows by their style. A
 * phone has no room for their columns, and columns that break or shrink set a price beside the wrong name. Real tables scroll.
 */
import { el } from './dom'

/** A longer text is a column of an article's layout, not the cell of a table. */
const longestCell = 80
/** px. A larger picture is one of a gallery. */
const largestFlag = 48
const fewestColumns = 3

type Cells = readonly ChildNode[]

/** What has no place in a row. */
const isNothing = (node: Node) =>
  node instanceof HTMLElement ? node.style.display === 'none' : !(node instanceof Element || node.textContent?.trim())

/** Some rows of a grid have boxes that exist in name alone. */
const cellsOf = (row: Element): Cells =>
  [...row.childNodes].flatMap((node) => {
    if (isNothing(node)) return []
    return node instanceof HTMLElement && node.style.display === 'contents' ? cellsOf(node) : node
  })

const visible = 'hr, img, svg, video, iframe'
/** Nobody sees what stands between two rows: an empty paragraph, or a line of a point's height. */
const isGap = (node: Node) =>
  isNothing(node) ||
  !(node.textContent?.trim() || (node instanceof Element && (node.matches(visible) || node.querySelector(visible))))

function isCell(cell: ChildNode): boolean {
  if ((cell.textContent ?? '').trim().length > longestCell) return false
  if (!(cell instanceof Element)) return true
  const pictures = [...cell.querySelectorAll('img')]
  return (
    !cell.querySelector('table, video, iframe') &&
    pictures.every((image) => Number.parseFloat(image.style.width || image.getAttribute('width') || '') <= largestFlag)
  )
}

const isTable = (rows: readonly Cells[]) =>
  rows.length > 1 && rows.some(({ length }) => length >= fewestColumns) && rows.flat().every(isCell)

/** How many columns a grid says it has. None where that depends on its width, or isn't sure. */
function columnsOf({ gridTemplateColumns, gridAutoFlow }: CSSStyleDeclaration): number {
  if (/column/.test(gridAutoFlow)) return 0
  const columns = gridTemplateColumns
    .replace(/\[[^\]]*\]/g, ' ')
    .replace(/(minmax|fit-content|calc|min|max)\([^()]*\)/g, 'x')
    .replace(/repeat\((\d\d?),([^()]*)\)/g, (_, times, tracks) => `${tracks} `.repeat(Number(times)))
  return /[()]/.test(columns) ? 0 : columns.split(' ').filter(Boolean).length
}

const isPlaced = (cell: ChildNode) => cell instanceof HTMLElement && /grid-(area|column|row)/.test(cell.style.cssText)

function isRow(box: HTMLElement): boolean {
  if (box.matches('a, button')) return false
  const { display, flexDirection } = box.style
  if (display === 'flex') return !/column|reverse/.test(flexDirection)
  const cells = cellsOf(box)
  return display === 'grid' && columnsOf(box.style) >= cells.length && !cells.some(isPlaced)
}

/** The row and those that follow it at once. */
function rowsFrom(first: HTMLElement): HTMLElement[] {
  const rows = [first]
  for (let next = first.nextSibling; next; next = next.nextSibling) {
    if (next instanceof HTMLElement && isRow(next)) rows.push(next)
    else if (!isGap(next)) break
  }
  return rows
}

/** The cells of one grid, row by row. Nothing where one has a place of its own. */
function gridRows(grid: HTMLElement): Cells[] {
  const columns = columnsOf(grid.style)
  const cells = cellsOf(grid)
  if (columns < fewestColumns || cells.some(isPlaced)) return []
  return Array.from({ length: Math.ceil(cells.length / columns) }, (_, i) =>
    cells.slice(i * columns, (i + 1) * columns),
  )
}

/** A part of a table that looks like the box in whose place it stands. */
function partFor(tag: 'tr' | 'td', box?: Node): HTMLElement {
  const part = el(tag)
  if (box instanceof HTMLElement) {
    part.style.cssText = box.style.cssText
    part.style.display = ''
    box.removeAttribute('style')
  }
  return part
}

function tableOf(rows: readonly Cells[], boxes: readonly HTMLElement[] = []): HTMLTableElement {
  const lines = rows.map((cells, i) => {
    const line = partFor('tr', boxes[i])
    for (const cell of cells) {
      const place = partFor('td', cell)
      place.append(cell)
      line.append(place)
    }
    return line
  })
  return el('table', '', {}, el('tbody', '', {}, ...lines))
}

export function settleBoxTables(article: ParentNode): void {
  const judged = new Set<Element>()
  const settleRows = (boxes: readonly HTMLElement[]) => {
    for (const box of boxes) judged.add(box)
    const rows = boxes.map(cellsOf)
    if (!isTable(rows)) return false
    const place = document.createComment('')
    boxes[0]!.before(place)
    const table = tableOf(rows, boxes)
    for (const box of boxes) box.remove()
    place.replaceWith(table)
    return true
  }
  for (const box of article.querySelectorAll<HTMLElement>('[style*="table"], [style*="flex"], [style*="grid"]')) {
    if (judged.has(box) || !(box instanceof HTMLElement)) continue
    if (box.style.display === 'table') {
      const parts = [...box.querySelectorAll<HTMLElement>('[style*="table-"]')]
      // Its head and its body may lie in boxes of their own.
      if (settleRows(parts.filter(({ style }) => style.display === 'table-row')))
        for (const part of [box, ...parts]) part.style.display = ''
    } else if (isRow(box)) {
      settleRows(rowsFrom(box))
    } else if (box.style.display === 'grid') {
      const rows = gridRows(box)
      if (!isTable(rows)) continue
      const table = tableOf(rows)
      box.textContent = ''
      box.append(table)
      box.style.display = ''
    }
  }
}
