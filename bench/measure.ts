/** Timing of short calls on machines that do other things as well. Only noise makes a call slower, so the fastest round counts. */

const rounds = 40
/** In ms; long enough for the page's coarse clock. */
const roundLength = 4
const warmUp = 50

function timeOfRound(run: () => void, calls: number): number {
  const start = performance.now()
  for (let i = 0; i < calls; i++) run()
  return performance.now() - start
}

/** Counted once the call has been compiled: the first thousands are slow and would give rounds too short to time. */
function callsPerRound(run: () => void): number {
  const start = performance.now()
  while (performance.now() - start < warmUp) run()
  let calls = 1
  // One long round may be another program's doing.
  while (Math.min(timeOfRound(run, calls), timeOfRound(run, calls)) < roundLength) calls *= 2
  return calls
}

/** How many times the cost of `small` a call of `large` costs. The two take turns, so that both see the same machine. */
export function costRatio(large: () => void, small: () => void): number {
  const [ofLarge, ofSmall] = [callsPerRound(large), callsPerRound(small)]
  const fastest = { large: Number.POSITIVE_INFINITY, small: Number.POSITIVE_INFINITY }
  for (let round = 0; round < rounds; round++) {
    fastest.large = Math.min(fastest.large, timeOfRound(large, ofLarge) / ofLarge)
    fastest.small = Math.min(fastest.small, timeOfRound(small, ofSmall) / ofSmall)
  }
  return fastest.large / fastest.small
}

/** Milliseconds of one long call; `prepare` sets up each and isn't counted. */
export function fastestTime<Input>(prepare: () => Input, run: (input: Input) => void, calls = 10): number {
  let fastest = Number.POSITIVE_INFINITY
  for (let call = 0; call < calls; call++) {
    const input = prepare()
    fastest = Math.min(
      fastest,
      timeOfRound(() => run(input), 1),
    )
  }
  return fastest
}
