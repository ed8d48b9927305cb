/**
 * Parses the JSON of services, of the host, and of stored data. The page uses strings for the ids of symbols. If a JSON
 * text contains such an id as a number, it is read as a string, because a long number would lose its last digits.
 */
const symbolIds = /("(?:symbolId|stockIds)"\s*:\s*)([1-9]\d*|\[[\d\s,]+\])(?=\s*[,}])/g

/** Throws if the text isn't JSON. */
export const parseJson = (text: string) =>
  JSON.parse(text.replace(symbolIds, (_, name: string, ids: string) => name + ids.replace(/\d+/g, '"$&"')))
