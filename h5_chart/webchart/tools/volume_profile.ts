/**
 * The volume profile as a drawing: over the bars between two anchors, or from one anchor to the newest bar. The volumes come
 * from the services; ticks go into the rows until the next answer.
 */
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { isDrawObjVisible } from '../objects/drawObj'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { calcPoc, calcPocHandle } from '../objects/valueArea'
import { plotArea } from '../paint/geometry'
import { recordHits } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { extremesOf, getPoint } from '../profiles/barSpans'
import { ProfileSheet, type ProfileStyle } from '../profiles/histogram'
import { foldTick } from '../profiles/liveRows'
import { getFontSize, transFormNum } from '../profiles/volumeTexts'
import { webChart_GetMainPanelByPanel, webChart_GetObjByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { MinuteTimer } from '../state/minuteTimer'
import { plotHeight } from '../state/plot'
import type { _PanelParam, Drawing, DrawPoint } from '../state/records'
import {
  dropProfile,
  type RangeProfile,
  type RangeRequest,
  rangeProfileOf,
  volumnDistributionData,
} from '../state/volumeProfiles'
import { webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { dragAnchor, drawLineAndPoint, keepOutOfFuture, leavesForMainPanel } from './shared/barAnchors'

interface ProfileOptions extends ProfileStyle {
  /** 0: so many rows, 1: rows that are so many points high. */
  layout: 0 | 1
  rowCount: number
  volumnPoint: number
  /** From the anchor to the newest bar, across the whole panel. */
  spaceBetween: boolean
  /** Two anchors: the range goes on to the newest bar. */
  extendRight: boolean
  direction: 'left' | 'right'
  bgFillColor: string
  /** The services know of no volume: only the outline shows. */
  drawLine?: boolean
}

type Profile = Drawing<ProfileOptions>

const reachesNewest = ({ spaceBetween, extendRight }: Profile): boolean => spaceBetween || extendRight

/** What the rows depend on, besides the anchors. In a replay new bars come whole, without ticks. */
function settingsOf(drawing: Profile, panel: _PanelParam): string {
  const { layout, rowCount, volumnPoint, extendRight } = drawing
  const newest = panel.isReplay && reachesNewest(drawing) ? barsOfPanel(panel)[0]?.t : ''
  return [layout, rowCount, volumnPoint, extendRight, newest].join()
}

const anchorsOf = ({ points }: Profile): string => points.map(({ t }) => t).join()

const indexOf = ({ t = Number.NaN }: DrawPoint, panel: _PanelParam): number =>
  Number(webChart_getXInPanelByTimeStamp(t, panel, true))

/** Whether the anchors lie inside the loaded history. */
function judgmentIsDraw({ points }: Profile, panel: _PanelParam): boolean {
  const oldest = barsOfPanel(panel).at(-1)
  return oldest !== undefined && points.every(({ t = 0 }) => t >= oldest.t)
}

/** An anchor in the future goes to the newest bar. One whose bar is only not loaded yet waits for it. */
function leaveFuture({ points }: Profile, panel: _PanelParam): boolean {
  const [newest] = barsOfPanel(panel)
  const late = points.filter((point) => !(indexOf(point, panel) >= 0))
  if (late.some(({ t = 0 }) => t <= Date.now())) return false
  for (const point of late) Object.assign(point, { t: newest.t, xIdx: 0, x: getXValueByIdx(0, panel) })
  return true
}

/** The bars of the range, the newest one first. */
function spanOf(drawing: Profile, panel: _PanelParam) {
  const [older, newer = older] = drawing.points.map((point) => indexOf(point, panel))
  return { rightIdx: reachesNewest(drawing) ? 0 : newer, leftIdx: older }
}

/** Places the anchors and finds the range. With `keepsRows` those of the last answer stay until the next one. */
function calc(drawing: Profile, panel: _PanelParam, keepsRows = false): void {
  const isAtRest = drawing.status !== webChart_DrawObjStatus.new_one && isDrawObjVisible(drawing, panel)
  if (!isAtRest || !judgmentIsDraw(drawing, panel) || !leaveFuture(drawing, panel)) return
  const { points } = drawing
  if (points.length > 1 && Number(points[0].t) > Number(points[1].t)) points.reverse()
  const span = spanOf(drawing, panel)
  const { high, low } = extremesOf(barsOfPanel(panel), span.rightIdx, span.leftIdx)
  if (drawing.spaceBetween) {
    const y = plotHeight(panel) / 2
    if (!keepsRows) Object.assign(points[0], { y, yPrice: getValueByY(y, panel) })
  } else {
    for (const [i, yPrice] of [high, low].entries())
      Object.assign(points[i], { y: getYaxisValue(yPrice, panel), yPrice })
  }
  const range = { ...span, high, low, key: settingsOf(drawing, panel), anchors: anchorsOf(drawing) }
  const entry = keepsRows && rangeProfileOf(drawing)
  if (entry) {
    Object.assign(entry, range)
  } else {
    dropProfile(drawing)
    volumnDistributionData[drawing.name] = range
  }
  calcPoc(drawing)
}

/** Asks for the rows now, and again with every minute in which a tick has changed them or no answer came. */
function postData({ name }: Profile, panel: _PanelParam): void {
  const entry = rangeProfileOf({ name })
  if (!entry) return
  entry.isNeedRequest = true
  entry.minuteTimer ??= new MinuteTimer()
  entry.minuteTimer.scheduleAtMinute02(request, name, panel)
}

/** After an undo another record has the drawing's name. */
function request(name: string, panelParam: _PanelParam): void {
  const drawObj = webChart_GetObjByName(name)
  const entry = rangeProfileOf({ name })
  if (!drawObj || !entry?.isNeedRequest) return
  const { layout, rowCount, points, spaceBetween, extendRight } = drawObj
  const bars = barsOfPanel(panelParam)
  const now = panelParam.isReplay ? bars[0].te : Date.now()
  const end = spaceBetween || extendRight ? now : (bars[indexOf(points[1], panelParam)]?.te ?? now)
  const params = {
    setType: layout,
    setSize: Math.max(1, rowCount),
    startTime: Math.floor(Number(points[0].t) / 1000),
    endTime: Math.floor(end / 1000),
  }
  webChart_sendMsg(webChart_msgType.CALC_DRAWOBJ_ITEM, { drawObj, panelParam, params } satisfies RangeRequest)
}

/** Another drag, an undo or a setting may have changed the range or the rows since the last paint. */
function bringUpToDate(drawing: Profile, panel: _PanelParam): RangeProfile | undefined {
  const entry = rangeProfileOf(drawing)
  const hasSameAnchors = entry?.anchors === anchorsOf(drawing)
  if (!hasSameAnchors || entry?.key !== settingsOf(drawing, panel)) {
    calc(drawing, panel, hasSameAnchors)
    postData(drawing, panel)
  }
  return rangeProfileOf(drawing)
}

function paintProfile(sheet: ProfileSheet, drawing: Profile, panel: _PanelParam, entry: RangeProfile): void {
  const { high, low, step = 0, price, volume, volumeRate, beforeSize = 0, afterSize = 0, midSize } = entry
  const { rightIdx, leftIdx } = Object.assign(entry, spanOf(drawing, panel))
  const left = getXValueByIdx(leftIdx, panel) - panel.wItem / 2
  const right = getXValueByIdx(rightIdx, panel) + panel.wItem / 2
  const top = getYaxisValue(high, panel)
  const height = getYaxisValue(low, panel) - top
  sheet.addBox(drawing.bgFillColor, { x: left, y: top, width: right - left, height })
  if (!price?.length || !volume || !volumeRate) return
  const isWide = drawing.spaceBetween
  // In the past not all bars are loaded that the rows tell of.
  const rowHeight = Math.max(
    height / Math.max(price.length - 1, 1),
    getYaxisValue(0, panel) - getYaxisValue(step, panel),
  )
  sheet.addHistogram(
    {
      price,
      volume,
      volumeRate,
      area: midSize === undefined ? undefined : { beforeSize, afterSize, midSize },
      rowHeight,
      left: isWide ? 0 : left,
      right: isWide ? plotArea(panel).right : right,
      growsFrom: drawing.direction === 'left' ? 'left' : 'right',
      baseWidth: isWide ? panel.width : right - left,
      lines: isWide ? [0, panel.width] : undefined,
      emptyRows: 'nothing',
      labelSizes: 'shared',
    },
    drawing,
  )
}

const tool: DrawTool<ProfileOptions> = {
  draw(ctx, drawing, panel) {
    recordHits(drawing, [])
    const main = webChart_GetMainPanelByPanel(panel)
    // Points that are still being placed have no time yet.
    const isNew = drawing.status === webChart_DrawObjStatus.new_one
    if (!main || !(isNew || judgmentIsDraw(drawing, main))) return
    if (leavesForMainPanel(drawing, panel)) return
    const isHeld = drawing.status === webChart_DrawObjStatus.edit_ing
    const entry = isNew || isHeld ? rangeProfileOf(drawing) : bringUpToDate(drawing, panel)
    const sheet = new ProfileSheet(panel)
    if (entry) paintProfile(sheet, drawing, panel, entry)
    sheet.paint(ctx)
    const uprights = isNew || drawing.drawLine || (isHeld && !entry) ? drawLineAndPoint(ctx, drawing, panel) : []
    recordHits(drawing, [...sheet.hits, ...uprights])
    const newest = getXValueByIdx(0, panel)
    for (const { x, y, ing } of drawing.points) {
      if (ing === 1) _draw_single_inflection_point(ctx, drawing, Math.min(x, newest), y)
    }
  },

  /** Only an anchor can be moved. What is known of the old range goes, and the new one is asked for once the finger lifts. */
  drawInEditMode(ctx, drawing, panel, xOffset, yOffset) {
    if (dragAnchor(drawing, panel, xOffset, yOffset)) dropProfile(drawing)
    tool.draw(ctx, drawing, panel)
  },

  drawFinish: keepOutOfFuture,

  reCalc(drawing, panel) {
    const isKnown = rangeProfileOf(drawing) !== undefined
    calc(drawing, panel, isKnown)
    if (!isKnown) postData(drawing, panel)
  },

  calcNewData(drawing, _panel, _kind, { point }) {
    const entry = rangeProfileOf(drawing)
    if (!entry?.price || !(reachesNewest(drawing) || entry.rightIdx === 0)) return
    foldTick(entry, entry.step ?? 0, point)
    calcPoc(drawing)
  },
}

export const volumn_distribution_chart = {
  ...tool,
  calc,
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
