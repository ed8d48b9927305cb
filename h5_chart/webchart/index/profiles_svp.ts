/**
 * The session volume profiles: a histogram for the same hours of every day. The SVP has the rows that the user chooses.
 * The SVP HD has finer rows, whose height is computed from the average range of the bars. New and changed sessions are
 * requested once a minute.
 */
import { barsOfPanel } from '../bars/barStore'
import { isIndexNeedDraw } from '../objects/indicatorResults'
import { type IndexModule, indexModules } from '../objects/kinds'
import { isMouseIn } from '../paint/hit'
import { addTickToRows, type LiveTick } from '../profiles/liveRows'
import { addFirstRow, reuseRows } from '../profiles/rangeItems'
import { type SessionHours, sessionAt, sessionsOf } from '../profiles/session'
import { indexDataMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { deleteProfile, type ProfileRangeItem, periodicProfileOf, type RowLayout } from '../state/volumeProfiles'
import { parseTimeString } from '../time/periodCodes'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { currentObjectOf, rowLayoutOf, writePeriodError } from './shared/profileIndicators'
import { getOrCreateProfile, paintProfiles, requestDueRanges, writePeriodicLegend } from './shared/rangeLists'
import { averageRangeOfClosedBars } from './shock_atr'

/** What differs between the session volume profile (SVP) and its variant with finer rows (SVP HD). */
interface ProfileKind {
  readonly title: string
  /** Period units of the charts on which the indicator is available. */
  readonly allowedUnits: readonly string[]
  /** Whether the row height is computed from the bars, instead of chosen by the user. */
  readonly hasFineRows: boolean
}

const svp: ProfileKind = { title: 'SVP', allowedUnits: ['S', 'M', 'H'], hasFineRows: false }
const svpHd: ProfileKind = { title: 'SVP HD', allowedUnits: ['M', 'H'], hasFineRows: true }

const kindOf = ({ type }: DrawObj): ProfileKind => (type === T.INDEX_PROFILES_SVP_HD ? svpHd : svp)

const atrLength = 14

/**
 * Returns the row height in points for the session volume profile with finer rows (SVP HD): a hundredth of the average
 * true range, but at least one point.
 */
function fineRowHeightInPoints(panel: _PanelParam): number {
  const averageRange = averageRangeOfClosedBars(barsOfPanel(panel), atrLength) ?? 0
  const rowHeight = averageRange * 0.01
  return Math.max(Math.round(rowHeight * 10 ** panel.y_axis.precision), 1)
}

const sessionHoursOf = ({ strandOption }: DrawObj) => strandOption as SessionHours

function isPeriodAllowed(obj: DrawObj, { period }: _PanelParam): boolean {
  // With `true`, capital letters are allowed in the code of the period.
  const [unit = ''] = parseTimeString(period, true)
  return kindOf(obj).allowedUnits.includes(unit.toUpperCase())
}

function settingsKey(obj: DrawObj, panel: _PanelParam): string {
  const { utc, startTime, endTime } = sessionHoursOf(obj)
  const { setType, setSize } = rowLayoutOf(obj)
  return [panel.period, utc, startTime, endTime, setType, setSize].join('-')
}

/** Returns the number or the height of the rows to request. */
function requestedRowsOf(obj: DrawObj): RowLayout {
  if (!kindOf(obj).hasFineRows) return { ...rowLayoutOf(obj), name: 'pvp' }
  // Despite its name, `lastRowCount` is the row height in points.
  const heightInPoints = periodicProfileOf(obj)?.lastRowCount ?? 1
  return { setType: 1, setSize: heightInPoints, name: 'pvp hd' }
}

function requestDueSessions(obj: DrawObj, panel: _PanelParam): void {
  const currentObj = currentObjectOf(obj)
  if (isIndexNeedDraw(currentObj, panel)) requestDueRanges(currentObj, panel, requestedRowsOf(currentObj))
}

/** Writes the title into the legend, with the volume at the crosshair, or with the reason why there is no profile. */
function showTitle(obj: DrawObj, panel: _PanelParam, time?: number, price?: number): void {
  const { title } = kindOf(obj)
  if (isPeriodAllowed(obj, panel)) writePeriodicLegend(obj, title, time, price)
  else writePeriodError(obj, title)
}

function updateProfile(obj: DrawObj, panel: _PanelParam): void {
  showTitle(obj, panel)
  if (!isPeriodAllowed(obj, panel) || !isIndexNeedDraw(obj, panel)) {
    deleteProfile(obj)
    return
  }
  const profile = getOrCreateProfile(obj, settingsKey(obj, panel), () => ({
    // Despite its name, `lastRowCount` is the row height.
    lastRowCount: kindOf(obj).hasFineRows ? fineRowHeightInPoints(panel) : undefined,
  }))
  const sessions = sessionsOf(barsOfPanel(panel), sessionHoursOf(obj), Date.now())
  profile.timeDataList = reuseRows(profile.timeDataList, sessions)
  // `scheduleAtMinute02` requests the volumes now, and then once a minute.
  profile.minuteTimer?.scheduleAtMinute02(requestDueSessions, obj, panel)
}

/**
 * Adds a tick to the current session. If the session has just begun, first adds it to `sessions`, which are sorted
 * newest first. `session.te` is the end of the newest bar, or that of the session if it is earlier.
 */
function addTickToSessions(sessions: ProfileRangeItem[], session: ProfileRangeItem, tick: LiveTick): void {
  const newestSession = sessions[0]
  if (newestSession?.t === session.t) {
    newestSession.te = session.te
    // Also without rows: the session may have been requested before anything was traded in it.
    newestSession.isNeedRequest = true
    addTickToRows(newestSession, newestSession.priceOffset ?? 0, tick)
  } else if (!newestSession || newestSession.t < session.t) {
    const sessionWithRows = sessions.find(({ price }) => price?.length)
    // Without rows in any session, the row height is unknown, and the first response brings the rows.
    if (sessionWithRows) addFirstRow(session, sessionWithRows, tick)
    sessions.unshift(session)
  }
}

export const index_profiles_svp: IndexModule = {
  calc(obj) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!panel) return
    indexDataMap[obj.name] ??= { begin: 0, destroyed: deleteProfile }
    indexDataMap[obj.name].end = barsOfPanel(panel).length
    updateProfile(obj, panel)
  },

  calcNewData(obj, _changeType, { point: tick }) {
    const profile = periodicProfileOf(obj)
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!profile || !panel) return

    const [bar] = barsOfPanel(panel)
    const session = sessionAt(bar.t, sessionHoursOf(obj))
    if (!session) return
    const sessionSoFar = { t: session.t, te: Math.min(session.te, bar.te), isNeedRequest: true }
    addTickToSessions(profile.timeDataList, sessionSoFar, tick)
    // `scheduleAtMinute02` requests the volumes now, and then once a minute. In a replay, the next bar may follow
    // within a second.
    if (panel.isReplay) profile.minuteTimer?.scheduleAtMinute02(requestDueSessions, obj, panel)
  },

  draw(ctx, panel, obj) {
    const hasNewSettings = periodicProfileOf(obj)?.key !== settingsKey(obj, panel)
    if (hasNewSettings && isPeriodAllowed(obj, panel)) updateProfile(obj, panel)
    paintProfiles(ctx, panel, obj, {
      topPrice: ({ high = 0 }) => high,
      // Rows without volume have their lines and labels, too.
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

export const index_profiles_svp_hd = index_profiles_svp

indexModules.register([T.INDEX_PROFILES_SVP, T.INDEX_PROFILES_SVP_HD], index_profiles_svp)
