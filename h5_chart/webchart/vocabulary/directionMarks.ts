/**
 * Marks the writing direction of a text within a text of the other direction, for example of a price in an
 * Arabic sentence. Uses embeddings between direction marks, because old web views don't support isolates and
 * reverse the digits after them.
 */
const embed = (embeddingStart: string, text: string): string => `\u200F${embeddingStart}${text}\u202C\u200F`

export const embedLtr = (text: string): string => embed('\u202A', text)
export const embedRtl = (text: string): string => embed('\u202B', text)
