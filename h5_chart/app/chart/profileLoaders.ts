/**
 * Loads the volumes for volume profiles, market profiles, volume deltas and the footprint. The engine requests them by
 * messages and by functions on the page object. The loaders write the responses into the engine's records and redraw
 * the chart. Only those for market profiles are returned to the engine.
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
  periodicProfileOf,
  type RangeListRequest,
  type RangeRequest,
  type RowLayout,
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
import type { VolumeProfilesRequest } from '../net/requests'
import { listOrEmpty } from '../net/responses'
import { getDeltaVolDistInfo, getVolFootPrint } from './barVolumes'
import { GroupApiCaller, rangesInSeconds } from './GroupApiCaller'
import { parseResponse, readRows, rowHeight, type VolDistResult } from './profileResponses'
import { createRequestGuard, maxVolumeTime, periodParams, symbolParams } from './requestContext'

const marketParams = (panel: _PanelParam) => ({
  digits: panel.y_axis.precision,
  ...periodParams(panel),
  ...symbolParams(panel),
})

export function useProfileLoaders() {
  /** The pending requests for objects with a single range, by the names of the objects. */
  const pendingControllers = new Map<string, AbortController>()
  /** Maps the names of objects with a list of ranges to their callers. A caller requests the ranges in groups. */
  const callers = new Map<string, GroupApiCaller>()

  function getOrCreateCaller({ name }: { readonly name: string }): GroupApiCaller {
    const caller = callers.get(name) ?? new GroupApiCaller()
    callers.set(name, caller)
    return caller
  }

  async function getVolDistInfo({ drawObj: requestingObj, panelParam, params }: RangeRequest): Promise<void> {
    // After an undo, the drawing is a new record with the same name.
    const drawObj = webChart_GetObjByName(requestingObj.name) ?? requestingObj
    pendingControllers.get(drawObj.name)?.abort()
    if (isDrawType(drawObj)) {
      if (!webChart_GetObjByName(drawObj.name)) {
        volumnDistributionData[drawObj.name]?.minuteTimer?.stop()
        return
      }
      // A drawing belongs to a symbol, and is hidden while the chart shows another one.
      if (drawObj.symbolId !== symbolParams(panelParam).symbolId) return
    }
    const endTime = Math.min(params.endTime, Math.floor(maxVolumeTime(panelParam) / 1000))
    // In a replay, the whole range may be in the future.
    if (endTime <= params.startTime) return
    const controller = new AbortController()
    pendingControllers.set(drawObj.name, controller)
    const guard = createRequestGuard(panelParam, () => volumnDistributionData[drawObj.name]?.key)
    const query = { ...params, ...marketParams(panelParam), endTime }
    try {
      const response = parseResponse(await guard.request(() => quotesApi.getVolDistInfo(query, controller.signal)))
      showSingleRange(drawObj, panelParam, params, response, endTime < params.endTime)
    } catch (error) {
      if (!isCancelled(error)) drawObj.drawLine = true
    } finally {
      if (pendingControllers.get(drawObj.name) === controller) pendingControllers.delete(drawObj.name)
    }
  }

  function getVolDistList({ drawObj, panelParam, params, timeRanges: requestedRanges }: RangeListRequest): void {
    const guard = createRequestGuard(panelParam, () => volumnDistributionData[drawObj.name]?.key)
    const maxTime = maxVolumeTime(panelParam)
    const timeRanges = requestedRanges
      .filter(({ t }) => t < maxTime)
      .map((range) => (range.te > maxTime ? { ...range, te: maxTime } : range))
    getOrCreateCaller(drawObj).callApiInGroups(
      { drawObj, panelParam, params: { ...params, ...marketParams(panelParam) }, timeRanges, fn: rangesInSeconds },
      async ({ params: body }, signal) => {
        const profileTexts = listOrEmpty(
          parseResponse(await guard.request(() => quotesApi.batchGetVolDistInfo(body, signal))),
        )
        if (profileTexts.length === 0) return
        for (const [i, profileRange] of body.group.entries())
          showPeriodicRange(drawObj, panelParam, params, profileRange, profileTexts[i])
        engine.need_refresh = true
      },
    )
  }

  let isLoadingEventTimes = false

  async function loadEventTimes(params: { stockId: string }, objectName: string, panel: _PanelParam): Promise<void> {
    isLoadingEventTimes = true
    try {
      const guard = createRequestGuard(panel, () => undefined)
      const times = (await guard.request(() => quotesApi.getAboutIndexTime(params))) ?? {}
      const toEventEntry = (time: number | undefined) => ({ state: Boolean(time), time })
      eventTimeList[objectName] = {
        lastTime: times.snapshotTime ?? 0,
        7: toEventEntry(times.statementIncomeTime),
        8: toEventEntry(times.dividendsTime),
        9: toEventEntry(times.distShareholdersTime),
      }
      webChart_RedrawPanel(panel)
    } catch (error) {
      if (!isCancelled(error)) console.error(error)
    } finally {
      isLoadingEventTimes = false
    }
  }

  pageHooks.getTPOVolDistListItem = getTPOVolDistListItem
  pageHooks.getCountByYear = quotesApi.getCountByYear
  pageHooks.getEventTime = (params, { name }, { name: panelName }) => {
    const panel = webChart_GetPanelParamByName(panelName)
    return isLoadingEventTimes || !panel ? undefined : loadEventTimes(params, name, panel)
  }

  // Ends pending requests and all timers when the chart is closed. They begin again when the next chart opens.
  eventBus.on('clearIndexData', () => {
    for (const request of pendingControllers.values()) request.abort()
    for (const caller of callers.values()) caller.cancel()
    for (const entry of Object.values(volumnDistributionData)) entry?.minuteTimer?.stop()
    for (const timer of Object.values(requestTimer)) clearInterval(timer)
    for (const { minuteTimer } of Object.values(indexDataMap)) minuteTimer?.stop()
  })

  return {
    getVolDistInfo,
    getVolDistList,
    getDeltaVolDistInfo: (request: DeltaRequest) => getDeltaVolDistInfo(request, getOrCreateCaller(request.drawObj)),
    getVolFootPrint: (request: FootprintRequest) => getVolFootPrint(request, getOrCreateCaller(request.drawObj)),
  }
}

