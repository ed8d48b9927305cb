/**
 * Provides a promise for the moment when the first candles are visible. The page then loads everything
 * that the candles don't need.
 */
import { eventBus } from './eventBus'

/**
 * How long the page waits for the first candles after it has loaded, ms. Most hosts open a symbol earlier. Others load
 * the page in advance, and open a symbol much later.
 */
const maxWaitMs = 300

const nextFrame = () => new Promise(requestAnimationFrame)

/**
 * Resolves when the first candles are visible, but at the latest `maxWaitMs` after the page has loaded. The candles are
 * painted in the frame after the event `createChart`, and are visible when the next frame has begun. Until then,
 * nothing else should keep the phone busy.
 */
export const firstCandles = new Promise<void>((resolve) => {
  eventBus.once('createChart', () =>
    nextFrame()
      .then(nextFrame)
      .then(() => setTimeout(resolve)),
  )
  window.addEventListener('load', () => setTimeout(resolve, maxWaitMs))
})
