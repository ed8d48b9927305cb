/** Reproducible random numbers: the same seed gives the same numbers in each run and on each machine. */

/** Combines two numbers into a 32-bit number that looks random. */
export function hash(a: number, b: number): number {
  let h = Math.imul(a ^ 0x9e3779b9, 0x85ebca6b) ^ Math.imul((b + 0x7f4a7c15) | 0, 0xc2b2ae35)
  h = Math.imul(h ^ (h >>> 16), 0x7feb352d)
  h = Math.imul(h ^ (h >>> 15), 0x846ca68b)
  return (h ^ (h >>> 16)) >>> 0
}

/** Creates a generator of random numbers from 0 (inclusive) to 1 (exclusive). */
export function seededRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let t = Math.imul(state ^ (state >>> 15), state | 1)
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61)
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296
  }
}

/** Returns a nearly normally distributed number with a standard deviation of 1. It is always between -3 and 3. */
export const randomNormal = (random: () => number) => (random() + random() + random() - 1.5) * 2

/** Returns the value of a smooth random curve at `x`, between -1 and 1. */
function noise(seed: number, x: number): number {
  const wholeX = Math.floor(x)
  const fraction = x - wholeX
  const leftValue = hash(seed, wholeX)
  const rightValue = fraction === 0 ? leftValue : hash(seed, wholeX + 1)
  return (leftValue + (rightValue - leftValue) * fraction * fraction * (3 - 2 * fraction)) / 2 ** 31 - 1
}

/**
 * Returns the value of a random curve that moves like a price, by about 1 from one day to the next. The curve is the
 * sum of smooth curves. The fastest one gets a new random value each day, the slowest one every eleven years, and
 * slower curves have larger values. So each day can be computed without the days before it.
 */
export function drift(seed: number, day: number): number {
  let sum = 0
  for (let days = 1; days <= 4096; days *= 2) sum += Math.sqrt(days) * noise(hash(seed, days), day / days)
  return sum * 0.85
}
