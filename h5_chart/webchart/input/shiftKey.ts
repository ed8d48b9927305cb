/** Follows the shift key of a keyboard that is attached to the device: while it is held, some drawings keep an even shape. */
import { engine } from '../state/engine'

window.addEventListener('keydown', ({ shiftKey }) => {
  if (shiftKey) engine.__shiftPressed = true
})
window.addEventListener('keyup', ({ shiftKey }) => {
  if (!shiftKey) engine.__shiftPressed = false
})
