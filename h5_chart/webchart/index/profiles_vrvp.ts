/** The volume profile of the visible bars. It asks the services once the chart has come to rest, and then once a minute. */
import { barsOfPanel } from '../bars/barStore'
import { isIndexNeedDraw } from '../objects/indicatorResults'
import { type IndexModule, indexModules } from '../objects/kinds'
import { isMouseIn } from '../paint/hit'
import { extremesOf } from '../profiles/barSpans'
import { foldTick } from '../profiles/liveRows'
import { indexDataMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { MinuteTimer } from '../state/minuteTimer'
import type { _PanelParam, DrawObj, IndexData } from '../state/records'
import { dropProfile, type RangeRequest, rangeProfileOf, volumnDistributionData } from '../state/volumeProfiles'
import { webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recordOf, rowLayoutOf, writeLegend } from './shared/profileIndicators'
import { paintRangeProfile } from './shared/rangeProfiles'

/** ms for which the visible bars must stay the same. */
const restTime = 350

function getVisibleTimeRange(panel: _PanelParam) {
  const bars = barsOfPanel(panel)
  const firstIdx = Math.max(panel.first_element_idx, 0)
  const lastIdx = Math.min(panel.last_element_idx, bars.length - 1)
  return { firstIdx, lastIdx, startTime: bars[lastIdx]?.t, endTime: bars[firstIdx]?.te }
}

function rangeOf(panel: _PanelParam) {
  const range = getVisibleTimeRange(panel)
  const { firstIdx: endXIdx, lastIdx: startXIdx } = range
  return { ...range, startXIdx, endXIdx, ...extremesOf(barsOfPanel(panel), endXIdx, startXIdx) }
}

/** What the rows depend on. New bars change it only for who looks at others: the range of the newest ones goes along with them. */
function keyOf(obj: DrawObj, panel: _PanelParam): string {
  const { setType, setSize } = rowLayoutOf(obj)
  const { firstIdx, lastIdx, startTime, endTime } = getVisibleTimeRange(panel)
  return [setType, setSize, ...(firstIdx > 0 ? [startTime, endTime] : ['newest', lastIdx])].join()
}

/** Starts anew when other bars are visible, or other rows are wanted. */
function checkRange(obj: DrawObj, panel: _PanelParam): void {
  const { firstIdx, lastIdx } = getVisibleTimeRange(panel)
  // Before the first paint of other bars, the view may lie beyond the oldest one.
  if (firstIdx > lastIdx || !isIndexNeedDraw(obj, panel)) {
    dropProfile(obj)
    return
  }
  const key = keyOf(obj, panel)
  if (rangeProfileOf(obj)?.key === key) return
  dropProfile(obj)
  const minuteTimer = new MinuteTimer()
  volumnDistributionData[obj.name] = { ...rangeOf(panel), key, minuteTimer, isNeedRequest: true }
  minuteTimer.scheduleAtMinute02(request, obj, panel)
}

function request(obj: DrawObj, panelParam: _PanelParam): void {
  const drawObj = recordOf(obj)
  const entry = rangeProfileOf(obj)
  if (!entry?.isNeedRequest) return
  if (!isIndexNeedDraw(drawObj, panelParam)) {
    dropProfile(drawObj)
    return
  }
  // Bars have opened since the last request.
  if (entry.key === keyOf(drawObj, panelParam)) Object.assign(entry, rangeOf(panelParam))
  const params = {
    ...rowLayoutOf(drawObj),
    name: 'vrvp',
    startTime: Math.trunc(Number(entry.startTime) / 1000),
    endTime: Math.trunc(Number(entry.endTime) / 1000),
  }
  webChart_sendMsg(webChart_msgType.CALC_DRAWOBJ_ITEM, { drawObj, panelParam, params } satisfies RangeRequest)
}

/** Ticks repaint the chart, too: only a paint of other bars puts the check off. */
function checkAtRest(obj: DrawObj, panel: _PanelParam, data: IndexData, key: string): void {
  if (data.paintedKey === key) return
  data.paintedKey = key
  clearTimeout(data.timer)
  data.timer = setTimeout(() => {
    if (indexDataMap[obj.name] === data) checkRange(recordOf(obj), panel)
  }, restTime)
}

export const index_profiles_vrvp: IndexModule = {
  calc(obj) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!panel) return
    // Without a window of bars the framework calls again whenever it might be needed.
    indexDataMap[obj.name] ??= {
      begin: 0,
      end: 0,
      _top_left_TextArr: [{ text: 'VRVP', color: '' }],
      destroyed({ name }) {
        clearTimeout(indexDataMap[name]?.timer)
        dropProfile({ name })
      },
    }
    checkRange(obj, panel)
  },

  calcNewData(obj, _kind, { point }) {
    const entry = rangeProfileOf(obj)
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!panel || !entry?.price || entry.firstIdx !== 0) return
    foldTick(entry, entry.step ?? 0, point)
    // There a bar comes whole, and the next one may follow within the second.
    if (panel.isReplay) entry.minuteTimer?.scheduleAtMinute02(request, obj, panel)
  },

  draw(ctx, panel, obj) {
    const data = indexDataMap[obj.name]
    if (!data) return
    if (!rangeProfileOf(obj)) checkRange(obj, panel)
    checkAtRest(obj, panel, data, keyOf(obj, panel))
    const entry = rangeProfileOf(obj)
    const growsFrom = obj.strandOption.direction === 'left' ? 'left' : 'right'
    if (entry) paintRangeProfile(ctx, panel, obj, entry, { right: 'axis', growsFrom })
  },

  isMouseIn: (x, y, obj) => isMouseIn(x, y, obj),

  calcCurrentMouseItem(obj, _index, _slot, price) {
    writeLegend(obj, `VRVP (${rowLayoutOf(obj).setSize})`, price)
  },
}

indexModules.register([T.INDEX_PROFILES_VRVP], index_profiles_vrvp)
