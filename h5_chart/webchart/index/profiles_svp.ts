/**
 * The session volume profiles: a histogram for the same hours of every day. The SVP has the rows that the user chooses.
 * The SVP HD has finer rows, whose height is computed from the average range of the bars. New and changed sessions are
 * requested once a minute.
 */
import { barsOfPanel } from '../bars/barStore'
import { isIndexNeedDraw } from '../objects/indicatorResults'
import { type IndexModule, indexModules } from '../objects/kinds'
import { isMouseIn } from '../paint/hit'
import { addTickToRows } from '../profiles/liveRows'
import { addFirstRow, reuseRows } from '../profiles/rangeItems'
import { type SessionHours, sessionAt, sessionsOf } from '../profiles/session'
import { indexDataMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { deleteProfile, periodicProfileOf, type RowLayout } from '../state/volumeProfiles'
import { parseTimeString } from '../time/periodCodes'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { currentObjectOf, rowLayoutOf } from './shared/profileIndicators'
import {
  getOrCreateProfile,
  paintProfiles,
  requestDueRanges,
  writeErrorLegend,
  writePeriodicLegend,
} from './shared/rangeLists'
import { calculateATR } from './shock_atr'

/** What differs between the session volume profile (SVP) and its variant with finer rows (SVP HD). */
interface ProfileKind {
  readonly title: string
  /** Period units of the charts on which the indicator is available. */
  readonly allowedUnits: readonly string[]
  /**
   * Returns the row height in points (units of the price's last decimal), for a profile that computes it from the bars.
   * Called only when the profile is created, for example after a change of its settings.
   */
  readonly rowHeightInPoints?: (panel: _PanelParam) => number
  /** Returns the number or the height of the rows to request. */
  layoutOf(obj: DrawObj): RowLayout
}

const atrLength = 14

/**
 * Returns the row height in points for the session volume profile with finer rows (SVP HD): a hundredth of the average
 * true range, but at least one point.
 */
function fineRowHeightInPoints(panel: _PanelParam): number {
  const bars = barsOfPanel(panel).slice(0, atrLength + 2)
  const averageRange = calculateATR(bars, atrLength).ExtATRBuffer.at(-2) ?? 0
  return Math.max(Math.round(averageRange * 0.01 * 10 ** panel.y_axis.precision), 1)
}

const sessionHoursOf = ({ strandOption }: DrawObj) => strandOption as SessionHours

function createSessionProfile({ title, allowedUnits, rowHeightInPoints, layoutOf }: ProfileKind): IndexModule {
  const isPeriodAllowed = ({ period }: _PanelParam) =>
    allowedUnits.includes(parseTimeString(period, true)[0]?.toUpperCase() ?? '')

  function settingsKey(obj: DrawObj, panel: _PanelParam): string {
    const { utc, startTime, endTime } = sessionHoursOf(obj)
    const { setType, setSize } = rowLayoutOf(obj)
    return [panel.period, utc, startTime, endTime, setType, setSize].join('-')
  }

  function requestDueSessions(obj: DrawObj, panel: _PanelParam): void {
    const currentObj = currentObjectOf(obj)
    if (isIndexNeedDraw(currentObj, panel)) requestDueRanges(currentObj, panel, layoutOf(currentObj))
  }

  function showTitle(obj: DrawObj, panel: _PanelParam, time?: number, price?: number): void {
    if (isPeriodAllowed(panel)) writePeriodicLegend(obj, title, time, price)
    else writeErrorLegend(obj, title)
  }

  function updateProfile(obj: DrawObj, panel: _PanelParam): void {
    showTitle(obj, panel)
    if (!isPeriodAllowed(panel) || !isIndexNeedDraw(obj, panel)) {
      deleteProfile(obj)
      return
    }
    const profile = getOrCreateProfile(obj, settingsKey(obj, panel), () => ({
      lastRowCount: rowHeightInPoints?.(panel),
    }))
    profile.timeDataList = reuseRows(
      profile.timeDataList,
      sessionsOf(barsOfPanel(panel), sessionHoursOf(obj), Date.now()),
    )
    profile.minuteTimer?.scheduleAtMinute02(requestDueSessions, obj, panel)
  }

  return {
    calc(obj) {
      const panel = webChart_GetPanelParamByName(obj.belong)
      if (!panel) return
      indexDataMap[obj.name] ??= { begin: 0, destroyed: deleteProfile }
      indexDataMap[obj.name].end = barsOfPanel(panel).length
      updateProfile(obj, panel)
    },

    calcNewData(obj, _changeType, { point }) {
      const profile = periodicProfileOf(obj)
      const panel = webChart_GetPanelParamByName(obj.belong)
      if (!profile || !panel) return
      const [bar] = barsOfPanel(panel)
      const session = sessionAt(bar.t, sessionHoursOf(obj))
      if (!session) return
      const { timeDataList: sessions, minuteTimer } = profile
      const [t, sessionEnd] = session
      const te = Math.min(sessionEnd, bar.te)
      const newestSession = sessions[0]
      if (newestSession?.t === t) {
        // A session without rows may have been requested before anything was traded in it, so it's requested again.
        Object.assign(newestSession, { te, isNeedRequest: true })
        addTickToRows(newestSession, newestSession.priceOffset ?? 0, point)
      } else if (!newestSession || newestSession.t < t) {
        const newSession = { t, te, isNeedRequest: true }
        const sessionWithRows = sessions.find(({ price }) => price?.length)
        if (sessionWithRows) addFirstRow(newSession, sessionWithRows, point)
        sessions.unshift(newSession)
      }
      // In a replay, the next bar may follow within a second. So the volumes are requested
      // immediately, and then every minute.
      if (panel.isReplay) minuteTimer?.scheduleAtMinute02(requestDueSessions, obj, panel)
    },

    draw(ctx, panel, obj, firstIndex, lastIndex) {
      if (isPeriodAllowed(panel) && periodicProfileOf(obj)?.key !== settingsKey(obj, panel)) updateProfile(obj, panel)
      paintProfiles(ctx, panel, obj, firstIndex, lastIndex, {
        topPrice: ({ high = 0 }) => high,
        emptyRows: 'labels',
        minRows: 1,
        keepsExtendedLines: true,
      })
    },

    isMouseIn: (x, y, obj) => isMouseIn(x, y, obj),

    calcCurrentMouseItem(obj, index, _slot, price) {
      const panel = webChart_GetPanelParamByName(obj.belong)
      if (panel) showTitle(obj, panel, barsOfPanel(panel)[index]?.t, price)
    },
  }
}

export const index_profiles_svp = createSessionProfile({
  title: 'SVP',
  allowedUnits: ['S', 'M', 'H'],
  layoutOf: (obj) => ({ ...rowLayoutOf(obj), name: 'pvp' }),
})

export const index_profiles_svp_hd = createSessionProfile({
  title: 'SVP HD',
  allowedUnits: ['M', 'H'],
  rowHeightInPoints: fineRowHeightInPoints,
  layoutOf: (obj) => ({ setType: 1, setSize: periodicProfileOf(obj)?.lastRowCount ?? 1, name: 'pvp hd' }),
})

indexModules.register([T.INDEX_PROFILES_SVP], index_profiles_svp)
indexModules.register([T.INDEX_PROFILES_SVP_HD], index_profiles_svp_hd)
