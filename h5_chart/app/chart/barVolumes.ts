/**
 * Loads the bought and sold volumes of each bar, for the volume delta indicators and the footprint display.
 * Part of the profile loaders.
 */
import {
  _draw_top_left_hocl_text,
  type _PanelParam,
  DecimalAdd,
  type DeltaBar,
  type DeltaRequest,
  type DeltaSlot,
  deltaProfileOf,
  type FootprintBar,
  type FootprintRequest,
  footprintData,
  type PointState,
  pointState,
  type TimePair,
  webChart_GetMainPanelByPanel,
  webChart_GetPanelPoints,
  webChart_refresh_now,
} from '../../webchart/engine'
import { isCancelled } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { listOrEmpty } from '../net/responses'
import type { GroupApiCaller } from './GroupApiCaller'
import { parseResponse } from './profileResponses'
import { createRequestGuard, maxVolumeTime, periodParams, platformHeaders, symbolParams } from './requestContext'

const deltaGroupSize = 200
const maxFootprintGroupSize = 500
/** Approximate maximum number of price rows in a response. Reading more rows would block the page. */
const maxRowsInGroup = 30_000

/** Start and end of a bar in a response, in seconds. */
interface ResponseTimes {
  readonly t: number
  readonly te: number
}

/** Converts a bar of a response: sets its state to loaded, and its times to ms. */
const toLoadedBar = <Bar extends ResponseTimes>(bar: Bar) => ({
  ...bar,
  t: bar.t * 1000,
  te: bar.te * 1000,
  state: pointState.finish,
})

/**
 * Loads volume deltas in groups of bars. A newer call doesn't abort a pending group, because the newer call only
 * requests bars that aren't loading yet. If a group fails, the next group is loaded, and the failed bars are requested
 * again in the next minute.
 */
export async function getDeltaVolDistInfo(request: DeltaRequest, caller: GroupApiCaller): Promise<void> {
  const { drawObj, panelParam, params } = request
  const { exType, symbolId: symbol } = symbolParams(panelParam)
  const getProfile = () => deltaProfileOf(drawObj)
  const guard = createRequestGuard(panelParam, () => getProfile()?.key)
  const maxTime = maxVolumeTime(panelParam)
  const timeRanges = params.timeRanges.map((slot) => ({ ...slot, te: Math.min(slot.te, maxTime) }))
  const slotsByTime = new Map(params.timeRanges.map((slot) => [slot.t, slot]))
  /**
   * Sets the state of requested bars when their request has ended. Bars that a tick has changed in the meantime, and
   * bars that aren't complete yet, will be requested again.
   */
  const endLoading = (requestedSlots: readonly DeltaSlot[], finalState: PointState) => {
    for (const { t, te } of requestedSlots) {
      const slot = slotsByTime.get(t)
      if (slot?.state === pointState.loading) slot.state = te < slot.te ? pointState.request : finalState
    }
  }
  const markAsLoading = (slots: readonly DeltaSlot[]) =>
    slots.map(({ t, te }): TimePair => {
      const slot = slotsByTime.get(t)
      if (slot) slot.state = pointState.loading
      return [t, te]
    })

  await caller.callApiInGroups(
    { drawObj, panelParam, params: { ...params, timeRanges, symbol, exType }, timeRanges, fn: markAsLoading },
    async ({ params }) => {
      const body = { ...params, timeQuantum: params.timeRange }
      try {
        const response = parseResponse(
          await guard.request(() => quotesApi.getVolKline(body, platformHeaders(panelParam))),
        )
        const profile = getProfile()
        if (!profile) return
        const deltas = listOrEmpty(response?.delta)
        if (deltas.length === 0) throw new Error('The service has no deltas of these bars.')
        const indexByTime = new Map(profile.timeRanges.map(({ t }, index) => [t, index]))
        const fillSeries = (series: DeltaBar[], bars: readonly Omit<DeltaBar, 'state'>[]) => {
          for (const bar of bars.map(toLoadedBar)) {
            const index = indexByTime.get(bar.t)
            if (index !== undefined) series[index] = { ...bar, te: profile.timeRanges[index].te }
          }
        }
        fillSeries(profile.deltaMap, deltas)
        fillSeries(profile.cvdMap, listOrEmpty(response.cvdDelta))
        endLoading(params.group, pointState.finish)
        webChart_refresh_now(panelParam)
        // Updates the legend, because no tick does this during a replay.
        _draw_top_left_hocl_text(webChart_GetMainPanelByPanel(panelParam) ?? panelParam)
      } catch (error) {
        if (isCancelled(error)) throw error
        console.error(error)
        endLoading(params.group, pointState.request)
      }
    },
    deltaGroupSize,
  )
  // If the request was aborted, its remaining bars must be requested again.
  endLoading(timeRanges, pointState.request)
}

