/**
 * Converts tables that an article builds from grids, flexboxes or boxes with `display: table` into real tables.
 * Real tables scroll on a narrow phone. The columns of the boxes would wrap or shrink, so that a price could end
 * up beside the wrong name.
 */
import { el } from './dom'

/**
 * The maximum length of a text in a table cell. Boxes with a longer text are columns of the layout, so they
 * aren't converted into a table.
 */
const maxCellLength = 80
/**
 * The maximum width of a picture in a table cell, in px. Boxes with a larger picture are a gallery, so they
 * aren't converted into a table.
 */
const maxPictureWidth = 48
const minColumns = 3

type Cells = readonly ChildNode[]

/** Whether a node takes no space in a row, such as a comment or a hidden element. */
const takesNoSpace = (node: Node) =>
  node instanceof HTMLElement ? node.style.display === 'none' : !(node instanceof Element || node.textContent?.trim())

/**
 * Returns the cells of a row. An element with `display: contents` has no box of its own, so its children are the cells.
 */
const cellsOf = (row: Element): Cells =>
  [...row.childNodes].flatMap((node) => {
    if (takesNoSpace(node)) return []
    return node instanceof HTMLElement && node.style.display === 'contents' ? cellsOf(node) : node
  })

const visibleContent = 'hr, img, svg, video, iframe'
/** Whether a node between two rows shows nothing, such as an empty paragraph. */
const isGap = (node: Node) =>
  takesNoSpace(node) ||
  !(
    node.textContent?.trim() ||
    (node instanceof Element && (node.matches(visibleContent) || node.querySelector(visibleContent)))
  )

function canBeCell(cell: ChildNode): boolean {
  if ((cell.textContent ?? '').trim().length > maxCellLength) return false
  if (!(cell instanceof Element)) return true
  const pictures = [...cell.querySelectorAll('img')]
  return (
    !cell.querySelector('table, video, iframe') &&
    pictures.every(
      (image) => Number.parseFloat(image.style.width || image.getAttribute('width') || '') <= maxPictureWidth,
    )
  )
}

const canBeTable = (rows: readonly Cells[]) =>
  rows.length > 1 && rows.some(({ length }) => length >= minColumns) && rows.flat().every(canBeCell)

/**
 * Returns the number of columns that a grid declares, or 0 if it depends on the grid's width or can't be determined.
 */
function countColumns({ gridTemplateColumns, gridAutoFlow }: CSSStyleDeclaration): number {
  if (/column/.test(gridAutoFlow)) return 0
  const columns = gridTemplateColumns
    .replace(/\[[^\]]*\]/g, ' ')
    .replace(/(minmax|fit-content|calc|min|max)\([^()]*\)/g, 'x')
    .replace(/repeat\((\d\d?),([^()]*)\)/g, (_, times, tracks) => `${tracks} `.repeat(Number(times)))
  return /[()]/.test(columns) ? 0 : columns.split(' ').filter(Boolean).length
}

const hasGridPosition = (cell: ChildNode) =>
  cell instanceof HTMLElement && /grid-(area|column|row)/.test(cell.style.cssText)

function isRow(box: HTMLElement): boolean {
  if (box.matches('a, button')) return false
  const { display, flexDirection } = box.style
  if (display === 'flex') return !/column|reverse/.test(flexDirection)
  const cells = cellsOf(box)
  return display === 'grid' && countColumns(box.style) >= cells.length && !cells.some(hasGridPosition)
}

/** Returns a row together with the rows that follow it directly. */
function consecutiveRows(firstRow: HTMLElement): HTMLElement[] {
  const rows = [firstRow]
  for (let sibling = firstRow.nextSibling; sibling; sibling = sibling.nextSibling) {
    if (sibling instanceof HTMLElement && isRow(sibling)) rows.push(sibling)
    else if (!isGap(sibling)) break
  }
  return rows
}

/**
 * Returns the cells of a grid, row by row. Returns no rows if the grid has too few columns, or if a cell declares its
 * position.
 */
function gridRows(grid: HTMLElement): Cells[] {
  const columns = countColumns(grid.style)
  const cells = cellsOf(grid)
  if (columns < minColumns || cells.some(hasGridPosition)) return []
  return Array.from({ length: Math.ceil(cells.length / columns) }, (_, i) =>
    cells.slice(i * columns, (i + 1) * columns),
  )
}

/** Creates a row or a cell of a table, and moves the styles of `styleSource` to it. */
function createTableElement(tag: 'tr' | 'td', styleSource?: Node): HTMLElement {
  const element = el(tag)
  if (styleSource instanceof HTMLElement) {
    element.style.cssText = styleSource.style.cssText
    element.style.display = ''
    styleSource.removeAttribute('style')
  }
  return element
}

function buildTable(rows: readonly Cells[], originalRows: readonly HTMLElement[] = []): HTMLTableElement {
  const tableRows = rows.map((cells, i) => {
    const tableRow = createTableElement('tr', originalRows[i])
    for (const cell of cells) {
      const tableCell = createTableElement('td', cell)
      tableCell.append(cell)
      tableRow.append(tableCell)
    }
    return tableRow
  })
  return el('table', '', {}, el('tbody', '', {}, ...tableRows))
}

export function convertBoxTables(article: ParentNode): void {
  const checkedBoxes = new Set<Element>()
  const tryConvertRows = (boxes: readonly HTMLElement[]) => {
    for (const box of boxes) checkedBoxes.add(box)
    const rows = boxes.map(cellsOf)
    if (!canBeTable(rows)) return false
    const placeholder = document.createComment('')
    boxes[0]!.before(placeholder)
    const table = buildTable(rows, boxes)
    for (const box of boxes) box.remove()
    placeholder.replaceWith(table)
    return true
  }
  for (const box of article.querySelectorAll<HTMLElement>('[style*="table"], [style*="flex"], [style*="grid"]')) {
    if (checkedBoxes.has(box) || !(box instanceof HTMLElement)) continue
    if (box.style.display === 'table') {
      const parts = [...box.querySelectorAll<HTMLElement>('[style*="table-"]')]
      // Searches at any depth, because the rows may be inside boxes for the head and the body of the table.
      if (tryConvertRows(parts.filter(({ style }) => style.display === 'table-row')))
        for (const part of [box, ...parts]) part.style.display = ''
    } else if (isRow(box)) {
      tryConvertRows(consecutiveRows(box))
    } else if (box.style.display === 'grid') {
      const rows = gridRows(box)
      if (!canBeTable(rows)) continue
      const table = buildTable(rows)
      box.textContent = ''
      box.append(table)
      box.style.display = ''
    }
  }
}
