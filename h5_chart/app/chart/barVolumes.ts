/** Loads buys and sells bar by bar: for the volume delta indicators and for the footprint display. */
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
import { listIn } from '../net/responses'
import type { GroupApiCaller } from './GroupApiCaller'
import { readAnswer } from './profileResponses'
import { periodOf, platformOf, presentOf, shownChart, symbolOf } from './requestContext'

const deltaGroup = 200
const footprintGroup = 500
/** An answer with more price rows than this would hold up the page while it is read. */
const rowsInGroup = 30_000

interface AnsweredTimes {
  readonly t: number
  readonly te: number
}

/** An answered bar, with its times in ms. */
const finished = <Bar extends AnsweredTimes>(bar: Bar) => ({
  ...bar,
  t: bar.t * 1000,
  te: bar.te * 1000,
  state: pointState.finish,
})

/**
 * A group that is under way is never given up for a newer batch: nobody would ask for its bars again. One that fails is
 * due again with the next minute, and the batch goes on.
 */
export async function getDeltaVolDistInfo(request: DeltaRequest, caller: GroupApiCaller): Promise<void> {
  const { drawObj, panelParam, params } = request
  const { exType, symbolId: symbol } = symbolOf(panelParam)
  const entryOf = () => deltaProfileOf(drawObj)
  const chart = shownChart(panelParam, () => entryOf()?.key)
  const present = presentOf(panelParam)
  const timeRanges = params.timeRanges.map((slot) => ({ ...slot, te: Math.min(slot.te, present) }))
  const slots = new Map(params.timeRanges.map((slot) => [slot.t, slot]))
  /** A bar that a tick has changed meanwhile stays due, and one that isn't over. */
  const settle = (asked: readonly DeltaSlot[], state: PointState) => {
    for (const { t, te } of asked) {
      const slot = slots.get(t)
      if (slot?.state === pointState.loading) slot.state = te < slot.te ? pointState.request : state
    }
  }
  const startLoading = (asked: readonly DeltaSlot[]) =>
    asked.map(({ t, te }): TimePair => {
      const slot = slots.get(t)
      if (slot) slot.state = pointState.loading
      return [t, te]
    })

  await caller.callApiInGroups(
    { drawObj, panelParam, params: { ...params, timeRanges, symbol, exType }, timeRanges, fn: startLoading },
    async ({ params }) => {
      const body = { ...params, timeQuantum: params.timeRange }
      try {
        const answer = readAnswer(await chart.ask(() => quotesApi.getVolKline(body, platformOf(panelParam))))
        const entry = entryOf()
        if (!entry) return
        const deltas = listIn(answer?.delta)
        if (deltas.length === 0) throw new Error('The service has no deltas of these bars.')
        const places = new Map(entry.timeRanges.map(({ t }, place) => [t, place]))
        const put = (series: DeltaBar[], bars: readonly Omit<DeltaBar, 'state'>[]) => {
          for (const bar of bars.map(finished)) {
            const place = places.get(bar.t)
            if (place !== undefined) series[place] = { ...bar, te: entry.timeRanges[place].te }
          }
        }
        put(entry.deltaMap, deltas)
        put(entry.cvdMap, listIn(answer.cvdDelta))
        settle(params.group, pointState.finish)
        webChart_refresh_now(panelParam)
        // In a replay no tick would bring the legend up to date.
        _draw_top_left_hocl_text(webChart_GetMainPanelByPanel(panelParam) ?? panelParam)
      } catch (error) {
        if (isCancelled(error)) throw error
        console.error(error)
        settle(params.group, pointState.request)
      }
    },
    deltaGroup,
  )
  // Nobody will ask for the rest of a batch that was given up.
  settle(timeRanges, pointState.request)
}

/** Who asked last for the rows of a bar. */
const lastRequests = new WeakMap<FootprintBar, FootprintRequest>()

/**
 * As with the delta, a newer batch leaves the group that is under way to arrive. Answers go into the bars that were asked
 * for: by then the footprint may hold others. One that a newer batch has overtaken only fills bars that are still empty.
 */
export async function getVolFootPrint(request: FootprintRequest, caller: GroupApiCaller): Promise<void> {
  const { drawObj, panelParam, params } = request
  const { exType, symbolId: symbol } = symbolOf(panelParam)
  const chart = shownChart(panelParam, () => footprintData(panelParam)?.id)
  const present = presentOf(panelParam)
  const timeRanges = params.timeRanges.map(([t, te]): TimePair => [t, Math.min(te, present)])
  const asked = new Map(footprintData(panelParam)?.points.map((bar) => [bar.t, bar]))
  for (const [t] of timeRanges) {
    const bar = asked.get(t)
    if (bar) lastRequests.set(bar, request)
  }
  /** A bar that a tick has changed meanwhile stays due, and one that isn't over. */
  const settle = (pairs: readonly TimePair[], state: PointState) => {
    for (const [t, te] of pairs) {
      const bar = asked.get(t)
      if (bar?.state === pointState.loading && lastRequests.get(bar) === request)
        bar.state = te < bar.te ? pointState.request : state
    }
  }

  await caller.callApiInGroups(
    {
      drawObj,
      panelParam,
      params: { ...params, timeRanges, symbol, exType, ...periodOf(panelParam) },
      timeRanges,
      fn: (pairs) => [...pairs],
    },
    async ({ params }) => {
      const body = { ...params, timeQuantum: params.timeRange }
      try {
        const bars = listIn(readAnswer(await chart.ask(() => quotesApi.getVolFootPrint(body, platformOf(panelParam)))))
        if (bars.length === 0) throw new Error('The service has no footprint of these bars.')
        for (const answer of bars) {
          const bar = asked.get(answer.t * 1000)
          if (bar && (lastRequests.get(bar) === request || !bar.priceRange?.length)) takeRows(bar, answer)
        }
        settle(params.group, pointState.finish)
      } catch (error) {
        if (isCancelled(error)) throw error
        console.error(error)
        settle(params.group, pointState.error)
      }
      webChart_refresh_now(panelParam)
    },
    groupSize(panelParam, params.high),
  )
  // Nobody will ask for the rest of a batch that was given up.
  settle(timeRanges, pointState.wait)
}

/** How many bars to ask for at a time: fewer when their rows are fine. */
function groupSize(panel: _PanelParam, high: number): number {
  const bars = webChart_GetPanelPoints(panel.name)
  const rows = bars.reduce((sum, { h, l }) => sum + (h - l) / high + 1, 0) / bars.length
  return Math.min(Math.max(Math.floor(rowsInGroup / rows) || 1, 1), footprintGroup)
}

function takeRows(bar: FootprintBar, answer: Omit<FootprintBar, 'state'>): void {
  const { priceRange, buyVols, sellVols, inV, outV, v } = answer
  const volumns = buyVols?.map((buys, row) => DecimalAdd(buys, sellVols?.[row]))
  Object.assign(bar, { priceRange, buyVols, sellVols, volumns, inV, outV, v })
}
