/**
 * The text files of the languages, which load when a language is chosen. English is missing, because it is
 * part of the page's scripts.
 */

export type Texts = Readonly<Record<string, Readonly<Record<string, string>>>>
export type TextFiles = Readonly<Record<string, () => Promise<Texts>>>

export const languageFiles: TextFiles = import.meta.glob<Texts>(['./??.json', '!./en.json'], { import: 'default' })
