/**
 * Paints market profiles. In each price row, there is a cell for every time block in which the price was traded. The
 * cells are packed to the left, or each cell is placed at its own time. Also paints the point of control (POC, the row
 * with the most cells), the value area, the price range of the first bars, and the volumes at each price.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { calcPocHandle, isInValueArea } from '../objects/valueArea'
import { colorFrom16toRgba, getFillColorByLineColor, getFontColorByBgColor } from '../paint/colours'
import type { HitShape } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { horizontalLine } from '../paint/segments'
import { panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj, KLinePoint, Point } from '../state/records'
import { marketProfileOf, type TpoRangeData, type TpoRows, type ValueArea } from '../state/volumeProfiles'
import { findBarSpan, findHighAndLow, isPriceRangeVisible } from './barSpans'
import {
  boxBetweenPrices,
  type Histogram,
  hasExtendedLines,
  type Pen,
  ProfileShapes,
  type ProfileStyle,
} from './histogram'
import { lineEndIndex } from './lineEnds'
import { paletteOf, wordMap } from './marketPalette'

/** Settings for the edges of the value area that market profiles share with volume profiles. */
type EdgeSetting = `${'show' | 'extend'}${'VAH' | 'VAL'}` | `${'vah' | 'val'}Line${'Color' | 'Width' | 'Style'}`

interface MarketStyle extends Pick<ProfileStyle, EdgeSetting | 'showPOC' | 'extendPOC'> {
  /**
   * Places each cell at its own time, and leaves out the volumes. Otherwise, the cells of a row are packed to the left.
   */
  readonly expand: boolean
  /** Colours from which the colours of the time blocks are mixed. */
  readonly blockBg: readonly string[]
  /** Opacity of the cells outside the value area, in percent. */
  readonly unValueAreaOpacity: number
  /** Whether cells have a background. */
  readonly showBlock: boolean
  /** Whether cells have the letter of their time block. */
  readonly showText: boolean
  readonly pocBg: string
  readonly showMid: boolean
  readonly midPointColor: string
  readonly showOpen: boolean
  readonly showClose: boolean
  readonly closePointColor: string
  /** Number of first bars whose price range, the "initial balance", is marked at the start of a profile. */
  readonly IBR: number
  /** Size of the value area in percent. */
  readonly volumnPoint: number
  readonly vpDirection: 'left' | 'right' | 'none'
  /** Style of the volume profile beside the cells. */
  readonly vp: ProfileStyle
}

/** A triangle with a label that marks a price. */
interface Mark extends Point {
  readonly label: string
  readonly color: string
  /** Side of the marked point on which the triangle is painted. */
  readonly side: 'left' | 'right'
}

interface Letter extends Point {
  readonly text: string
  readonly color: string
  readonly fontSize: number
}

/** The bars of a range and their position in the panel, in px. */
interface RangePosition {
  readonly newestIndex: number
  readonly oldestIndex: number
  readonly left: number
  readonly right: number
}

interface RangeLayout extends RangePosition {
  /** Right end of the cells. The volumes are painted to the right of it. */
  readonly cellsRight: number
  readonly cellWidth: number
  readonly rowHeight: number
}

/** Fraction of a profile's width that its cells take up if volumes are painted beside them. */
const cellsFraction = 0.7
/** Only cells larger than this, in px, have a letter. */
const minLetteredSize = 20
/** Font size of a letter as a fraction of its cell. */
const letterFraction = 0.6
const initialBalanceColor = 'rgb(76, 76, 76)'
const initialBalanceWidth = 3
const extensionOpacity = 0.1
/** As a setting, this colour means black on a light background and white on a dark one. */
const autoColor = 'rgb(0, 0, 0)'

const sum = (numbers: readonly number[]): number => numbers.reduce((total, number) => total + number, 0)

