/** Codes for the price of a bar that an indicator or a tool uses. */
export const applyToEnum = { close: 1, open: 2, high: 3, low: 4, hl: 5, hlc: 6, hlcc: 7, ohlc: 8 } as const
