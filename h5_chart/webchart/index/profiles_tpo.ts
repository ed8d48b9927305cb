/** The market profile as an indicator: how long the price was where, for each group of days, weeks or months. */
import { type IndexModule, indexModules } from '../objects/kinds'
import { isMouseIn } from '../paint/hit'
import { dropMarketProfile, type MarketSettings, refusalOf, titleOf, updateRanges } from '../profiles/marketData'
import { type MarketStyle, paintMarketProfile } from '../profiles/marketPicture'
import { askForRanges } from '../profiles/marketRequests'
import { shouldRequestThisMinute } from '../profiles/minuteGate'
import { indexDataMap, objSelAssistMap, panelPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { DrawObj } from '../state/records'
import { marketProfileOf } from '../state/volumeProfiles'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { refusedLegend } from './shared/profileIndicators'

/** Why the chart shows no profile; asked in every frame without one, since a zoom may bring it back. */
function currentRefusal(obj: DrawObj): string | undefined {
  const panel = webChart_GetPanelParamByName(obj.belong)
  const bars = panelPointsMap[obj.belong ?? '']
  return panel && bars?.length ? refusalOf(obj.strandOption as MarketSettings, panel, bars) : undefined
}

export const index_profiles_tpo: IndexModule = {
  inputs: ['period', 'periodLength', 'TPOWidth', 'TPOHeightType', 'TPOHeight'],

  calc(obj) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    const bars = panelPointsMap[obj.belong ?? '']
    if (!panel || !bars?.length) return
    const settings = obj.strandOption as MarketSettings
    settings.periodLength = Number(settings.periodLength) || 1
    const refusal = currentRefusal(obj)
    const title = titleOf(settings)
    const _top_left_TextArr = refusal ? refusedLegend(title, refusal) : [{ text: title, color: '' }]
    const { lastRequestMinute } = indexDataMap[obj.name] ?? {}
    indexDataMap[obj.name] = {
      ...{ begin: 0, end: bars.length, lastRequestMinute, _top_left_TextArr },
      destroyed: dropMarketProfile,
    }
    if (!refusal) updateRanges(obj, settings, panel)
    else if (refusal === 'chart.TPOCalcFailed') dropMarketProfile(obj)
    askForRanges(obj, panel)
  },

  async calcNewData(obj) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    const newest = marketProfileOf(obj)?.tRdata[0]
    if (!panel || !newest) return
    const hasEnded = panelPointsMap[panel.name][0].t >= newest.te
    if (hasEnded) {
      // Its last minute is still missing.
      askForRanges(obj, panel)
      updateRanges(obj, obj.strandOption as MarketSettings, panel)
    }
    const isDue = hasEnded || panel.isReplay || (await shouldRequestThisMinute(obj))
    if (isDue && indexDataMap[obj.name]) askForRanges(obj, panel)
  },

  draw(ctx, panel, obj, firstIndex) {
    const bars = panelPointsMap[panel.name]
    if (!bars?.length) return
    if (!marketProfileOf(obj) && !currentRefusal(obj)) index_profiles_tpo.calc?.(obj, firstIndex, panel.width)
    const entry = marketProfileOf(obj)
    const style = obj.strandOption as MarketStyle
    objSelAssistMap[obj.name] = { list: entry && paintMarketProfile(ctx, panel, bars, entry, style) }
  },

  isMouseIn: (x, y, obj) => isMouseIn(x, y, obj),

  /** The legend keeps its title. */
  calcCurrentMouseItem() {},
}

indexModules.register([T.INDEX_PROFILES_TPO], index_profiles_tpo)
