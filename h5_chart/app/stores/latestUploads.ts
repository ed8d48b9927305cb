/**
 * The charts that this page has sent up lately. Two devices may send the same chart at the same moment: then the server has
 * only what came last, and each device hears of the other's version when its own is settled already.
 */
import type { SyncRecord } from '../records'
import { looksTheSame } from './mergedChart'
import type { Changes } from './unsentCharts'

interface Upload {
  readonly record: SyncRecord
  /** What it was sent for. */
  readonly changes: Changes
  endedAt?: number
}

/** ms. A slow list was read that long before the chart that another device has made with it comes. */
const longestWay = 15_000

export class LatestUploads {
  private uploads: readonly Upload[] = []

  /** Returns what to call when the server has answered, or won't. */
  begin(charts: readonly SyncRecord[], changesOf: (name: string) => Changes | undefined): () => void {
    const begun: Upload[] = charts.map((record) => ({ record, changes: changesOf(record.name) ?? {} }))
    const isRecent = ({ endedAt = Number.POSITIVE_INFINITY }: Upload) => performance.now() - endedAt < longestWay
    this.uploads = [...this.uploads.filter(isRecent), ...begun]
    return () => {
      for (const upload of begun) upload.endedAt = performance.now()
    }
  }

  private of = (name: string) => this.uploads.filter(({ record }) => record.name === name)

  has = (name: string): boolean => this.of(name).length > 0

  /** Another device's version would be later than all that it knew. */
  private isUnknownTo = ({ updateTime }: SyncRecord, { record }: Upload) => record.updateTime >= updateTime

  /** What another device didn't know when it made its version. */
  unknownTo(pushed: SyncRecord): Changes {
    const unknown = this.of(pushed.name).filter((upload) => this.isUnknownTo(pushed, upload))
    return Object.assign({}, ...unknown.map(({ changes }) => changes))
  }

  /** Whether what was sent last takes the place of `joined`, on the server or on the device that has pushed its version. */
  mayReplace(joined: SyncRecord, pushed: SyncRecord): boolean {
    const last = this.of(joined.name).at(-1)
    if (!last || (last.endedAt !== undefined && !this.isUnknownTo(pushed, last))) return false
    return !looksTheSame(last.record, joined)
  }
}
