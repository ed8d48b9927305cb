/**
 * The events of a symbol as lettered circles over the time axis: economic data, dividends, splits, reports and news. A worker
 * finds their bars. A tap asks the app to open the event's dialog; the next press closes it.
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
import { webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { plotHeight } from '../state/plot'
import type { _PanelParam, DrawObj, IndexData, Point } from '../state/records'
import { services } from '../state/services'
import { indexNewDataType, kLineEventType, webChart_msgType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type KLineEventMark, type MarkAnswer, type MarkRequest, markEvents, workerScript } from './shared/eventMarks'
import { barsToCompute } from './shared/series'

interface MarkPlace extends Point {
  data: KLineEventMark
}

/** What the user does with the markers: there is one finger and one dialog. */
interface Interaction {
  /** By kind. */
  readonly flag: readonly string[]
  readonly color: readonly string[]
  readonly radius: number
  hoverObj: KLineEventMark | null
  lastHoverObj: KLineEventMark | null
  /** Its dialog is open. */
  selectObj: KLineEventMark | null
  /** A press has just closed its dialog; the tap that follows must not open it again. */
  closeObj: KLineEventMark | null
}

const farthestSlot = 240
const { marksOfBar, marksOfFutureSlot } = markEvents()

function startWorker(): Worker {
  const url = URL.createObjectURL(new Blob([workerScript], { type: 'text/javascript' }))
  const worker = new Worker(url)
  URL.revokeObjectURL(url)
  worker.addEventListener('message', ({ data }: MessageEvent<MarkAnswer>) => {
    if (data.type === 'kLineEvent') takeAnswer(data)
  })
  return worker
}

/** Calculations are numbered, so that a late answer never brings back the markers of another symbol. */
let calculations = 0

function takeAnswer({ indexObjName, calculation, list }: MarkAnswer): void {
  const data = indexDataMap[indexObjName]
  if (data?.calculation !== calculation) return
  // Bars that came meanwhile moved all others.
  for (const mark of list) mark.idx += data.newBars
  data.array = list
  engine.need_refresh = true
}

const filterOf = (panel: _PanelParam) => ({
  kLineEvent: panel.kLineEvent,
  kLineEventType,
  replayMode: engine.webChart_ReplayMode,
})

/** The slot that a new bar brings: the farthest in the future; in a replay, which knows no future, the bar itself. */
function newMarks(panel: _PanelParam): KLineEventMark[] {
  const [bar, older] = panelPointsMap[panel.name]
  const filter = { ...filterOf(panel), eventList: webChart_getKLineEventList(panel.name, older ? [bar, older] : [bar]) }
  return engine.webChart_ReplayMode
    ? marksOfBar(0, bar, older, filter)
    : marksOfFutureSlot(-farthestSlot, farthestSlot, panel.x_stand_array, filter)
}

const isSame = (a: KLineEventMark | null, b: KLineEventMark): boolean => a?.idx === b.idx && a.type === b.type

/** A place in the panel whose marker lies within reach. */
const markAt = (layer: DrawObj, x: number, y: number): MarkPlace | undefined =>
  ((layer.assistSelect ?? []) as MarkPlace[]).find((place) => isNear(x, y, place, k_line_event.radius))

/** The markers of a bar stand on each other, from just above the time axis. */
function heightOf({ eIndex }: KLineEventMark, panel: _PanelParam): number {
  return plotHeight(panel) - 20 - eIndex * (2 * k_line_event.radius + 5)
}

function paintMark(ctx: CanvasRenderingContext2D, panel: _PanelParam, mark: KLineEventMark, { x, y }: Point): void {
  const { flag, color, radius, hoverObj, selectObj } = k_line_event
  const colour = color[mark.type]
  const isSelected = isSame(selectObj, mark)
  ctx.setLineDash([])
  setContext(ctx, { fillStyle: panel._themeOption.backgroundColor, strokeStyle: colour, lineWidth: 2 })
  ctx.beginPath()
  ctx.arc(x, y, radius, 0, 2 * Math.PI)
  ctx.fill()
  ctx.stroke()
  if (isSelected || isSame(hoverObj, mark)) {
    setContext(ctx, { fillStyle: getFillColorByLineColor(colour, isSelected ? 100 : 15), lineWidth: 1 })
    ctx.fill()
    const price = mark.idx < 0 ? panel._newPrice_obj.c : getElement(mark.idx, panel)?.l
    ctx.setLineDash([6, 6])
    ctx.beginPath()
    ctx.moveTo(x - 1, y - radius - 3)
    ctx.lineTo(x - 1, getYaxisValue(Number(price), panel))
    ctx.stroke()
    ctx.setLineDash([])
  }
  setContext(ctx, { fillStyle: isSelected ? '#ffffff' : colour, font: 'bold 12px Arial' })
  Object.assign(ctx, { textAlign: 'center', textBaseline: 'middle' })
  ctx.fillText(flag[mark.type], x, y)
}

