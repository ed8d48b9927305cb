/** Lazy-loads components of the page that aren't needed for the first candles. */
import { type Component, defineAsyncComponent } from 'vue'
import { firstCandles } from './firstCandles'

/** Delay between two attempts, ms. */
const retryDelay = 1000

/** Loads a module, and tries again until it has loaded, because the page is incomplete without it. */
export async function loadWithRetries<Part>(load: () => Promise<Part>): Promise<Part> {
  try {
    return await load()
  } catch (error) {
    console.error('A part of the page could not be loaded.', error)
    await new Promise((done) => setTimeout(done, retryDelay))
    return loadWithRetries(load)
  }
}

/** Creates a component whose code isn't loaded until `firstCandles` has resolved. */
export const lazyComponent = <Screen extends Component>(load: () => Promise<{ default: Screen }>) =>
  defineAsyncComponent(async () => {
    await firstCandles
    return (await loadWithRetries(load)).default
  })
