/**
 * The visible range volume profile (VRVP): a histogram of the visible bars. It is requested when the chart has stopped
 * moving, and then once a minute while ticks change it.
 */
import { barsOfPanel } from '../bars/barStore'
import { isIndexNeedDraw } from '../objects/indicatorResults'
import { type IndexModule, indexModules } from '../objects/kinds'
import { isMouseIn } from '../paint/hit'
import { findHighAndLow } from '../profiles/barSpans'
import { addTickToRows } from '../profiles/liveRows'
import { indexDataMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { MinuteTimer } from '../state/minuteTimer'
import type { _PanelParam, DrawObj, IndexData } from '../state/records'
import { deleteProfile, type RangeRequest, rangeProfileOf, volumnDistributionData } from '../state/volumeProfiles'
import { webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { currentObjectOf, rowLayoutOf, writeLegend } from './shared/profileIndicators'
import { paintRangeProfile } from './shared/rangeProfiles'

/**
 * Time in ms for which the same bars must be visible before their volumes are requested. The end of a scroll
 * requests them immediately.
 */
const requestDelay = 350

/** Bars are newest first, so `firstIdx` is the newest visible bar, and `lastIdx` the oldest one. */
function getVisibleTimeRange(panel: _PanelParam) {
  const bars = barsOfPanel(panel)
  const firstIdx = Math.max(panel.first_element_idx, 0)
  const lastIdx = Math.min(panel.last_element_idx, bars.length - 1)
  return { firstIdx, lastIdx, startTime: bars[lastIdx]?.t, endTime: bars[firstIdx]?.te }
}

function rangeWithExtremes(panel: _PanelParam) {
  const range = getVisibleTimeRange(panel)
  const { high, low } = findHighAndLow(barsOfPanel(panel), range.firstIdx, range.lastIdx)
  // The range starts with its oldest bar, which has the highest index.
  return { ...range, startXIdx: range.lastIdx, endXIdx: range.firstIdx, high, low }
}

/**
 * Identifies the visible range and the row settings. While the newest bar is visible, new bars don't change the key.
 */
function profileKey(obj: DrawObj, panel: _PanelParam): string {
  const { setType, setSize } = rowLayoutOf(obj)
  const { firstIdx, lastIdx, startTime, endTime } = getVisibleTimeRange(panel)
  // Index 0 is the newest bar.
  const rangeKey = firstIdx > 0 ? [startTime, endTime] : ['newest', lastIdx]
  return [setType, setSize, ...rangeKey].join()
}

/** Starts a new profile if the visible bars or the row settings have changed. */
function updateProfile(obj: DrawObj, panel: _PanelParam): void {
  const { firstIdx, lastIdx } = getVisibleTimeRange(panel)
  // After the bars were replaced, the view may lie beyond the oldest one until the next paint.
  if (firstIdx > lastIdx || !isIndexNeedDraw(obj, panel)) {
    deleteProfile(obj)
    return
  }
  const key = profileKey(obj, panel)
  if (rangeProfileOf(obj)?.key === key) return

  deleteProfile(obj)
  const minuteTimer = new MinuteTimer()
  volumnDistributionData[obj.name] = { ...rangeWithExtremes(panel), key, minuteTimer, isNeedRequest: true }
  // `scheduleAtMinute02` requests the rows now, and then once a minute.
  minuteTimer.scheduleAtMinute02(requestRows, obj, panel)
}

/** Requests the rows if the profile is marked for a request. A complete response clears this mark. */
function requestRows(obj: DrawObj, panelParam: _PanelParam): void {
  // Undo may have replaced `obj`.
  const drawObj = currentObjectOf(obj)
  const profile = rangeProfileOf(drawObj)
  if (!profile?.isNeedRequest) return
  if (!isIndexNeedDraw(drawObj, panelParam)) {
    deleteProfile(drawObj)
    return
  }
  // After the chart was moved, the profile keeps its range until `scheduleUpdate` replaces it.
  const isChartMoved = profile.key !== profileKey(drawObj, panelParam)
  // Otherwise, the range also includes the bars that have opened since the last request.
  if (!isChartMoved) Object.assign(profile, rangeWithExtremes(panelParam))
  const params = {
    ...rowLayoutOf(drawObj),
    name: 'vrvp',
    startTime: Math.trunc(Number(profile.startTime) / 1000),
    endTime: Math.trunc(Number(profile.endTime) / 1000),
  }
  webChart_sendMsg(webChart_msgType.CALC_DRAWOBJ_ITEM, { drawObj, panelParam, params } satisfies RangeRequest)
}

/**
 * Updates the profile after the same bars have been visible for a moment. A repaint of the same bars, for example after
 * a tick, doesn't restart the delay.
 */
function scheduleUpdate(obj: DrawObj, panel: _PanelParam, data: IndexData, key: string): void {
  if (data.scheduledKey === key) return
  data.scheduledKey = key
  clearTimeout(data.timer)
  data.timer = setTimeout(() => {
    if (indexDataMap[obj.name] === data) updateProfile(currentObjectOf(obj), panel)
  }, requestDelay)
}

export const index_profiles_vrvp: IndexModule = {
  calc(obj) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!panel) return
    // `end` stays 0, so that the results never seem complete, and each check calls `calc` again.
    indexDataMap[obj.name] ??= {
      begin: 0,
      end: 0,
      _top_left_TextArr: [{ text: 'VRVP', color: '' }],
      destroyed({ name }) {
        clearTimeout(indexDataMap[name]?.timer)
        deleteProfile({ name })
      },
    }
    updateProfile(obj, panel)
  },

  calcNewData(obj, _changeType, { point }) {
    const profile = rangeProfileOf(obj)
    const panel = webChart_GetPanelParamByName(obj.belong)
    // Ticks only belong to the profile if its range ends with the newest bar.
    if (!panel || !profile?.price || profile.firstIdx !== 0) return
    addTickToRows(profile, profile.step ?? 0, point)
    // `scheduleAtMinute02` requests the rows now, and then once a minute. In a replay, the next bar may follow within a
    // second.
    if (panel.isReplay) profile.minuteTimer?.scheduleAtMinute02(requestRows, obj, panel)
  },

  draw(ctx, panel, obj) {
    const data = indexDataMap[obj.name]
    if (!data) return
    // The first profile is requested at once, later ones when the chart has stopped moving.
    if (!rangeProfileOf(obj)) updateProfile(obj, panel)
    scheduleUpdate(obj, panel, data, profileKey(obj, panel))

    const growsFrom = obj.strandOption.direction === 'left' ? 'left' : 'right'
    paintRangeProfile(ctx, panel, obj, { right: 'axis', growsFrom })
  },

  isMouseIn: (x, y, obj) => isMouseIn(x, y, obj),

  calcCurrentMouseItem(obj, _index, _slot, price) {
    writeLegend(obj, `VRVP (${rowLayoutOf(obj).setSize})`, price)
  },
}

indexModules.register([T.INDEX_PROFILES_VRVP], index_profiles_vrvp)