/** Returns the price rows of a range, lowest price first. */
function createRows({ tpoMatrix, priceRange }: TpoRows, area: ValueArea) {
  return tpoMatrix.map((cells: readonly number[], row) => ({
    /** One entry for each time block, oldest first. It is 0 if the price wasn't traded in that time block. */
    cells,
    /** Number of time blocks in which the price was traded. */
    cellCount: cells.filter((cell) => cell).length,
    /** Whether the price was traded in the last time block. */
    hasNewestCell: Boolean(cells.at(-1)),
    lowerPrice: priceRange[row],
    upperPrice: priceRange[row + 1],
    /** Whether the row is the point of control. */
    isPoc: row === area.midSize,
    isInValueArea: isInValueArea(row, area),
    // `beforeSize` and `afterSize` are the rows just below and above the value area.
    isAreaBottom: row === area.beforeSize + 1,
    isAreaTop: row === area.afterSize - 1,
  }))
}

type CellRow = ReturnType<typeof createRows>[number]

interface CellTable {
  readonly rows: readonly CellRow[]
  /** The largest sum of a row's cells. A cell counts as 1, so this is the number of cells in the longest row. */
  readonly maxTotal: number
  readonly areaPercent: number
}

const cachedTables = new WeakMap<TpoRows, CellTable>()

/**
 * Returns the price rows of a range, and which of them are in the value area. They are cached, because they are needed
 * in every frame, and only change with the loaded data and the size of the value area.
 */
function getCellTable(tpoRows: TpoRows, areaPercent: number): CellTable {
  const cached = cachedTables.get(tpoRows)
  if (cached?.areaPercent === areaPercent) return cached

  const totals = tpoRows.tpoMatrix.map(sum)
  // `addRange` leaves out an empty matrix, for which there is no value area.
  const area = calcPocHandle({ volume: totals }, areaPercent) as ValueArea
  const table = { rows: createRows(tpoRows, area), maxTotal: Math.max(...totals), areaPercent }
  cachedTables.set(tpoRows, table)
  return table
}

class MarketPicture {
  private readonly cellShapes: ProfileShapes
  /** Shapes that lie over the cells. */
  private readonly frontShapes: ProfileShapes
  private readonly marks: Mark[] = []
  private readonly letters: Letter[] = []
  /** Black or white, whichever contrasts with the background. */
  private readonly contrastColor: string
  private readonly palette: readonly string[]
  private readonly dimmedPalette: readonly string[]
  private readonly pocColor: string
  /** Colour of the letters in the POC row. It can't always be white, because `pocColor` may be white. */
  private readonly pocLetterColor: string
  private readonly plotRight: number

  constructor(
    private readonly panel: _PanelParam,
    private readonly bars: readonly KLinePoint[],
    private readonly style: MarketStyle,
  ) {
    this.cellShapes = new ProfileShapes(panel)
    this.frontShapes = new ProfileShapes(panel)
    this.contrastColor = getFontColorByBgColor(panel._themeOption.backgroundColor)
    this.palette = paletteOf(style.blockBg)
    this.dimmedPalette = this.palette.map((color) => getFillColorByLineColor(color, style.unValueAreaOpacity) ?? color)
    this.pocColor = style.pocBg === autoColor ? this.contrastColor : style.pocBg
    this.pocLetterColor = this.pocColor.startsWith('#') ? getFontColorByBgColor(this.pocColor) : '#fff'
    this.plotRight = panel.width - panel.y_axis.width
  }

  addRange(range: TpoRangeData): void {
    const { tpoDatas: tpoRows } = range
    if (!tpoRows?.tpoMatrix.length || !isPriceRangeVisible(tpoRows.high, tpoRows.low, this.panel)) return
    const position = this.findVisiblePosition(range)
    if (!position) return

    const table = getCellTable(tpoRows, this.style.volumnPoint)
    const layout = this.layoutOf(position, table)
    if (!(layout.rowHeight > 0)) return

    for (const row of table.rows) {
      if (row.cellCount === 0) continue
      this.addCells(layout, row)
      this.addValueMarks(layout, row)
    }
    if (this.style.showClose) this.addCloseMark(layout, table.rows)
    this.addBarMarks(layout)
    if (layout.cellsRight < layout.right) this.addVolumeBars(layout, range)
  }

