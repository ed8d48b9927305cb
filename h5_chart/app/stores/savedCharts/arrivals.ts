/**
 * What becomes of the saved charts when the server's list, another device or another page of the app brings others: each is
 * joined with what is here. `exchange.ts` hears of them, and sends up what the server has otherwise.
 */
import type { SyncRecord } from '../../records'
import { changedChart, laterThan, sharing } from './changeTimes'
import { type Joined, joinCharts } from './joinedChart'
import type { ServerVersions, Versions } from './serverVersions'
import { newestFirst } from './storage'

export interface ChartsOnPage {
  readonly charts: () => readonly SyncRecord[]
  setCharts(list: SyncRecord[]): void
  /** The server's list lacks a chart that nobody has changed here, or another page on this device has deleted it. */
  chartIsGone(name: string): void
}

/** Whoever deletes a chart takes its public address away, too. */
function withoutSharing(record: SyncRecord): SyncRecord {
  if (!record.share) return record
  return changedChart(record, { ...record, share: false, shareId: '', updateTime: laterThan(record) }, [sharing])
}

export function useArrivals(page: ChartsOnPage, versions: () => ServerVersions) {
  const { charts, setCharts } = page
  /** Charts with whose symbol the page goes along: pushed ones. */
  const withSymbol = new WeakSet<SyncRecord>()

  const find = (name: string) => charts().find((record) => record.name === name)

  const joined = (own: SyncRecord | undefined, other: SyncRecord): Joined =>
    own ? joinCharts(own, other, versions().get(own.name)) : { record: other, common: other.updateTime }

  /** `known` is what this device knew of the server when it asked. Of a chart about which it has heard since, the list is too old. */
  function takeList(list: readonly SyncRecord[], known: Versions): void {
    const now = versions().all()
    const isOutdated = (name: string) => known[name] !== now[name]
    const others = new Map(list.filter(({ name }) => !isOutdated(name)).map((record) => [record.name, record]))
    const heard = new Map<string, number | undefined>([...others].map(([name, { updateTime }]) => [name, updateTime]))
    const missing: string[] = []
    const own = charts().flatMap((record) => {
      const { name } = record
      const other = others.get(name)
      others.delete(name)
      // Another page on this device has deleted it.
      if (versions().isDeleted(name, record)) return []
      if (other) {
        const next = joined(record, other)
        heard.set(name, next.common)
        return next.record
      }
      if (isOutdated(name) || now[name] === undefined) return record
      if (list.length > 0) {
        missing.push(name)
        return record
      }
      // A service that has lost its data must not empty the phones.
      heard.set(name, undefined)
      return withoutSharing(record)
    })
    versions().note(heard)
    setCharts(newestFirst([...own, ...others.values()]))
    for (const name of missing) if (!takeDeletion(name)) page.chartIsGone(name)
  }

  /** Another device has changed a chart. Tells whether there is more here. */
  function takeChanged(data: SyncRecord): boolean {
    const { name, updateTime } = data
    const own = find(name)
    const { record, common } = joined(own, data)
    withSymbol.add(record)
    // Otherwise another page on this device has sent it, and the server may still miss it.
    if (record !== own) {
      versions().note([[name, common]])
      setCharts(newestFirst([record, ...charts().filter((other) => other !== own)]))
    }
    return record.updateTime !== updateTime
  }

  /** A chart was deleted, here or elsewhere. What has changed here since that version begins it anew: then this tells so. */
  function takeDeletion(name: string): boolean {
    const own = find(name)
    // One that isn't here may be in a list that is on its way.
    versions().noteDeleted({ name, updateTime: Math.abs(versions().all()[name] ?? 1) })
    const left = own && !versions().isDeleted(name, own) ? [withoutSharing(own)] : []
    if (left.length > 0) versions().note([[name]])
    setCharts(charts().flatMap((record) => (record === own ? left : record)))
    return left.length > 0
  }

  /** Another page of the app on this device has stored these, and sends them. Tells whether there is more to send now. */
  function takeStored(stored: readonly SyncRecord[]): boolean {
    const others = new Map(stored.map((record) => [record.name, record]))
    const before = charts()
    let isMore = false
    const own = before.flatMap((record) => {
      const other = others.get(record.name)
      others.delete(record.name)
      if (versions().isDeleted(record.name, record)) return []
      if (!other) return record
      const { record: next } = joined(record, other)
      if (next !== record) withSymbol.add(next)
      isMore ||= next.updateTime !== other.updateTime
      return next
    })
    const isNew = others.size > 0 || own.length < before.length || own.some((record, i) => record !== before[i])
    if (isNew) setCharts(newestFirst([...own, ...others.values()]))
    for (const { name } of before) if (!find(name)) page.chartIsGone(name)
    return isMore
  }

  return {
    takeList,
    takeChanged,
    takeDeletion,
    takeStored,
    bringsSymbol: (record: SyncRecord) => withSymbol.has(record),
  }
}
