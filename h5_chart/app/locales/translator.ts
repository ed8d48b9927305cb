/**
 * The page's texts in the user's language. Screens import `t`; the engine calls the same function as `window.t`.
 * English is always at hand; the other languages load when they are first chosen.
 */
import { createI18n } from 'vue-i18n'
import english from './en.json'

type Texts = Record<string, Record<string, string>>

/** What fills the named placeholders of a text. */
export type TextValues = Readonly<Record<string, unknown>>

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** Makes any value safe to stand in markup. */
export const escapeHtml = (value: unknown): string =>
  String(value ?? '').replace(/[&<>"']/g, (character) => entities[character])

/** A translator whose further languages come from the given files, named as in "./es.json". */
export function createTranslator(files: Readonly<Record<string, () => Promise<Texts>>>) {
  const i18n = createI18n({
    legacy: false,
    locale: 'en',
    // A text that a language lacks comes from English, and last from its key.
    fallbackLocale: 'en',
    messages: { en: english } as Record<string, Texts>,
    // Until a language has loaded, English stands in on purpose. Two texts hold markup, also on purpose.
    missingWarn: false,
    fallbackWarn: false,
    warnHtmlMessage: false,
  })
  const { global } = i18n

  /** The text of a key such as "chart.save". The count chooses between two forms; it may stand alone in second place. */
  function t(key: string, values: TextValues | number = {}, count?: number): string {
    if (typeof values === 'number') return global.t(key, values)
    // The library writes the count into the values, so it gets a copy.
    return count === undefined ? global.t(key, { ...values }) : global.t(key, { ...values }, count)
  }

  /** `t` for texts that are shown as HTML, such as the messages of dialogs: no value can bring markup of its own. */
  const htmlText = (key: string, values: TextValues = {}, count?: number): string =>
    t(key, Object.fromEntries(Object.entries(values).map(([name, value]) => [name, escapeHtml(value)])), count)

  /** Brings the texts of a language. Without its file the page goes on in English and says so in the console. */
  async function loadLanguage(language: string): Promise<void> {
    const load = files[`./${language}.json`]
    if (!load || global.availableLocales.includes(language)) return
    try {
      global.setLocaleMessage(language, await load())
    } catch (error) {
      console.error(`The texts of "${language}" can't be loaded; English stands in.`, error)
    }
  }

  /** Changes the language at once. The promise settles when its texts are there. */
  function switchLanguage(language: string): Promise<void> {
    global.locale.value = language
    return loadLanguage(language)
  }

  return { i18n, t, htmlText, loadLanguage, switchLanguage }
}

export const { i18n, t, htmlText, loadLanguage, switchLanguage } = createTranslator(
  import.meta.glob<Texts>(['./??.json', '!./en.json'], { import: 'default' }),
)
