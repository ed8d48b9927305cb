/** The engine's short notices. One tick may bring several, as when it completes more than one pattern: each has its turn. */
import { showToast, toastShownAt } from './uiKit'

/** ms that a notice stays. */
const duration = 2000
/** A fast replay finds more patterns than anyone can read: the oldest give way. */
const mostWaiting = 10

const waiting: string[] = []
let isBusy = false

export async function showNotice(text: string): Promise<void> {
  waiting.push(text)
  if (waiting.length > mostWaiting) waiting.shift()
  if (isBusy) return
  isBusy = true
  try {
    while (waiting.length > 0) {
      // None takes the place of another toast, which may tell of a failure.
      const rest = toastShownAt + duration - performance.now()
      if (rest > 0) await new Promise((done) => setTimeout(done, rest))
      else await showToast({ message: waiting.shift(), duration })
    }
  } finally {
    isBusy = false
  }
}
