/** Publishes what the engine reads on the page, creates the app and mounts it. */
import { createPinia } from 'pinia'
import { createApp, watch } from 'vue'
import { getQueryLang } from '../pageAddress'
import { storageRestored } from '../storageRestored'
import '../webchart/engine.css'
import { loadEnginePictures, loadKinds, tickDisabledTools, tickIndicatorTypes } from '../webchart/engine'
import '../webchart/showOnPage'
import App from './App.vue'
import './app.css'
import { hScroll, longPress } from './directives'
import { eventBus } from './eventBus'
import { firstCandles } from './firstCandles'
import { installNativeHooks } from './hooks'
import { loadKit } from './host/uiKit'
import { loadForSure } from './lazyComponents'
import { lazy } from './lazyImages'
import { loadLanguage, loadLateTexts, t } from './locales/translator'
import { joinStorage } from './mergeStorage'
import { ensureStorage, storedText, writeStorage } from './storage'
import { readDoubts } from './stores/unconfirmedOrders'
import { guardTaps } from './tapGuard'
import './widgets/numberFields'

Object.assign(window, {
  t,
  eventBus,
  writeStorage,
  storedText,
  abledIndexInTick: tickIndicatorTypes,
  disabledDrawInTick: tickDisabledTools,
})

guardTaps()
ensureStorage()
const app = createApp(App)
  .use(createPinia())
  .directive('hScroll', hScroll)
  .directive('longPress', longPress)
  .directive('lazy', lazy)

// The page shows in the user's language from its first moment.
Promise.all([loadLanguage(getQueryLang()), storageRestored(joinStorage)]).then(() => {
  app.mount('#app')
  installNativeHooks()
})

firstCandles.then(() => loadForSure(loadKit))
firstCandles.then(loadLateTexts)
firstCandles.then(loadEnginePictures)
firstCandles.then(loadKinds).then((names) => Object.assign(window, names))

const lookForOrders = () => readDoubts().length > 0 && loadForSure(() => import('./orders/sendOrder'))
firstCandles.then(() => {
  // The last page on this phone may have left an order in doubt, whatever this one shows.
  lookForOrders()
  // Another page that is open tells the trader itself, unless he has come back to this one.
  watch(readDoubts, () => document.hidden || lookForOrders())
})
