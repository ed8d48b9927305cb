/** Creates the app, and adds it to the page. First puts the functions and lists on `window` that the engine needs. */
import { createPinia } from 'pinia'
import { createApp, watch } from 'vue'
import { getQueryLang } from '../pageAddress'
import { storageRestored } from '../storageRestored'
import '../webchart/engine.css'
import { loadEnginePictures, loadLazyModules, tickDisabledTools, tickIndicatorTypes } from '../webchart/engine'
import '../webchart/showOnPage'
import App from './App.vue'
import './app.css'
import { hScroll, longPress } from './directives'
import { eventBus } from './eventBus'
import { firstCandles } from './firstCandles'
import { installNativeHooks } from './hooks'
import { loadUiKit } from './host/uiKit'
import { loadWithRetries } from './lazyComponents'
import { lazy } from './lazyImages'
import { loadLanguage, loadLazyTexts, t } from './locales/translator'
import { mergeStorage } from './mergeStorage'
import { ensureStorage, readText, writeStorage } from './storage'
import { readUnconfirmedOrders } from './stores/unconfirmedOrders'
import { guardTaps } from './tapGuard'
import './widgets/numberFields'

Object.assign(window, {
  t,
  eventBus,
  writeStorage,
  storedText: readText,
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

// Waits for the texts, so that the page never appears in another language.
Promise.all([loadLanguage(getQueryLang()), storageRestored(mergeStorage)]).then(() => {
  app.mount('#app')
  installNativeHooks()
})

firstCandles.then(() => loadWithRetries(loadUiKit))
firstCandles.then(loadLazyTexts)
firstCandles.then(loadEnginePictures)
firstCandles.then(loadLazyModules).then((names) => Object.assign(window, names))

const checkUnconfirmedOrders = () =>
  readUnconfirmedOrders().length > 0 && loadWithRetries(() => import('./orders/sendOrder'))
firstCandles.then(() => {
  // The app may have been closed before the result of an order was known.
  checkUnconfirmedOrders()
  // If this page is hidden, another open page of the app reports the result.
  watch(readUnconfirmedOrders, () => document.hidden || checkUnconfirmedOrders())
})