  /** Returns the position of a range, or undefined if neither its bars nor its extended lines are visible. */
  private findVisiblePosition({ t, te }: TpoRangeData): RangePosition | undefined {
    const { panel, bars } = this
    const span = findBarSpan(panel, { startTime: t, endTime: te, exceptEnd: true })
    const oldestIndex = span.startXIdx
    // The newest range may end beyond the time axis, so it is painted up to the newest bar.
    const newestIndex = te > bars[0].t ? 0 : span.endXIdx
    const hasBars = newestIndex <= oldestIndex && newestIndex < bars.length
    if (!hasBars) return undefined

    const left = getXValueByIdx(oldestIndex, panel) - panel.wItem / 2
    const right = getXValueByIdx(newestIndex, panel) + panel.wItem / 2
    // Extended lines may reach into the view from a range to the left of it.
    const reachesView = right >= 0 || hasExtendedLines(this.style) || hasExtendedLines(this.style.vp)
    return reachesView && left <= this.plotRight ? { newestIndex, oldestIndex, left, right } : undefined
  }

  private layoutOf(position: RangePosition, { rows, maxTotal }: CellTable): RangeLayout {
    const { panel, style } = this
    const { left, right } = position
    const [lowestRow] = rows
    const rowHeight = getYaxisValue(lowestRow.lowerPrice, panel) - getYaxisValue(lowestRow.upperPrice, panel)
    if (style.expand) {
      // One column for each time block. All rows have the same number of columns.
      const cellWidth = (right - left) / lowestRow.cells.length
      return { ...position, cellsRight: right, cellWidth, rowHeight }
    }

    const hasVolumes = style.vpDirection !== 'none'
    // Leaves a gap between the cells and the volumes, as wide as the slot of a bar.
    const cellsRight = hasVolumes ? left + cellsFraction * (right - left) - panel.wItem : right
    // `maxTotal` is the number of cells in the longest row. Cells are square if this row then fits.
    const maxCellWidth = Math.max(cellsRight - left, 0) / maxTotal
    return { ...position, cellsRight, cellWidth: Math.min(rowHeight, maxCellWidth), rowHeight }
  }

  private addCells({ left, cellWidth, rowHeight }: RangeLayout, row: CellRow): void {
    const { style } = this
    const hasLetters = style.showText && cellWidth > minLetteredSize && rowHeight > minLetteredSize
    const y = getYaxisValue(row.upperPrice, this.panel)
    const width = Math.max(cellWidth - 1, 1)
    const height = Math.max(rowHeight - 1, 1)
    // The centre of the cells is (rowHeight - 1) / 2 below `y`. Letters are 2 px lower.
    const letterY = y + (rowHeight + 3) / 2
    const letterColorOnBlock = row.isPoc && style.showPOC ? this.pocLetterColor : '#fff'
    let packedColumn = 0
    for (let column = 0; column < row.cells.length; column++) {
      if (!row.cells[column]) continue

      const x = left + (style.expand ? column : packedColumn) * cellWidth
      packedColumn++
      const cellColor = this.cellColor(row, column)
      if (style.showBlock) this.cellShapes.addHitBox(cellColor, { x, y, width, height })
      if (!hasLetters) continue
      this.letters.push({
        text: wordMap[column % wordMap.length],
        x: x + width / 2,
        y: letterY,
        color: style.showBlock ? letterColorOnBlock : cellColor,
        fontSize: letterFraction * Math.min(cellWidth, rowHeight),
      })
    }
  }

  /** Returns the colour of a cell: that of the point of control, or that of its time block. */
  private cellColor({ isPoc, isInValueArea }: CellRow, column: number): string {
    if (isPoc && this.style.showPOC) return this.pocColor
    const blockColors = isInValueArea ? this.palette : this.dimmedPalette
    return blockColors[column % blockColors.length]
  }

