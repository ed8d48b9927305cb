/**
 * Whoever taps twice, or once more because nothing came at first, means what was there. A sheet, a menu or a question that has
 * just come under the finger doesn't take the tap.
 */
import { eventBus } from '../eventBus'

/** ms in which nobody has seen yet what has changed. */
const unseenTime = 400
/** How far apart two taps on the same thing come down, px. */
const spread = 24

/** Where the last finger came down, and where that was before the page changed. */
let last: Touch | undefined
let tapped: Touch | undefined

const note = ({ touches }: TouchEvent) => {
  last = touches[0]
}
addEventListener('touchstart', note, { capture: true, passive: true })
// The host's way back ends what a tap began.
eventBus.on('closePopup', () => {
  last = undefined
  tapped = undefined
})

function stop(event: TouchEvent): void {
  const [{ clientX, clientY }] = event.touches
  if (tapped && Math.hypot(clientX - tapped.clientX, clientY - tapped.clientY) < spread) {
    // Without its beginning, a touch does nothing on the chart and makes no click.
    event.preventDefault()
    event.stopImmediatePropagation()
  } else {
    // The finger has gone on.
    tapped = undefined
  }
}

let timer: ReturnType<typeof setTimeout> | undefined
/** The page has changed under the finger. Only for this moment it listens in a way that can hold up scrolling. */
export function stopSecondTap(): void {
  tapped = last
  clearTimeout(timer)
  addEventListener('touchstart', stop, { capture: true, passive: false })
  timer = setTimeout(() => removeEventListener('touchstart', stop, true), unseenTime)
}
