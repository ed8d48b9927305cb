/** The delay before a failed request is repeated. It doubles with each failure, up to a maximum. */

/** The maximum delay after the first failure, ms. */
const firstDelay = 1000
const maxDoublings = 5

/**
 * Returns the delay in ms. `failureCount` is the number of failures in a row before the latest one.
 *
 * The delay is shortened at random by up to a half. A failing service rejects many pages at the same moment, and they
 * must not all retry together.
 */
export const retryDelay = (failureCount: number): number =>
  firstDelay * 2 ** Math.min(failureCount, maxDoublings) * (1 - Math.random() / 2)
