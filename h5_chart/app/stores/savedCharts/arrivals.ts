/**
 * What becomes of the saved charts when the server's list, another device or another page of the app brings others: each is
 * joined with what is here. `exchange.ts` hears of them, and sends up what the server has otherwise.
 */
import type { SyncRecord } from '../../records'
import { nextVersion, sharing } from './changeTimes'
import { type Joined, joinCharts } from './joinedChart'
import type { ServedCharts, ServedTimes } from './servedCharts'
import { newestFirst } from './storage'

export interface ChartsOnPage {
  readonly charts: () => readonly SyncRecord[]
  setCharts(list: SyncRecord[]): void
}

/** Whoever deletes a chart takes its public address away, too. */
const withoutSharing = (record: SyncRecord) =>
  record.share ? nextVersion(record, { share: false, shareId: '' }, [sharing]) : record

/** The server's list, another device, or another page of the app on this one. */
type Source = 'server' | 'device' | 'page'

export function useArrivals(
  { charts, setCharts }: ChartsOnPage,
  served: () => ServedCharts,
  deleteAgain: (record: SyncRecord) => void,
) {
  /** Charts with whose symbol the page goes along. A list tells where they have gone, not what their user wants to see here. */
  const withSymbol = new WeakSet<SyncRecord>()

  /** Joins charts with those that are here. Tells whether there is more here. */
  function take(all: readonly SyncRecord[], source: Source): boolean {
    const known = served().all()
    // A device that hasn't heard of a deletion brings back the very version that was deleted.
    const isGone = ({ name, updateTime }: SyncRecord) => known[name] === -updateTime
    for (const record of all.filter(isGone)) deleteAgain(record)
    const others = all.filter((record) => !isGone(record))
    const own = new Map(charts().map((record) => [record.name, record]))
    const joined = others.map((other): Joined => {
      const here = own.get(other.name)
      return here ? joinCharts(here, other, served().get(other.name)) : { record: other, common: other.updateTime }
    })
    const news = joined.filter(({ record }) => own.get(record.name) !== record)
    // A device tells of a chart before the server has it. What is here already may come from another page on this device, which
    // may end before that.
    const atServer = { server: joined, device: news, page: [] }[source]
    served().note(atServer.map(({ record, common }) => [record.name, common]))
    if (news.length > 0) {
      for (const { record } of news) {
        own.set(record.name, record)
        if (source !== 'server') withSymbol.add(record)
      }
      setCharts(newestFirst([...own.values()]))
    }
    return joined.some(({ record }, i) => record.updateTime !== others[i].updateTime)
  }

  /** `known` is what this device knew of the server when it asked. Of a chart about which it has heard since, the list is too old. */
  function takeList(list: readonly SyncRecord[], known: ServedTimes): void {
    const now = served().all()
    const isOutdated = ({ name }: SyncRecord) => known[name] !== now[name]
    const listed = new Set(list.map(({ name }) => name))
    const missing = charts().filter(
      (record) => !listed.has(record.name) && !isOutdated(record) && now[record.name] !== undefined,
    )
    take(
      list.filter((record) => !isOutdated(record)),
      'server',
    )
    if (list.length > 0) for (const { name } of missing) takeDeletion(name)
    else if (missing.length > 0) {
      // A service that has lost its data must not empty the phones.
      served().note(missing.map(({ name }) => [name]))
      setCharts(charts().map((record) => (missing.includes(record) ? withoutSharing(record) : record)))
    }
  }

  /**
   * A chart was deleted, here or elsewhere. What has changed here since that version begins it anew: then this tells so. `seen` is
   * the version that its user saw there: what went up after that may have found the chart gone.
   */
  function takeDeletion(name: string, seen = Number.POSITIVE_INFINITY): boolean {
    const own = charts().find((record) => record.name === name)
    // One that isn't here may be in a list that is on its way.
    served().noteDeleted({ name, updateTime: Math.min(Math.abs(served().all()[name] ?? 1), seen) })
    // Its user knows it, and others of its symbol, as charts apart.
    const left = own && !served().isDeleted(name, own) ? [{ ...withoutSharing(own), begun: undefined }] : []
    if (left.length > 0) served().note([[name]])
    setCharts(charts().flatMap((record) => (record === own ? left : record)))
    return left.length > 0
  }

  /** Another page of the app on this device has stored these, and sends them. Tells whether there is more to send now. */
  function takeFromPage(stored: readonly SyncRecord[]): boolean {
    const isMore = take(stored, 'page')
    // It may have deleted others.
    const left = charts().filter((record) => !served().isDeleted(record.name, record))
    if (left.length < charts().length) setCharts(left)
    return isMore
  }

  return {
    takeList,
    takeChanged: (changed: readonly SyncRecord[]) => take(changed, 'device'),
    takeDeletion,
    takeFromPage,
    bringsSymbol: (record: SyncRecord) => withSymbol.has(record),
  }
}
