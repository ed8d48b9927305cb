/**
 * Paints the footprints of the bars in view: a cell for each price row and side, the value area, imbalances, and a board
 * with the totals. Everything is collected first, so that colours and fonts are set once and all figures have one size.
 */
import { type PanelScale, panelScale } from '../axes/panelScale'
import { getFontColorByBgColor, hex2rgb, inkOn } from '../paint/colours'
import type { HitRect } from '../paint/hit'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { engine } from '../state/engine'
import type { _PanelParam, KLinePoint, VisibleBar } from '../state/records'
import { webChart_LineType } from '../vocabulary/enumerations'
import { type FootprintOptions, footprintLayout } from '../vocabulary/footprintOptions'
import { drawBoards, type SummedBar } from './footprintBoards'
import { type FootprintCells, type FootprintPlaces, footprintCells, footprintPlaces } from './footprintColumns'
import type { FootprintBar } from './footprintData'
import { imbalancesOf, placeZones, zoneEnd, zonesReachingOn } from './footprintImbalances'
import { footprintStrip } from './footprintStrips'
import { rowAt } from './liveRows'
import { getFontSize, largestFont, transFormNum } from './volumeTexts'

type Context = CanvasRenderingContext2D

/** In px. Smaller figures can't be read: then none is written. */
const smallestFont = 8
const labelMargin = 2
/** Slots at least so wide, in px, have room for the marks of the value area, and for their names. */
const markedSlot = 11
const namedSlot = 217
/** px between a bar and the marks and zones of its imbalances. */
const markDistance = 2
/** With more of them in sight than a frame has time for, cells are painted as strips. */
const mostCells = 5000
/** ms of a frame for bars that it sees for the first time, or at another zoom. The rest of them follow in the next frames. */
const timeForNewBars = 2

interface Box extends HitRect {
  y: number
  height: number
}

interface Cell extends Box {
  readonly text: string
}

interface Strip extends HitRect {
  readonly picture: HTMLCanvasElement
  readonly column: number
  /** So many of its cells are there; the uppermost one may have too few rows. */
  readonly cells: number
}

interface AreaEdge {
  readonly name: 'VAL' | 'VAH'
  readonly x: number
  readonly y: number
}

class FootprintPicture {
  private readonly scale: PanelScale
  private readonly places: FootprintPlaces
  private readonly plotRight: number
  private readonly digits: number
  /** The colour of the value area's marks. */
  private readonly ink: string
  private readonly boxes = new Map<string, Box[]>()
  private readonly cells = new Map<string, Cell[]>()
  private readonly strips: Strip[] = []
  /** ms that new bars have taken. */
  private spent = 0
  private readonly areaEdges: AreaEdge[] = []
  private readonly summed: SummedBar[] = []
  /** The size at which all figures fit. */
  private fontSize = largestFont

  /** Rows of a `dense` picture stand without gaps, and those within a px are painted as one. */
  constructor(
    private readonly panel: _PanelParam,
    private readonly options: FootprintOptions,
    private readonly isDense: boolean,
  ) {
    this.scale = panelScale(panel)
    this.places = footprintPlaces(panel, options.type)
    this.plotRight = panel.width - panel.y_axis.width + 1
    this.ink = inkOn(panel._themeOption.backgroundColor, options.pointColor)
    this.digits = Math.min(Number(panel.stock?.volDigits) || 0, 2)
    if (isDense) this.fontSize = 0
  }

  /** How many of a bar's rows are painted as one. Always the same ones, wherever the chart is moved. */
  private sharedRows([first, second]: readonly number[]): number {
    const height = this.scale.y(first) - this.scale.y(second)
    return this.isDense && height < 1 ? 2 ** Math.ceil(Math.log2(1 / height)) : 1
  }

  /** Lets `find` work out what it doesn't know of a bar, as long as there is time for it. */
  private prepare<Found>(find: (hasTime: boolean) => Found): Found {
    const hasTime = !this.isDense || this.spent < timeForNewBars
    if (!hasTime) engine.need_refresh = true
    const start = performance.now()
    const found = find(hasTime)
    this.spent += performance.now() - start
    return found
  }

  private priceAt(y: number): number {
    return (this.scale.y(0) - y) / (this.scale.y(0) - this.scale.y(1))
  }

