/**
 * The market profile (TPO, time price opportunity): shows for how long each price was traded, in ranges of one or
 * more days, weeks or months.
 */
import { type IndexModule, indexModules } from '../objects/kinds'
import { isMouseIn } from '../paint/hit'
import { deleteMarketProfile, errorKeyOf, type MarketSettings, titleOf, updateRanges } from '../profiles/marketData'
import { paintMarketProfile } from '../profiles/marketPicture'
import { requestRanges } from '../profiles/marketRequests'
import { shouldRequestThisMinute } from '../profiles/minuteGate'
import { indexDataMap, objSelAssistMap, panelPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { DrawObj } from '../state/records'
import { marketProfileOf } from '../state/volumeProfiles'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { errorLegend } from './shared/profileIndicators'

/**
 * Returns the key of the text that says why the chart can't show the profile, or undefined if it can. While there is no
 * profile, this is checked in every frame, because zooming may make it possible.
 */
function currentErrorKey(obj: DrawObj): string | undefined {
  const panel = webChart_GetPanelParamByName(obj.belong)
  const bars = panelPointsMap[obj.belong ?? '']
  return panel && bars?.length ? errorKeyOf(obj.strandOption as MarketSettings, panel, bars) : undefined
}

export const index_profiles_tpo: IndexModule = {
  inputs: ['period', 'periodLength', 'TPOWidth', 'TPOHeightType', 'TPOHeight'],

  calc(obj) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    const bars = panelPointsMap[obj.belong ?? '']
    if (!panel || !bars?.length) return

    const settings = obj.strandOption as MarketSettings
    settings.periodLength = Number(settings.periodLength) || 1
    const errorKey = currentErrorKey(obj)
    const title = titleOf(settings)
    indexDataMap[obj.name] = {
      begin: 0,
      end: bars.length,
      lastRequestMinute: indexDataMap[obj.name]?.lastRequestMinute,
      _top_left_TextArr: errorKey ? errorLegend(title, errorKey) : [{ text: title, color: '' }],
      destroyed: deleteMarketProfile,
    }

    const hasTooManyCells = errorKey === 'chart.TPOCalcFailed'
    if (hasTooManyCells) deleteMarketProfile(obj)
    // With the other error, the chart's bars are too long for the ranges. An existing profile then keeps its ranges.
    else if (!errorKey) updateRanges(obj, settings, panel)
    // Does nothing without a profile.
    requestRanges(obj, panel)
  },

  async calcNewData(obj) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    const newestRange = marketProfileOf(obj)?.tRdata[0]
    if (!panel || !newestRange) return
    const hasEnded = panelPointsMap[panel.name][0].t >= newestRange.te
    if (hasEnded) {
      // Requests the ended range once more, because its last minute is still missing.
      requestRanges(obj, panel)
      // Adds the new range, which is requested below.
      updateRanges(obj, obj.strandOption as MarketSettings, panel)
    }
    const shouldRequest = hasEnded || panel.isReplay || (await shouldRequestThisMinute(obj))
    // The indicator may have been deleted while `shouldRequestThisMinute` was waiting.
    if (shouldRequest && indexDataMap[obj.name]) requestRanges(obj, panel)
  },

  draw(ctx, panel, obj, firstIndex) {
    if (!panelPointsMap[panel.name]?.length) return
    if (!marketProfileOf(obj) && !currentErrorKey(obj)) index_profiles_tpo.calc?.(obj, firstIndex, panel.width)
    // `calc` has created the profile, if possible.
    const hitShapes = marketProfileOf(obj) && paintMarketProfile(ctx, panel, obj)
    objSelAssistMap[obj.name] = { list: hitShapes }
  },

  isMouseIn: (x, y, obj) => isMouseIn(x, y, obj),

  /** Does nothing, because the legend doesn't depend on the crosshair. */
  calcCurrentMouseItem() {},
}

indexModules.register([T.INDEX_PROFILES_TPO], index_profiles_tpo)
