/** Starts the page. The order of these imports matters: first the environment, then the engine and the app. */
import './debugConsole'
import './hostCalls'
import './storageRestored'
import './env'
import './language'
import './app/main'
