/**
 * The product's primary colour, as the page's environment set it before the engine loaded. Option tables read it once,
 * while they are built.
 */
export const primaryColor: string = (globalThis as { primaryColor?: string }).primaryColor ?? '#83EF75'
