/** Bad days on demand: slow answers, failing calls, a machine that can't be reached. */
import { Refusal } from './refusal'

/** Sets a failure on demand apart from one that the page has earned. */
export class ToldToFail extends Refusal {}

export interface Trouble {
  /** Part of a path, such as "postOrvKline". Without it every call is meant. */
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
  async meet(path: string) {
    for (const trouble of this.troubles.filter((known) => path.includes(known.path ?? ''))) {
      if (trouble.times !== undefined) {
        if (trouble.times <= 0) continue
        trouble.times--
      }
      const { delay = 0, subCode, status, message = 'The stand-in was told to fail.' } = trouble
      if (delay > 0) await new Promise((done) => setTimeout(done, delay))
      if (subCode !== undefined || status !== undefined) throw new ToldToFail(message, subCode, status)
    }
  }
}
