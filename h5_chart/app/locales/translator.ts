/**
 * The page's texts in the user's language. Screens import `t`; the engine calls the same function as `window.t`.
 * English is always at hand; the other languages load when they are first chosen. The built page has introductions, and
 * texts that it doesn't show itself, in files of their own, which come behind the first candles (`scripts/splitTexts.ts`).
 */
import { shallowReactive, shallowRef } from 'vue'
import english from './en.json'
import { type Files, languageFiles, type Texts } from './files'

/** What fills the named placeholders of a text. */
export type TextValues = Readonly<Record<string, unknown>>

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** Makes any value safe to stand in markup. */
export const escapeHtml = (value: unknown): string =>
  String(value ?? '').replace(/[&<>"']/g, (character) => entities[character])

/** Two forms are parted by a bar: for one, and for any other number. */
function formFor(count: number, text: string): string {
  const [one, others = one] = text.split(' | ')
  return count === 1 ? one : others
}

/** A translator whose further languages come from the given files, named as in "./es.json". */
export function createTranslator(files: Files, lateFiles: Files = {}) {
  const language = shallowRef('en')
  const languages = shallowReactive<Record<string, Texts>>({ en: english })
  const lateTexts = shallowReactive<Record<string, Texts>>({})
  let wantsLateTexts = false

  /** The text of a key such as "chart.save". The count chooses between two forms; it may stand alone in second place. */
  function t(key: string, values: TextValues | number = {}, count = 1): string {
    if (typeof values === 'number') return t(key, {}, values)
    const [group, name] = key.split('.')
    const textIn = (texts: Texts | undefined) => texts?.[group]?.[name]
    const text =
      textIn(languages[language.value]) ??
      textIn(lateTexts[language.value]) ??
      // Until a language has loaded, and for a text that it lacks, English stands in.
      textIn(languages.en) ??
      textIn(lateTexts.en) ??
      // Nobody sees a key whose text is on its way.
      (group in languages.en && lateFiles['./en.json'] && !lateTexts.en ? '' : key)
    return formFor(count, text).replace(/\{(\w+)\}/g, (_, placeholder) => String(values[placeholder] ?? ''))
  }

  /** `t` for texts that are shown as HTML, such as the messages of dialogs: no value can bring markup of its own. */
  const htmlText = (key: string, values: TextValues = {}, count?: number): string =>
    t(key, Object.fromEntries(Object.entries(values).map(([name, value]) => [name, escapeHtml(value)])), count)

  /** Until its file comes, the page goes on in English and says so in the console. `delay` in ms. */
  async function bring(name: string, from: Files, texts: Record<string, Texts>, delay = 1000): Promise<void> {
    const load = from[`./${name}.json`]
    if (!load || texts[name]) return
    try {
      texts[name] = await load()
    } catch (error) {
      console.error(`Texts of "${name}" can't be loaded.`, error)
      setTimeout(() => bring(name, from, texts, 2 * delay), delay)
    }
  }

  const loadLanguage = (name: string): Promise<void> => bring(name, files, languages)

  /** Brings the rest of the current language, from now on also of those that are chosen later. */
  async function loadLateTexts(): Promise<void> {
    wantsLateTexts = true
    await Promise.all([language.value, 'en'].map((name) => bring(name, lateFiles, lateTexts)))
  }

  /** Changes the language at once. The promise settles when its texts are there. */
  function switchLanguage(name: string): Promise<void> {
    language.value = name
    if (wantsLateTexts) loadLateTexts()
    return loadLanguage(name)
  }

  return { language, t, htmlText, loadLanguage, loadLateTexts, switchLanguage }
}

export const { language, t, htmlText, loadLanguage, loadLateTexts, switchLanguage } = createTranslator(
  languageFiles,
  import.meta.env.PROD ? import.meta.glob<Texts>('./??.json', { import: 'default', query: '?late' }) : {},
)
