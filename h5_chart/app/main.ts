/** Publishes what the engine reads on the page, creates the app and mounts it. */
import { createPinia } from 'pinia'
import { Lazyload } from 'vant/es/lazyload'
import { createApp } from 'vue'
import 'vant/es/dialog/style/index'
import 'vant/es/toast/style/index'
import '../webchart/engine.css'
import { loadKinds } from '../webchart/engine'
import { showOnPage } from '../webchart/pageNames'
import App from './App.vue'
import './app.css'
import { hScroll, longPress } from './directives'
import { eventBus } from './eventBus'
import { firstCandles } from './firstCandles'
import { loadLanguage, t } from './locales/translator'
import { getQueryLang } from './pageQuery'
import { tickDisabledTools, tickIndicatorTypes } from './tables/chartObjects'

/** Stands for pictures that are on their way or can't be had. */
const placeholder =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 1 1'%3E%3Crect width='1' height='1' fill='%238a8f99' fill-opacity='.2'/%3E%3C/svg%3E"

Object.assign(window, { t, eventBus, abledIndexInTick: tickIndicatorTypes, disabledDrawInTick: tickDisabledTools })

const app = createApp(App)
  .use(createPinia())
  .use(Lazyload, { loading: placeholder, error: placeholder })
  .directive('hScroll', hScroll)
  .directive('longPress', longPress)

// The page shows in the user's language from its first moment.
loadLanguage(getQueryLang()).then(() => app.mount('#app'))

firstCandles.then(loadKinds).then((files) => files.forEach(showOnPage))
