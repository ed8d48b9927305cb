/**
 * The footprint: a bar display that shows how much was bought and sold at each price within a bar. Requests these
 * volumes from the quotes service, adds live ticks until the next response, and paints them beside narrow candles.
 */
import { isTickPeriod } from '../bars/barStore'
import { HISTORY_EVENTS, undoAndRedo, webchart_history_center } from '../history/log'
import { drawCandlesticks } from '../kline/candlesticks'
import { hitTestBars } from '../kline/risingFalling'
import { runGuarded } from '../objects/guard'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import { getFootprintMetrics } from '../profiles/footprintColumns'
import { type FootprintBar, type FootprintData, footprintData, footprintName } from '../profiles/footprintData'
import { getConsecutiveNumbers, isImbalanced } from '../profiles/footprintImbalances'
import { drawFootprints } from '../profiles/footprintPicture'
import { addTickToFootprint, createFootprintBar } from '../profiles/footprintTicks'
import { webChart_refresh_now } from '../render/frameLoop'
import { indexDataMap, panelPointsMap } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { MinuteTimer } from '../state/minuteTimer'
import type { _PanelParam, KLinePoint, NewDataDetail } from '../state/records'
import type { FootprintRequest } from '../state/volumeProfiles'
import { DecimalDiv, DecimalMul } from '../vocabulary/decimals'
import {
  type IndexNewDataType,
  indexNewDataType,
  pointState,
  webChart_KLineType,
  webChart_msgType,
} from '../vocabulary/enumerations'
import { defaultFootprint, type FootprintOptions } from '../vocabulary/footprintOptions'
import { averageRangeOfClosedBars } from './shock_atr'

const type = 'KLineTypeVolumnFoot'

/** Represents the footprint of a chart in functions and messages that otherwise get an indicator. */
interface FootprintObject {
  readonly name: string
  readonly type: typeof type
  readonly belong: string
}

const getObjBaseInfo = (panel: Pick<_PanelParam, 'name'>): FootprintObject => ({
  name: footprintName(panel),
  type,
  belong: panel.name,
})

const isSet = (value: unknown): boolean => value !== undefined && value !== null
const settingNames = Object.keys(defaultFootprint()) as (keyof FootprintOptions)[]

/**
 * Returns the footprint settings of a chart. Settings that a saved chart lacks, for example because an older release
 * has saved it, get their default values.
 */
function getOrCreateSettings(panel: _PanelParam): FootprintOptions {
  const savedOptions = panel._volume_foot_option
  const isComplete = savedOptions !== undefined && settingNames.every((name) => isSet(savedOptions[name]))
  if (isComplete) return savedOptions

  const savedEntries = Object.entries(savedOptions ?? {}).filter(([, value]) => isSet(value))
  const options = { ...defaultFootprint(), ...Object.fromEntries(savedEntries) }
  panel._volume_foot_option = options
  return options
}

/**
 * Changes the footprint settings of a chart if `options` are given, and returns all settings. Returns undefined while
 * the footprint is off.
 */
function setGetOption(panel: _PanelParam, options?: Partial<FootprintOptions>, shouldRedraw = true) {
  const mainPanel = webChart_GetMainPanelByPanel(panel) ?? panel
  if (options) {
    mainPanel._volume_foot_option = { ...defaultFootprint(), ...mainPanel._volume_foot_option, ...options }
    if (shouldRedraw) webChart_refresh_now(mainPanel)
  }
  return mainPanel._volume_foot_option
}

/** Returns the smallest step of a price. */
const pointSizeOf = ({ stock, y_axis }: _PanelParam): number =>
  DecimalDiv(1, 10 ** Number(stock?.digits ?? y_axis.precision))

/** Maximum number of rows in a bar of average height. More rows are useless, and too many for a phone. */
const maxRowsPerBar = 5000

/**
 * Converts a row height from points (smallest price steps) to a price difference. If an average bar would get too many
 * rows, returns the smallest multiple of that height that avoids it.
 */
function manualRowHeight(pointsPerRow: number, pointSize: number, bars: readonly KLinePoint[]): number {
  const rowHeight = DecimalMul(pointsPerRow, pointSize)
  const recentBars = bars.slice(0, 100)
  const averageRange = recentBars.reduce((sum, { h, l }) => sum + h - l, 0) / recentBars.length
  const rowsPerBar = averageRange / rowHeight
  const factor = Math.max(Math.ceil(rowsPerBar / maxRowsPerBar), 1)
  return DecimalMul(rowHeight, factor)
}

/**
 * Returns the row height: a fifth of the average true range of the last closed bars, or the number of points in the
 * settings. Returns undefined if there are too few bars, or if their price hasn't changed.
 */
function getTickLength(panel: _PanelParam, bars: readonly KLinePoint[], options: FootprintOptions): number | undefined {
  const pointSize = pointSizeOf(panel)
  if (options.lineType === 'Manual') return manualRowHeight(options.tick, pointSize, bars)

  const averageRange = averageRangeOfClosedBars(bars, Number(options.ATRLength))
  // A row is at least as high as the smallest price step, because there are no prices in between.
  return averageRange ? Math.max(DecimalMul(0.2, averageRange), pointSize) : undefined
}

/**
 * Returns the footprint of a chart. Creates a new one if the period, the symbol or the row height has changed, or if
 * the bars were loaded again.
 */
function getOrCreateData(panel: _PanelParam, series: readonly KLinePoint[], options: FootprintOptions): FootprintData {
  const rowSetting = options.lineType === 'Auto' ? options.ATRLength : options.tick
  const id = [panel.name, panel.period, panel.stock?.symbolId, options.lineType, rowSetting].join('-')
  const existing = footprintData(panel)
  if (existing?.id === id && existing.series === series) return existing

  existing?.minuteTimer.stop()
  const data: FootprintData = {
    id,
    series,
    points: [],
    minuteTimer: new MinuteTimer(),
    _top_left_TextArr: [{ text: 'FootPrint', color: '' }],
  }
  indexDataMap[footprintName(panel)] = data
  return data
}

