/** Loads the texts of the user's language while the page's scripts load. */
import { languageFiles } from './app/locales/files'
import { getQueryLang } from './pageAddress'

// Errors are ignored here, because the app loads the same file later and reports them then.
languageFiles[`./${getQueryLang()}.json`]?.().catch(() => {})
