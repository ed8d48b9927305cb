/**
 * What becomes of the saved charts when the server's list, another device or another page of the app brings others.
 * `chartExchange.ts` hears of them, and sends up what the others lack.
 */
import type { Ref, ShallowRef } from 'vue'
import type { PushedChart, SyncRecord } from '../records'
import type { LatestUploads } from './latestUploads'
import { useMainStore } from './main'
import { changesBetween, isSameVersion, laterThan, mergeChart, symbolFields } from './mergedChart'
import type { usePanelData } from './panelData'
import { newestFirst, readableCharts, readStoredCharts } from './storedCharts'
import { allChanges, type Changes, changesOfOtherPages, noteAnew, noteWholeCharts } from './unsentCharts'

export interface SavedCharts {
  readonly panelData: ReturnType<typeof usePanelData>['panelData']
  readonly panelList: ShallowRef<SyncRecord[]>
  setPanelList(list: SyncRecord[]): void
  replaceChart(before: SyncRecord, after: SyncRecord): void
  /** Waits for the page to show it: until then the page may hold something newer. */
  readonly arrivedChart: Readonly<Ref<SyncRecord | undefined>>
}

const isEmpty = (changes: Changes) => Object.keys(changes).length === 0
const isWhole = (record: PushedChart): record is SyncRecord => Boolean(record.panelInfo && record.drawList)

export function useArrivingCharts(
  { panelData, panelList, setPanelList, replaceChart }: SavedCharts,
  uploads: LatestUploads,
) {
  /** When a push or the user has last told of a chart: older answers don't count for it. */
  const toldAt = new Map<string, number>()
  /** Charts whose symbol the page takes over: pushed ones. */
  const withSymbol = new WeakSet<SyncRecord>()

  /** A list says where a chart has gone, not which symbol the user of this page wants to see. */
  function mergeListed(own: SyncRecord, other: SyncRecord, changes: Changes | undefined): SyncRecord {
    if (!changes) return isSameVersion(own, other) ? own : other
    const isShown = own.name === panelData.panelName
    const ownSymbol = isShown ? Object.fromEntries(symbolFields.map((field) => [field, 0])) : {}
    return mergeChart(own, other, { ...ownSymbol, ...changes })
  }

  /** `askedAt` is the time of a question to which this is the answer; only the server's own list tells what was deleted. */
  function takeList(list: readonly SyncRecord[], askedAt = Number.POSITIVE_INFINITY, tellsDeletions = false): void {
    const { uid } = useMainStore()
    const unsent = allChanges(uid)
    const isOutdated = (name: string) => (toldAt.get(name) ?? 0) > askedAt
    const others = new Map(list.filter(({ name }) => !isOutdated(name)).map((record) => [record.name, record]))
    const lacking: string[] = []
    const own = panelList.value.flatMap((record) => {
      const { name } = record
      const other = others.get(name)
      others.delete(name)
      if (other) return mergeListed(record, other, unsent.get(name))
      if (isOutdated(name) || unsent.has(name)) return record
      if (tellsDeletions) return []
      lacking.push(name)
      return record
    })
    noteWholeCharts(uid, lacking)
    setPanelList(newestFirst([...own, ...others.values()]))
  }

  /** Another device has changed a chart, or deleted it; an older version of the page may send them all. */
  function takePushed(data: PushedChart | SyncRecord[]): void {
    if (Array.isArray(data)) {
      const list = readableCharts(data)
      takeList(list)
      for (const { name } of list) toldAt.set(name, performance.now())
    } else if (!data.sync) {
      takeDeletion(data.name)
    } else if (isWhole(data)) {
      // A damaged record doesn't say that the chart is gone.
      takeChanged(data)
    }
  }

  function takeChanged(data: SyncRecord): void {
    const { uid } = useMainStore()
    const { name } = data
    const own = panelList.value.find((record) => record.name === name)
    const known = allChanges(uid).get(name)
    const unknown = uploads.unknownTo(data)
    // Two devices may have made versions of the same time: what comes counts, whatever its time says.
    const record = own && (known || !isEmpty(unknown)) ? mergeChart(own, data, { ...unknown, ...known }) : data
    withSymbol.add(record)
    // A third device may know neither of the two: what one has changed is remembered for it, too.
    if (own && uploads.mayReplace(record, data)) {
      noteAnew(uid, record, { ...changesBetween(own, record), ...unknown })
    }
    toldAt.set(name, performance.now())
    setPanelList(newestFirst([record, ...panelList.value.filter((other) => other !== own)]))
  }

  function takeDeletion(name: string): void {
    const { uid } = useMainStore()
    const own = panelList.value.find((record) => record.name === name)
    if (!own || !allChanges(uid).has(name)) {
      removeChart(name)
      return
    }
    const record = { ...own, updateTime: laterThan(own) }
    noteAnew(uid, record)
    toldAt.set(name, performance.now())
    replaceChart(own, record)
  }

  function removeChart(name: string): void {
    toldAt.set(name, performance.now())
    setPanelList(panelList.value.filter((record) => record.name !== name))
  }

  /**
   * Another page of the app on this device has stored its charts. Of those it may know less than this one: what it has to tell
   * counts, and the server tells the rest.
   */
  function takeStored(): void {
    const theirs = changesOfOtherPages(useMainStore().uid)
    const others = new Map(
      readStoredCharts().flatMap((record) => (theirs.has(record.name) ? [[record.name, record] as const] : [])),
    )
    const own = panelList.value.map((record) => {
      const other = others.get(record.name)
      others.delete(record.name)
      if (!other) return record
      const joined = mergeChart(other, record, theirs.get(record.name) ?? {})
      withSymbol.add(joined)
      return joined
    })
    if (theirs.size > 0) panelList.value = newestFirst([...own, ...others.values()])
  }

  return {
    takeList,
    takePushed,
    takeStored,
    removeChart,
    bringsSymbol: (record: SyncRecord) => withSymbol.has(record),
  }
}
