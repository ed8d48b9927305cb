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

/** Columns that don't fit side by side stand below each other, unless they scroll. */
function stackColumns(place: HTMLElement): void {
  for (const columns of place.querySelectorAll<HTMLElement>('[style*="flex"], [style*="grid"]')) {
    const { display, overflowX } = getComputedStyle(columns)
    if (!/flex|grid/.test(display) || /auto|scroll/.test(overflowX)) continue
    if (columns.scrollWidth <= columns.clientWidth) continue
    if (display.includes('flex')) columns.style.flexWrap = 'wrap'
    else columns.style.display = 'block'
  }
}

export function fitArticle(): void {
  for (const place of [frameBlock('abstract'), frameBlock('news_details')]) {
    if (!place) continue
    giveRoomToHang(place)
    stackColumns(place)
  }
}
