/** Tracks the shift key of an attached keyboard. While the key is pressed, Fibonacci circles stay round. */
import { engine } from '../state/engine'

window.addEventListener('keydown', ({ shiftKey }) => {
  if (shiftKey) engine.__shiftPressed = true
})
window.addEventListener('keyup', ({ shiftKey }) => {
  if (!shiftKey) engine.__shiftPressed = false
})
