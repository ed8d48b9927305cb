/** How long to wait before what failed is tried again. A service in trouble isn't asked more and more. */

const firstDelay = 1000
const maxDoublings = 5

/** ms; `failures` in a row, this one not counted. */
export const retryDelay = (failures: number): number => firstDelay * 2 ** Math.min(failures, maxDoublings)
