/** The page's start order: its environment, the engine, the app. */
import './env'
import './app/main'
