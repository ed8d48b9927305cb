/**
 * Measures how long functions take, for the benches. A cost is a multiple of a fixed piece of work, so that the limits
 * hold on quick and on slow machines. Each function runs in many rounds. Only the fastest round counts, because other
 * programs can only make a round slower.
 */
import { expect } from 'vitest'

export interface ReferenceWork {
  readonly name: string
  readonly run: () => void
  /** Duration when the work was last measured, ms. Used only in the printed results, not for the limits. */
  measuredMs?: number
}

const canvas = Object.assign(document.createElement('canvas'), { width: 1170, height: 2100 })
const ctx = canvas.getContext('2d')!

/**
 * Paints three full charts of candles and numbers, one after the other. In a single larger chart, the browser would
 * pause to execute the recorded canvas calls.
 */
export const paintingWork: ReferenceWork = {
  name: 'painting work',
  run() {
    for (let chart = 0; chart < 3; chart++) {
      ctx.clearRect(0, 0, canvas.width, canvas.height)
      for (let i = 0; i < 6000; i++) {
        const [x, y] = [(i * 7) % canvas.width, (i * 13) % canvas.height]
        ctx.fillStyle = ctx.strokeStyle = i % 2 === 0 ? '#33aa55' : '#cc3344'
        ctx.fillRect(x, y, 5, 40)
        ctx.beginPath()
        ctx.moveTo(x, y)
        ctx.lineTo(x, y + 60)
        ctx.stroke()
        if (i % 10 === 0) ctx.fillText(String(1000 + i), x, y)
      }
    }
  },
}

const prices = Array.from({ length: 10_000 }, (_, i) => ({ high: 101.5 + Math.sin(i), low: 99.5 + Math.sin(i) }))
const averages = new Float64Array(prices.length)

/** Computes the moving averages of a long series for 400 periods. */
export const computingWork: ReferenceWork = {
  name: 'computing work',
  run() {
    for (let period = 10; period < 410; period++) {
      let sum = 0
      for (let i = 0; i < prices.length; i++) {
        sum += prices[i].high + prices[i].low
        if (i >= period) sum -= prices[i - period].high + prices[i - period].low
        averages[i] = sum / period / 2
      }
    }
  },
}

function measureRound(run: () => void, callCount: number): number {
  const start = performance.now()
  for (let i = 0; i < callCount; i++) run()
  return performance.now() - start
}

interface CostOptions {
  /** Called before each round of each function. Its duration doesn't count. */
  readonly prepare?: () => void
  /** Number of calls in a round, 1 by default. Use more for short functions, because the browser's clock is coarse. */
  readonly callsPerRound?: number
}

/**
 * Returns the cost of one call of each function, as a multiple of the cost of `work`. The functions take turns, so that
 * a slow phase of the machine affects all of them.
 */
export async function measureCosts(
  work: ReferenceWork,
  functions: readonly (() => void)[],
  { prepare, callsPerRound = 1 }: CostOptions = {},
): Promise<number[]> {
  let workMs = Number.POSITIVE_INFINITY
  const fastestMs = functions.map(() => Number.POSITIVE_INFINITY)
  for (let round = 0; round < 20; round++) {
    // Waits for the next frame. The browser executes recorded canvas calls between the frames, so
    // this time isn't measured.
    await new Promise(requestAnimationFrame)
    workMs = Math.min(workMs, measureRound(work.run, 1))
    functions.forEach((run, i) => {
      prepare?.()
      fastestMs[i] = Math.min(fastestMs[i], measureRound(run, callsPerRound) / callsPerRound)
    })
  }
  work.measuredMs = workMs
  return fastestMs.map((ms) => ms / workMs)
}

/** Prints a cost as a multiple of `work`, and expects it to be within its limit. */
export function expectCost(label: string, cost: number, work: ReferenceWork, limit: number): void {
  const ratio = Number(cost.toPrecision(2))
  console.info(
    `${label}: ${ratio} times the duration of the ${work.name} (limit: ${limit}), ${(cost * (work.measuredMs ?? 0)).toFixed(2)} ms`,
  )
  expect(cost).toBeLessThanOrEqual(limit)
}

/** Minimum duration of a round. A shorter one can't be measured with the browser's coarse clock. */
const minRoundMs = 4
const warmUpMs = 50

/**
 * Returns how many calls make a round of at least `minRoundMs`. Measures them after the browser has compiled the
 * function. Before that, the function is slow, and the number would be too small.
 */
function findCallCount(run: () => void): number {
  const start = performance.now()
  while (performance.now() - start < warmUpMs) run()
  let callCount = 1
  // Uses the fastest of five rounds, because another program may slow down some of them.
  const fastestRound = () => Math.min(...Array.from({ length: 5 }, () => measureRound(run, callCount)))
  while (fastestRound() < minRoundMs) callCount *= 2
  return callCount
}

/**
 * Returns the cost of one call of `run` as a multiple of the cost of one call of `reference`. Use it for short
 * functions. Unlike `measureCosts`, this function doesn't wait for a frame between the rounds.
 */
export function costRatio(run: () => void, reference: () => void): number {
  const [runCalls, referenceCalls] = [findCallCount(run), findCallCount(reference)]
  const fastestMs = { run: Number.POSITIVE_INFINITY, reference: Number.POSITIVE_INFINITY }
  for (let round = 0; round < 40; round++) {
    fastestMs.run = Math.min(fastestMs.run, measureRound(run, runCalls) / runCalls)
    fastestMs.reference = Math.min(fastestMs.reference, measureRound(reference, referenceCalls) / referenceCalls)
  }
  return fastestMs.run / fastestMs.reference
}
