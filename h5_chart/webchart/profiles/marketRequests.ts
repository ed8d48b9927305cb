/**
 * Asks the services for the ranges of a market profile: up to 20 at a time, one request after the other. Once a minute the
 * newest range is asked for again, and each that has no answer yet.
 */
import { sharesOf } from '../objects/valueArea'
import { indexDataMap, panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { services } from '../state/services'
import { type MarketProfile, marketProfileOf, type TpoRangeData } from '../state/volumeProfiles'
import { page } from '../vocabulary/page'
import { sleep } from './minuteGate'

const chunkSize = 20
const pause = 200

export function askForRanges(obj: DrawObj, panel: _PanelParam): void {
  const entry = marketProfileOf(obj)
  const bars = panelPointsMap[panel.name]
  if (!entry || !bars?.length) return
  indexDataMap[obj.name].lastRequestMinute = new Date().getMinutes()
  const isDue = ({ t, te, tpoDatas, vpDatas, isAsked }: TpoRangeData, i: number) =>
    !isAsked && (i === 0 || !tpoDatas || !vpDatas) && te >= bars[bars.length - 1].t && t <= bars[0].t
  const due = entry.tRdata.filter(isDue)
  for (const range of due) range.isAsked = true
  for (let i = 0; i < due.length; i += chunkSize) entry.requestInfo.chunks.push(due.slice(i, i + chunkSize))
  void sendChunks(obj, panel, entry.requestInfo)
}

/** In a replay the newest range isn't over yet: what the services know of its rest is the future. */
function knownEnd(te: number, panel: _PanelParam): number {
  return panel.isReplay ? Math.min(te, panelPointsMap[panel.name][0].te) : te
}

/** Ends with the queue, with a request that brought nothing, or when the profile has other settings or is gone. */
async function sendChunks(obj: DrawObj, panel: _PanelParam, requestInfo: MarketProfile['requestInfo']): Promise<void> {
  const ask = page.getTPOVolDistListItem
  if (requestInfo.requesting || !ask) return
  requestInfo.requesting = true
  for (;;) {
    const entry = marketProfileOf(obj)
    if (entry?.requestInfo !== requestInfo) return
    const chunk = requestInfo.chunks.shift()
    if (!chunk) break
    // Bars that a replay adds during the request make its newest range due again.
    if (panel.isReplay) entry.tRdata[0].isAsked = false
    const timeRange = chunk.map(({ t, te }): [number, number] => [t, knownEnd(te, panel)])
    const outcomes = await ask(requestInfo, { ...entry.params, timeRange }, panel, true, entry.TPOPricePoint)
    requestInfo.tokens.length = 0
    const [times, volumes] = outcomes.map(listOf)
    for (const [i, range] of chunk.entries()) {
      range.isAsked = false
      range.tpoDatas = timesOf(times?.[i]) ?? range.tpoDatas
      range.vpDatas = volumesOf(volumes?.[i]) ?? range.vpDatas
    }
    if (!times && !volumes) break
    services.redrawPanel(panel)
    await sleep(pause)
  }
  requestInfo.requesting = false
}

/** Lists and their parts may come as JSON texts. */
function parsed(value: unknown): unknown {
  if (typeof value !== 'string') return value
  try {
    return JSON.parse(value)
  } catch (error) {
    console.error(error)
    return undefined
  }
}

function listOf(outcome: PromiseSettledResult<unknown>): unknown[] | undefined {
  const list = outcome.status === 'fulfilled' ? parsed(outcome.value) : undefined
  return Array.isArray(list) ? list : undefined
}

function timesOf(answer: unknown): TpoRangeData['tpoDatas'] {
  const times = parsed(answer) as TpoRangeData['tpoDatas'] | null
  return times?.tpoMatrix && times.priceRange ? times : undefined
}

function volumesOf(answer: unknown): TpoRangeData['vpDatas'] {
  const { price, volume } = (parsed(answer) ?? {}) as Partial<NonNullable<TpoRangeData['vpDatas']>>
  return price && volume ? { price, volume, volumeRate: sharesOf(volume) } : undefined
}
