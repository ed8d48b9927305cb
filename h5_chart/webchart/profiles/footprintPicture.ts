/**
 * Paints the footprints of the visible bars: a cell for each price row and column, the value area, the imbalances, and
 * a table with the totals. All shapes are collected before they are painted, so that each colour and font is set only
 * once, and all numbers have the same size.
 */
import { type PanelScale, panelScale } from '../axes/panelScale'
import { getFontColorByBgColor, getVisibleLineColour, hex2rgb } from '../paint/colours'
import type { HitRect } from '../paint/hit'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { engine } from '../state/engine'
import type { _PanelParam, KLinePoint, VisibleBar } from '../state/records'
import type { ValueArea } from '../state/volumeProfiles'
import { webChart_LineType } from '../vocabulary/enumerations'
import { type FootprintOptions, footprintLayout } from '../vocabulary/footprintOptions'
import { drawTotals, type PlacedBar } from './footprintBoards'
import { type FootprintCells, type FootprintMetrics, getFootprintCells, getFootprintMetrics } from './footprintColumns'
import type { FootprintBar, FootprintData } from './footprintData'
import {
  type BarZone,
  findZoneEnd,
  findZonesReachingView,
  getImbalances,
  type Imbalance,
  type PriceRange,
} from './footprintImbalances'
import { footprintStrip } from './footprintStrips'
import { rowIndexAt } from './liveRows'
import { getFontSize, largestFontSize, transFormNum } from './volumeTexts'

type Context = CanvasRenderingContext2D
/** The bars of a chart and their footprints. */
type LoadedBars = Pick<FootprintData, 'series' | 'points'>

/** Minimum font size in px. If one number doesn't fit at this size, no cell shows a number. */
const minNumberSize = 8
const numberPadding = 2
/** Arrows mark the value area if the slots are wider than this, in px. */
const minArrowSlot = 11
/** The arrows at the value area have the labels "VAL" and "VAH" if the slots are wider than this, in px. */
const minArrowLabelSlot = 217
/** Distance in px between a bar and the marks and zones of its imbalances. */
const markDistance = 2
/**
 * With more visible rows than this, a frame has no time to paint single cells. Each column is painted as a strip
 * instead.
 */
const maxSingleRows = 5000
/**
 * Time in ms that a frame may spend on preparing bars that are new, or are shown at another zoom. The next frames
 * prepare the remaining bars.
 */
const maxPrepareMs = 2

interface Cell extends HitRect {
  readonly text: string
}

/**
 * A column of a dense footprint. It is painted by stretching a column of pixels in `image`, one pixel for each cell.
 */
interface Strip extends HitRect {
  readonly image: HTMLCanvasElement
  /** Index of the pixel column in the image. */
  readonly column: number
  /** Number of cells. Not a whole number if the uppermost cell has fewer rows than the others. */
  readonly cellCount: number
}

/** The lower (VAL) or upper (VAH) edge of a value area, at the left side of the first column. */
interface AreaEdge {
  readonly name: 'VAL' | 'VAH'
  readonly x: number
  readonly y: number
}

class FootprintPicture {
  private readonly scale: PanelScale
  private readonly metrics: FootprintMetrics
  private readonly plotRight: number
  private readonly visiblePrices: PriceRange
  private readonly digits: number
  /** Colour of the marks of the value area. */
  private readonly markColor: string
  private readonly boxes = new Map<string, HitRect[]>()
  private readonly cells = new Map<string, Cell[]>()
  private readonly strips: Strip[] = []
  /** Time in ms that this frame has spent on preparing bars. */
  private prepareMs = 0
  private readonly valueAreaEdges: AreaEdge[] = []
  private readonly placedBars: PlacedBar[] = []
  /** The font size at which all numbers so far fit into their cells. */
  private fontSize = largestFontSize

  /** In a dense footprint, rows have no gaps, and rows that are less than 1 px high are combined into cells. */
  constructor(
    private readonly panel: _PanelParam,
    private readonly options: FootprintOptions,
    private readonly isDense: boolean,
  ) {
    this.scale = panelScale(panel)
    this.metrics = getFootprintMetrics(panel, options.type)
    this.plotRight = panel.width - panel.y_axis.width + 1
    const zeroY = this.scale.y(0)
    // The price scale is linear, so every price step of 1 has the same height in px.
    const unitHeight = zeroY - this.scale.y(1)
    const priceAt = (y: number) => (zeroY - y) / unitHeight
    this.visiblePrices = { low: priceAt(panel.height), high: priceAt(0) }
    this.markColor = getVisibleLineColour(panel._themeOption.backgroundColor, options.pointColor)
    this.digits = Math.min(Number(panel.stock?.volDigits) || 0, 2)
    // A size below `minNumberSize` means that no cell has a number.
    if (isDense) this.fontSize = 0
  }