/**
 * Returns the height of a row that is the only one, so that no distance between rows is known: the
 * requested height, or one point.
 */
const defaultRowHeight = ({ y_axis }: _PanelParam, { setType, setSize }: RowLayout): number =>
  (setType === 1 ? setSize : 1) / 10 ** y_axis.precision

/**
 * Writes a response into the profile of an object with a single range. If the response contains no volume, the object
 * keeps its old rows and only draws its outline.
 */
function showSingleRange(
  drawObj: DrawObj,
  panel: _PanelParam,
  params: RangeRequest['params'],
  response: VolDistResult,
  isNeedRequest: boolean,
): void {
  const rows = readRows(response, params)
  if (!rows.volume.some((volume) => volume > 0)) {
    drawObj.drawLine = true
    return
  }
  const entry = rangeProfileOf(drawObj)
  if (!entry) return
  drawObj.drawLine = false
  const step = rowHeight(rows.price, entry.high - entry.low || defaultRowHeight(panel, params))
  const [startTime, endTime] = [params.startTime * 1000, params.endTime * 1000]
  Object.assign(entry, rows, { step, startTime, endTime, isNeedRequest })
  if (isDrawType(drawObj)) calcPoc(drawObj)
  if (drawObj.spaceBetween && entry.midSize !== undefined) {
    drawObj.points[0].yPrice = rows.price[entry.midSize] + step / 2
  }
  webChart_RedrawPanel(panel)
}

/**
 * Writes a response into one range of a periodic profile. If the response can't be parsed, the range
 * will be requested again.
 */
function showPeriodicRange(
  drawObj: DrawObj,
  panel: _PanelParam,
  layout: RowLayout,
  requestedRange: ProfileRangeItem,
  responseText: string,
): void {
  const entry = periodicProfileOf(drawObj)
  const index = entry?.timeDataList.findIndex(({ t }) => t === requestedRange.t) ?? -1
  if (!entry || index < 0) return
  try {
    const response: VolDistResult = JSON.parse(responseText)
    const price = response.price ?? []
    const rows = readRows(response, layout)
    const range = entry.timeDataList[index]
    entry.timeDataList[index] = {
      ...range,
      high: price[price.length - 1],
      low: price[0],
      priceOffset: rowHeight(price, range.priceOffset || defaultRowHeight(panel, layout)),
      ...rows,
      ...(calcPocHandle(rows, drawObj.strandOption.volumnPoint) ?? { beforeSize: 0, afterSize: 0, midSize: 0 }),
      isNeedRequest: requestedRange.te < range.te,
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
  const { tokens: controllers } = record
  const createSignal = () => {
    const controller = new AbortController()
    controllers.push(controller)
    return controller.signal
  }
  const guard = createRequestGuard(panel, () => record.key)
  const maxTime = maxVolumeTime(panel)
  const { digits, exType, symbolId, ...chartPeriod } = marketParams(panel)
  const timeRange = rangesInSeconds(
    ranges.sort((a, b) => b[0] - a[0]).map(([t, te]) => ({ t, te: Math.min(te, maxTime) })),
  )
  const timeParams = { digits, period, periodNum, priceStep, exType, timeRange, symbolId }
  const requests: Promise<unknown>[] = [
    guard.request(() => quotesApi.batchTimePriceOpportunity(timeParams, createSignal())),
  ]
  if (withVolumes) {
    const bounds = timeRange.flat()
    const volumeParams: VolumeProfilesRequest = {
      setSize: rowSize,
      setType: 1,
      timeRange,
      startTime: Math.min(...bounds),
      endTime: Math.max(...bounds),
      digits,
      exType,
      ...chartPeriod,
      symbolId,
    }
    requests.push(guard.request(() => quotesApi.batchGetVolDistInfo(volumeParams, createSignal())))
  }
  return Promise.allSettled(requests)
}
