/**
 * Paints market profiles. In each price row, there is a cell for every time block in which the price was traded. The
 * cells are packed to the left, or each cell is placed at its own time. Also paints the point of control (POC, the row
 * with the most cells), the value area, the price range of the first bars, and the volumes at each price.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { calcPocHandle } from '../objects/valueArea'
import { colorFrom16toRgba, getFillColorByLineColor, getFontColorByBgColor } from '../paint/colours'
import type { HitShape } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, KLinePoint, Point } from '../state/records'
import type { MarketProfile, TpoRangeData, TpoRows, ValueArea } from '../state/volumeProfiles'
import { type BarSpan, findBarSpan, findHighAndLow, isPriceRangeVisible } from './barSpans'
import { ProfileShapes, type ProfileStyle } from './histogram'
import { lineEndIndex } from './lineEnds'
import { paletteOf, wordMap } from './marketPalette'

export interface MarketStyle
  extends Pick<
    ProfileStyle,
    | 'showPOC'
    | 'extendPOC'
    | `${'show' | 'extend'}${'VAH' | 'VAL'}`
    | `${'vah' | 'val'}Line${'Color' | 'Width' | 'Style'}`
  > {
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

/** Position and cell size of a profile in the panel, in px. */
interface RangeLayout extends BarSpan {
  readonly left: number
  readonly right: number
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

/** The number of cells in each row, and the value area that follows from it. */
interface Totals {
  readonly rowCounts: readonly number[]
  readonly maxCount: number
  readonly areaPercent: number
  readonly area: ValueArea
}
const cachedTotals = new WeakMap<TpoRows, Totals>()

/**
 * Returns the number of cells in each row, and the value area. They are cached, because they are needed in every frame,
 * and only change with the loaded data and the size of the value area.
 */
function totalsOf(tpoRows: TpoRows, areaPercent: number): Totals {
  const cached = cachedTotals.get(tpoRows)
  if (cached?.areaPercent === areaPercent) return cached
  const rowCounts = cached?.rowCounts ?? tpoRows.tpoMatrix.map(sum)
  const area = calcPocHandle({ volume: rowCounts }, areaPercent) ?? { beforeSize: -1, midSize: -1, afterSize: 0 }
  const totals = { rowCounts, maxCount: cached?.maxCount ?? Math.max(...rowCounts), areaPercent, area }
  cachedTotals.set(tpoRows, totals)
  return totals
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
  private readonly dimmedPalette: readonly (string | undefined)[]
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
    this.dimmedPalette = this.palette.map((color) => getFillColorByLineColor(color, style.unValueAreaOpacity))
    this.pocColor = style.pocBg === autoColor ? this.contrastColor : style.pocBg
    this.pocLetterColor = this.pocColor.startsWith('#') ? getFontColorByBgColor(this.pocColor) : '#fff'
    this.plotRight = panel.width - panel.y_axis.width
  }

  addRange(range: TpoRangeData): void {
    const { tpoDatas: tpoRows } = range
    if (!tpoRows?.tpoMatrix.length || !isPriceRangeVisible(tpoRows.high, tpoRows.low, this.panel)) return
    const layout = this.layoutOf(range, tpoRows)
    if (!layout || !(layout.rowHeight > 0) || (layout.right < 0 && !this.hasExtendedLines())) return
    for (const row of tpoRows.tpoMatrix.keys()) this.addRow(layout, tpoRows, row)
    this.addBarMarks(layout)
    if (layout.cellsRight < layout.right) this.addVolumeBars(layout, range)
  }

  private hasExtendedLines(): boolean {
    const { vp, ...marketStyle } = this.style
    return [marketStyle, vp].some(({ extendPOC, extendVAH, extendVAL }) => extendPOC || extendVAH || extendVAL)
  }

  private layoutOf({ t, te }: TpoRangeData, tpoRows: TpoRows): RangeLayout | undefined {
    const { panel, style } = this
    const span = findBarSpan(panel, { startTime: t, endTime: te, exceptEnd: true })
    const { startXIdx } = span
    // The newest range may end beyond the time axis, so it is painted up to the newest bar.
    const endXIdx = te > this.bars[0].t ? 0 : span.endXIdx
    if (!(endXIdx <= startXIdx && endXIdx < this.bars.length)) return undefined
    const left = getXValueByIdx(startXIdx, panel) - panel.wItem / 2
    const right = getXValueByIdx(endXIdx, panel) + panel.wItem / 2
    if (left > this.plotRight) return undefined
    const hasVolumes = !style.expand && style.vpDirection !== 'none'
    const cellsRight = hasVolumes ? left + cellsFraction * (right - left) - panel.wItem : right
    const [lowerEdge, upperEdge] = tpoRows.priceRange
    const rowHeight = getYaxisValue(lowerEdge, panel) - getYaxisValue(upperEdge, panel)
    const cellWidth = style.expand
      ? (right - left) / tpoRows.tpoMatrix[0].length
      : Math.min(rowHeight, Math.max(cellsRight - left, 0) / totalsOf(tpoRows, style.volumnPoint).maxCount)
    return { startXIdx, endXIdx, left, right, cellsRight, cellWidth, rowHeight }
  }