  /**
   * Returns how many rows of a bar are combined into one cell. The number depends only on the zoom, so that cells stay
   * the same while the chart scrolls.
   */
  private countRowsPerCell(rowEdges: readonly number[]): number {
    const rowHeight = this.scale.y(rowEdges[0]) - this.scale.y(rowEdges[1])
    const mustCombineRows = this.isDense && rowHeight < 1
    // The smallest power of two that makes a cell at least 1 px high.
    return mustCombineRows ? 2 ** Math.ceil(Math.log2(1 / rowHeight)) : 1
  }

  /**
   * Calls `getData`. If this frame has no time left to compute data, `getData` may only return what is cached, and
   * another frame is requested.
   */
  private withTimeLimit<Data>(getData: (mayCompute: boolean) => Data): Data {
    const mayCompute = !this.isDense || this.prepareMs < maxPrepareMs
    if (!mayCompute) engine.need_refresh = true
    const start = performance.now()
    const data = getData(mayCompute)
    this.prepareMs += performance.now() - start
    return data
  }

  addBar(index: number, bar: FootprintBar): void {
    const { priceRange: rowEdges = [] } = bar
    const cells = this.prepareCells(bar, this.countRowsPerCell(rowEdges))
    if (!cells?.valueArea) return

    const centreX = this.scale.x(index)
    if (this.isDense) this.addStrips(centreX, rowEdges, cells)
    else this.addCells(centreX, rowEdges, cells)
    if (this.options.isVolumnPoint) this.addValueAreaEdges(centreX, rowEdges, cells.valueArea)
    this.placedBars.push({ bar, centreX, bottomY: this.scale.y(rowEdges[0]) })
  }

  /** Returns the cells of a bar, or undefined if this frame has no time left to compute them. */
  private prepareCells(bar: FootprintBar, rowsPerCell: number): FootprintCells | undefined {
    return this.withTimeLimit((mayCompute) => {
      const cells = getFootprintCells(bar, this.options, rowsPerCell, mayCompute)
      // Only fills the cache of `footprintStrip`, so that this time counts, too. `addStrips` gets the strip from there.
      if (this.isDense && cells?.valueArea) footprintStrip(cells)
      return cells
    })
  }

  private addValueAreaEdges(centreX: number, rowEdges: readonly number[], valueArea: ValueArea): void {
    const { beforeSize: rowBelowArea, afterSize: rowAboveArea } = valueArea
    const x = centreX + this.metrics.columnLefts[0]
    // `rowEdges` has the lower edge of each row.
    this.valueAreaEdges.push({ name: 'VAL', x, y: this.scale.y(rowEdges[rowBelowArea + 1]) })
    this.valueAreaEdges.push({ name: 'VAH', x, y: this.scale.y(rowEdges[rowAboveArea]) })
  }

  private addCells(centreX: number, rowEdges: readonly number[], { columns, valueArea }: FootprintCells): void {
    const { options, metrics } = this
    const pocRow = options.showPOC ? valueArea?.midSize : undefined
    const width = metrics.columnWidth
    const rowHeight = this.scale.y(rowEdges[0]) - this.scale.y(rowEdges[1])
    // There is one more edge than there are rows.
    const highestRow = rowEdges.length - 2
    const lowestVisibleRow = Math.max(rowAt(this.visiblePrices.low, rowEdges), 0)
    const highestVisibleRow = Math.min(rowAt(this.visiblePrices.high, rowEdges), highestRow)
    for (const [i, { values, colors }] of columns.entries()) {
      const x = centreX + metrics.columnLefts[i]
      for (let row = lowestVisibleRow; row <= highestVisibleRow; row++) {
        const y = this.scale.y(rowEdges[row + 1])
        const text = this.formatAndFitNumber(values[row], rowHeight)
        const color = row === pocRow ? options.pocColor : colors[row]
        this.addToGroup(this.cells, color, { x, y, width, height: rowHeight - 1, text })
      }
    }
  }

  private addStrips(centreX: number, rowEdges: readonly number[], cells: FootprintCells): void {
    const image = footprintStrip(cells)
    // Not a whole number if the uppermost cell has fewer rows than the others.
    const cellCount = (rowEdges.length - 1) / cells.rowsPerCell
    const width = this.metrics.columnWidth
    const y = this.scale.y(rowEdges[rowEdges.length - 1])
    const height = this.scale.y(rowEdges[0]) - y
    for (const [column, left] of this.metrics.columnLefts.entries()) {
      this.strips.push({ image, column, cellCount, x: centreX + left, y, width, height })
    }
  }