  /** Marks the point of control and the edges of the value area, if they are in this row. */
  private addValueMarks(layout: RangeLayout, row: CellRow): void {
    const { style } = this
    if (row.isPoc && style.showPOC) this.addPocMark(layout, row)

    const hasBottomMark = row.isAreaBottom && style.showVAL
    if (hasBottomMark) {
      const pen = { color: style.valLineColor, width: style.valLineWidth, dash: style.valLineStyle }
      this.addAreaEdge('VAL', layout, row.lowerPrice, pen, style.extendVAL)
    }
    // A row with a single cell has no room for the marks of both edges.
    const hasRoom = !hasBottomMark || row.cellCount > 1
    if (row.isAreaTop && style.showVAH && hasRoom) {
      const pen = { color: style.vahLineColor, width: style.vahLineWidth, dash: style.vahLineStyle }
      this.addAreaEdge('VAH', layout, row.upperPrice, pen, style.extendVAH)
    }
  }

  private addPocMark(layout: RangeLayout, { cells, cellCount, hasNewestCell, upperPrice }: CellRow): void {
    const { style } = this
    const { left, cellWidth, rowHeight } = layout
    const y = getYaxisValue(upperPrice, this.panel)
    this.marks.push({ x: left, y: y + (rowHeight - 1) / 2, label: 'POC', color: this.pocColor, side: 'left' })

    // Only extends the row if its price was still traded in the last time block.
    if (!style.extendPOC || !style.showBlock || !hasNewestCell) return
    // An expanded row has a column for each time block. Otherwise, its cells are packed to the left.
    const columnCount = style.expand ? cells.length : cellCount
    const rowRight = left + columnCount * cellWidth
    const width = this.extendedEndX(layout, upperPrice) - rowRight
    if (width <= 0) return
    const color = colorFrom16toRgba(this.pocColor, extensionOpacity)
    this.frontShapes.addBox(color, { x: rowRight, y, width, height: Math.max(rowHeight - 1, 1) })
  }

  /**
   * Returns the x at which an extended line ends: at the first bar that trades through its price, beginning with the
   * last bar of the range, or at the price axis.
   */
  private extendedEndX({ newestIndex }: RangeLayout, price: number): number {
    const barIndex = lineEndIndex(price, this.bars, newestIndex)
    return barIndex === undefined ? this.plotRight : getXValueByIdx(barIndex, this.panel)
  }

  /** Marks an edge of the value area, and adds the line at this edge. */
  private addAreaEdge(label: string, layout: RangeLayout, price: number, pen: Pen, isExtended?: boolean): void {
    this.markPrice(label, layout, price, pen.color)
    const endX = isExtended ? this.extendedEndX(layout, price) : layout.cellsRight
    const line = horizontalLine(getYaxisValue(price, this.panel), layout.left, endX)
    this.frontShapes.addLine(pen, line)
    this.frontShapes.hits.push(line)
  }

  /** Marks a price at the left side of a range. */
  private markPrice(label: string, { left }: RangeLayout, price: number, color: string): void {
    this.marks.push({ x: left, y: getYaxisValue(price, this.panel), label, color, side: 'left' })
  }

  /**
   * Marks the close price beside the row that contains it. Marks nothing if the last time block of the range
   * has no cell in that row.
   */
  private addCloseMark({ left, newestIndex, cellsRight, cellWidth }: RangeLayout, rows: readonly CellRow[]): void {
    const { panel, style } = this
    const close = this.bars[newestIndex].c
    const closeRow = rows.find(({ lowerPrice, upperPrice }) => lowerPrice <= close && close < upperPrice)
    // A close outside of all rows counts as one in the lowest row.
    const { cellCount, hasNewestCell } = closeRow ?? rows[0]
    if (!hasNewestCell) return

    const x = style.expand ? cellsRight : left + cellCount * cellWidth
    this.marks.push({ x, y: getYaxisValue(close, panel), label: 'CLOSE', color: style.closePointColor, side: 'right' })
  }

