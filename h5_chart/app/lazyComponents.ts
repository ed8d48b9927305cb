/** For what belongs on the page from the start, but isn't the chart: its code comes behind the first candles. */
import { type Component, defineAsyncComponent } from 'vue'
import { firstCandles } from './firstCandles'

/** Between two attempts, in ms. */
const retryDelay = 1000

/** The page isn't whole without it, so what a bad line has cut off is asked for until it comes. */
export async function loadForSure<Part>(load: () => Promise<Part>): Promise<Part> {
  try {
    return await load()
  } catch (error) {
    console.error('A part of the page could not be loaded.', error)
    await new Promise((done) => setTimeout(done, retryDelay))
    return loadForSure(load)
  }
}

export const late = <Screen extends Component>(load: () => Promise<{ default: Screen }>) =>
  defineAsyncComponent(async () => {
    await firstCandles
    return (await loadForSure(load)).default
  })