  /** Returns the text for the number in a cell, and reduces the font size of all numbers until the text fits. */
  private formatAndFitNumber(value: number, height: number): string {
    if (this.fontSize < minNumberSize) return ''
    const sign = value < 0 ? '-' : ''
    const text = sign + transFormNum(Math.abs(value), true, { digits: this.digits })
    const limits = { paddingSize: numberPadding, minFontSize: minNumberSize, maxFontSize: this.fontSize }
    // Less than `minNumberSize` if the text doesn't fit. `paint` then leaves out all numbers.
    this.fontSize = getFontSize(this.metrics.columnWidth, height, limits, text)
    return text
  }

  private addToGroup<Item extends HitRect>(groups: Map<string, Item[]>, color: string, box: Item): void {
    const group = groups.get(color)
    if (group) group.push(box)
    else groups.set(color, [box])
  }

  /**
   * Adds a box between two prices, beside the cells of a bar. In a dense footprint, the box is merged with an adjacent
   * one of the same colour below it.
   */
  private addImbalanceBox(color: string, x: number, width: number, { low, high }: Imbalance): void {
    const y = this.scale.y(high)
    const bottom = this.scale.y(low)
    if (!this.isDense) {
      this.addToGroup(this.boxes, color, { x, y, width, height: bottom - y - 1 })
      return
    }

    const previousBox = this.boxes.get(color)?.at(-1)
    const hasSameColumn = previousBox?.x === x && previousBox.width === width
    // The tolerance allows for rounding errors.
    if (hasSameColumn && Math.abs(previousBox.y - bottom) < 0.01) {
      previousBox.height += previousBox.y - y
      previousBox.y = y
    } else {
      this.addToGroup(this.boxes, color, { x, y, width, height: bottom - y })
    }
  }

  /**
   * Adds the imbalances of the visible bars, from `newestIndex` to `oldestIndex`, and the zones of older bars that
   * reach into the view.
   */
  addImbalances({ series: bars, points: footprints }: LoadedBars, newestIndex: number, oldestIndex: number): void {
    const findImbalances = (bar: FootprintBar) => this.findImbalances(bar)
    const zones = findZonesReachingView(bars, footprints, oldestIndex, this.visiblePrices, findImbalances)
    for (let barIndex = newestIndex; barIndex <= oldestIndex; barIndex++) {
      const footprint = footprints[barIndex]
      const imbalances = (footprint && findImbalances(footprint)) ?? []
      for (const imbalance of imbalances) if (imbalance.isZone) zones.push({ barIndex, zone: imbalance })
      if (this.options.imbalanceHighLight) this.addImbalanceMarks(barIndex, imbalances)
    }
    this.addZones(zones, bars, newestIndex, oldestIndex)
  }

  /** Returns the imbalances of a bar, or undefined if this frame has no time left to compute them. */
  private findImbalances(bar: FootprintBar): readonly Imbalance[] | undefined {
    const rowsPerCell = this.countRowsPerCell(bar.priceRange ?? [])
    return this.withTimeLimit((mayCompute) => getImbalances(bar, this.options, rowsPerCell, mayCompute))
  }

  /** Marks imbalances beside their cells: sells at the left side of the footprint, buys at the right side. */
  private addImbalanceMarks(barIndex: number, imbalances: readonly Imbalance[]): void {
    const { options, metrics } = this
    const centreX = this.scale.x(barIndex)
    const leftX = centreX + metrics.columnLefts[0] - markDistance
    const rightX = centreX + metrics.right + markDistance
    // A mark is 2 px wide.
    for (const imbalance of imbalances) {
      if (imbalance.isBuy) this.addImbalanceBox(options.buyImbalanceColor, rightX - 1, 2, imbalance)
      else this.addImbalanceBox(options.sellImbalanceColor, leftX - 1, 2, imbalance)
    }
  }

  /**
   * Adds zones from their bar to the visible bar that ends them, or to the price axis. The bars to the left of the view
   * haven't ended any of these zones.
   */
  private addZones(zones: readonly BarZone[], bars: readonly KLinePoint[], newestIndex: number, oldestIndex: number) {
    const { options, metrics, scale } = this
    // 0x7e is 49 % of 255.
    const sellColor = `${hex2rgb(options.sellImbalanceColor)?.color}7e`
    const buyColor = `${hex2rgb(options.buyImbalanceColor)?.color}7e`
    for (const { barIndex, zone } of zones) {
      // Newer bars have lower indexes. The search begins with the next bar, or with the first one in the view.
      const searchStart = Math.min(barIndex - 1, oldestIndex)
      const endIndex = findZoneEnd(zone, bars, searchStart, newestIndex)
      const hasEnded = endIndex >= 0
      const left = Math.max(scale.x(barIndex) + metrics.right + markDistance, 0)
      const right = hasEnded ? scale.x(endIndex) + metrics.left - markDistance : this.plotRight
      if (right > left) this.addImbalanceBox(zone.isBuy ? buyColor : sellColor, left, right - left, zone)
    }
  }

