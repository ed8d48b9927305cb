/** Bad days on demand: slow answers, failing calls, a machine that can't be reached. */
import { Refusal } from './refusal'

/** Sets a failure on demand apart from one that the page has earned. */
export class ToldToFail extends Refusal {}

interface Trouble {
  /** Part of a method and path, such as "postOrvKline" or "POST /trade/order". Without it every call is meant. */
  readonly path?: string
  /** How many calls are hit; all of them without a number. */
  times?: number
  /** Wait this long before the call is carried out. */
  readonly delay?: number
  /** Fail with this business code … */
  readonly subCode?: string
  readonly message?: string
  /** … or with this HTTP status. */
  readonly status?: number
  /** The call is carried out, but its answer is lost: after the delay the connection ends. */
  readonly losesAnswer?: boolean
}

export class Weather {
  private troubles: Trouble[] = []
  private offlineUntil = 0

  add(trouble: Trouble) {
    this.troubles.push({ ...trouble })
  }

  goOffline(ms: number) {
    this.offlineUntil = Date.now() + ms
  }

  clear() {
    this.troubles = []
    this.offlineUntil = 0
  }

  get isOffline() {
    return Date.now() < this.offlineUntil
  }

  /** Lets a call through late, or not at all. */
  async meet(call: string) {
    for (const { delay = 0, subCode, status, message = 'The stand-in was told to fail.' } of this.hits(call, false)) {
      if (delay > 0) await new Promise((done) => setTimeout(done, delay))
      if (subCode !== undefined || status !== undefined) throw new ToldToFail(message, subCode, status)
    }
  }

  /** Whether the answer to a call that was carried out is lost; tells it when the connection ends. */
  async loses(call: string): Promise<boolean> {
    const [loss] = this.hits(call, true)
    if (loss?.delay) await new Promise((done) => setTimeout(done, loss.delay))
    return loss !== undefined
  }

  private *hits(call: string, losesAnswer: boolean) {
    const meant = (trouble: Trouble) =>
      call.includes(trouble.path ?? '') && Boolean(trouble.losesAnswer) === losesAnswer
    for (const trouble of this.troubles.filter(meant)) {
      if (trouble.times !== undefined) {
        if (trouble.times <= 0) continue
        trouble.times--
      }
      yield trouble
    }
  }
}
