/** Bad days on demand: slow answers, failing calls, a machine that can't be reached. */
import { Refusal } from './refusal'

/** Sets a failure on demand apart from one that the page has earned. */
export class ToldToFail extends Refusal {}

interface Trouble {
  /** Part of a method and path, such as "postOrvKline" or "POST /trade/order". Without it every call is meant. */
  readonly path?: string
  /** How many calls are hit; all of them without a number. */
  times?: number
  /** Wait so many ms before the call is carried out, or until the weather is calm. */
  readonly delay?: number | 'until calm'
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
  /** Lets the calls go on that wait until the weather is calm. */
  private readonly heldBack: (() => void)[] = []

  add(trouble: Trouble) {
    this.troubles.push({ ...trouble })
  }

  goOffline(ms: number) {
    this.offlineUntil = Date.now() + ms
  }

  clear() {
    this.troubles = []
    this.offlineUntil = 0
    for (const letGo of this.heldBack.splice(0)) letGo()
  }

  get isOffline() {
    return Date.now() < this.offlineUntil
  }

  /** Lets a call through late, or not at all. */
  async meet(call: string) {
    for (const { delay, subCode, status, message = 'The stand-in was told to fail.' } of this.hits(call, false)) {
      await this.pause(delay)
      if (subCode !== undefined || status !== undefined) throw new ToldToFail(message, subCode, status)
    }
  }

  /** Whether the answer to a call that was carried out is lost; tells it when the connection ends. */
  async loses(call: string): Promise<boolean> {
    const [loss] = this.hits(call, true)
    await this.pause(loss?.delay)
    return loss !== undefined
  }

  private pause(delay: Trouble['delay'] = 0) {
    return new Promise<void>((done) => {
      if (delay === 'until calm') this.heldBack.push(done)
      else if (delay > 0) setTimeout(done, delay)
      else done()
    })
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