  paint(ctx: Context): void {
    this.fillBoxes(ctx, this.boxes)
    this.fillBoxes(ctx, this.cells)
    this.paintStrips(ctx)
    if (this.options.type === footprintLayout.SELL_AND_BUY) this.paintValueAreaLines(ctx)
    if (this.panel.wItem > minArrowSlot) this.paintValueAreaArrows(ctx)

    const { fontSize, digits } = this
    const areVisible = fontSize >= minNumberSize
    drawTotals(ctx, this.placedBars, this.options, this.metrics, { fontSize, areVisible, digits })
    if (areVisible) this.paintNumbers(ctx)
  }

  private fillBoxes(ctx: Context, groups: ReadonlyMap<string, readonly HitRect[]>): void {
    for (const [fillStyle, boxes] of groups) {
      setContext(ctx, { fillStyle })
      for (const { x, y, width, height } of boxes) ctx.fillRect(x, y, width, height)
    }
  }

  private paintStrips(ctx: Context): void {
    // Without smoothing, cells keep sharp edges when the image is stretched.
    ctx.imageSmoothingEnabled = false
    for (const { image, column, cellCount, x, y, width, height } of this.strips) {
      // The lowest cell is at the bottom of the image. `cellCount` may be a fraction: then only a part of the uppermost
      // pixel is painted.
      const imageTop = image.height - cellCount
      ctx.drawImage(image, column, imageTop, 1, cellCount, x, y, width, height)
    }
    ctx.imageSmoothingEnabled = true
  }

  private paintNumbers(ctx: Context): void {
    setContext(ctx, { font: `${this.fontSize}px HarmonyOSRegular`, textAlign: 'center', textBaseline: 'middle' })
    for (const [color, cells] of this.cells) {
      setContext(ctx, { fillStyle: getFontColorByBgColor(color) })
      for (const { text, x, y, width, height } of cells) ctx.fillText(text, x + width / 2, y + height / 2)
    }
  }

  private paintValueAreaLines(ctx: Context): void {
    setContext(ctx, { strokeStyle: this.markColor, lineWidth: 1 })
    setLineStyle(ctx, webChart_LineType.DASHED, 1)
    ctx.beginPath()
    for (const { x, y } of this.valueAreaEdges) {
      ctx.moveTo(x, y - 0.5)
      ctx.lineTo(x + this.metrics.right - this.metrics.left, y - 0.5)
    }
    ctx.stroke()
    ctx.setLineDash([])
  }

  private paintValueAreaArrows(ctx: Context): void {
    setContext(ctx, { fillStyle: this.markColor, font: '10px HarmonyOSRegular', textAlign: 'right' })
    for (const { name, x, y } of this.valueAreaEdges) {
      ctx.beginPath()
      ctx.moveTo(x - 6, y - 2)
      ctx.lineTo(x - 2, y)
      ctx.lineTo(x - 6, y + 2)
      ctx.fill()
      if (this.panel.wItem > minArrowLabelSlot) ctx.fillText(name, x - 7, y + 2)
    }
  }
}

/**
 * Returns the row that contains a price, -1 below all rows, and at least the number of rows above them. The last edge
 * counts as a row without height.
 */
const rowAt = (price: number, rowEdges: readonly number[]): number => rowIndexAt(rowEdges, 0, price)

/** Paints the footprints of all visible bars whose volumes are loaded. */
export function drawFootprints(
  ctx: Context,
  panel: _PanelParam,
  visibleBars: readonly VisibleBar[],
  data: LoadedBars,
  options: FootprintOptions,
): void {
  const { points: footprints } = data
  // `x` is the index of a bar.
  const loadedBars = visibleBars.filter(({ x }) => footprints[x]?.volumns?.length)
  const picture = new FootprintPicture(panel, options, isDense(panel, loadedBars, footprints))
  for (const { x: index } of loadedBars) picture.addBar(index, footprints[index])
  if (options.showImbalance) {
    const newestIndex = visibleBars[0].x
    const oldestIndex = visibleBars[visibleBars.length - 1].x
    picture.addImbalances(data, newestIndex, oldestIndex)
  }
  picture.paint(ctx)
}

/** Whether rows are less than 1 px high, or too many rows are visible to paint their cells one by one. */
function isDense(panel: _PanelParam, loadedBars: readonly VisibleBar[], footprints: readonly FootprintBar[]): boolean {
  const { y: priceToY } = panelScale(panel)
  let visibleRowCount = 0
  for (const { x: index } of loadedBars) {
    const { priceRange, volumns } = footprints[index]
    if (!priceRange || !volumns) continue
    const rowHeight = priceToY(priceRange[0]) - priceToY(priceRange[1])
    if (rowHeight < 1) return true
    visibleRowCount += Math.min(volumns.length, panel.height / rowHeight)
  }
  return visibleRowCount > maxSingleRows
}
