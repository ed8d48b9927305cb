/**
 * Reads what the services and the host write, and what older versions of the page have stored of it. In the page a symbol's id
 * is a text. Some write it as a number, and a long one loses its last digits as soon as it is read as such.
 */
const symbolIds = /("(?:symbolId|stockIds)"\s*:\s*)([1-9]\d*|\[[\d\s,]+\])(?=\s*[,}])/g

/** Throws for what isn't JSON. */
export const parseJson = (text: string) =>
  JSON.parse(text.replace(symbolIds, (_, name: string, ids: string) => name + ids.replace(/\d+/g, '"$&"')))
