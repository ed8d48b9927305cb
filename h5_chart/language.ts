/** The texts of the user's language come side by side with the page's scripts, not after them. */
import { languageFiles } from './app/locales/files'
import { getQueryLang } from './pageAddress'

// The app asks again for what doesn't come, and tells.
languageFiles[`./${getQueryLang()}.json`]?.().catch(() => {})
