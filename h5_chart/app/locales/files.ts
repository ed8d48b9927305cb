/** The files that languages load from. English has none here: the page starts with it. */

export type Texts = Readonly<Record<string, Readonly<Record<string, string>>>>
export type Files = Readonly<Record<string, () => Promise<Texts>>>

export const languageFiles: Files = import.meta.glob<Texts>(['./??.json', '!./en.json'], { import: 'default' })
