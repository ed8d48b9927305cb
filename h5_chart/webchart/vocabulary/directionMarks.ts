/**
 * Holds a text together that runs one way amid Arabic ones that run the other. Old web views know no isolates, and write the
 * figures after one backwards. An embedding between two marks of the Arabic direction does the same everywhere.
 */
const embedded = (start: string, text: string): string => `\u200F${start}${text}\u202C\u200F`

export const fromLeft = (text: string): string => embedded('\u202A', text)
export const fromRight = (text: string): string => embedded('\u202B', text)