/**
 * Requests the volumes of bars that the footprint doesn't have yet. Call after bars were loaded
 * or settings have changed.
 */
function calc(obj: FootprintObject): void {
  const panel = webChart_GetPanelParamByName(obj.belong)
  const series = panelPointsMap[obj.belong]
  if (!panel || !series?.length || isTickPeriod(panel.period)) return

  const settings = getOrCreateSettings(panel)
  const data = getOrCreateData(panel, series, settings)
  // `high` is the row height.
  data.high ??= getTickLength(panel, series, settings)
  if (!data.high) return

  const previousNewest = data.points[0]
  // Requests the previously newest bar again, because its last ticks may have been missed.
  if (previousNewest && previousNewest.t !== series[0].t) previousNewest.state = pointState.request
  const barsByTime = new Map(data.points.map((bar) => [bar.t, bar]))
  data.points = series.map(({ t, te }) => barsByTime.get(t) ?? { t, te, state: pointState.wait })
  data.begin = 0
  data.end = series.length
  // Requests the volumes now, and then once a minute.
  data.minuteTimer.scheduleAtMinute02(requestData, obj, panel)
}

/** Requests the volumes of bars. `first` is false when the minute timer repeats the call. */
function requestData(drawObj: FootprintObject, panelParam: _PanelParam, { first: isFirst }: { first: boolean }): void {
  const data = footprintData(panelParam)
  if (!data?.high) return
  if (data.series !== panelPointsMap[panelParam.name]) {
    // The chart's bars were removed, for example at the end of a replay.
    data.minuteTimer.stop()
    delete indexDataMap[drawObj.name]
    return
  }

  // New bars, and bars whose request was aborted.
  const isWaiting = ({ state }: FootprintBar) => state === pointState.wait
  // Bars that ticks have changed, and bars whose request failed.
  const isOutdated = ({ state }: FootprintBar) => state === pointState.request || state === pointState.error
  const bars = data.points.filter((bar) => isWaiting(bar) || (!isFirst && isOutdated(bar)))
  if (bars.length === 0) return
  for (const bar of bars) bar.state = pointState.loading

  const params: FootprintRequest['params'] = {
    high: data.high,
    startTime: bars[bars.length - 1].t,
    endTime: bars[0].te,
    timeRanges: bars.map(({ t, te }) => [t, te]),
  }
  webChart_sendMsg(webChart_msgType.CALC_FOOTPRINT, { drawObj, panelParam, params } satisfies FootprintRequest)
}

function calcNewData(obj: FootprintObject, changeType: IndexNewDataType, { point }: NewDataDetail): void {
  const { belong } = obj
  const bars = panelPointsMap[belong]
  const data = footprintData({ name: belong })
  // If the bars were replaced, `calc` creates a new footprint.
  if (!data || data.series !== bars) return

  // In a replay, bars arrive complete and without ticks, so their volumes have to be requested. If there are no points
  // yet, the chart had too few bars until now.
  if (webChart_GetPanelParamByName(belong)?.isReplay || data.points.length === 0) {
    calc(obj)
    return
  }
  const { high: rowHeight } = data
  if (changeType === indexNewDataType.ADD) {
    data.points.unshift(createFootprintBar(bars[0], point.c, rowHeight))
    data.end = data.points.length
  }
  // Bars are newest first.
  const previousClose = bars[1]?.c ?? point.c
  addTickToFootprint(data.points[0], point, previousClose, rowHeight)
}

/** Deletes the footprint of a chart. Called with every paint while the user has chosen another bar display. */
function deleteFootprint(panel: _PanelParam): void {
  footprintData(panel)?.minuteTimer.stop()
  delete indexDataMap[footprintName(panel)]
  delete panel._volume_foot_option
}

const renderer: KLineRenderer = {
  draw(ctx, panel, bars, obj) {
    if (bars.length === 0) return
    // A template or another device may have switched to the footprint without computing it.
    if (!footprintData(panel)) calc(getObjBaseInfo(panel))

    const options = getOrCreateSettings(panel)
    const { candleWidth } = getFootprintMetrics(panel, options.type)
    drawCandlesticks(ctx, panel, bars, obj, candleWidth)
    const data = footprintData(panel)
    if (data) runGuarded(data, () => drawFootprints(ctx, panel, bars, data, options))
  },
  isMouseIn: hitTestBars,
  calculator(panel) {
    if (isTickPeriod(panel.period)) return undefined
    const obj = getObjBaseInfo(panel)
    return {
      name: obj.name,
      calc: () => calc(obj),
      calcNewData: (changeType, detail) => calcNewData(obj, changeType, detail),
    }
  },
  destroyed: deleteFootprint,
}
kLineRenderers.register([webChart_KLineType.VOLUMEFOOT], renderer)

export const webchart_kLine_volumnFoot = {
  ...renderer,
  name: 'volumnFoot',
  type,
  getName: footprintName,
  getObjBaseInfo,
  defaultOption: defaultFootprint,
  setGetOption,
  calc,
  calcNewData,
  isImbalanced,
  getConsecutiveNumbers,
}

webchart_history_center.methods[HISTORY_EVENTS.CHANGE_FOOT_PRINT] = undoAndRedo(({ mainPanel, changes }, side) => {
  setGetOption(mainPanel, changes.diff[side])
  if (changes.changeRequestOption) calc(getObjBaseInfo(mainPanel))
})
