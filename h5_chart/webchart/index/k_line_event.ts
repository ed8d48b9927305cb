/**
 * Shows markers for the events of a symbol above the time axis: economic data, dividends, splits, reports and news.
 * Each marker is a circle with a letter. A worker finds the bar of each event. A tap on a marker opens a dialog with
 * the event, and the next touch closes it.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { getElement } from '../bars/barStore'
import { type IndexModule, indexModules } from '../objects/kinds'
import { webChart_getKLineEventList } from '../objects/kLineEvents'
import { getFillColorByLineColor } from '../paint/colours'
import { isNear } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { engine, indexDataMap, panelPointsMap, parentBoxInfoMap } from '../state/engine'
import { getwebchartCurrentStockMainPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { plotHeight } from '../state/plot'
import type { _PanelParam, DrawObj, IndexData, Point } from '../state/records'
import { services } from '../state/services'
import { indexNewDataType, kLineEventType, webChart_msgType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import {
  createMarkFunctions,
  type KLineEventMark,
  type MarkRequest,
  type MarkResponse,
  workerScript,
} from './shared/eventMarks'
import { barsToCompute } from './shared/series'

interface MarkPosition extends Point {
  data: KLineEventMark
}

/**
 * The look of the event markers, and the markers that the user has touched or opened. All charts share this record,
 * because there is only one touch and one dialog at a time.
 */
interface Interaction {
  /** Letters by event type. */
  readonly flag: readonly string[]
  /** Colours by event type. */
  readonly color: readonly string[]
  readonly radius: number
  /** The marker under the last touch. */
  hoverObj: KLineEventMark | null
  /** The last marker that was touched. Unlike `hoverObj`, it stays when a touch hits no marker. */
  lastHoverObj: KLineEventMark | null
  /** The marker whose dialog is open. */
  selectObj: KLineEventMark | null
  /**
   * The marker whose dialog was closed by the current touch. The tap with which this touch ends must not open it again.
   */
  closeObj: KLineEventMark | null
}

const maxFutureSlots = 240
const { marksOfBar, marksOfFutureSlot } = createMarkFunctions()

function startMarkWorker(): Worker {
  const url = URL.createObjectURL(new Blob([workerScript], { type: 'text/javascript' }))
  const worker = new Worker(url)
  URL.revokeObjectURL(url)
  worker.addEventListener('message', ({ data }: MessageEvent<MarkResponse>) => {
    if (data.type === 'kLineEvent') applyMarks(data)
  })
  return worker
}

/**
 * Number of calculations so far. Each request contains its number, so that a late response can't bring back the
 * markers of another symbol.
 */
let calculationCount = 0

function applyMarks({ indexObjName, calculation, list }: MarkResponse): void {
  const data = indexDataMap[indexObjName]
  if (data?.calculation !== calculation) return
  // Each bar that has been added since the request has moved all others by one slot.
  for (const mark of list) mark.idx += data.newBarCount
  data.array = list
  engine.need_refresh = true
}

const markFilterOf = (panel: _PanelParam) => ({
  kLineEvent: panel.kLineEvent,
  kLineEventType,
  replayMode: engine.webChart_ReplayMode,
})

/**
 * Returns the markers to add when a new bar opens: those of the farthest future slot, because this slot is new, too. A
 * replay doesn't show the future, so it gets the markers of the new bar.
 */
function marksForNewBar(panel: _PanelParam): KLineEventMark[] {
  const newestBars = panelPointsMap[panel.name].slice(0, 2)
  const [bar, previousBar] = newestBars
  const filter = { ...markFilterOf(panel), eventList: webChart_getKLineEventList(panel.name, newestBars) }
  if (engine.webChart_ReplayMode) return marksOfBar(0, bar, previousBar, filter)
  // The same slot by its bar index, which is negative in the future, and by its index in `x_stand_array`.
  return marksOfFutureSlot(-maxFutureSlots, maxFutureSlots, panel.x_stand_array, filter)
}

const isSameMark = (a: KLineEventMark | null, b: KLineEventMark): boolean => a?.idx === b.idx && a.type === b.type

/** Returns the marker at a point of the panel. */
function markAt(obj: DrawObj, x: number, y: number): MarkPosition | undefined {
  const positions = (obj.assistSelect ?? []) as MarkPosition[]
  return positions.find((position) => isNear(x, y, position, k_line_event.radius))
}

/** Returns the y of a marker. The markers of a bar are stacked above the time axis. */
function markerY({ eIndex }: KLineEventMark, panel: _PanelParam): number {
  // The centre of the lowest marker is 20 px above the time axis. Between two markers are 5 px.
  return plotHeight(panel) - 20 - eIndex * (2 * k_line_event.radius + 5)
}

/** Paints a dashed line from a marker up to its bar, or to the current price if the event is in the future. */
function paintLineToBar(ctx: CanvasRenderingContext2D, panel: _PanelParam, { idx }: KLineEventMark, { x, y }: Point) {
  const price = idx < 0 ? panel._newPrice_obj.c : getElement(idx, panel)?.l
  ctx.setLineDash([6, 6])
  ctx.beginPath()
  ctx.moveTo(x - 1, y - k_line_event.radius - 3)
  ctx.lineTo(x - 1, getYaxisValue(Number(price), panel))
  ctx.stroke()
  ctx.setLineDash([])
}

