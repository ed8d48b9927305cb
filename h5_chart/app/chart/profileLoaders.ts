/**
 * Loads the volumes that profiles, market profiles, volume deltas and the footprint show. The engine decides when to ask,
 * by message or by a hook on the page; the loaders write the answers into the engine's records and have them drawn.
 */
import {
  type _PanelParam,
  calcPoc,
  calcPocHandle,
  type DeltaRequest,
  type DrawObj,
  engine,
  eventTimeList,
  type FootprintRequest,
  indexDataMap,
  isDrawType,
  type ProfileRangeItem,
  page as pageHooks,
  type RangeListRequest,
  type RangeRequest,
  type RowLayout,
  rangeListOf,
  rangeProfileOf,
  requestTimer,
  volumnDistributionData,
  webChart_GetObjByName,
  webChart_GetPanelParamByName,
  webChart_RedrawPanel,
} from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { isCancelled } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { listIn } from '../net/responses'
import { getDeltaVolDistInfo, getVolFootPrint } from './barVolumes'
import { GroupApiCaller, wholeSeconds } from './GroupApiCaller'
import { readAnswer, readRows, rowHeight, type VolDistResult } from './profileResponses'
import { periodOf, presentOf, shownChart, symbolOf } from './requestContext'

const marketOf = (panel: _PanelParam) => ({
  digits: panel.y_axis.precision,
  ...periodOf(panel),
  ...symbolOf(panel),
})

export function useProfileLoaders() {
  /** The open request of each object with a single range. */
  const openRequests = new Map<string, AbortController>()
  const callers = new Map<string, GroupApiCaller>()

  function callerOf({ name }: { readonly name: string }): GroupApiCaller {
    const caller = callers.get(name) ?? new GroupApiCaller()
    callers.set(name, caller)
    return caller
  }

  async function getVolDistInfo({ drawObj: asking, panelParam, params }: RangeRequest): Promise<void> {
    // After an undo the drawing is another record of the same name.
    const drawObj = webChart_GetObjByName(asking.name) ?? asking
    openRequests.get(drawObj.name)?.abort()
    if (isDrawType(drawObj)) {
      if (!webChart_GetObjByName(drawObj.name)) {
        volumnDistributionData[drawObj.name]?.minuteTimer?.stop()
        return
      }
      // Drawings stay with their symbol, out of sight while the chart shows another one.
      if (drawObj.symbolId !== symbolOf(panelParam).symbolId) return
    }
    const endTime = Math.min(params.endTime, Math.floor(presentOf(panelParam) / 1000))
    // Nothing of it has happened yet.
    if (endTime <= params.startTime) return
    const request = new AbortController()
    openRequests.set(drawObj.name, request)
    const chart = shownChart(panelParam, () => volumnDistributionData[drawObj.name]?.key)
    const query = { ...params, ...marketOf(panelParam), endTime }
    try {
      const answer = readAnswer(await chart.ask(() => quotesApi.getVolDistInfo(query, request.signal)))
      showRange(drawObj, panelParam, params, answer, endTime < params.endTime)
    } catch (error) {
      if (!isCancelled(error)) drawObj.drawLine = true
    } finally {
      if (openRequests.get(drawObj.name) === request) openRequests.delete(drawObj.name)
    }
  }

  function getVolDistList({ drawObj, panelParam, params, timeRanges: ranges }: RangeListRequest): void {
    const chart = shownChart(panelParam, () => volumnDistributionData[drawObj.name]?.key)
    const present = presentOf(panelParam)
    const timeRanges = ranges
      .filter(({ t }) => t < present)
      .map((range) => (range.te > present ? { ...range, te: present } : range))
    callerOf(drawObj).callApiInGroups(
      { drawObj, panelParam, params: { ...params, ...marketOf(panelParam) }, timeRanges, fn: wholeSeconds },
      async ({ params: body }, signal) => {
        const answers = listIn(readAnswer(await chart.ask(() => quotesApi.batchGetVolDistInfo(body, signal))))
        if (answers.length === 0) return
        for (const [i, item] of body.group.entries()) showListItem(drawObj, panelParam, params, item, answers[i])
        engine.need_refresh = true
      },
    )
  }

  let isAskingForEvents = false

  async function loadEventTimes(params: { stockId: string }, name: string, panel: _PanelParam): Promise<void> {
    isAskingForEvents = true
    try {
      const chart = shownChart(panel, () => undefined)
      const times = (await chart.ask(() => quotesApi.getAboutIndexTime(params))) ?? {}
      const event = (time: number | undefined) => ({ state: Boolean(time), time })
      eventTimeList[name] = {
        lastTime: times.snapshotTime ?? 0,
        7: event(times.statementIncomeTime),
        8: event(times.dividendsTime),
        9: event(times.distShareholdersTime),
      }
      webChart_RedrawPanel(panel)
    } catch (error) {
      if (!isCancelled(error)) console.error(error)
    } finally {
      isAskingForEvents = false
    }
  }

  pageHooks.getTPOVolDistListItem = getTPOVolDistListItem
  pageHooks.getCountByYear = quotesApi.getCountByYear
  pageHooks.getEventTime = (params, { name }, { name: panelName }) => {
    const panel = webChart_GetPanelParamByName(panelName)
    return isAskingForEvents || !panel ? undefined : loadEventTimes(params, name, panel)
  }

  // Nobody looks at the chart any more: nothing is asked for it until another one opens.
  eventBus.on('clearIndexData', () => {
    for (const request of openRequests.values()) request.abort()
    for (const caller of callers.values()) caller.cancel()
    for (const entry of Object.values(volumnDistributionData)) entry?.minuteTimer?.stop()
    for (const timer of Object.values(requestTimer)) clearInterval(timer)
    for (const { minuteTimer } of Object.values(indexDataMap)) minuteTimer?.stop()
  })

  return {
    getVolDistInfo,
    getVolDistList,
    getDeltaVolDistInfo: (request: DeltaRequest) => getDeltaVolDistInfo(request, callerOf(request.drawObj)),
    getVolFootPrint: (request: FootprintRequest) => getVolFootPrint(request, callerOf(request.drawObj)),
  }
}

