/**
 * The moment after which the page loads what its first candles don't need. `app/main.ts` waits for it; what else can come
 * late awaits it too.
 */
import { eventBus } from './eventBus'

/** ms after which the page goes on without a symbol: a host may have loaded it in advance. */
const patience = 1000

/** The candles are drawn within the event that opens the symbol; they are on the screen once the next frame has begun. */
export const firstCandles = new Promise<void>((resolve) => {
  eventBus.once('createChart', () => requestAnimationFrame(() => setTimeout(resolve)))
  setTimeout(resolve, patience)
})
