/** What screens tell the trader of something that went wrong: the services' and our own errors come with a text for him. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))
