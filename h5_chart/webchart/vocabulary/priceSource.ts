/** Which price of a bar an indicator or tool takes. */
export const applyToEnum = { close: 1, open: 2, high: 3, low: 4, hl: 5, hlc: 6, hlcc: 7, ohlc: 8 } as const