function paintMark(ctx: CanvasRenderingContext2D, panel: _PanelParam, mark: KLineEventMark, position: Point): void {
  const { flag, color, radius, hoverObj, selectObj } = k_line_event
  const { x, y } = position
  const markColour = color[mark.type]
  const isSelected = isSameMark(selectObj, mark)
  const isHighlighted = isSelected || isSameMark(hoverObj, mark)

  ctx.setLineDash([])
  setContext(ctx, { fillStyle: panel._themeOption.backgroundColor, strokeStyle: markColour, lineWidth: 2 })
  ctx.beginPath()
  ctx.arc(x, y, radius, 0, 2 * Math.PI)
  ctx.fill()
  ctx.stroke()
  if (isHighlighted) {
    setContext(ctx, { fillStyle: getFillColorByLineColor(markColour, isSelected ? 100 : 15), lineWidth: 1 })
    ctx.fill()
    paintLineToBar(ctx, panel, mark, position)
  }

  const textColour = isSelected ? '#ffffff' : markColour
  setContext(ctx, { fillStyle: textColour, font: 'bold 12px Arial', textAlign: 'center', textBaseline: 'middle' })
  ctx.fillText(flag[mark.type], x, y)
}

/**
 * Returns the position of a marker in the painting order. Markers overlap in this order, from top to bottom: the
 * touched marker, others of its type, the selected marker, others of its type, all other markers.
 */
function zIndexOf(mark: KLineEventMark): number {
  const { hoverObj, selectObj } = k_line_event
  if (hoverObj?.type === mark.type) return isSameMark(hoverObj, mark) ? 4 : 3
  if (selectObj?.type === mark.type) return isSameMark(selectObj, mark) ? 2 : 1
  return 0
}

export const k_line_event: IndexModule & Interaction = {
  flag: ['C', 'D', 'S', 'E', 'N'],
  color: ['#F78B02', '#476DF7', '#17C784', '#FF3CF3', '#8A3FFC'],
  radius: 8,
  hoverObj: null,
  lastHoverObj: null,
  selectObj: null,
  closeObj: null,

  calc(obj, firstIndex, canvasWidth) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    const { begin, bars } = barsToCompute(obj, firstIndex, canvasWidth)
    if (!panel || bars.length === 0) return

    const data: IndexData = { begin, end: begin + bars.length, calculation: ++calculationCount, newBarCount: 0 }
    indexDataMap[obj.name] = data
    const eventList = webChart_getKLineEventList(panel.name, bars)
    if (eventList.length === 0) {
      data.array = []
      return
    }

    const request: MarkRequest = {
      type: 'calcKLineEvent',
      ...markFilterOf(panel),
      indexObjName: obj.name,
      calculation: data.calculation,
      new_data_count: 0,
      x_stand_array: panel.x_stand_array,
      beginIndex: begin,
      data: bars.map(({ t, te }) => ({ t, te })),
      eventList,
    }
    page.worker?.postMessage(request)
  },

  calcNewData(obj, changeType) {
    const data = indexDataMap[obj.name]
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!data || !panel || changeType !== indexNewDataType.ADD) return
    data.newBarCount += 1
    data.end = (data.end ?? 0) + 1
    for (const mark of data.array ?? []) mark.idx += 1
    const { begin = 0 } = data
    const includesNewestBar = begin === 0
    if (includesNewestBar) data.array?.push(...marksForNewBar(panel))
    else data.begin = begin + 1
  },

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    const positions: MarkPosition[] = []
    obj.assistSelect = positions
    const marks: KLineEventMark[] | undefined = indexDataMap[obj.name]?.array
    // Markers are hidden while the slots are narrower than 2 px.
    if (panel.wItem < 2 || !marks) return

    const visibleMarks = marks.filter(({ idx }) => idx >= firstIndex && idx <= lastIndex)
    visibleMarks.sort((a, b) => zIndexOf(a) - zIndexOf(b))
    for (const mark of visibleMarks) {
      const position = { x: getXValueByIdx(mark.idx, panel), y: markerY(mark, panel) }
      paintMark(ctx, panel, mark, position)
      positions.push({ ...position, data: mark })
    }
    // A touch hits the first marker at its position, so the leftmost one.
    positions.sort((a, b) => a.x - b.x)
  },

  isMouseIn(x, y, obj, panel) {
    const hit = markAt(obj, x, y)
    k_line_event.hoverObj = hit?.data ?? null
    if (!hit) return false
    // A second touch on the same marker doesn't repaint the chart.
    if (k_line_event.lastHoverObj !== hit.data) {
      k_line_event.lastHoverObj = hit.data
      services.redrawPanel(panel)
    }
    return true
  },

  click(x, y, obj, panel) {
    const hit = markAt(obj, x, y)
    if (!hit || parentBoxInfoMap[panel.name]?.noDataType) return
    // The touch that begins this tap has just closed the dialog of this marker. The tap must not open it again.
    if (isSameMark(k_line_event.closeObj, hit.data)) {
      k_line_event.closeObj = null
      return
    }
    webChart_sendMsg(webChart_msgType.SHOW_EVENT_DIALOG, { panelName: panel.name, event: hit })
    k_line_event.selectObj = hit.data
    services.redrawPanel(panel)
  },

  close(panel, obj, x, y) {
    const { selectObj } = k_line_event
    if (!selectObj) return
    webChart_sendMsg(webChart_msgType.HIDE_EVENT_DIALOG)
    const isTouch = obj && x !== undefined && y !== undefined
    const hit = isTouch ? markAt(obj, x, y) : undefined
    // If the touch is on the marker of the open dialog, the tap must not open this dialog again.
    if (hit && isSameMark(selectObj, hit.data)) k_line_event.closeObj = hit.data
    k_line_event.selectObj = null
    k_line_event.hoverObj = null
    const panelToRedraw = panel ?? getwebchartCurrentStockMainPanel()
    if (panelToRedraw) services.redrawPanel(panelToRedraw)
  },
}

indexModules.register([T.KLINE_EVENT], k_line_event)
page.worker = startMarkWorker()
