/** Repeatable chance: the same numbers give the same result in every run, on every machine. */

/** A 32-bit number that looks random, made of two others. */
export function mix(a: number, b: number): number {
  let h = Math.imul(a ^ 0x9e3779b9, 0x85ebca6b) ^ Math.imul((b + 0x7f4a7c15) | 0, 0xc2b2ae35)
  h = Math.imul(h ^ (h >>> 16), 0x7feb352d)
  h = Math.imul(h ^ (h >>> 15), 0x846ca68b)
  return (h ^ (h >>> 16)) >>> 0
}

/** Numbers from 0 up to 1, the same row for the same seed. */
export function chanceFrom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let t = Math.imul(state ^ (state >>> 15), state | 1)
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61)
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296
  }
}

/** Close to a normal distribution of deviation 1, and never beyond 3. */
export const bell = (chance: () => number) => (chance() + chance() + chance() - 1.5) * 2

/** A smooth curve between -1 and 1 with one random value at every whole `x`. */
function wave(seed: number, x: number): number {
  const whole = Math.floor(x)
  const part = x - whole
  const left = mix(seed, whole)
  const right = part === 0 ? left : mix(seed, whole + 1)
  return (left + (right - left) * part * part * (3 - 2 * part)) / 2 ** 31 - 1
}

/**
 * Waves of one day up to eleven years on top of each other, the long ones larger: together they wander like a price,
 * about 1 from one day to the next, yet any day is worked out without those before it.
 */
export function drift(seed: number, day: number): number {
  let sum = 0
  for (let length = 1; length <= 4096; length *= 2) sum += Math.sqrt(length) * wave(mix(seed, length), day / length)
  return sum * 0.85
}
