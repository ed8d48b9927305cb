/**
 * Lets the user drag a bottom sheet down by its header, or by its content while that is scrolled to the
 * top. The sheet closes when the user drags it far enough, or flicks it down. `bottomPopup.vue` passes the
 * touch events of its element.
 */

interface SheetParts {
  readonly sheet: HTMLElement
  readonly header: HTMLElement
  /** The element that scrolls inside the sheet. */
  readonly scroller: HTMLElement
}

interface Drag {
  readonly parts: SheetParts
  readonly startY: number
  readonly startTime: number
  readonly originalTransform: string
  readonly originalDuration: string
  /** How far the sheet has been dragged down, px. */
  offset: number
  /** Whether the content has scrolled. Then only the header can drag the sheet for the rest of the gesture. */
  hasScrolled: boolean
}

/** The sheet closes when it is dragged down by more than this fraction of its height. */
const minCloseFraction = 0.2
/** A flick moves further than `distance` (px) in less than `time` (ms). */
const flick = { distance: 60, time: 130 }

export function useSheetDrag(
  getParts: () => SheetParts | undefined,
  dragsOnlyByHeader: () => boolean,
  close: () => void,
): Record<'touchstart' | 'touchmove' | 'touchend' | 'touchcancel', (event: TouchEvent) => void> {
  /**
   * The touchstart event, stored until the finger moves. The drag begins only then, because the touched column
   * may not be known earlier.
   */
  let startEvent: TouchEvent | undefined
  let drag: Drag | undefined

  const isInHeader = ({ target }: TouchEvent, { header }: SheetParts) =>
    target instanceof Node && header.contains(target)

  const stopContentScroll = () => {
    if (drag && drag.offset !== 0) drag.parts.scroller.style.overflowY = 'hidden'
  }
  const markScrolled = () => {
    if (drag && drag.parts.scroller.scrollTop > 0) drag.hasScrolled = true
  }

  function setStartEvent(event: TouchEvent): void {
    if (event.touches.length !== 1) return
    // The previous drag may still be active: the sheet doesn't get the end of a touch if its element was removed.
    endDrag()
    startEvent = event
  }

  /** Prepares the sheet for a drag that begins with this touch. Returns undefined if the touch can't drag the sheet. */
  function startDrag(event: TouchEvent): Drag | undefined {
    const parts = getParts()
    if (!parts || (dragsOnlyByHeader() && !isInHeader(event, parts))) return undefined
    const { sheet, scroller } = parts
    const { transform, transitionDuration } = sheet.style
    sheet.style.transitionDuration = '0s'
    scroller.addEventListener('touchmove', stopContentScroll)
    scroller.addEventListener('scroll', markScrolled)
    return {
      parts,
      startY: event.touches[0].clientY,
      startTime: event.timeStamp,
      originalTransform: transform,
      originalDuration: transitionDuration,
      offset: 0,
      hasScrolled: false,
    }
  }

  function dragSheet(event: TouchEvent): void {
    if (event.touches.length > 1) return
    // Only the first move has a `startEvent`.
    if (startEvent) drag = startDrag(startEvent)
    startEvent = undefined
    if (!drag) return

    const { scroller, sheet } = drag.parts
    // If the content is scrolled, or was scrolled during this touch, only a touch on the header drags the sheet.
    const mustTouchHeader = dragsOnlyByHeader() || scroller.scrollTop > 0 || drag.hasScrolled
    if (!isInHeader(event, drag.parts) && mustTouchHeader) return
    drag.offset = Math.max(event.touches[0].clientY - drag.startY, 0)
    sheet.style.transform = `translateY(${drag.offset}px)`
  }

  /** Ends the drag and restores the sheet's own styles: the sheet moves back, or closes from its current position. */
  function endDrag(): Drag | undefined {
    const endedDrag = drag
    startEvent = undefined
    if (!endedDrag) return undefined
    const { sheet, scroller } = endedDrag.parts
    sheet.style.transform = endedDrag.originalTransform
    sheet.style.transitionDuration = endedDrag.originalDuration
    scroller.style.overflowY = ''
    scroller.removeEventListener('touchmove', stopContentScroll)
    scroller.removeEventListener('scroll', markScrolled)
    drag = undefined
    return endedDrag
  }

  function closeIfDraggedFar(event: TouchEvent): void {
    if (event.touches.length > 0) return
    const endedDrag = endDrag()
    if (!endedDrag) return
    const { sheet, scroller } = endedDrag.parts
    const distance = event.changedTouches[0].clientY - endedDrag.startY
    const duration = event.timeStamp - endedDrag.startTime
    const isFlick = distance > flick.distance && duration < flick.time && scroller.scrollTop === 0
    const isDraggedFar = endedDrag.offset > minCloseFraction * sheet.offsetHeight
    if (isDraggedFar || isFlick) close()
  }

  return { touchstart: setStartEvent, touchmove: dragSheet, touchend: closeIfDraggedFar, touchcancel: endDrag }
}
