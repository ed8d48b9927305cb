/**
 * Paints the footprints of the bars in view: a cell for each price row and side, the value area, imbalances, and a board
 * with the totals. Everything is collected first, so that colours and fonts are set once and all figures have one size.
 */
import { type PanelScale, panelScale } from '../axes/panelScale'
import { getFontColorByBgColor, hex2rgb, inkOn } from '../paint/colours'
import type { HitRect } from '../paint/hit'
import { setContext, setLineStyle } from '../paint/lineStyle'
import type { _PanelParam, KLinePoint, VisibleBar } from '../state/records'
import { webChart_LineType } from '../vocabulary/enumerations'
import { type FootprintOptions, footprintLayout } from '../vocabulary/footprintOptions'
import { drawBoards, type SummedBar } from './footprintBoards'
import { type FootprintPlaces, footprintCells, footprintPlaces } from './footprintColumns'
import type { FootprintBar } from './footprintData'
import { imbalancesOf, zoneEnd, zonesReachingOn } from './footprintImbalances'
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

interface Cell extends HitRect {
  readonly text: string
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
  private readonly boxes = new Map<string, HitRect[]>()
  private readonly cells = new Map<string, Cell[]>()
  private readonly areaEdges: AreaEdge[] = []
  private readonly summed: SummedBar[] = []
  /** The size at which all figures fit. */
  private fontSize = largestFont

  constructor(
    private readonly panel: _PanelParam,
    private readonly options: FootprintOptions,
  ) {
    this.scale = panelScale(panel)
    this.places = footprintPlaces(panel, options.type)
    this.plotRight = panel.width - panel.y_axis.width + 1
    this.ink = inkOn(panel._themeOption.backgroundColor, options.pointColor)
    this.digits = Math.min(Number(panel.stock?.volDigits) || 0, 2)
  }

  /** The height of a bar's rows in px. */
  private rowHeight([first, second]: readonly number[]): number {
    return this.scale.y(first) - this.scale.y(second)
  }

  addBar(index: number, bar: FootprintBar): void {
    const { priceRange: edges } = bar
    const { columns, area } = footprintCells(bar, this.options)
    if (!area || !edges) return
    const centre = this.scale.x(index)
    const tops = edges.map((edge) => this.scale.y(edge))
    const height = tops[0] - tops[1]
    const width = this.places.columnWidth
    for (const [i, { values, colors }] of columns.entries()) {
      const x = centre + this.places.columns[i]
      for (let row = 0; row < values.length; row++) {
        const y = tops[row + 1]
        if (y > this.panel.height || y + height < 0) continue
        const isBusiest = this.options.showPOC && row === area.midSize
        const color = isBusiest ? this.options.pocColor : colors[row]
        this.add(this.cells, color, { x, y, width, height: height - 1, text: this.labelOf(values[row], height) })
      }
    }
    if (this.options.isVolumnPoint) {
      const x = centre + this.places.columns[0]
      this.areaEdges.push({ name: 'VAL', x, y: tops[area.beforeSize + 1] })
      this.areaEdges.push({ name: 'VAH', x, y: tops[area.afterSize] })
    }
    this.summed.push({ bar, centre, bottom: tops[0] })
  }

  /** The figure of a cell. One that doesn't fit leaves all cells without. */
  private labelOf(value: number, height: number): string {
    if (this.fontSize < smallestFont) return ''
    const text = (value < 0 ? '-' : '') + transFormNum(Math.abs(value), true, { digits: this.digits })
    const limits = { paddingSize: labelMargin, minFontSize: smallestFont, maxFontSize: this.fontSize }
    this.fontSize = getFontSize(this.places.columnWidth, height, limits, text)
    return text
  }

  private add<Box extends HitRect>(groups: Map<string, Box[]>, color: string, box: Box): void {
    const others = groups.get(color)
    if (others) others.push(box)
    else groups.set(color, [box])
  }

  /** Bars left of the view count too: their zones may reach into it. */
  addImbalances(bars: readonly KLinePoint[], points: readonly FootprintBar[], first: number, last: number): void {
    const { options, places, scale } = this
    const pixelsForPrice = scale.y(0) - scale.y(1)
    const priceAt = (y: number) => (scale.y(0) - y) / pixelsForPrice
    const zones = zonesReachingOn(bars, points, last, { low: priceAt(this.panel.height), high: priceAt(0) }, options)
    for (let index = first; index <= last; index++) {
      const imbalances = points[index] && imbalancesOf(points[index], options)
      const { priceRange: edges } = points[index] ?? {}
      if (!imbalances || !edges) continue
      for (const zone of imbalances.zones) zones.push({ index, zone })
      if (!options.imbalanceHighLight) continue
      const centre = scale.x(index)
      const [sellX, buyX] = [centre + places.columns[0] - markDistance, centre + places.right + markDistance]
      for (const row of imbalances.sells) this.addMark(options.sellImbalanceColor, sellX, edges, row)
      for (const row of imbalances.buys) this.addMark(options.buyImbalanceColor, buyX, edges, row)
    }
    for (const { index, zone } of zones) {
      const { priceRange: edges = [] } = points[index]
      const end = zoneEnd([edges[zone.row], edges[zone.row + 1]], bars, Math.min(index - 1, last), first)
      const x = Math.max(scale.x(index) + places.right + markDistance, 0)
      const right = end < 0 ? this.plotRight : scale.x(end) + places.left - markDistance
      if (right <= x) continue
      const color = zone.isBuy ? options.buyImbalanceColor : options.sellImbalanceColor
      const place = { y: scale.y(edges[zone.row + 1]), height: this.rowHeight(edges) - 1 }
      this.add(this.boxes, `${hex2rgb(color)?.color}7e`, { x, width: right - x, ...place })
    }
  }

  private addMark(color: string, x: number, edges: readonly number[], row: number): void {
    const height = this.rowHeight(edges) - 1
    this.add(this.boxes, color, { x: x - 1, y: this.scale.y(edges[row + 1]), width: 2, height })
  }

  paint(ctx: Context): void {
    this.fill(ctx, this.boxes)
    this.fill(ctx, this.cells)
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
  const picture = new FootprintPicture(panel, options)
  for (const { x: index } of visible) if (points[index]?.volumns?.length) picture.addBar(index, points[index])
  if (options.showImbalance) picture.addImbalances(series, points, visible[0].x, visible[visible.length - 1].x)
  picture.paint(ctx)
}
