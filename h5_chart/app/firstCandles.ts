/**
 * The moment after which the page loads what its first candles don't need. `app/main.ts` waits for it; what else can come
 * late awaits it too.
 */
import { eventBus } from './eventBus'

/** ms from the page's load, at which hosts open their symbol. One that has loaded the page in advance does so later. */
const patience = 300

/** The candles are drawn within the event that opens the symbol; they are on the screen once the next frame has begun. */
export const firstCandles = new Promise<void>((resolve) => {
  eventBus.once('createChart', () => requestAnimationFrame(() => setTimeout(resolve)))
  window.addEventListener('load', () => setTimeout(resolve, patience))
})