/** Of a row that is alone, and doesn't tell its height: as asked for, or a point. */
const leastHeight = ({ y_axis }: _PanelParam, { setType, setSize }: RowLayout): number =>
  (setType === 1 ? setSize : 1) / 10 ** y_axis.precision

/** Without any volume the object draws its outline alone, and keeps the rows that it has. */
function showRange(
  drawObj: DrawObj,
  panel: _PanelParam,
  params: RangeRequest['params'],
  answer: VolDistResult,
  isNeedRequest: boolean,
): void {
  const rows = readRows(answer, params)
  if (!rows.volume.some((volume) => volume > 0)) {
    drawObj.drawLine = true
    return
  }
  const entry = rangeProfileOf(drawObj)
  if (!entry) return
  drawObj.drawLine = false
  const step = rowHeight(rows.price, entry.high - entry.low || leastHeight(panel, params))
  const [startTime, endTime] = [params.startTime * 1000, params.endTime * 1000]
  Object.assign(entry, rows, { step, startTime, endTime, isNeedRequest })
  if (isDrawType(drawObj)) calcPoc(drawObj)
  if (drawObj.spaceBetween && entry.midSize !== undefined) {
    drawObj.points[0].yPrice = rows.price[entry.midSize] + step / 2
  }
  webChart_RedrawPanel(panel)
}

/** One range of a list. An answer that can't be read leaves its range due. */
function showListItem(
  drawObj: DrawObj,
  panel: _PanelParam,
  layout: RowLayout,
  item: ProfileRangeItem,
  text: string,
): void {
  const entry = rangeListOf(drawObj)
  const place = entry?.timeDataList.findIndex(({ t }) => t === item.t) ?? -1
  if (!entry || place < 0) return
  try {
    const answer: VolDistResult = JSON.parse(text)
    const price = answer.price ?? []
    const rows = readRows(answer, layout)
    const range = entry.timeDataList[place]
    entry.timeDataList[place] = {
      ...range,
      high: price[price.length - 1],
      low: price[0],
      priceOffset: rowHeight(price, range.priceOffset || leastHeight(panel, layout)),
      ...rows,
      ...(calcPocHandle(rows, drawObj.strandOption.volumnPoint) ?? { beforeSize: 0, afterSize: 0, midSize: 0 }),
      isNeedRequest: item.te < range.te,
    }
    drawObj.drawLine = false
  } catch (error) {
    console.error(error)
  }
}

const getTPOVolDistListItem: typeof pageHooks.getTPOVolDistListItem = (
  record,
  { timeRange: ranges, period, periodNum, priceStep },
  { name },
  withVolumes,
  rowSize,
) => {
  const panel = webChart_GetPanelParamByName(name)
  if (!panel) return Promise.resolve([])
  record.tokens ??= []
  const { tokens } = record
  const newSignal = () => {
    const handle = new AbortController()
    tokens.push(handle)
    return handle.signal
  }
  const chart = shownChart(panel, () => record.key)
  const present = presentOf(panel)
  const { digits, exType, symbolId, ...ownPeriod } = marketOf(panel)
  const timeRange = wholeSeconds(
    ranges.sort((a, b) => b[0] - a[0]).map(([t, te]) => ({ t, te: Math.min(te, present) })),
  )
  const times = { digits, period, periodNum, priceStep, exType, timeRange, symbolId }
  const requests: Promise<unknown>[] = [chart.ask(() => quotesApi.batchTimePriceOpportunity(times, newSignal()))]
  if (withVolumes) {
    const bounds = timeRange.flat()
    const volumes = {
      setSize: rowSize,
      setType: 1,
      timeRange,
      startTime: Math.min(...bounds),
      endTime: Math.max(...bounds),
      digits,
      exType,
      ...ownPeriod,
      symbolId,
    }
    requests.push(chart.ask(() => quotesApi.batchGetVolDistInfo(volumes, newSignal())))
  }
  return Promise.allSettled(requests)
}
