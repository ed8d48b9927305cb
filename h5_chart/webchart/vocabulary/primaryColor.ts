/**
 * The product's primary colour. Set by the page's environment before the engine loads, because the tables of default
 * options read it at once.
 */
export const primaryColor: string = (globalThis as { primaryColor?: string }).primaryColor ?? '#83EF75'
