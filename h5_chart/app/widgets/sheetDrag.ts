/**
 * A sheet follows the finger down while its content stands at the top, and closes when it is let go low enough, or thrown.
 * `bottomPopup.vue` gives it the touches of its element.
 */

interface SheetParts {
  readonly sheet: HTMLElement
  readonly header: HTMLElement
  /** What scrolls inside the sheet. */
  readonly scroller: HTMLElement
}

interface Pull {
  readonly parts: SheetParts
  readonly startY: number
  readonly startTime: number
  readonly transform: string
  readonly transitionDuration: string
  /** How far down the sheet stands, px. */
  offset: number
  /** The content has scrolled: for the rest of the gesture the sheet stays. */
  hasScrolled: boolean
}

const closingShare = 0.2
const flick = { distance: 60, time: 130 }

export function useSheetDrag(
  parts: () => SheetParts | undefined,
  isHeaderOnly: () => boolean,
  close: () => void,
): Record<'touchstart' | 'touchmove' | 'touchend' | 'touchcancel', (event: TouchEvent) => void> {
  /** The finger that came down, until its first move: only then the sheet surely knows which column it has touched. */
  let touch: TouchEvent | undefined
  let pull: Pull | undefined

  const isInHeader = ({ target }: TouchEvent, { header }: SheetParts) =>
    target instanceof Node && header.contains(target)

  const keepContentStill = () => {
    if (pull && pull.offset !== 0) pull.parts.scroller.style.overflowY = 'hidden'
  }
  const noteScroll = () => {
    if (pull && pull.parts.scroller.scrollTop > 0) pull.hasScrolled = true
  }

  function start(event: TouchEvent): void {
    if (event.touches.length === 1) touch = event
  }

  function take(event: TouchEvent): void {
    const places = parts()
    if (!places || (isHeaderOnly() && !isInHeader(event, places))) return
    const { transform, transitionDuration } = places.sheet.style
    pull = {
      parts: places,
      startY: event.touches[0].clientY,
      startTime: event.timeStamp,
      transform,
      transitionDuration,
      offset: 0,
      hasScrolled: false,
    }
    places.sheet.style.transitionDuration = '0s'
    places.scroller.addEventListener('touchmove', keepContentStill)
    places.scroller.addEventListener('scroll', noteScroll)
  }

  function move(event: TouchEvent): void {
    if (event.touches.length > 1) return
    if (touch) take(touch)
    touch = undefined
    if (!pull) return
    const { scroller, sheet } = pull.parts
    // The content may have taken hold of the finger since it came down.
    const isHeld = isHeaderOnly() || scroller.scrollTop > 0 || pull.hasScrolled
    if (!isInHeader(event, pull.parts) && isHeld) return
    pull.offset = Math.max(event.touches[0].clientY - pull.startY, 0)
    sheet.style.transform = `translateY(${pull.offset}px)`
  }

  /** The sheet goes back to where it was; if it closes, it goes on from where the finger left it. */
  function release(): Pull | undefined {
    const ended = pull
    touch = undefined
    if (!ended) return undefined
    const { sheet, scroller } = ended.parts
    Object.assign(sheet.style, { transform: ended.transform, transitionDuration: ended.transitionDuration })
    scroller.style.overflowY = ''
    scroller.removeEventListener('touchmove', keepContentStill)
    scroller.removeEventListener('scroll', noteScroll)
    pull = undefined
    return ended
  }

  function end(event: TouchEvent): void {
    if (event.touches.length > 0) return
    const ended = release()
    if (!ended) return
    const { sheet, scroller } = ended.parts
    const isThrown =
      event.changedTouches[0].clientY - ended.startY > flick.distance &&
      event.timeStamp - ended.startTime < flick.time &&
      scroller.scrollTop === 0
    if (ended.offset > closingShare * sheet.offsetHeight || isThrown) close()
  }

  return { touchstart: start, touchmove: move, touchend: end, touchcancel: release }
}