  private addRow(layout: RangeLayout, tpoRows: TpoRows, row: number): void {
    const { style, panel } = this
    const { left, cellWidth, rowHeight } = layout
    const cells = tpoRows.tpoMatrix[row]
    const { area } = totalsOf(tpoRows, style.volumnPoint)
    const y = getYaxisValue(tpoRows.priceRange[row + 1], panel)
    const isInValueArea = row > area.beforeSize && row < area.afterSize
    const isPocRow = row === area.midSize
    const columnColors = isInValueArea ? this.palette : this.dimmedPalette
    const rowColor = isPocRow && isInValueArea && style.showPOC ? this.pocColor : undefined
    const letterColor = rowColor ? this.pocLetterColor : '#fff'
    let cellCount = 0
    for (let column = 0; column < cells.length; column++) {
      if (!cells[column]) continue
      const color = rowColor ?? columnColors[column % columnColors.length] ?? this.contrastColor
      const x = left + (style.expand ? column : cellCount) * cellWidth
      cellCount++
      if (style.showBlock) {
        const box = { x, y, width: Math.max(cellWidth - 1, 1), height: Math.max(rowHeight - 1, 1) }
        if (this.cellShapes.addBox(color, box)) this.cellShapes.hits.push(box)
      }
      if (style.showText && cellWidth > minLetteredSize && rowHeight > minLetteredSize) {
        this.letters.push({
          text: wordMap[column % wordMap.length],
          x: x + (cellWidth - 1) / 2,
          y: y + (rowHeight + 3) / 2,
          color: style.showBlock ? letterColor : color,
          fontSize: letterFraction * Math.min(cellWidth, rowHeight),
        })
      }
    }
    if (cellCount === 0) return
    if (isPocRow && style.showPOC) {
      this.marks.push({ x: left, y: y + (rowHeight - 1) / 2, label: 'POC', color: style.pocBg, side: 'left' })
      const rowRight = left + (style.expand ? cells.length : cellCount) * cellWidth
      if (style.extendPOC && cells[cells.length - 1]) this.extendPocRow(layout, tpoRows.priceRange[row + 1], rowRight)
    }
    const isAreaBottom = row === area.beforeSize + 1 && style.showVAL
    if (isAreaBottom) this.addAreaEdge('VAL', layout, tpoRows.priceRange[row])
    // A row with a single cell has no room for the marks of both edges.
    const isAreaTop = row === area.afterSize - 1 && style.showVAH
    if (isAreaTop && !(isAreaBottom && cellCount === 1)) this.addAreaEdge('VAH', layout, tpoRows.priceRange[row + 1])
    this.addCloseMark(layout, tpoRows, row, left + cellCount * cellWidth)
  }

  /**
   * Returns the x at which an extended line ends: at the first bar that trades through its price, beginning with the
   * last bar of the range, or at the price axis.
   */
  private extendedEndX({ endXIdx }: RangeLayout, price: number): number {
    const barIndex = lineEndIndex(price, this.bars, endXIdx)
    return barIndex === undefined ? this.plotRight : getXValueByIdx(barIndex, this.panel)
  }

  private extendPocRow(layout: RangeLayout, price: number, x: number): void {
    if (!this.style.showBlock) return
    const y = getYaxisValue(price, this.panel)
    const box = { x, y, width: this.extendedEndX(layout, price) - x, height: Math.max(layout.rowHeight - 1, 1) }
    if (box.width > 0) this.frontShapes.addBox(colorFrom16toRgba(this.pocColor, extensionOpacity), box)
  }

  private addAreaEdge(label: 'VAH' | 'VAL', layout: RangeLayout, price: number): void {
    const { style } = this
    const isHigh = label === 'VAH'
    const color = isHigh ? style.vahLineColor : style.valLineColor
    const width = isHigh ? style.vahLineWidth : style.valLineWidth
    const dash = isHigh ? style.vahLineStyle : style.valLineStyle
    const isExtended = isHigh ? style.extendVAH : style.extendVAL
    const { left } = layout
    const y = getYaxisValue(price, this.panel)
    this.marks.push({ x: left, y, label, color, side: 'left' })
    const endX = isExtended ? this.extendedEndX(layout, price) : layout.cellsRight
    const line = [
      { x: left, y },
      { x: endX, y },
    ] as const
    this.frontShapes.addLine({ color, width, dash }, line)
    this.frontShapes.hits.push(line)
  }

