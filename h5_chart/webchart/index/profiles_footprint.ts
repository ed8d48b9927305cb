/**
 * The footprint: a way to show the bars that computes like an indicator. It asks the services what was bought and sold at
 * each price of every bar, counts live ticks until the next answer, and paints both beside narrow candles.
 */
import { isTickPeriod } from '../bars/barStore'
import { bothWays, HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { drawCandlesticks } from '../kline/candlesticks'
import { isMouseOnHighLow } from '../kline/risingFalling'
import { guarded } from '../objects/guard'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import { footprintPlaces } from '../profiles/footprintColumns'
import { type FootprintData, footprintData, footprintName } from '../profiles/footprintData'
import { getConsecutiveNumbers, isImbalanced } from '../profiles/footprintImbalances'
import { drawFootprints } from '../profiles/footprintPicture'
import { foldIntoFootprint, openedFootprint } from '../profiles/footprintTicks'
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
import { calculateATR } from './shock_atr'

const type = 'KLineTypeVolumnFoot'

/** Stands for the footprint of a chart where others pass an indicator. */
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

const isGiven = (value: unknown): boolean => value !== undefined && value !== null
const settingNames = Object.keys(defaultFootprint()) as (keyof FootprintOptions)[]

/** The settings to work with. Saved ones may be older than some of today's, or have lost them: these get their usual values. */
function settingsOf(panel: _PanelParam): FootprintOptions {
  const { _volume_foot_option: saved } = panel
  if (saved && settingNames.every((name) => isGiven(saved[name]))) return saved
  const given = Object.entries(saved ?? {}).filter(([, value]) => isGiven(value))
  panel._volume_foot_option = { ...defaultFootprint(), ...Object.fromEntries(given) }
  return panel._volume_foot_option
}

/** A chart's settings, after `options` have gone into them; nothing while the footprint is off. */
function setGetOption(
  panel: _PanelParam,
  options?: Partial<FootprintOptions>,
  refresh = true,
): FootprintOptions | undefined {
  const mainPanel = webChart_GetMainPanelByPanel(panel) ?? panel
  if (options) {
    mainPanel._volume_foot_option = { ...defaultFootprint(), ...mainPanel._volume_foot_option, ...options }
    if (refresh) webChart_refresh_now(mainPanel)
  }
  return mainPanel._volume_foot_option
}

const pointOf = ({ stock, y_axis }: _PanelParam): number =>
  DecimalDiv(1, 10 ** Number(stock?.digits ?? y_axis.precision))

/** A bar with more rows has no use for them, and a phone no room. */
const mostRows = 5000

/** So many points; where that would make too many rows, the least multiple of them that doesn't. */
function chosenHeight(points: number, point: number, bars: readonly KLinePoint[]): number {
  const height = DecimalMul(points, point)
  const recent = bars.slice(0, 100)
  const usualRange = recent.reduce((sum, { h, l }) => sum + h - l, 0) / recent.length
  return DecimalMul(height, Math.max(Math.ceil(usualRange / height / mostRows), 1))
}

/** The height of a row: a fifth of what the last closed bars moved, or so many points. Nothing with too few bars. */
function getTickLength(panel: _PanelParam, bars: readonly KLinePoint[], options: FootprintOptions): number | undefined {
  const point = pointOf(panel)
  if (options.lineType === 'Manual') return chosenHeight(options.tick, point, bars)
  const length = Number(options.ATRLength)
  const range = calculateATR(bars.slice(0, length + 2), length).ExtATRBuffer.at(-2)
  // Between two prices nothing can be traded.
  return range ? Math.max(DecimalMul(0.2, range), point) : undefined
}

/** The footprint of the chart as it is now: a new one for another period, symbol or row height, and for bars that were loaded anew. */
function currentData(panel: _PanelParam, series: readonly KLinePoint[], options: FootprintOptions): FootprintData {
  const length = options.lineType === 'Auto' ? options.ATRLength : options.tick
  const id = [panel.name, panel.period, panel.stock?.symbolId, options.lineType, length].join('-')
  const held = footprintData(panel)
  if (held?.id === id && held.series === series) return held
  held?.minuteTimer.stop()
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

/** After bars have come or settings have changed: asks for the bars that the footprint doesn't know yet. */
function calc(obj: FootprintObject): void {
  const panel = webChart_GetPanelParamByName(obj.belong)
  const series = panelPointsMap[obj.belong]
  if (!panel || !series?.length || isTickPeriod(panel.period)) return
  const settings = settingsOf(panel)
  const data = currentData(panel, series, settings)
  data.high ??= getTickLength(panel, series, settings)
  if (!data.high) return
  const [newest] = data.points
  // It went on after its last tick here.
  if (newest && newest.t !== series[0].t) newest.state = pointState.request
  const held = new Map(data.points.map((bar) => [bar.t, bar]))
  data.points = series.map(({ t, te }) => held.get(t) ?? { t, te, state: pointState.wait })
  Object.assign(data, { begin: 0, end: series.length })
  data.minuteTimer.scheduleAtMinute02(requestData, obj, panel)
}

/** At once, the bars that nobody has asked for; every minute, also those that ticks have changed and those that failed. */
function requestData(drawObj: FootprintObject, panelParam: _PanelParam, { first }: { first: boolean }): void {
  const data = footprintData(panelParam)
  if (!data?.high) return
  if (data.series !== panelPointsMap[panelParam.name]) {
    // The chart was emptied and left, as at the end of a replay.
    data.minuteTimer.stop()
    delete indexDataMap[drawObj.name]
    return
  }
  const settled: readonly number[] = [pointState.loading, pointState.finish]
  const due = data.points.filter(({ state }) => (first ? state === pointState.wait : !settled.includes(state)))
  if (due.length === 0) return
  for (const bar of due) bar.state = pointState.loading
  const request: FootprintRequest = {
    drawObj,
    panelParam,
    params: {
      high: data.high,
      startTime: due[due.length - 1].t,
      endTime: due[0].te,
      timeRanges: due.map(({ t, te }) => [t, te]),
    },
  }
  webChart_sendMsg(webChart_msgType.CALC_FOOTPRINT, request)
}

function calcNewData(obj: FootprintObject, kind: IndexNewDataType, { point }: NewDataDetail): void {
  const { belong } = obj
  const bars = panelPointsMap[belong]
  const data = footprintData({ name: belong })
  if (!data || data.series !== bars) return
  // In a replay a bar comes whole, without the ticks that it is made of. Elsewhere there may be enough bars only now.
  if (webChart_GetPanelParamByName(belong)?.isReplay || data.points.length === 0) {
    calc(obj)
    return
  }
  if (kind === indexNewDataType.ADD) {
    data.points.unshift(openedFootprint(bars[0], point.c, data.high))
    data.end = data.points.length
  }
  foldIntoFootprint(data.points[0], point, bars[1]?.c ?? point.c, data.high)
}

/** Called with every paint of another display. */
function destroyed(panel: _PanelParam): void {
  footprintData(panel)?.minuteTimer.stop()
  delete indexDataMap[footprintName(panel)]
  delete panel._volume_foot_option
}

const renderer: KLineRenderer = {
  draw(ctx, panel, bars, obj) {
    if (bars.length === 0) return
    // A template, or another device, may have chosen the footprint without having it computed.
    if (!footprintData(panel)) calc(getObjBaseInfo(panel))
    const options = settingsOf(panel)
    drawCandlesticks(ctx, panel, bars, obj, footprintPlaces(panel, options.type).candleWidth)
    const data = footprintData(panel)
    if (data) guarded(data, () => drawFootprints(ctx, panel, bars, data, options))
  },
  isMouseIn: isMouseOnHighLow,
  results(panel) {
    if (isTickPeriod(panel.period)) return undefined
    const obj = getObjBaseInfo(panel)
    return {
      name: obj.name,
      calc: () => calc(obj),
      calcNewData: (kind, detail) => calcNewData(obj, kind, detail),
    }
  },
  destroyed,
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

webchart_history_center.methods[HISTORY_EVENTS.CHANGE_FOOT_PRINT] = bothWays(({ mainPanel, changes }, side) => {
  setGetOption(mainPanel, changes.diff[side])
  if (changes.changeRequestOption) calc(getObjBaseInfo(mainPanel))
})
