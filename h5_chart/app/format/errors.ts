/** Returns the text of an error for the user. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))
