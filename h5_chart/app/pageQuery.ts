/** The page address's query, and the language it names. */
import { LangIndex } from './tables/languages'

export function getUrlQuery(address: string = window.location.href): Record<string, string | null> {
  const query: Record<string, string | null> = {}
  const start = address.indexOf('?')
  if (start < 0) return query
  for (const piece of address.slice(start + 1).split('&')) {
    const [key, value] = piece.split('=')
    query[key] = value ? decodeSafely(value) : null
  }
  return query
}

/** Decodes a text of the address; one that can't be decoded stays as it is. */
export function decodeSafely(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

export const getQueryLang = (): string => getUrlQuery().lang ?? 'cn'

/** The number of the address's language; none for a language we don't have. */
export const getLangIndex = (): number | undefined => (LangIndex as Record<string, number>)[getQueryLang()]
