/** The engine's short notices. One tick may bring several, as when it completes more than one pattern: each has its turn. */
import { showToast } from './kit'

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
    for (let message = waiting.shift(); message; message = waiting.shift()) {
      await showToast({ message, duration })
      await new Promise((done) => setTimeout(done, duration))
    }
  } finally {
    isBusy = false
  }
}
