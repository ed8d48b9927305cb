/** Simulates network problems: slow, failed and lost responses, and a server that is offline. */
import { Refusal } from './refusal'

/** A failure that was requested with `addProblem`. Unlike most refusals, it isn't caused by a mistake of the page. */
export class SimulatedFailure extends Refusal {}

interface NetworkProblem {
  /**
   * Part of a method and path, such as "postOrvKline" or "POST /trade/order". Only these calls have the
   * problem. Default: all calls.
   */
  readonly path?: string
  /** Number of calls that have the problem. Default: no limit. */
  times?: number
  /**
   * Delay in ms before the call is carried out, or before the connection ends if `losesResponse` is true. With "until
   * calm", the call waits until `reset` is called.
   */
  readonly delay?: number | 'until calm'
  /** Business code with which the call fails. */
  readonly subCode?: string
  readonly message?: string
  /** HTTP status with which the call fails. */
  readonly status?: number
  /** If true, the call is carried out, but its response is lost: the connection ends after the delay. */
  readonly losesResponse?: boolean
}

export class NetworkConditions {
  private problems: NetworkProblem[] = []
  private offlineUntil = 0
  /** Functions that continue the calls with the delay "until calm". `reset` runs them. */
  private readonly resumeFunctions: (() => void)[] = []

  addProblem(problem: NetworkProblem) {
    this.problems.push({ ...problem })
  }

  goOffline(ms: number) {
    this.offlineUntil = Date.now() + ms
  }

  reset() {
    this.problems = []
    this.offlineUntil = 0
    for (const resume of this.resumeFunctions.splice(0)) resume()
  }

  get isOffline() {
    return Date.now() < this.offlineUntil
  }

  /** Simulates the problems of a call before it is carried out: waits for the delay, or throws the failure. */
  async delayOrFail(call: string) {
    for (const { delay, subCode, status, message = 'Simulated failure.' } of this.takeProblems(call, false)) {
      await this.waitFor(delay)
      if (subCode !== undefined || status !== undefined) throw new SimulatedFailure(message, subCode, status)
    }
  }

  /**
   * Simulates the loss of a response after a call was carried out. Returns true, after the delay, if the connection
   * must end without a response.
   */
  async simulateLostResponse(call: string): Promise<boolean> {
    const [problem] = this.takeProblems(call, true)
    await this.waitFor(problem?.delay)
    return problem !== undefined
  }

  private waitFor(delay: NetworkProblem['delay'] = 0) {
    return new Promise<void>((resolve) => {
      if (delay === 'until calm') this.resumeFunctions.push(resolve)
      else if (delay > 0) setTimeout(resolve, delay)
      else resolve()
    })
  }

  /** Yields the problems that a call has, and counts down their remaining `times`. */
  private *takeProblems(call: string, losesResponse: boolean) {
    const affectsCall = (problem: NetworkProblem) =>
      call.includes(problem.path ?? '') && Boolean(problem.losesResponse) === losesResponse
    for (const problem of this.problems.filter(affectsCall)) {
      if (problem.times !== undefined) {
        if (problem.times <= 0) continue
        problem.times--
      }
      yield problem
    }
  }
}
