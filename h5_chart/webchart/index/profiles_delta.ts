/**
 * The volume delta: what was bought less what was sold within each bar. The cumulative one sums it up, anew from each
 * minute, hour, day, week or month on.
 */
import { initYAxis } from '../axes/indicatorAxis'
import { isTickPeriod } from '../bars/barStore'
import { emptyRange, widenRange } from '../bars/valueRange'
import { type IndexModule, indexModules } from '../objects/kinds'
import { _draw_single_inflection_point } from '../paint/primitives'
import { type DeltaCandle, isAnswered, paintDeltaCandles } from '../profiles/deltaPicture'
import { deltaSeriesOf, foldIntoDelta, isCumulative, updateDelta } from '../profiles/deltaSeries'
import { largeVolume, transFormNum } from '../profiles/volumeTexts'
import { indexDataMap, panelPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { dropProfile } from '../state/volumeProfiles'
import { getPeriodDate } from '../time/periodCodes'
import { peiodUnitType, webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { drawHorizontalsLine, handleStep } from './shared/painters'
import { refusedLegend } from './shared/profileIndicators'

/** Seconds aren't summed up over days. */
const checkDisabledPeriod = (obj: DrawObj, { period }: _PanelParam): boolean =>
  isCumulative(obj) &&
  getPeriodDate(period).type === peiodUnitType.second &&
  getPeriodDate(obj.strandOption.anchorPeriod).type >= peiodUnitType.day

const titleOf = ({ strandOption }: DrawObj) => ({ text: String(strandOption.topLeftTitle), color: '' })

const figures = [
  ['o', 'Open'],
  ['h', 'High'],
  ['l', 'Low'],
  ['c', 'Close'],
] as const

function colourOf(value: number, { strandOption }: DrawObj): string {
  if (value === 0) return ''
  return value > 0 ? strandOption.bodyColorRice : strandOption.bodyColorFail
}

function paintCandles(
  ctx: CanvasRenderingContext2D,
  candles: readonly DeltaCandle[],
  obj: DrawObj,
  panel: _PanelParam,
  scalePanel: _PanelParam,
): void {
  const { strandOption: look, status } = obj
  const isFalling = ({ bar }: DeltaCandle) => bar.c < (isCumulative(obj) ? bar.o : 0)
  const falling = { body: look.bodyColorFail, wick: look.lineColorFail, border: look.borderColorFail }
  const rising = { body: look.bodyColorRice, wick: look.lineColorRice, border: look.borderColorRice }
  const step = handleStep(panel)
  for (const [colours, group] of [
    [falling, candles.filter(isFalling)],
    [rising, candles.filter((candle) => !isFalling(candle))],
  ] as const) {
    const middles = paintDeltaCandles(ctx, group, colours, panel, scalePanel)
    if (status !== webChart_DrawObjStatus.be_selected) continue
    for (const [i, { x, y }] of middles.entries()) {
      if (group[i].index % step === 0) _draw_single_inflection_point(ctx, obj, x, y)
    }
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
    const _top_left_TextArr = isRefused ? refusedLegend(title.text, 'chart.cvdErrorMessage1') : [title]
    indexDataMap[obj.name] = { begin: 0, end: bars.length, _top_left_TextArr, destroyed: dropProfile }
    if (isRefused) dropProfile(obj)
    else updateDelta(obj, panel, bars)
  },

  calcNewData(obj, kind, { point }) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    const bars = panelPointsMap[obj.belong ?? '']
    // There a bar comes whole, without the ticks that it is made of.
    if (panel?.isReplay && deltaSeriesOf(obj).length > 0) updateDelta(obj, panel, bars)
    else foldIntoDelta(obj, kind, point)
    indexDataMap[obj.name].end = bars?.length
  },

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    const from = Math.max(firstIndex, 0)
    const visible = deltaSeriesOf(obj).slice(from, lastIndex + 1)
    if (visible.length === 0) return
    const candles = visible.flatMap((bar, i) => (isAnswered(bar) ? { index: from + i, bar } : []))
    const range = emptyRange()
    for (const { bar } of candles) {
      widenRange(range, bar.h)
      widenRange(range, bar.l)
    }
    const scalePanel = initYAxis(obj, panel, range.max, range.min)
    if (!scalePanel) return
    if (obj.strandOption.volumeDelta) {
      const moved = candles.filter(({ bar }) => bar.h !== 0 || bar.l !== 0 || bar.c !== 0)
      paintCandles(ctx, moved, obj, panel, scalePanel)
    }
    drawHorizontalsLine(ctx, obj, true)
  },

  /** A bar that still waits for its answer leaves the legend as it is. */
  calcCurrentMouseItem(obj, index) {
    const bar = deltaSeriesOf(obj)[index]
    if (!isAnswered(bar)) return
    const isLarge = bar.h > largeVolume
    const values = figures.map(([name, typeLabel]) => {
      const value = bar[name]
      const text = (value < 0 ? '-' : '') + transFormNum(Math.abs(value), isLarge)
      return { text, color: colourOf(value, obj), typeLabel }
    })
    indexDataMap[obj.name]._top_left_TextArr = [titleOf(obj), ...values]
  },
}

indexModules.register([T.INDEX_PROFILES_DELTA, T.INDEX_PROFILES_CVD], index_profiles_delta)
