/**
 * Merges the charts that arrive with those that are here. `syncCharts.ts` hears of them, and then sends up what the server lacks.
 */
import type { SyncRecord } from '../../records'
import { nextVersion, sharing, wasMoved } from './changeTimes'
import { mergeCharts } from './mergeCharts'
import { newestFirst } from './storage'
import { nothingAlike, type ServedCharts, type ServedList } from './syncStates'

export interface ChartsOnPage {
  readonly charts: () => readonly SyncRecord[]
  setCharts(list: SyncRecord[]): void
}

/** Whoever deletes a chart takes its public address away, too. */
const withoutSharing = (record: SyncRecord) =>
  record.share ? nextVersion(record, { share: false, shareId: '' }, [sharing]) : record

/** Who brings charts: the server's list, another device, or another page of the app on this one. */
type Source = 'server' | 'device' | 'page'

type Drop = (record: SyncRecord) => void

export function useArrivals({ charts, setCharts }: ChartsOnPage, served: () => ServedCharts, dropChart: Drop) {
  /** The page follows these to another symbol: a device or page has just told of them. The server's list may tell of long ago. */
  const withSymbol = new WeakSet<SyncRecord>()

  /** Merges charts with those that are here. True when there is something here that has to go up. */
  function take(source: Source, all: readonly SyncRecord[]): boolean {
    const { isDeletedHere } = served()
    const others = all.filter((record) => !isDeletedHere(record))
    const own = new Map(charts().map((record) => [record.name, record]))
    const merged = others.map((other) => {
      const { name, updateTime } = other
      const here = own.get(name)
      const record = here ? mergeCharts(here, other) : other
      const isLess = record.updateTime !== updateTime
      // What it lacks was changed here after the version that both last had alike.
      const alike = isLess ? (served().get(name) ?? nothingAlike.updateTime) : updateTime
      return { record, isLess, served: { updateTime: Math.min(alike, updateTime) } }
    })
    const news = merged.filter(({ record }) => own.get(record.name) !== record)
    // Another device sends its charts up right after it has told of them, also over a newer version. What is the same here may come
    // from another page on this device, which may end before it has sent them. What this device has begun to send it sends itself: two
    // would wait for each other, and take the chart for a deleted one.
    const isUnderWay = (name: string) => served().get(name) === nothingAlike.updateTime
    const told = merged.filter((each) => (news.includes(each) || each.isLess) && !isUnderWay(each.record.name))
    const atServer = { server: merged, device: told, page: [] }[source]
    served().note(atServer.map((each) => [each.record.name, each.served]))
    if (news.length > 0) {
      for (const { record } of news) {
        own.set(record.name, record)
        if (source !== 'server' && wasMoved(record)) withSymbol.add(record)
      }
      setCharts(newestFirst([...own.values()]))
    }
    // A device that hasn't heard of a deletion brings back the very version that was deleted.
    for (const record of all.filter((other) => !others.includes(other))) dropChart(record)
    return merged.some(({ isLess }) => isLess)
  }

  /** `known` is what `served` told when the list was asked for. Of a chart about which it tells otherwise now, the list is too old. */
  function takeList(list: readonly SyncRecord[], known: ServedList): void {
    const now = served().all()
    const isOutdated = (name: string) => JSON.stringify(known[name]) !== JSON.stringify(now[name])
    const listed = new Set(list.map(({ name }) => name))
    // One that is deleted already, and is here, has been begun anew.
    const isMissing = (name: string) => !listed.has(name) && !isOutdated(name) && served().get(name) !== undefined
    const missing = charts().filter(({ name }) => isMissing(name))
    // Another page of the app has just taken some that aren't here yet.
    const isLacking = (name: string) => served().get(name) !== undefined && !charts().some((own) => own.name === name)
    const upToDate = list.filter(({ name }) => !isOutdated(name) || isLacking(name))
    take('server', upToDate)
    if (list.length > 0) for (const { name } of missing) takeDeletion(name)
    else if (missing.length > 0) {
      // An empty list may come from a service that has lost its data: the charts stay, and go up again.
      served().note(missing.map(({ name }) => [name, nothingAlike]))
      setCharts(charts().map((record) => (missing.includes(record) ? withoutSharing(record) : record)))
    }
  }

  /**
   * A chart was deleted, here or elsewhere. It goes, unless its user has changed it here since. `seen` is the `updateTime` of the
   * version that was deleted, if somebody has told it, and 0 for a damaged one: a change that is later wasn't seen there. True when
   * there is something here that has to go up.
   */
  function takeDeletion(name: string, seen?: number): boolean {
    // Noted also when the chart isn't here: a list that is on its way may still have it.
    served().noteDeletion(name, seen || Number.POSITIVE_INFINITY)
    const left = charts().filter((record) => record.name !== name || !served().isDeleted(name, record))
    const own = left.findIndex((record) => record.name === name)
    if (own >= 0) {
      left[own] = withoutSharing(left[own])
      // The server has nothing of it, but it isn't new.
      served().note([[name, nothingAlike]])
    }
    setCharts(left)
    return own >= 0
  }

  /** Another page of the app on this device has stored these, and sends them. True when there is more here to send. */
  function takeFromPage(stored: readonly SyncRecord[]): boolean {
    const isMore = take('page', stored)
    // What the other page has deleted goes here, too.
    const left = charts().filter((record) => !served().isDeleted(record.name, record))
    if (left.length < charts().length) setCharts(left)
    return isMore
  }

  return {
    takeList,
    takeChanged: (changed: readonly SyncRecord[]) => take('device', changed),
    takeDeletion,
    takeFromPage,
    bringsSymbol: (record: SyncRecord) => withSymbol.has(record),
  }
}
