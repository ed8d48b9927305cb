/**
 * Shows the engine's short notices one after the other. One tick may cause several, for example if it
 * completes more than one pattern.
 */
import { showToast, toastShownAt } from './uiKit'

/** Time for which a notice is visible, ms. */
const toastDuration = 2000
/**
 * Maximum number of waiting notices. In a fast replay, patterns appear faster than users can read, so the
 * oldest notices are dropped.
 */
const maxWaitingTexts = 10

const waitingTexts: string[] = []
let isShowing = false

/** Returns for how many ms the newest toast is still visible. Negative if it has disappeared. */
const remainingToastMs = () => toastShownAt + toastDuration - performance.now()

/** Adds a notice to the waiting ones. Then shows all of them, unless an earlier call is still doing this. */
export async function showNotice(text: string): Promise<void> {
  waitingTexts.push(text)
  if (waitingTexts.length > maxWaitingTexts) waitingTexts.shift()
  if (isShowing) return
  isShowing = true
  try {
    while (waitingTexts.length > 0) {
      // Doesn't replace another toast, because it may report an error.
      while (remainingToastMs() > 0) await new Promise((done) => setTimeout(done, remainingToastMs()))
      await showToast({ message: waitingTexts.shift(), duration: toastDuration })
    }
  } finally {
    isShowing = false
  }
}
