/*
 * Tests the texts in which two components show prices from the variety store or from a bar.
 * `textsOf` mounts a component anew for each check, so it renders the current state of the store
 * without waiting for an update. A Pinia must be active before the store is filled and the
 * component is mounted, because the app doesn't install one.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { type Component, createApp, h } from 'vue'
import BarValues from '../legend/BarValues.vue'
import { useVarietyStore } from '../stores/variety'
import varietyInfo from './varietyInfo.vue'

function textsOf(component: Component, selector: string, props: object = {}): (string | undefined)[] {
  const container = document.createElement('div')
  const app = createApp(() => h(component, props))
  app.mount(container)
  const texts = [...container.querySelectorAll(selector)].map(({ textContent }) => textContent?.trim())
  app.unmount()
  return texts
}

test('the header shows each price with its label, the day’s change in per cent, and the time of the quote', () => {
  setActivePinia(createPinia())
  const symbolStore = useVarietyStore()
  // The numbers fit together: 2391.1 - 2359.25 = 31.85, which is 0.0135 of the previous close and
  // appears as +1.35%.
  const day = { openPrice: 2360, high: 2400.5, low: 2350.25, prePrice: 2359.25 }
  const quote = { close: 2391.1, change: 31.85, changeRate: 0.0135, askPrice: 2391, bidPrice: 2391.2 }
  // Months count from 0 in `Date.UTC`, so 2 is March.
  const time = Date.UTC(2024, 2, 5, 9, 7)
  symbolStore.updateStock({ symbolId: '7', digits: 2, utc: 0, ...day, ...quote }, { isChange: true })
  // The host sends the time in seconds, ticks have milliseconds.
  for (const quoteTime of [time / 1000, time]) {
    symbolStore.updateStock({ time: quoteTime })
    expect(textsOf(varietyInfo, '.variety-state > :last-child')).toEqual([expect.stringContaining('Mar 05, 09:07')])
  }
  expect(textsOf(varietyInfo, '.variety-price .num')).toEqual(['2391.10', '+31.85', '(+1.35%)'])
  // Label and value are separate texts without a space between them. Ask shows `bidPrice` and Bid
  // shows `askPrice`.
  expect(textsOf(varietyInfo, '.variety-values > div')).toEqual([
    'High2400.50',
    'Open2360.00',
    'Ask2391.20',
    'Low2350.25',
    'Prev. Close2359.25',
    'Bid2391.00',
  ])
})

test('the legend shows each price of a bar with its label', () => {
  setActivePinia(createPinia())
  // The bar's prices are plain strings. The two decimals come from `digits` of the symbol in the
  // store.
  useVarietyStore().updateStock({ symbolId: '7', digits: 2 }, { isChange: true })
  const bar = { o: '2360', h: '2400.5', l: '2350.25', c: '2391.1' }
  expect(textsOf(BarValues, 'span', { bar, isCrossLeft: false })).toEqual([
    'O=2360.00',
    'H=2400.50',
    'L=2350.25',
    'C=2391.10',
  ])
})
