/** What the page's address says: the session, the endpoints and the language. It imports nothing: the environment reads it. */

/** A piece that can't be decoded counts as written, so that no address stops the page. */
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

export function decodeSafely(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

export const getQueryLang = (): string => getUrlQuery().lang ?? 'cn'
