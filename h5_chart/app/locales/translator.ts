/**
 * Provides the page's texts in the user's language. Screens import `t`. The engine calls the same function as
 * `window.t`.
 *
 * English is always loaded, any other language when it is first chosen. In the built page, the introductions of
 * indicators and the texts that only hosts request are in separate files. These load after the first candles (see
 * `scripts/splitTexts.ts`).
 */
import { shallowReactive, shallowRef } from 'vue'
import english from './en.json'
import { languageFiles, type TextFiles, type Texts } from './files'

/** The values for the placeholders of a text, by their names. */
export type TextValues = Readonly<Record<string, unknown>>

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** Converts a value to a text that is safe in HTML. */
export const escapeHtml = (value: unknown): string =>
  String(value ?? '').replace(/[&<>"']/g, (character) => entities[character])

/**
 * Returns the form of a text for a number. A text may have two forms, for one and for any other number,
 * with a bar between them.
 */
function chooseForm(count: number, text: string): string {
  const [one, others = one] = text.split(' | ')
  return count === 1 ? one : others
}

/** Creates a translator. The keys of the file lists look like "./es.json". */
export function createTranslator(files: TextFiles, lazyFiles: TextFiles = {}) {
  const language = shallowRef('en')
  const languages = shallowReactive<Record<string, Texts>>({ en: english })
  const lazyTexts = shallowReactive<Record<string, Texts>>({})
  let needsLazyTexts = false

  /**
   * Returns the text of a key such as "chart.save". `count` chooses between two forms of a text. It may also be
   * passed as the second argument.
   */
  function t(key: string, values: TextValues | number = {}, count = 1): string {
    if (typeof values === 'number') return t(key, {}, values)
    const [group, name] = key.split('.')
    const findText = (texts: Texts | undefined) => texts?.[group]?.[name]
    const text =
      findText(languages[language.value]) ??
      findText(lazyTexts[language.value]) ??
      // English replaces missing texts, and the whole language until it has loaded.
      findText(languages.en) ??
      findText(lazyTexts.en) ??
      // Shows nothing instead of the key while the text is loading.
      (group in languages.en && lazyFiles['./en.json'] && !lazyTexts.en ? '' : key)
    return chooseForm(count, text).replace(/\{(\w+)\}/g, (_, placeholder) => String(values[placeholder] ?? ''))
  }

  /**
   * Like `t`, but for texts that are shown as HTML, such as the messages of dialogs. Escapes the values, so that
   * they can't add any HTML.
   */
  const htmlText = (key: string, values: TextValues = {}, count?: number): string =>
    t(key, Object.fromEntries(Object.entries(values).map(([name, value]) => [name, escapeHtml(value)])), count)

  /**
   * Loads the texts of a language into `texts`. After a failure, the page continues in English, and
   * tries again after `delay` ms.
   */
  async function loadTexts(name: string, source: TextFiles, texts: Record<string, Texts>, delay = 1000): Promise<void> {
    const load = source[`./${name}.json`]
    if (!load || texts[name]) return
    try {
      texts[name] = await load()
    } catch (error) {
      console.error(`Texts of "${name}" can't be loaded.`, error)
      setTimeout(() => loadTexts(name, source, texts, 2 * delay), delay)
    }
  }

  const loadLanguage = (name: string): Promise<void> => loadTexts(name, files, languages)

  /** Loads the remaining texts of the current language. Languages that are chosen later then load completely. */
  async function loadLazyTexts(): Promise<void> {
    needsLazyTexts = true
    await Promise.all([language.value, 'en'].map((name) => loadTexts(name, lazyFiles, lazyTexts)))
  }

  /** Switches the language at once. The promise settles when its texts have loaded. */
  function switchLanguage(name: string): Promise<void> {
    language.value = name
    if (needsLazyTexts) loadLazyTexts()
    return loadLanguage(name)
  }

  return { language, t, htmlText, loadLanguage, loadLazyTexts, switchLanguage }
}

export const { language, t, htmlText, loadLanguage, loadLazyTexts, switchLanguage } = createTranslator(
  languageFiles,
  import.meta.env.PROD ? import.meta.glob<Texts>('./??.json', { import: 'default', query: '?lazy' }) : {},
)