/** Maps each footprint bar to the newest request for its rows. */
const lastRequests = new WeakMap<FootprintBar, FootprintRequest>()

/**
 * Loads the price rows of footprint bars in groups. A newer call doesn't abort a pending group. The rows are written
 * into the bars that were requested, because the footprint may contain other bars by then. If a newer request contains
 * the same bar, the older response is used only if the bar has no rows yet.
 */
export async function getVolFootPrint(request: FootprintRequest, caller: GroupApiCaller): Promise<void> {
  const { drawObj, panelParam, params } = request
  const { exType, symbolId: symbol } = symbolParams(panelParam)
  const guard = createRequestGuard(panelParam, () => footprintData(panelParam)?.id)
  const maxTime = maxVolumeTime(panelParam)
  const timeRanges = params.timeRanges.map(([t, te]): TimePair => [t, Math.min(te, maxTime)])
  const barsByTime = new Map(footprintData(panelParam)?.points.map((bar) => [bar.t, bar]))
  for (const [t] of timeRanges) {
    const bar = barsByTime.get(t)
    if (bar) lastRequests.set(bar, request)
  }
  /**
   * Sets the state of requested bars when their request has ended. Bars that a tick has changed in the meantime, and
   * bars that aren't complete yet, will be requested again.
   */
  const endLoading = (requestedRanges: readonly TimePair[], finalState: PointState) => {
    for (const [t, te] of requestedRanges) {
      const bar = barsByTime.get(t)
      if (bar?.state === pointState.loading && lastRequests.get(bar) === request)
        bar.state = te < bar.te ? pointState.request : finalState
    }
  }

  await caller.callApiInGroups(
    {
      drawObj,
      panelParam,
      params: { ...params, timeRanges, symbol, exType, ...periodParams(panelParam) },
      timeRanges,
      fn: (pairs) => [...pairs],
    },
    async ({ params }) => {
      const body = { ...params, timeQuantum: params.timeRange }
      try {
        const bars = listOrEmpty(
          parseResponse(await guard.request(() => quotesApi.getVolFootPrint(body, platformHeaders(panelParam)))),
        )
        if (bars.length === 0) throw new Error('The service has no footprint of these bars.')
        for (const responseBar of bars) {
          const bar = barsByTime.get(responseBar.t * 1000)
          if (bar && (lastRequests.get(bar) === request || !bar.priceRange?.length)) copyVolumes(bar, responseBar)
        }
        endLoading(params.group, pointState.finish)
      } catch (error) {
        if (isCancelled(error)) throw error
        console.error(error)
        endLoading(params.group, pointState.error)
      }
      webChart_refresh_now(panelParam)
    },
    barsPerRequest(panelParam, params.high),
  )
  // If the request was aborted, its remaining bars must be requested again.
  endLoading(timeRanges, pointState.wait)
}

/** Returns how many bars to request at a time: fewer if the bars have many rows. */
function barsPerRequest(panel: _PanelParam, rowHeight: number): number {
  const bars = webChart_GetPanelPoints(panel.name)
  const rowsPerBar = bars.reduce((sum, { h, l }) => sum + (h - l) / rowHeight + 1, 0) / bars.length
  return Math.min(Math.max(Math.floor(maxRowsInGroup / rowsPerBar) || 1, 1), maxFootprintGroupSize)
}

function copyVolumes(bar: FootprintBar, responseBar: Omit<FootprintBar, 'state' | 'volumns'>): void {
  const { priceRange, buyVols, sellVols, inV, outV, v } = responseBar
  const volumns = buyVols?.map((buys, row) => DecimalAdd(buys, sellVols?.[row]))
  Object.assign(bar, { priceRange, buyVols, sellVols, volumns, inV, outV, v })
}
