/**
 * The volume profile drawings: the fixed range profile between two anchors, and the anchored profile from one anchor to
 * the newest bar. The volumes come from the services. Until the next response, ticks are added to the rows.
 */
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { isDrawObjVisible } from '../objects/drawObj'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { calcPoc, calcPocHandle } from '../objects/valueArea'
import { plotArea } from '../paint/geometry'
import { setHitShapes } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { findHighAndLow, getPoint } from '../profiles/barSpans'
import { boxBetweenPrices, hasRows, heightOfPriceStep, ProfileShapes, type ProfileStyle } from '../profiles/histogram'
import { addTickToRows } from '../profiles/liveRows'
import { getFontSize, transFormNum } from '../profiles/volumeTexts'
import { webChart_GetMainPanelByPanel, webChart_GetObjByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { MinuteTimer } from '../state/minuteTimer'
import { plotHeight } from '../state/plot'
import type { _PanelParam, Drawing, DrawPoint } from '../state/records'
import {
  deleteProfile,
  type RangeProfile,
  type RangeRequest,
  rangeProfileOf,
  volumnDistributionData,
} from '../state/volumeProfiles'
import { webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { clampToNewestBar, dragAnchor, drawLineAndPoint, moveToMainPanel } from './shared/barAnchors'

interface ProfileOptions extends ProfileStyle {
  /**
   * 0: `rowCount` is the number of rows. 1: `rowCount` is the height of a row in points (units of
   * the price's last decimal).
   */
  layout: 0 | 1
  rowCount: number
  /** The size of the value area in percent of the volume. */
  volumnPoint: number
  /** True for an anchored profile. It ends at the newest bar, and its rows are painted across the whole panel. */
  spaceBetween: boolean
  /** Extends a fixed range profile to the newest bar. */
  extendRight: boolean
  direction: 'left' | 'right'
  bgFillColor: string
  /** True if the last request failed or returned no volumes. Lines at the anchors are painted then. */
  drawLine?: boolean
}

type Profile = Drawing<ProfileOptions>

const endsAtNewestBar = ({ spaceBetween, extendRight }: Profile): boolean => spaceBetween || extendRight

/**
 * Returns a key of everything on which the rows depend, apart from the anchors. In a replay, the key of a profile that
 * ends at the newest bar changes with each new bar, because replay bars come without ticks.
 */
function settingsKeyOf(drawing: Profile, panel: _PanelParam): string {
  const { layout, rowCount, volumnPoint, extendRight } = drawing
  const newestBarTime = panel.isReplay && endsAtNewestBar(drawing) ? barsOfPanel(panel)[0]?.t : ''
  return [layout, rowCount, volumnPoint, extendRight, newestBarTime].join()
}

const anchorKeyOf = ({ points }: Profile): string => points.map(({ t }) => t).join()

/** Returns the index of an anchor's bar. Negative for a future slot, and NaN if no slot contains the anchor's time. */
const barIndexOf = ({ t = Number.NaN }: DrawPoint, panel: _PanelParam): number =>
  Number(webChart_getXInPanelByTimeStamp(t, panel, true))

/** Whether the loaded bars reach back to the oldest anchor. */
function judgmentIsDraw({ points }: Profile, panel: _PanelParam): boolean {
  const oldestBar = barsOfPanel(panel).at(-1)
  return oldestBar !== undefined && points.every(({ t = 0 }) => t >= oldestBar.t)
}

/** Moves anchors whose time is in the future to the newest bar. Returns false if the bar of an anchor isn't loaded. */
function moveFutureAnchors({ points }: Profile, panel: _PanelParam): boolean {
  // Not `< 0`, because the index can also be NaN.
  const anchorsWithoutBar = points.filter((point) => !(barIndexOf(point, panel) >= 0))
  if (anchorsWithoutBar.some(({ t = 0 }) => t <= Date.now())) return false

  const [newestBar] = barsOfPanel(panel)
  for (const point of anchorsWithoutBar) Object.assign(point, { t: newestBar.t, xIdx: 0, x: getXValueByIdx(0, panel) })
  return true
}

/** Returns the indices of the newest (`rightIdx`) and the oldest bar (`leftIdx`) of the range. */
function barRangeOf(drawing: Profile, panel: _PanelParam) {
  const [olderAnchor, newerAnchor = olderAnchor] = drawing.points
  return {
    rightIdx: endsAtNewestBar(drawing) ? 0 : barIndexOf(newerAnchor, panel),
    leftIdx: barIndexOf(olderAnchor, panel),
  }
}

/**
 * Finds the bars between the anchors, sets the prices of the anchors, and creates the profile's entry in
 * `volumnDistributionData`, without rows. With `isUpdate`, an existing entry keeps its rows until the next response.
 */
function computeRange(drawing: Profile, panel: _PanelParam, isUpdate = false): void {
  const isPlacedAndVisible = drawing.status !== webChart_DrawObjStatus.new_one && isDrawObjVisible(drawing, panel)
  if (!isPlacedAndVisible || !judgmentIsDraw(drawing, panel)) return
  const areBarsLoaded = moveFutureAnchors(drawing, panel)
  if (!areBarsLoaded) return

  drawing.points.sort((a, b) => Number(a.t) - Number(b.t))
  const barRange = barRangeOf(drawing, panel)
  const { high, low } = findHighAndLow(barsOfPanel(panel), barRange.rightIdx, barRange.leftIdx)
  // A fixed range has two anchors. An "anchored" profile has only one, and ends at the newest bar.
  const isAnchored = drawing.spaceBetween
  if (!isAnchored) moveAnchorsToPrices(drawing, panel, high, low)
  else if (!isUpdate) centreAnchor(drawing, panel)

  const range = { ...barRange, high, low, key: settingsKeyOf(drawing, panel), anchors: anchorKeyOf(drawing) }
  // An update keeps the entry with its rows, and only replaces the range.
  if (!isUpdate) deleteProfile(drawing)
  volumnDistributionData[drawing.name] = Object.assign(rangeProfileOf(drawing) ?? {}, range)
  // The user may have changed the size of the value area.
  calcPoc(drawing)
}

/** Moves the anchors of a fixed range to the highest and the lowest price of its bars. */
function moveAnchorsToPrices({ points }: Profile, panel: _PanelParam, high: number, low: number): void {
  const [olderAnchor, newerAnchor] = points
  Object.assign(olderAnchor, { y: getYaxisValue(high, panel), yPrice: high })
  Object.assign(newerAnchor, { y: getYaxisValue(low, panel), yPrice: low })
}

/** Moves the anchor of an anchored profile to the middle of the plot's height. */
function centreAnchor({ points: [anchor] }: Profile, panel: _PanelParam): void {
  const y = plotHeight(panel) / 2
  Object.assign(anchor, { y, yPrice: getValueByY(y, panel) })
}

/** Requests the rows now, and again every minute if a tick has changed the rows or the response is missing. */
function postData({ name }: Profile, panel: _PanelParam): void {
  const profile = rangeProfileOf({ name })
  if (!profile) return
  profile.isNeedRequest = true
  profile.minuteTimer ??= new MinuteTimer()
  // Also calls `requestRows` at once.
  profile.minuteTimer.scheduleAtMinute02(requestRows, name, panel)
}

/**
 * Sends a request for the rows if the profile needs them. The drawing is looked up by its name, because an
 * undo replaces its record.
 */
function requestRows(name: string, panelParam: _PanelParam): void {
  const drawObj = webChart_GetObjByName(name)
  const profile = rangeProfileOf({ name })
  if (!drawObj || !profile?.isNeedRequest) return

  const { layout, rowCount, points } = drawObj
  // The services expect times in seconds.
  const params = {
    setType: layout,
    setSize: Math.max(1, rowCount),
    startTime: Math.floor(Number(points[0].t) / 1000),
    endTime: Math.floor(endTimeOf(drawObj as Profile, panelParam) / 1000),
  }
  webChart_sendMsg(webChart_msgType.CALC_DRAWOBJ_ITEM, { drawObj, panelParam, params } satisfies RangeRequest)
}

/** Returns the end of the profile's newest bar, or the current time if the profile ends at the chart's newest bar. */
function endTimeOf(drawing: Profile, panel: _PanelParam): number {
  const bars = barsOfPanel(panel)
  // In a replay, the current time is the end of the newest bar.
  const now = panel.isReplay ? bars[0].te : Date.now()
  if (endsAtNewestBar(drawing)) return now

  const newerAnchor = drawing.points[1]
  return bars[barIndexOf(newerAnchor, panel)]?.te ?? now
}

/**
 * Returns the profile's data. If the anchors or the settings have changed since the last paint, for example after an
 * undo, first updates the range and requests new rows.
 */
function updateProfile(drawing: Profile, panel: _PanelParam): RangeProfile | undefined {
  const profile = rangeProfileOf(drawing)
  const hasSameAnchors = profile?.anchors === anchorKeyOf(drawing)
  if (!hasSameAnchors || profile?.key !== settingsKeyOf(drawing, panel)) {
    // With the same anchors, the profile keeps its rows until the response arrives.
    computeRange(drawing, panel, hasSameAnchors)
    postData(drawing, panel)
  }
  return rangeProfileOf(drawing)
}

/**
 * Returns the height of a row in px: an equal part of the height of the range, but at least the height of a price step.
 * If some bars of the range aren't loaded, the range around the loaded bars isn't high enough for all rows.
 */
function rowHeightOf(rowCount: number, priceStep: number, rangeHeight: number, panel: _PanelParam): number {
  // From the first to the last price, there is one step less than rows.
  const stepCount = Math.max(rowCount - 1, 1)
  return Math.max(rangeHeight / stepCount, heightOfPriceStep(priceStep, panel))
}

function paintProfile(shapes: ProfileShapes, drawing: Profile, panel: _PanelParam, profile: RangeProfile): void {
  // Each new bar changes the indices.
  const { leftIdx, rightIdx } = barRangeOf(drawing, panel)
  Object.assign(profile, { leftIdx, rightIdx })

  const left = getXValueByIdx(leftIdx, panel) - panel.wItem / 2
  const right = getXValueByIdx(rightIdx, panel) + panel.wItem / 2
  const background = boxBetweenPrices(panel, left, right - left, profile.high, profile.low)
  shapes.addBox(drawing.bgFillColor, background)
  if (!hasRows(profile)) return

  const { midSize, beforeSize = 0, afterSize = 0 } = profile
  const isAnchored = drawing.spaceBetween
  // The rows of an anchored profile are painted across the whole panel, those of a fixed range over its bars.
  const position = isAnchored
    ? { left: 0, right: plotArea(panel).right, baseWidth: panel.width, lineRange: { left: 0, right: panel.width } }
    : { left, right, baseWidth: right - left, lineRange: { left, right } }
  const histogram = {
    ...position,
    rows: profile,
    area: midSize === undefined ? undefined : { midSize, beforeSize, afterSize },
    rowHeight: rowHeightOf(profile.price.length, profile.step ?? 0, background.height, panel),
    growsFrom: drawing.direction === 'left' ? 'left' : 'right',
    emptyRows: 'nothing',
    labelSizes: 'shared',
  } as const
  shapes.addHistogram(histogram, drawing)
}

const profileTool: DrawTool<ProfileOptions> = {
  draw(ctx, drawing, panel) {
    setHitShapes(drawing, [])
    const mainPanel = webChart_GetMainPanelByPanel(panel)
    if (!mainPanel) return
    // Points that are still being placed have no time yet.
    const isBeingDrawn = drawing.status === webChart_DrawObjStatus.new_one
    if (!isBeingDrawn && !judgmentIsDraw(drawing, mainPanel)) return
    const hasMovedToMainPanel = moveToMainPanel(drawing, panel)
    // The main panel paints the drawing in the next frame.
    if (hasMovedToMainPanel) return

    const isMoving = isBeingDrawn || drawing.status === webChart_DrawObjStatus.edit_ing
    // While the user places or moves an anchor, no rows are requested.
    const profile = isMoving ? rangeProfileOf(drawing) : updateProfile(drawing, panel)
    const shapes = new ProfileShapes(panel)
    if (profile) paintProfile(shapes, drawing, panel, profile)
    shapes.paint(ctx)

    // A new profile has no rows until its anchors are placed, so lines show where these are.
    const showsAnchorLines = drawing.drawLine || (isMoving && !profile)
    const anchorLines = showsAnchorLines ? drawLineAndPoint(ctx, drawing, panel) : []
    setHitShapes(drawing, [...shapes.hits, ...anchorLines])

    const newestX = getXValueByIdx(0, panel)
    for (const { x, y, ing } of drawing.points) {
      // `ing` is 1 while the drawing is selected.
      if (ing === 1) _draw_single_inflection_point(ctx, drawing, Math.min(x, newestX), y)
    }
  },

  /**
   * Moves the dragged anchor. A profile can't be moved as a whole. The data of the old range is deleted, and the new
   * range is requested when the drag ends.
   */
  drawInEditMode(ctx, drawing, panel, xOffset, yOffset) {
    if (dragAnchor(drawing, panel, xOffset, yOffset)) deleteProfile(drawing)
    profileTool.draw(ctx, drawing, panel)
  },

  drawFinish: clampToNewestBar,

  reCalc(drawing, panel) {
    const hasProfile = rangeProfileOf(drawing) !== undefined
    computeRange(drawing, panel, hasProfile)
    // The rows of an existing profile are requested again in the minute after a tick.
    if (!hasProfile) postData(drawing, panel)
  },

  calcNewData(drawing, _panel, _changeType, { point: tick }) {
    const profile = rangeProfileOf(drawing)
    const includesNewestBar = endsAtNewestBar(drawing) || profile?.rightIdx === 0
    if (!profile?.price || !includesNewestBar) return
    addTickToRows(profile, profile.step ?? 0, tick)
    calcPoc(drawing)
  },
}

export const volumn_distribution_chart = {
  ...profileTool,
  calc: computeRange,
  postData,
  drawLineAndPoint,
  judgmentIsDraw,
  calcPoc,
  calcPocHandle,
  getFontSize,
  getPoint,
  transFormNum,
}

drawToolModules.register([T.FIXED_RANGE_VOLUME_PROFILE, T.ANCHORED_VOLUME_PROFILE], volumn_distribution_chart)
