/**
 * Lines and columns of an article that need more room than they have. Only an article that is laid out tells which do, and
 * larger letters may make it more.
 */
import { frameBlock } from './dom'

/** px. Nobody is meant to see a text that hangs further out. */
const furthest = 400

/** A line that hangs out has as much room as it hangs: the page ends an article at its edge. */
function giveRoomToHang(place: HTMLElement): void {
  // Beside more room than this a phone has none for the text.
  const mostRoom = place.clientWidth / 3
  const hanging = [...place.querySelectorAll<HTMLElement>('[style*="text-indent"]')].flatMap((element) => {
    const { display, textIndent, marginInlineStart, paddingInlineStart } = getComputedStyle(element)
    const hang = -Number.parseFloat(textIndent)
    const room = Number.parseFloat(marginInlineStart) + Number.parseFloat(paddingInlineStart)
    return display !== 'inline' && hang > Math.min(room, mostRoom) && hang < furthest
      ? { style: element.style, hang }
      : []
  })
  for (const { style, hang } of hanging) {
    if (hang > mostRoom) Object.assign(style, { textIndent: '0', marginLeft: '', marginRight: '', maxWidth: '' })
    else style.paddingInlineStart = `calc(-1 * ${style.textIndent})`
  }
}

function needsMoreRoom(columns: HTMLElement): boolean {
  const { display, overflowX } = getComputedStyle(columns)
  return /flex|grid/.test(display) && !/auto|scroll/.test(overflowX) && columns.scrollWidth > columns.clientWidth
}

function isInside(boxes: ReadonlySet<Element>, element: Element): boolean {
  for (let around = element.parentElement; around; around = around.parentElement) if (boxes.has(around)) return true
  return false
}

/** Columns that don't fit side by side stand below each other, unless they scroll. Smaller letters bring them back. */
function stackColumns(place: HTMLElement): void {
  for (const columns of place.querySelectorAll('.stacked')) columns.classList.remove('stacked')
  let unsettled = new Set(place.querySelectorAll<HTMLElement>('[style*="flex"], [style*="grid"]'))
  while (unsettled.size > 0) {
    // All are measured before any changes, or the article would be laid out anew for each.
    const tight = new Set([...unsettled].filter(needsMoreRoom))
    // These may have room enough once those around them have changed.
    unsettled = new Set([...tight].filter((columns) => isInside(tight, columns)))
    for (const columns of tight) if (!unsettled.has(columns)) columns.classList.add('stacked')
  }
}

export function fitArticle(): void {
  for (const place of [frameBlock('abstract'), frameBlock('news_details')]) {
    if (!place) continue
    giveRoomToHang(place)
    stackColumns(place)
  }
}
