/**
 * What calls cost on machines that are quick or slow, and do other things as well: told in multiples of a fixed piece of
 * work, since milliseconds say something about one machine only. Only noise makes a call slower, so the fastest round counts.
 */
import { expect } from 'vitest'

export interface Work {
  readonly name: string
  readonly run: () => void
  /** What it took when it was last measured. It is for the reader: no limit knows it. */
  ms?: number
}

const canvas = Object.assign(document.createElement('canvas'), { width: 1170, height: 2100 })
const ctx = canvas.getContext('2d')!

/** Three full charts of candles and figures. In one, the browser would stop to carry out what it has noted down. */
export const painting: Work = {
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
const means = new Float64Array(prices.length)

/** Moving averages of a long series. */
export const computing: Work = {
  name: 'computing work',
  run() {
    for (let period = 10; period < 410; period++) {
      let sum = 0
      for (let i = 0; i < prices.length; i++) {
        sum += prices[i].high + prices[i].low
        if (i >= period) sum -= prices[i - period].high + prices[i - period].low
        means[i] = sum / period / 2
      }
    }
  },
}

function timeOfRound(run: () => void, calls: number): number {
  const start = performance.now()
  for (let i = 0; i < calls; i++) run()
  return performance.now() - start
}

interface Way {
  /** Goes before each round of a call, and isn't counted. */
  readonly prepare?: () => void
  /** How many make a round, where one is too short for the page's coarse clock. */
  readonly calls?: number
}

/** How many times the cost of `work` a call of each of `runs` costs. All take turns, so that they see the same machine. */
export async function costs(
  work: Work,
  runs: readonly (() => void)[],
  { prepare, calls = 1 }: Way = {},
): Promise<number[]> {
  let ms = Number.POSITIVE_INFINITY
  const fastest = runs.map(() => Number.POSITIVE_INFINITY)
  for (let round = 0; round < 20; round++) {
    // The browser carries out what was noted down on a canvas between two frames, not in them.
    await new Promise(requestAnimationFrame)
    ms = Math.min(ms, timeOfRound(work.run, 1))
    runs.forEach((run, i) => {
      prepare?.()
      fastest[i] = Math.min(fastest[i], timeOfRound(run, calls) / calls)
    })
  }
  work.ms = ms
  return fastest.map((time) => time / ms)
}

/** Tells what something costs in multiples of `work`, and holds it to its limit. */
export function expectCost(what: string, cost: number, work: Work, most: number): void {
  const times = Number(cost.toPrecision(2))
  console.info(`${what}: ${times} times the ${work.name} (at most ${most}), ${(cost * (work.ms ?? 0)).toFixed(2)} ms`)
  expect(cost).toBeLessThanOrEqual(most)
}

/** In ms; long enough for the page's coarse clock. */
const roundLength = 4
const warmUp = 50

/** Counted once the call has been compiled: the first thousands are slow and would give rounds too short to time. */
function callsPerRound(run: () => void): number {
  const start = performance.now()
  while (performance.now() - start < warmUp) run()
  let calls = 1
  // A long round may be another program's doing.
  const fastest = () => Math.min(...Array.from({ length: 5 }, () => timeOfRound(run, calls)))
  while (fastest() < roundLength) calls *= 2
  return calls
}

/** How many times the cost of `small` a call of `large` costs, for short ones that need no frame. */
export function costRatio(large: () => void, small: () => void): number {
  const [ofLarge, ofSmall] = [callsPerRound(large), callsPerRound(small)]
  const fastest = { large: Number.POSITIVE_INFINITY, small: Number.POSITIVE_INFINITY }
  for (let round = 0; round < 40; round++) {
    fastest.large = Math.min(fastest.large, timeOfRound(large, ofLarge) / ofLarge)
    fastest.small = Math.min(fastest.small, timeOfRound(small, ofSmall) / ofSmall)
  }
  return fastest.large / fastest.small
}
