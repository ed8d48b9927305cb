/** Loads the texts of the user's language while the page's scripts load. */
import { languageFiles } from './app/locales/files'
import { getQueryLang } from './pageAddress'

// The app will request the file again, and report an error.
languageFiles[`./${getQueryLang()}.json`]?.().catch(() => {})
