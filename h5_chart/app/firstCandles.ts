/**
 * The moment after which the page loads what its first candles don't need. `app/main.ts` waits for it; what else can come
 * late awaits it too.
 */
import { eventBus } from './eventBus'

/** ms from the page's load, at which hosts open their symbol. One that has loaded the page in advance does so later. */
const patience = 300

const nextFrame = () => new Promise(requestAnimationFrame)

/**
 * The candles are painted in the frame after the event that opens the symbol, and are on the screen once another one has
 * begun: until then nothing else takes the phone's time.
 */
export const firstCandles = new Promise<void>((resolve) => {
  eventBus.once('createChart', () =>
    nextFrame()
      .then(nextFrame)
      .then(() => setTimeout(resolve)),
  )
  window.addEventListener('load', () => setTimeout(resolve, patience))
})