  /** Marks the open price, the middle of the price range, and the price range of the first bars. */
  private addBarMarks(layout: RangeLayout): void {
    const { style, bars } = this
    const { newestIndex } = layout
    // The range may begin before the oldest loaded bar.
    const oldestIndex = Math.min(layout.oldestIndex, bars.length - 1)
    if (style.IBR > 0) {
      // The range begins with `IBR` bars, from `oldestIndex` down to this index.
      const balanceEndIndex = Math.max(oldestIndex - style.IBR + 1, newestIndex)
      const { high, low } = findHighAndLow(bars, balanceEndIndex, oldestIndex)
      const x = layout.left - initialBalanceWidth / 2
      const box = boxBetweenPrices(this.panel, x, initialBalanceWidth, high, low)
      this.frontShapes.addHitBox(initialBalanceColor, box)
    }
    if (style.showOpen) this.markPrice('OPEN', layout, bars[oldestIndex].o, this.contrastColor)
    if (style.showMid) {
      const { high, low } = findHighAndLow(bars, newestIndex, oldestIndex)
      this.markPrice('Mid', layout, (high + low) / 2, style.midPointColor)
    }
  }

  private addVolumeBars(layout: RangeLayout, { vpDatas: rows }: TpoRangeData): void {
    const { vp, vpDirection, volumnPoint } = this.style
    if (!rows?.price.length || vpDirection === 'none') return

    const { right } = layout
    const left = layout.left + cellsFraction * (right - layout.left)
    const baseWidth = right - left
    // Bars that grow from the right end as close to the cells as those that grow from the left.
    const barsRight = vpDirection === 'right' ? left + baseWidth * vp.width * 0.01 : right
    const [lowestPrice, nextPrice] = rows.price
    const profile: Histogram = {
      rows,
      area: calcPocHandle(rows, volumnPoint),
      rowHeight: getYaxisValue(lowestPrice, this.panel) - getYaxisValue(nextPrice, this.panel),
      left,
      right: barsRight,
      growsFrom: vpDirection,
      baseWidth,
      lineRange: { left, right },
      extendedEndX: (price) => this.extendedEndX(layout, price),
      emptyRows: 'nothing',
      labelSizes: 'shared',
    }
    this.frontShapes.addHistogram(profile, vp)
  }

  /** Paints all shapes and returns those for hit tests. */
  paint(ctx: CanvasRenderingContext2D): HitShape[] {
    ctx.save()
    this.cellShapes.paint(ctx)
    this.frontShapes.paintBoxes(ctx)
    setContext(ctx, { font: 'normal 400 10px Arial', textBaseline: 'middle' })
    for (const mark of this.marks) paintMark(ctx, mark, !this.style.expand)
    ctx.textAlign = 'center'
    for (const { text, x, y, color, fontSize } of this.letters) {
      setContext(ctx, { font: `normal bold ${fontSize}px Arial`, fillStyle: color })
      ctx.fillText(text, x, y)
    }
    ctx.restore()
    this.frontShapes.paintLinesAndLabels(ctx)
    return [...this.cellShapes.hits, ...this.frontShapes.hits]
  }
}

/** Paints a triangle that points at a price. With `withLabel`, also paints the label of the mark. */
function paintMark(ctx: CanvasRenderingContext2D, { x, y, label, color, side }: Mark, withLabel: boolean): void {
  const direction = side === 'left' ? -1 : 1
  setContext(ctx, { fillStyle: color, textAlign: side === 'left' ? 'right' : 'left' })
  ctx.beginPath()
  ctx.moveTo(x + 8 * direction, y - 4)
  ctx.lineTo(x + 2 * direction, y)
  ctx.lineTo(x + 8 * direction, y + 4)
  ctx.fill()
  if (withLabel) ctx.fillText(label, x + 13 * direction, y + 1)
}

/** Paints the market profile of an indicator, and returns its shapes for hit tests. */
export function paintMarketProfile(ctx: CanvasRenderingContext2D, panel: _PanelParam, obj: DrawObj): HitShape[] {
  const picture = new MarketPicture(panel, panelPointsMap[panel.name], obj.strandOption as MarketStyle)
  for (const range of marketProfileOf(obj)?.tRdata ?? []) picture.addRange(range)
  return picture.paint(ctx)
}
