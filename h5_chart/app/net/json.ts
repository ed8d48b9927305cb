/**
 * Matches symbol ids that are numbers in a JSON text. `parseJson` reads them as strings, because long ids would lose
 * their last digits as numbers.
 */
const symbolIds = /("(?:symbolId|stockIds)"\s*:\s*)([1-9]\d*|\[[\d\s,]+\])(?=\s*[,}])/g

/** Parses JSON of services, of the host, and of stored data. Throws if the text isn't JSON. */
export const parseJson = (text: string) =>
  JSON.parse(text.replace(symbolIds, (_, name: string, ids: string) => name + ids.replace(/\d+/g, '"$&"')))
