/**
 * Loads the data of a market profile: up to 20 ranges in a request, and one request after the other. Each refresh, once
 * a minute, loads the newest range again, and all ranges that have no data yet.
 */
import { relativeVolumes } from '../objects/valueArea'
import { indexDataMap, panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import { services } from '../state/services'
import { type MarketProfile, marketProfileOf, type TpoRangeData } from '../state/volumeProfiles'
import { page } from '../vocabulary/page'
import { sleep } from './minuteGate'

/** Maximum number of ranges in a request. */
const chunkSize = 20
/** Pause between two requests. */
const pauseMs = 200

/** Requests the newest range and all ranges without data. Leaves out ranges whose bars aren't loaded. */
export function requestRanges(obj: DrawObj, panel: _PanelParam): void {
  const profile = marketProfileOf(obj)
  const bars = panelPointsMap[panel.name]
  if (!profile || !bars?.length) return
  indexDataMap[obj.name].lastRequestMinute = new Date().getMinutes()

  const { tRdata: ranges, requestInfo } = profile
  const dueRanges = ranges.filter((range) => {
    const isComplete = range !== ranges[0] && range.tpoDatas && range.vpDatas
    return !isComplete && !range.isRequested && hasLoadedBars(range, bars)
  })
  for (const range of dueRanges) range.isRequested = true
  for (let i = 0; i < dueRanges.length; i += chunkSize) requestInfo.chunks.push(dueRanges.slice(i, i + chunkSize))
  void sendQueuedRequests(obj, panel, requestInfo)
}

const hasLoadedBars = ({ t, te }: TpoRangeData, bars: readonly KLinePoint[]): boolean =>
  te >= bars[bars.length - 1].t && t <= bars[0].t

/**
 * Returns the start and the end of each range to request. In a replay, no range ends after the newest bar, because what
 * was traded later is still unknown.
 */
function timePairsOf(ranges: readonly TpoRangeData[], panel: _PanelParam): [number, number][] {
  const maxEnd = panel.isReplay ? panelPointsMap[panel.name][0].te : Number.POSITIVE_INFINITY
  return ranges.map(({ t, te }) => [t, Math.min(te, maxEnd)])
}

/**
 * Sends the queued requests one after the other. Stops when the queue is empty, after a request without any data, and
 * when the profile was deleted or its settings have changed.
 */
async function sendQueuedRequests(obj: DrawObj, panel: _PanelParam, requestInfo: MarketProfile['requestInfo']) {
  const loadRanges = page.getTPOVolDistListItem
  if (requestInfo.requesting || !loadRanges) return
  requestInfo.requesting = true
  for (;;) {
    const profile = marketProfileOf(obj)
    const chunk = requestInfo.chunks.shift()
    const isDeletedOrChanged = profile?.requestInfo !== requestInfo
    if (isDeletedOrChanged || !chunk) break

    // Allows another request for the newest range, because a replay may add bars while this one is pending.
    if (panel.isReplay) profile.tRdata[0].isRequested = false
    const params = { ...profile.params, timeRange: timePairsOf(chunk, panel) }
    // `true` also requests the volumes by price.
    const results = await loadRanges(requestInfo, params, panel, true, profile.TPOPricePoint)
    // `loadRanges` has added controllers that can abort its requests. These are finished now.
    requestInfo.tokens.length = 0
    const hasData = storeResults(chunk, results)
    // The remaining requests stay in the queue until the next refresh.
    if (!hasData) break

    services.redrawPanel(panel)
    await sleep(pauseMs)
  }
  requestInfo.requesting = false
}

/**
 * Writes the results of a request into its ranges. A range whose result is missing keeps its data. Returns false if the
 * request failed.
 */
function storeResults(ranges: readonly TpoRangeData[], results: readonly PromiseSettledResult<unknown>[]): boolean {
  const [tpoList, volumeList] = results.map(parseList)
  for (const [i, range] of ranges.entries()) {
    range.isRequested = false
    range.tpoDatas = parseTpoRows(tpoList?.[i]) ?? range.tpoDatas
    range.vpDatas = parseVolumeRows(volumeList?.[i]) ?? range.vpDatas
  }
  return Boolean(tpoList || volumeList)
}

/** Parses a value that may be a JSON string. Both lists and their entries can arrive as strings. */
function parseIfString(value: unknown): unknown {
  if (typeof value !== 'string') return value
  try {
    return JSON.parse(value)
  } catch (error) {
    console.error(error)
    return undefined
  }
}

function parseList(result: PromiseSettledResult<unknown>): unknown[] | undefined {
  const list = result.status === 'fulfilled' ? parseIfString(result.value) : undefined
  return Array.isArray(list) ? list : undefined
}

function parseTpoRows(response: unknown): TpoRangeData['tpoDatas'] {
  const rows = parseIfString(response) as TpoRangeData['tpoDatas'] | null
  return rows?.tpoMatrix && rows.priceRange ? rows : undefined
}

function parseVolumeRows(response: unknown): TpoRangeData['vpDatas'] {
  const rows = parseIfString(response) as TpoRangeData['vpDatas'] | null
  if (!rows?.price || !rows.volume) return undefined
  return { price: rows.price, volume: rows.volume, volumeRate: relativeVolumes(rows.volume) }
}