  addBar(index: number, bar: FootprintBar): void {
    const { priceRange: edges = [] } = bar
    const shared = this.sharedRows(edges)
    const cells = this.prepare((hasTime) => {
      const found = footprintCells(bar, this.options, shared, hasTime)
      if (this.isDense && found?.area) footprintStrip(found)
      return found
    })
    if (!cells?.area) return
    const { area } = cells
    const centre = this.scale.x(index)
    if (this.isDense) this.addStrips(centre, edges, cells)
    else this.addCells(centre, edges, cells, area.midSize)
    if (this.options.isVolumnPoint) {
      const x = centre + this.places.columns[0]
      this.areaEdges.push({ name: 'VAL', x, y: this.scale.y(edges[area.beforeSize + 1]) })
      this.areaEdges.push({ name: 'VAH', x, y: this.scale.y(edges[area.afterSize]) })
    }
    this.summed.push({ bar, centre, bottom: this.scale.y(edges[0]) })
  }

  private addCells(centre: number, edges: readonly number[], { columns }: FootprintCells, busiest: number): void {
    const { columnWidth: width, columns: places } = this.places
    const height = this.scale.y(edges[0]) - this.scale.y(edges[1])
    const from = Math.max(rowAt(edges, 0, this.priceAt(this.panel.height)), 0)
    const to = Math.min(rowAt(edges, 0, this.priceAt(0)) + 1, edges.length - 1)
    for (const [i, { values, colors }] of columns.entries()) {
      const x = centre + places[i]
      for (let row = from; row < to; row++) {
        const y = this.scale.y(edges[row + 1])
        const color = this.options.showPOC && row === busiest ? this.options.pocColor : colors[row]
        this.add(this.cells, color, { x, y, width, height: height - 1, text: this.labelOf(values[row], height) })
      }
    }
  }

  private addStrips(centre: number, edges: readonly number[], cells: FootprintCells): void {
    const picture = footprintStrip(cells)
    const y = this.scale.y(edges[edges.length - 1])
    const place = { y, height: this.scale.y(edges[0]) - y, width: this.places.columnWidth }
    for (const [column, left] of this.places.columns.entries()) {
      this.strips.push({ picture, column, cells: (edges.length - 1) / cells.shared, x: centre + left, ...place })
    }
  }

  /** The figure of a cell. One that doesn't fit leaves all cells without. */
  private labelOf(value: number, height: number): string {
    if (this.fontSize < smallestFont) return ''
    const text = (value < 0 ? '-' : '') + transFormNum(Math.abs(value), true, { digits: this.digits })
    const limits = { paddingSize: labelMargin, minFontSize: smallestFont, maxFontSize: this.fontSize }
    this.fontSize = getFontSize(this.places.columnWidth, height, limits, text)
    return text
  }

  private add<Kind extends Box>(groups: Map<string, Kind[]>, color: string, box: Kind): void {
    const others = groups.get(color)
    if (others) others.push(box)
    else groups.set(color, [box])
  }

  /** A box beside one row, or a cell of several, from edge to edge. In a dense picture it goes on with the one below. */
  private addBeside(color: string, x: number, width: number, [low, high]: readonly [number, number]): void {
    const [bottom, y] = [this.scale.y(low), this.scale.y(high)]
    const below = this.isDense ? this.boxes.get(color)?.at(-1) : undefined
    if (below?.x === x && below.width === width && Math.abs(below.y - bottom) < 0.01) {
      below.height += below.y - y
      below.y = y
    } else this.add(this.boxes, color, { x, y, width, height: bottom - y - (this.isDense ? 0 : 1) })
  }

  /** Bars left of the view count too: their zones may reach into it. */
  addImbalances(bars: readonly KLinePoint[], points: readonly FootprintBar[], first: number, last: number): void {
    const { options, places, scale } = this
    const find = (bar: FootprintBar) =>
      this.prepare((hasTime) => imbalancesOf(bar, options, this.sharedRows(bar.priceRange ?? []), hasTime))
    const visible = { low: this.priceAt(this.panel.height), high: this.priceAt(0) }
    const zones = zonesReachingOn(bars, points, last, visible, find)
    for (let index = first; index <= last; index++) {
      const imbalances = points[index] && find(points[index])
      const { priceRange: edges } = points[index] ?? {}
      if (!imbalances || !edges) continue
      zones.push(...placeZones(index, points[index], imbalances))
      if (!options.imbalanceHighLight) continue
      const centre = scale.x(index)
      const sides = [
        [imbalances.sells, options.sellImbalanceColor, centre + places.columns[0] - markDistance],
        [imbalances.buys, options.buyImbalanceColor, centre + places.right + markDistance],
      ] as const
      for (const [rows, color, x] of sides) {
        for (const row of rows) {
          const top = Math.min(row + imbalances.shared, edges.length - 1)
          this.addBeside(color, x - 1, 2, [edges[row], edges[top]])
        }
      }
    }
    const colors = [options.sellImbalanceColor, options.buyImbalanceColor].map((color) => `${hex2rgb(color)?.color}7e`)
    for (const { index, zone, edges } of zones) {
      const end = zoneEnd(edges, bars, Math.min(index - 1, last), first)
      const x = Math.max(scale.x(index) + places.right + markDistance, 0)
      const right = end < 0 ? this.plotRight : scale.x(end) + places.left - markDistance
      if (right > x) this.addBeside(colors[Number(zone.isBuy)], x, right - x, edges)
    }
  }

