/**
 * The page's texts in the user's language. Screens import `t`; the engine calls the same function as `window.t`.
 * English is always at hand; the other languages load when they are first chosen.
 */
import { shallowReactive, shallowRef } from 'vue'
import english from './en.json'

type Texts = Readonly<Record<string, Readonly<Record<string, string>>>>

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
export function createTranslator(files: Readonly<Record<string, () => Promise<Texts>>>) {
  const language = shallowRef('en')
  const languages = shallowReactive<Record<string, Texts>>({ en: english })

  /** The text of a key such as "chart.save". The count chooses between two forms; it may stand alone in second place. */
  function t(key: string, values: TextValues | number = {}, count = 1): string {
    if (typeof values === 'number') return t(key, {}, values)
    const [group, name] = key.split('.')
    // Until a language has loaded, and for a text that it lacks, English stands in; last comes the key.
    const text = languages[language.value]?.[group]?.[name] ?? languages.en[group]?.[name] ?? key
    return formFor(count, text).replace(/\{(\w+)\}/g, (_, placeholder) => String(values[placeholder] ?? ''))
  }

  /** `t` for texts that are shown as HTML, such as the messages of dialogs: no value can bring markup of its own. */
  const htmlText = (key: string, values: TextValues = {}, count?: number): string =>
    t(key, Object.fromEntries(Object.entries(values).map(([name, value]) => [name, escapeHtml(value)])), count)

  /** Brings the texts of a language. Without its file the page goes on in English and says so in the console. */
  async function loadLanguage(name: string): Promise<void> {
    const load = files[`./${name}.json`]
    if (!load || languages[name]) return
    try {
      languages[name] = await load()
    } catch (error) {
      console.error(`The texts of "${name}" can't be loaded; English stands in.`, error)
    }
  }

  /** Changes the language at once. The promise settles when its texts are there. */
  function switchLanguage(name: string): Promise<void> {
    language.value = name
    return loadLanguage(name)
  }

  return { language, t, htmlText, loadLanguage, switchLanguage }
}

export const { language, t, htmlText, loadLanguage, switchLanguage } = createTranslator(
  import.meta.glob<Texts>(['./??.json', '!./en.json'], { import: 'default' }),
)
