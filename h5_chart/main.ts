/** The page's start order: its environment, the engine, the app. */
import './debugConsole'
import './hostCalls'
import './storageRestored'
import './env'
import './language'
import './app/main'