  /**
   * Marks the close price beside the row that contains it. Marks nothing if the last time block of the range
   * has no cell in that row.
   */
  private addCloseMark(layout: RangeLayout, { tpoMatrix, priceRange }: TpoRows, row: number, rowRight: number): void {
    const { style } = this
    const cells = tpoMatrix[row]
    if (!style.showClose || !cells[cells.length - 1]) return
    const { c: close } = this.bars[layout.endXIdx]
    const closeRow = priceRange.findIndex((price, i) => price <= close && close < priceRange[i + 1])
    if (row !== Math.max(closeRow, 0)) return
    const x = style.expand ? layout.cellsRight : rowRight
    this.marks.push({
      ...{ x, y: getYaxisValue(close, this.panel), label: 'CLOSE' },
      color: style.closePointColor,
      side: 'right',
    })
  }

  /** Marks the open price, the middle of the price range, and the price range of the first bars. */
  private addBarMarks({ left: x, startXIdx, endXIdx }: RangeLayout): void {
    const { panel, style, bars } = this
    const oldestIndex = Math.min(startXIdx, bars.length - 1)
    const y = (price: number) => getYaxisValue(price, panel)
    if (style.IBR > 0) {
      const { high, low } = findHighAndLow(bars, Math.max(oldestIndex - style.IBR + 1, endXIdx), oldestIndex)
      const box = { x: x - initialBalanceWidth / 2, y: y(high), width: initialBalanceWidth, height: y(low) - y(high) }
      if (this.frontShapes.addBox(initialBalanceColor, box)) this.frontShapes.hits.push(box)
    }
    if (style.showOpen)
      this.marks.push({ x, y: y(bars[oldestIndex].o), label: 'OPEN', color: this.contrastColor, side: 'left' })
    if (!style.showMid) return
    const { high, low } = findHighAndLow(bars, endXIdx, oldestIndex)
    this.marks.push({ x, y: y((high + low) / 2), label: 'Mid', color: style.midPointColor, side: 'left' })
  }

  private addVolumeBars(layout: RangeLayout, { vpDatas: rows }: TpoRangeData): void {
    const { vp, vpDirection, volumnPoint } = this.style
    if (!rows?.price.length || vpDirection === 'none') return
    const { left, right } = layout
    const volumesX = left + cellsFraction * (right - left)
    const baseWidth = right - volumesX
    const [lowerPrice, upperPrice] = rows.price
    const profile = {
      ...rows,
      area: calcPocHandle(rows, volumnPoint),
      rowHeight: getYaxisValue(lowerPrice, this.panel) - getYaxisValue(upperPrice, this.panel),
      left: volumesX,
      right: vpDirection === 'right' ? volumesX + baseWidth * vp.width * 0.01 : right,
      growsFrom: vpDirection,
      baseWidth,
      lineRange: [volumesX, right],
      extendedEndX: (price: number) => this.extendedEndX(layout, price),
      emptyRows: 'nothing',
      labelSizes: 'shared',
    } as const
    this.frontShapes.addHistogram(profile, vp)
  }

  /** Paints all shapes and returns those for hit tests. */
  paint(ctx: CanvasRenderingContext2D): HitShape[] {
    ctx.save()
    this.cellShapes.paint(ctx)
    setContext(ctx, { font: 'normal 400 10px Arial', textBaseline: 'middle' })
    for (const mark of this.marks) paintMark(ctx, mark, !this.style.expand)
    ctx.textAlign = 'center'
    for (const { text, x, y, color, fontSize } of this.letters) {
      setContext(ctx, { font: `normal bold ${fontSize}px Arial`, fillStyle: color })
      ctx.fillText(text, x, y)
    }
    ctx.restore()
    this.frontShapes.paint(ctx)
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

/** Paints a market profile and returns its shapes for hit tests. */
export function paintMarketProfile(
  ctx: CanvasRenderingContext2D,
  panel: _PanelParam,
  bars: readonly KLinePoint[],
  { tRdata }: MarketProfile,
  style: MarketStyle,
): HitShape[] {
  const picture = new MarketPicture(panel, bars, style)
  for (const range of tRdata) picture.addRange(range)
  return picture.paint(ctx)
}
