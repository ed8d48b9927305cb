/**
 * The volume delta: the bought minus the sold volume of each bar. The cumulative volume delta (CVD) is the sum of these
 * deltas since the start of an anchor period, such as the current day.
 */
import { initYAxis } from '../axes/indicatorAxis'
import { isTickPeriod } from '../bars/barStore'
import { emptyRange, includeInRange } from '../bars/valueRange'
import { type IndexModule, indexModules } from '../objects/kinds'
import { type DeltaCandle, isLoadedDelta, paintDeltaCandles } from '../profiles/deltaPicture'
import { addTickToDelta, getDeltaBars, isCumulativeDelta, updateDelta } from '../profiles/deltaSeries'
import { largeVolume, transFormNum } from '../profiles/volumeTexts'
import { indexDataMap, panelPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { deleteProfile } from '../state/volumeProfiles'
import { getPeriodDate } from '../time/periodCodes'
import { peiodUnitType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { drawHorizontalsLine, paintIndicatorHandles, slotsBetweenHandles } from './shared/painters'
import { errorLegend } from './shared/profileIndicators'

/**
 * Whether the bars of the chart are too short for the indicator: bars of seconds can't be summed up
 * over days or longer periods.
 */
const checkDisabledPeriod = (obj: DrawObj, { period }: _PanelParam): boolean =>
  isCumulativeDelta(obj) &&
  getPeriodDate(period).type === peiodUnitType.second &&
  getPeriodDate(obj.strandOption.anchorPeriod).type >= peiodUnitType.day

const titleOf = ({ strandOption }: DrawObj) => ({ text: String(strandOption.topLeftTitle), color: '' })

const legendLabels = { o: 'Open', h: 'High', l: 'Low', c: 'Close' } as const

function deltaColour(value: number, { strandOption }: DrawObj): string {
  if (value === 0) return ''
  return value > 0 ? strandOption.bodyColorRice : strandOption.bodyColorFail
}

function paintCandles(
  ctx: CanvasRenderingContext2D,
  candles: readonly DeltaCandle[],
  obj: DrawObj,
  panel: _PanelParam,
  yAxisPanel: _PanelParam,
): void {
  const style = obj.strandOption
  const isCumulative = isCumulativeDelta(obj)
  // Without accumulation, a candle is falling if more was sold than bought.
  const isFalling = ({ bar }: DeltaCandle) => bar.c < (isCumulative ? bar.o : 0)
  const fallingColours = { body: style.bodyColorFail, wick: style.lineColorFail, border: style.borderColorFail }
  const risingColours = { body: style.bodyColorRice, wick: style.lineColorRice, border: style.borderColorRice }
  const groups = [
    { candles: candles.filter(isFalling), colours: fallingColours },
    { candles: candles.filter((candle) => !isFalling(candle)), colours: risingColours },
  ]
  const handleInterval = slotsBetweenHandles(panel)
  for (const group of groups) {
    const centres = paintDeltaCandles(ctx, group.candles, group.colours, panel, yAxisPanel)
    const handles = centres.filter(({ barIndex }) => barIndex % handleInterval === 0)
    paintIndicatorHandles(ctx, obj, handles)
  }
}

export const index_profiles_delta: IndexModule = {
  inputs: ['anchorPeriod'],

  calc(obj) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    const bars = panelPointsMap[obj.belong ?? '']
    if (!panel || !bars?.length || isTickPeriod(panel.period)) return

    const isRefused = checkDisabledPeriod(obj, panel)
    const title = titleOf(obj)
    const _top_left_TextArr = isRefused ? errorLegend(title.text, 'chart.cvdErrorMessage1') : [title]
    indexDataMap[obj.name] = { begin: 0, end: bars.length, _top_left_TextArr, destroyed: deleteProfile }
    if (isRefused) deleteProfile(obj)
    else updateDelta(obj, panel, bars)
  },

  calcNewData(obj, changeType, { point }) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    const bars = panelPointsMap[obj.belong ?? '']
    // In a replay, bars arrive complete and without ticks, so their deltas have to be requested. There are no deltas if
    // the chart's bars are too short for the indicator.
    if (!panel?.isReplay) addTickToDelta(obj, changeType, point)
    else if (getDeltaBars(obj).length > 0) updateDelta(obj, panel, bars)
    indexDataMap[obj.name].end = bars?.length
  },

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    // `firstIndex` is negative if future slots are visible.
    const newestIndex = Math.max(firstIndex, 0)
    const visibleDeltas = getDeltaBars(obj).slice(newestIndex, lastIndex + 1)
    if (visibleDeltas.length === 0) return

    const candles: DeltaCandle[] = []
    const range = emptyRange()
    for (const [i, bar] of visibleDeltas.entries()) {
      if (!isLoadedDelta(bar)) continue
      candles.push({ barIndex: newestIndex + i, bar })
      includeInRange(range, bar.h)
      includeInRange(range, bar.l)
    }
    const yAxisPanel = initYAxis(obj, panel, range.max, range.min)
    if (!yAxisPanel) return

    if (obj.strandOption.volumeDelta) {
      const nonZero = candles.filter(({ bar }) => bar.h !== 0 || bar.l !== 0 || bar.c !== 0)
      paintCandles(ctx, nonZero, obj, panel, yAxisPanel)
    }
    drawHorizontalsLine(ctx, obj, true)
  },

  /** Writes the values of a bar into the legend. Doesn't change the legend if the bar's values aren't loaded yet. */
  calcCurrentMouseItem(obj, index) {
    const bar = getDeltaBars(obj)[index]
    if (!isLoadedDelta(bar)) return
    const mayAbbreviate = bar.h > largeVolume
    const values = (['o', 'h', 'l', 'c'] as const).map((name) => {
      const value = bar[name]
      const sign = value < 0 ? '-' : ''
      const text = sign + transFormNum(Math.abs(value), mayAbbreviate)
      return { text, color: deltaColour(value, obj), typeLabel: legendLabels[name] }
    })
    indexDataMap[obj.name]._top_left_TextArr = [titleOf(obj), ...values]
  },
}

indexModules.register([T.INDEX_PROFILES_DELTA, T.INDEX_PROFILES_CVD], index_profiles_delta)