  paint(ctx: Context): void {
    this.fill(ctx, this.boxes)
    this.fill(ctx, this.cells)
    this.paintStrips(ctx)
    this.paintAreaEdges(ctx)
    const isLabelled = this.fontSize >= smallestFont
    drawBoards(ctx, this.summed, this.options, this.places, {
      fontSize: this.fontSize,
      isLabelled,
      digits: this.digits,
    })
    if (isLabelled) this.paintLabels(ctx)
  }

  private fill(ctx: Context, groups: ReadonlyMap<string, readonly HitRect[]>): void {
    for (const [fillStyle, boxes] of groups) {
      setContext(ctx, { fillStyle })
      for (const { x, y, width, height } of boxes) ctx.fillRect(x, y, width, height)
    }
  }

  private paintStrips(ctx: Context): void {
    // Its cells are no photograph.
    ctx.imageSmoothingEnabled = false
    for (const { picture, column, cells, x, y, width, height } of this.strips) {
      ctx.drawImage(picture, column, picture.height - cells, 1, cells, x, y, width, height)
    }
    ctx.imageSmoothingEnabled = true
  }

  private paintLabels(ctx: Context): void {
    setContext(ctx, { font: `${this.fontSize}px HarmonyOSRegular`, textAlign: 'center', textBaseline: 'middle' })
    for (const [color, cells] of this.cells) {
      setContext(ctx, { fillStyle: getFontColorByBgColor(color) })
      for (const { text, x, y, width, height } of cells) ctx.fillText(text, x + width / 2, y + height / 2)
    }
  }

  /** Arrows beside the value area's first and last row; between two columns of figures, lines as well. */
  private paintAreaEdges(ctx: Context): void {
    if (this.options.type === footprintLayout.SELL_AND_BUY) {
      setContext(ctx, { strokeStyle: this.ink, lineWidth: 1 })
      setLineStyle(ctx, webChart_LineType.DASHED, 1)
      ctx.beginPath()
      for (const { x, y } of this.areaEdges) {
        ctx.moveTo(x, y - 0.5)
        ctx.lineTo(x + this.places.right - this.places.left, y - 0.5)
      }
      ctx.stroke()
      ctx.setLineDash([])
    }
    if (this.panel.wItem <= markedSlot) return
    setContext(ctx, { fillStyle: this.ink, font: '10px HarmonyOSRegular', textAlign: 'right' })
    for (const { name, x, y } of this.areaEdges) {
      ctx.beginPath()
      ctx.moveTo(x - 6, y - 2)
      ctx.lineTo(x - 2, y)
      ctx.lineTo(x - 6, y + 2)
      ctx.fill()
      if (this.panel.wItem > namedSlot) ctx.fillText(name, x - 7, y + 2)
    }
  }
}

export function drawFootprints(
  ctx: Context,
  panel: _PanelParam,
  visible: readonly VisibleBar[],
  { series, points }: { readonly series: readonly KLinePoint[]; readonly points: readonly FootprintBar[] },
  options: FootprintOptions,
): void {
  const bars = visible.filter(({ x }) => points[x]?.volumns?.length)
  const picture = new FootprintPicture(panel, options, isDense(panel, bars, points))
  for (const { x: index } of bars) picture.addBar(index, points[index])
  if (options.showImbalance) picture.addImbalances(series, points, visible[0].x, visible[visible.length - 1].x)
  picture.paint(ctx)
}

/** Whether some rows are lower than a px, or all in sight too many to be painted one by one. */
function isDense(panel: _PanelParam, visible: readonly VisibleBar[], points: readonly FootprintBar[]): boolean {
  const { y } = panelScale(panel)
  let rows = 0
  for (const { x } of visible) {
    const { priceRange: [first, second] = [], volumns = [] } = points[x]
    const height = y(first) - y(second)
    if (height < 1) return true
    rows += Math.min(volumns.length, panel.height / height)
  }
  return rows > mostCells
}