/** The main panel of the chart that lies over the others. */
function frontPanel(): _PanelParam | undefined {
  const boxes = Object.entries(parentBoxInfoMap).sort(([, a], [, b]) => b.zIndex - a.zIndex)
  return webChart_GetPanelParamByName(boxes[0]?.[0])
}

export const k_line_event: IndexModule & Interaction = {
  flag: ['C', 'D', 'S', 'E', 'N'],
  color: ['#F78B02', '#476DF7', '#17C784', '#FF3CF3', '#8A3FFC'],
  radius: 8,
  hoverObj: null,
  lastHoverObj: null,
  selectObj: null,
  closeObj: null,

  calc(obj, firstIndex, width) {
    const panel = webChart_GetPanelParamByName(obj.belong)
    const { begin, bars } = barsToCompute(obj, firstIndex, width)
    if (!panel || bars.length === 0) return
    const eventList = webChart_getKLineEventList(panel.name, bars)
    const data: IndexData = { begin, end: begin + bars.length, calculation: ++calculations, newBars: 0 }
    indexDataMap[obj.name] = data
    if (eventList.length === 0) {
      data.array = []
      return
    }
    const request: MarkRequest = {
      type: 'calcKLineEvent',
      ...filterOf(panel),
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

  calcNewData(obj, type) {
    const data = indexDataMap[obj.name]
    const panel = webChart_GetPanelParamByName(obj.belong)
    if (!data || !panel || type !== indexNewDataType.ADD) return
    data.newBars += 1
    data.end = (data.end ?? 0) + 1
    for (const mark of data.array ?? []) mark.idx += 1
    if (data.begin) data.begin += 1
    else data.array?.push(...newMarks(panel))
  },

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    const places: MarkPlace[] = []
    obj.assistSelect = places
    const marks: KLineEventMark[] | undefined = indexDataMap[obj.name]?.array
    if (panel.wItem < 2 || !marks) return
    const { hoverObj, selectObj } = k_line_event
    // The touched kinds lie over the others, and the touched markers over their kind.
    const rank = (mark: KLineEventMark) => {
      if (hoverObj?.type === mark.type) return isSame(hoverObj, mark) ? 4 : 3
      if (selectObj?.type === mark.type) return isSame(selectObj, mark) ? 2 : 1
      return 0
    }
    const visible = marks.filter(({ idx }) => idx >= firstIndex && idx <= lastIndex)
    for (const mark of visible.sort((a, b) => rank(a) - rank(b))) {
      const place = { x: getXValueByIdx(mark.idx, panel), y: heightOf(mark, panel) }
      paintMark(ctx, panel, mark, place)
      places.push({ ...place, data: mark })
    }
    places.sort((a, b) => a.x - b.x)
  },

  isMouseIn(x, y, obj, panel) {
    const hit = markAt(obj, x, y)
    k_line_event.hoverObj = hit?.data ?? null
    if (!hit) return false
    if (k_line_event.lastHoverObj !== hit.data) {
      k_line_event.lastHoverObj = hit.data
      services.redrawPanel(panel)
    }
    return true
  },

  click(x, y, obj, panel) {
    const hit = markAt(obj, x, y)
    if (!hit || parentBoxInfoMap[panel.name]?.noDataType) return
    if (k_line_event.closeObj && isSame(k_line_event.closeObj, hit.data)) {
      k_line_event.closeObj = null
      return
    }
    webChart_sendMsg(webChart_msgType.SHOW_EVENT_DIALOG, { panelName: panel.name, event: hit })
    k_line_event.selectObj = hit.data
    services.redrawPanel(panel)
  },

  close(panel, layer, x = Number.NaN, y = Number.NaN) {
    const { selectObj } = k_line_event
    if (!selectObj) return
    webChart_sendMsg(webChart_msgType.HIDE_EVENT_DIALOG)
    const hit = layer && markAt(layer, x, y)
    if (hit && isSame(selectObj, hit.data)) k_line_event.closeObj = hit.data
    k_line_event.selectObj = null
    k_line_event.hoverObj = null
    const shown = panel ?? frontPanel()
    if (shown) services.redrawPanel(shown)
  },
}

indexModules.register([T.KLINE_EVENT], k_line_event)
page.worker = startWorker()
