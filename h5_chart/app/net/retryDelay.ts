/** Exponential backoff with jitter: how long to wait before what failed is tried again. */

const firstDelay = 1000
const maxDoublings = 5

/**
 * ms, between half and all of the time; `failures` in a row, this one not counted. A service turns many pages away in the same moment:
 * they must not come back together.
 */
export const retryDelay = (failures: number): number =>
  firstDelay * 2 ** Math.min(failures, maxDoublings) * (1 - Math.random() / 2)
