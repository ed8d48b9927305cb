/**
 * The session volume profiles: a histogram for the same hours of every day, in rows as the trader chooses them, or in fine
 * ones that follow the chart's usual range. The services are asked for what is due, once a minute.
 */
import { barsOfPanel } from '../bars/barStore'
import { isIndexNeedDraw } from '../objects/indicatorResults'
import { type IndexModule, indexModules } from '../objects/kinds'
import { isMouseIn } from '../paint/hit'
import { foldTick } from '../profiles/liveRows'
import { keepRows, openRow } from '../profiles/rangeItems'
import { type SessionHours, sessionAt, sessionsOf } from '../profiles/session'
import { indexDataMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { dropProfile, type RowLayout, rangeListOf } from '../state/volumeProfiles'
import { parseTimeString } from '../time/periodCodes'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recordOf, rowLayoutOf } from './shared/profileIndicators'
import { listFor, paintRangeList, requestDue, writeListLegend, writeRefusal } from './shared/rangeLists'
import { calculateATR } from './shock_atr'

interface Kind {
  readonly title: string
  /** The units of the bars that it works on. */
  readonly units: readonly string[]
  /** The height of a row in points, where the chart gives it. It stays until the settings change. */
  readonly rowPoints?: (panel: _PanelParam) => number
  layout(obj: DrawObj): RowLayout
}

const rangeBars = 14

/** A hundredth of the usual range of a bar. */
function finePoints(panel: _PanelParam): number {
  const bars = barsOfPanel(panel).slice(0, rangeBars + 2)
  const range = calculateATR(bars, rangeBars).ExtATRBuffer.at(-2) ?? 0
  return Math.max(Math.round(range * 0.01 * 10 ** panel.y_axis.precision), 1)
}

const hoursOf = ({ strandOption }: DrawObj) => strandOption as SessionHours

function sessionProfile({ title, units, rowPoints, layout }: Kind): IndexModule {
  const isAllowed = ({ period }: _PanelParam) => units.includes(parseTimeString(period, true)[0]?.toUpperCase() ?? '')

  function keyOf(obj: DrawObj, panel: _PanelParam): string {
    const { utc, startTime, endTime } = hoursOf(obj)
    const { setType, setSize } = rowLayoutOf(obj)
    return [panel.period, utc, startTime, endTime, setType, setSize].join('-')
  }

  function refresh(obj: DrawObj, panel: _PanelParam): void {
    const drawObj = recordOf(obj)
    if (isIndexNeedDraw(drawObj, panel)) requestDue(drawObj, panel, layout(drawObj))
  }

  function showTitle(obj: DrawObj, panel: _PanelParam, time?: number, price?: number): void {
    if (isAllowed(panel)) writeListLegend(obj, title, time, price)
    else writeRefusal(obj, title)
  }

  function calc(obj: DrawObj, panel: _PanelParam): void {
    showTitle(obj, panel)
    if (!isAllowed(panel) || !isIndexNeedDraw(obj, panel)) {
      dropProfile(obj)
      return
    }
    const entry = listFor(obj, keyOf(obj, panel), () => ({ lastRowCount: rowPoints?.(panel) }))
    entry.timeDataList = keepRows(entry.timeDataList, sessionsOf(barsOfPanel(panel), hoursOf(obj), Date.now()))
    entry.minuteTimer?.scheduleAtMinute02(refresh, obj, panel)
  }

  return {
    calc(obj) {
      const panel = webChart_GetPanelParamByName(obj.belong)
      if (!panel) return
      indexDataMap[obj.name] ??= { begin: 0, destroyed: dropProfile }
      indexDataMap[obj.name].end = barsOfPanel(panel).length
      calc(obj, panel)
    },

    calcNewData(obj, _kind, { point }) {
      const entry = rangeListOf(obj)
      const panel = webChart_GetPanelParamByName(obj.belong)
      if (!entry || !panel) return
      const [bar] = barsOfPanel(panel)
      const session = sessionAt(bar.t, hoursOf(obj))
      if (!session) return
      const { timeDataList: sessions, minuteTimer } = entry
      const [t, end] = session
      const te = Math.min(end, bar.te)
      const newest = sessions[0]
      if (newest?.t === t) {
        // Without rows it may have been answered before anything was traded in it.
        Object.assign(newest, { te, isNeedRequest: true })
        foldTick(newest, newest.priceOffset ?? 0, point)
      } else if (!newest || newest.t < t) {
        const opened = { t, te, isNeedRequest: true }
        const before = sessions.find(({ price }) => price?.length)
        if (before) openRow(opened, before, point)
        sessions.unshift(opened)
      }
      // There a bar comes whole, and the next one may follow within the second.
      if (panel.isReplay) minuteTimer?.scheduleAtMinute02(refresh, obj, panel)
    },

    draw(ctx, panel, obj, firstIndex, lastIndex) {
      if (isAllowed(panel) && rangeListOf(obj)?.key !== keyOf(obj, panel)) calc(obj, panel)
      paintRangeList(ctx, panel, obj, firstIndex, lastIndex, {
        top: ({ high = 0 }) => high,
        emptyRows: 'labels',
        fewestRows: 1,
        linesStay: true,
      })
    },

    isMouseIn: (x, y, obj) => isMouseIn(x, y, obj),

    calcCurrentMouseItem(obj, index, _slot, price) {
      const panel = webChart_GetPanelParamByName(obj.belong)
      if (panel) showTitle(obj, panel, barsOfPanel(panel)[index]?.t, price)
    },
  }
}

export const index_profiles_svp = sessionProfile({
  title: 'SVP',
  units: ['S', 'M', 'H'],
  layout: (obj) => ({ ...rowLayoutOf(obj), name: 'pvp' }),
})

export const index_profiles_svp_hd = sessionProfile({
  title: 'SVP HD',
  units: ['M', 'H'],
  rowPoints: finePoints,
  layout: (obj) => ({ setType: 1, setSize: rangeListOf(obj)?.lastRowCount ?? 1, name: 'pvp hd' }),
})

indexModules.register([T.INDEX_PROFILES_SVP], index_profiles_svp)
indexModules.register([T.INDEX_PROFILES_SVP_HD], index_profiles_svp_hd)
