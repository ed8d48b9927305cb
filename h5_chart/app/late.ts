/** For what stands on the page from the start, but isn't the chart: its code comes behind the first candles. */
import { type Component, defineAsyncComponent } from 'vue'
import { firstCandles } from './firstCandles'

export const late = <Screen extends Component>(load: () => Promise<{ default: Screen }>) =>
  defineAsyncComponent(async () => {
    await firstCandles
    return (await load()).default
  })
