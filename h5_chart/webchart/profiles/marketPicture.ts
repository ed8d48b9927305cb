/**
 * Paints market profiles: a block with a letter for each stretch of time at each row of prices, packed to the left or each
 * under its own time; the busiest row, the value area and the first bars' range; and beside them the volumes at each price.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { calcPocHandle } from '../objects/valueArea'
import { colorFrom16toRgba, getFillColorByLineColor, getFontColorByBgColor } from '../paint/colours'
import type { HitShape } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, KLinePoint, Point } from '../state/records'
import type { MarketProfile, TpoRangeData, TpoRows, ValueArea } from '../state/volumeProfiles'
import { type BarSpan, barSpan, extremesOf, isInSight } from './barSpans'
import { ProfileSheet, type ProfileStyle } from './histogram'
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
  /** Each block under its own time, without volumes. */
  readonly expand: boolean
  readonly blockBg: readonly string[]
  /** Opacity of the blocks outside the value area, in percent. */
  readonly unValueAreaOpacity: number
  readonly showBlock: boolean
  readonly showText: boolean
  readonly pocBg: string
  readonly showMid: boolean
  readonly midPointColor: string
  readonly showOpen: boolean
  readonly showClose: boolean
  readonly closePointColor: string
  /** The oldest bars whose range is marked. */
  readonly IBR: number
  readonly volumnPoint: number
  readonly vpDirection: 'left' | 'right' | 'none'
  readonly vp: ProfileStyle
}

interface Mark extends Point {
  readonly word: string
  readonly color: string
  /** On which side of its place it stands. */
  readonly side: 'left' | 'right'
}

interface Letter extends Point {
  readonly text: string
  readonly color: string
  readonly fontSize: number
}

/** Where a range lies, in px. */
interface Place extends BarSpan {
  readonly left: number
  readonly right: number
  /** The end of its blocks; the volumes stand beyond. */
  readonly blocksEnd: number
  readonly blockWidth: number
  readonly rowHeight: number
}

/** The blocks' part of the width when the volumes stand beside them. */
const blocksShare = 0.7
/** Blocks with a letter are larger, px. */
const letteredSize = 20
const letterShare = 0.6
const firstBarsColor = 'rgb(76, 76, 76)'
const firstBarsWidth = 3
const extensionOpacity = 0.1
/** This colour stands for black on a light ground and white on a dark one. */
const inkColor = 'rgb(0, 0, 0)'

const sum = (numbers: readonly number[]): number => numbers.reduce((total, number) => total + number, 0)

interface Totals {
  readonly rows: readonly number[]
  readonly largest: number
  readonly percent: number
  readonly area: ValueArea
}
const knownTotals = new WeakMap<TpoRows, Totals>()

/** They change with the answer and the value area's size alone, and are wanted in every frame. */
function totalsOf(times: TpoRows, percent: number): Totals {
  const known = knownTotals.get(times)
  if (known?.percent === percent) return known
  const rows = known?.rows ?? times.tpoMatrix.map(sum)
  const area = calcPocHandle({ volume: rows }, percent) ?? { beforeSize: -1, midSize: -1, afterSize: 0 }
  const totals = { rows, largest: known?.largest ?? Math.max(...rows), percent, area }
  knownTotals.set(times, totals)
  return totals
}

class MarketPicture {
  private readonly blocks: ProfileSheet
  /** Lies over the blocks. */
  private readonly front: ProfileSheet
  private readonly marks: Mark[] = []
  private readonly letters: Letter[] = []
  private readonly ink: string
  private readonly palette: readonly string[]
  private readonly dimmedPalette: readonly (string | undefined)[]
  private readonly pocColor: string
  /** On a dark ground the busiest row is white, and white letters would vanish in it. */
  private readonly pocLetterColor: string
  private readonly plotRight: number

  constructor(
    private readonly panel: _PanelParam,
    private readonly bars: readonly KLinePoint[],
    private readonly style: MarketStyle,
  ) {
    this.blocks = new ProfileSheet(panel)
    this.front = new ProfileSheet(panel)
    this.ink = getFontColorByBgColor(panel._themeOption.backgroundColor)
    this.palette = paletteOf(style.blockBg)
    this.dimmedPalette = this.palette.map((color) => getFillColorByLineColor(color, style.unValueAreaOpacity))
    this.pocColor = style.pocBg === inkColor ? this.ink : style.pocBg
    this.pocLetterColor = this.pocColor.startsWith('#') ? getFontColorByBgColor(this.pocColor) : '#fff'
    this.plotRight = panel.width - panel.y_axis.width
  }

  add(range: TpoRangeData): void {
    const { tpoDatas: times } = range
    if (!times?.tpoMatrix.length || !isInSight(times.high, times.low, this.panel)) return
    const place = this.placeOf(range, times)
    if (!place || !(place.rowHeight > 0) || (place.right < 0 && !this.hasExtensions())) return
    for (const row of times.tpoMatrix.keys()) this.addRow(place, times, row)
    this.addBarMarks(place)
    if (place.blocksEnd < place.right) this.addVolumes(place, range)
  }

  private hasExtensions(): boolean {
    const { vp, ...own } = this.style
    return [own, vp].some(({ extendPOC, extendVAH, extendVAL }) => extendPOC || extendVAH || extendVAL)
  }

  private placeOf({ t, te }: TpoRangeData, times: TpoRows): Place | undefined {
    const { panel, style } = this
    const span = barSpan(panel, { startTime: t, endTime: te, exceptEnd: true })
    const { startXIdx } = span
    // The time axis may not reach as far as the newest range will.
    const endXIdx = te > this.bars[0].t ? 0 : span.endXIdx
    if (!(endXIdx <= startXIdx && endXIdx < this.bars.length)) return undefined
    const left = getXValueByIdx(startXIdx, panel) - panel.wItem / 2
    const right = getXValueByIdx(endXIdx, panel) + panel.wItem / 2
    if (left > this.plotRight) return undefined
    const hasVolumes = !style.expand && style.vpDirection !== 'none'
    const blocksEnd = hasVolumes ? left + blocksShare * (right - left) - panel.wItem : right
    const [lower, upper] = times.priceRange
    const rowHeight = getYaxisValue(lower, panel) - getYaxisValue(upper, panel)
    const blockWidth = style.expand
      ? (right - left) / times.tpoMatrix[0].length
      : Math.min(rowHeight, Math.max(blocksEnd - left, 0) / totalsOf(times, style.volumnPoint).largest)
    return { startXIdx, endXIdx, left, right, blocksEnd, blockWidth, rowHeight }
  }

  private addRow(place: Place, times: TpoRows, row: number): void {
    const { style, panel } = this
    const { left, blockWidth, rowHeight } = place
    const cells = times.tpoMatrix[row]
    const { area } = totalsOf(times, style.volumnPoint)
    const y = getYaxisValue(times.priceRange[row + 1], panel)
    const isInArea = row > area.beforeSize && row < area.afterSize
    const isBusiest = row === area.midSize
    const columnColors = isInArea ? this.palette : this.dimmedPalette
    const rowColor = isBusiest && isInArea && style.showPOC ? this.pocColor : undefined
    const letterColor = rowColor ? this.pocLetterColor : '#fff'
    let count = 0
    for (let column = 0; column < cells.length; column++) {
      if (!cells[column]) continue
      const color = rowColor ?? columnColors[column % columnColors.length] ?? this.ink
      const x = left + (style.expand ? column : count) * blockWidth
      count++
      if (style.showBlock) {
        const box = { x, y, width: Math.max(blockWidth - 1, 1), height: Math.max(rowHeight - 1, 1) }
        if (this.blocks.addBox(color, box)) this.blocks.hits.push(box)
      }
      if (style.showText && blockWidth > letteredSize && rowHeight > letteredSize) {
        this.letters.push({
          text: wordMap[column % wordMap.length],
          x: x + (blockWidth - 1) / 2,
          y: y + (rowHeight + 3) / 2,
          color: style.showBlock ? letterColor : color,
          fontSize: letterShare * Math.min(blockWidth, rowHeight),
        })
      }
    }
    if (count === 0) return
    if (isBusiest && style.showPOC) {
      this.marks.push({ x: left, y: y + (rowHeight - 1) / 2, word: 'POC', color: style.pocBg, side: 'left' })
      const blocksRight = left + (style.expand ? cells.length : count) * blockWidth
      if (style.extendPOC && cells[cells.length - 1]) this.extendRow(place, times.priceRange[row + 1], blocksRight)
    }
    const isLowest = row === area.beforeSize + 1 && style.showVAL
    if (isLowest) this.addEdge('VAL', place, times.priceRange[row])
    // A single block can't carry both edges.
    const isHighest = row === area.afterSize - 1 && style.showVAH
    if (isHighest && !(isLowest && count === 1)) this.addEdge('VAH', place, times.priceRange[row + 1])
    this.addClose(place, times, row, left + count * blockWidth)
  }

  /** The x at which a level ends that is drawn on: at the first bar that trades through it, or at the price axis. */
  private endOf({ endXIdx }: Place, price: number): number {
    const bar = lineEndIndex(price, this.bars, endXIdx)
    return bar === undefined ? this.plotRight : getXValueByIdx(bar, this.panel)
  }

  private extendRow(place: Place, price: number, x: number): void {
    if (!this.style.showBlock) return
    const y = getYaxisValue(price, this.panel)
    const box = { x, y, width: this.endOf(place, price) - x, height: Math.max(place.rowHeight - 1, 1) }
    if (box.width > 0) this.front.addBox(colorFrom16toRgba(this.pocColor, extensionOpacity), box)
  }

  private addEdge(word: 'VAH' | 'VAL', place: Place, price: number): void {
    const { style } = this
    const isHigh = word === 'VAH'
    const color = isHigh ? style.vahLineColor : style.valLineColor
    const width = isHigh ? style.vahLineWidth : style.valLineWidth
    const dash = isHigh ? style.vahLineStyle : style.valLineStyle
    const isExtended = isHigh ? style.extendVAH : style.extendVAL
    const { left } = place
    const y = getYaxisValue(price, this.panel)
    this.marks.push({ x: left, y, word, color, side: 'left' })
    const end = isExtended ? this.endOf(place, price) : place.blocksEnd
    const line = [
      { x: left, y },
      { x: end, y },
    ] as const
    this.front.addLine({ color, width, dash }, line)
    this.front.hits.push(line)
  }

  /** Stands at its row's last block, if the range's last stretch of time reached the row. */
  private addClose(place: Place, { tpoMatrix, priceRange }: TpoRows, row: number, blocksRight: number): void {
    const { style } = this
    const cells = tpoMatrix[row]
    if (!style.showClose || !cells[cells.length - 1]) return
    const { c: close } = this.bars[place.endXIdx]
    const found = priceRange.findIndex((price, i) => price <= close && close < priceRange[i + 1])
    if (row !== Math.max(found, 0)) return
    const x = style.expand ? place.blocksEnd : blocksRight
    this.marks.push({
      ...{ x, y: getYaxisValue(close, this.panel), word: 'CLOSE' },
      color: style.closePointColor,
      side: 'right',
    })
  }

  /** What the range's bars tell: where it opened, its middle, and how far its first bars went. */
  private addBarMarks({ left: x, startXIdx, endXIdx }: Place): void {
    const { panel, style, bars } = this
    const oldest = Math.min(startXIdx, bars.length - 1)
    const y = (price: number) => getYaxisValue(price, panel)
    if (style.IBR > 0) {
      const { high, low } = extremesOf(bars, Math.max(oldest - style.IBR + 1, endXIdx), oldest)
      const box = { x: x - firstBarsWidth / 2, y: y(high), width: firstBarsWidth, height: y(low) - y(high) }
      if (this.front.addBox(firstBarsColor, box)) this.front.hits.push(box)
    }
    if (style.showOpen) this.marks.push({ x, y: y(bars[oldest].o), word: 'OPEN', color: this.ink, side: 'left' })
    if (!style.showMid) return
    const { high, low } = extremesOf(bars, endXIdx, oldest)
    this.marks.push({ x, y: y((high + low) / 2), word: 'Mid', color: style.midPointColor, side: 'left' })
  }

  private addVolumes(place: Place, { vpDatas: rows }: TpoRangeData): void {
    const { vp, vpDirection, volumnPoint } = this.style
    if (!rows?.price.length || vpDirection === 'none') return
    const { left, right } = place
    const start = left + blocksShare * (right - left)
    const baseWidth = right - start
    const [lower, upper] = rows.price
    const profile = {
      ...rows,
      area: calcPocHandle(rows, volumnPoint),
      rowHeight: getYaxisValue(lower, this.panel) - getYaxisValue(upper, this.panel),
      left: start,
      right: vpDirection === 'right' ? start + baseWidth * vp.width * 0.01 : right,
      growsFrom: vpDirection,
      baseWidth,
      lines: [start, right],
      extendedTo: (price: number) => this.endOf(place, price),
      emptyRows: 'nothing',
      labelSizes: 'shared',
    } as const
    this.front.addHistogram(profile, vp)
  }

  /** Gives what a finger can hit. */
  paint(ctx: CanvasRenderingContext2D): HitShape[] {
    ctx.save()
    this.blocks.paint(ctx)
    setContext(ctx, { font: 'normal 400 10px Arial', textBaseline: 'middle' })
    for (const mark of this.marks) paintMark(ctx, mark, !this.style.expand)
    ctx.textAlign = 'center'
    for (const { text, x, y, color, fontSize } of this.letters) {
      setContext(ctx, { font: `normal bold ${fontSize}px Arial`, fillStyle: color })
      ctx.fillText(text, x, y)
    }
    ctx.restore()
    this.front.paint(ctx)
    return [...this.blocks.hits, ...this.front.hits]
  }
}

/** A triangle that points at the place, and its word unless the letters need the room. */
function paintMark(ctx: CanvasRenderingContext2D, { x, y, word, color, side }: Mark, withWord: boolean): void {
  const away = side === 'left' ? -1 : 1
  setContext(ctx, { fillStyle: color, textAlign: side === 'left' ? 'right' : 'left' })
  ctx.beginPath()
  ctx.moveTo(x + 8 * away, y - 4)
  ctx.lineTo(x + 2 * away, y)
  ctx.lineTo(x + 8 * away, y + 4)
  ctx.fill()
  if (withWord) ctx.fillText(word, x + 13 * away, y + 1)
}

/** Gives what a finger can hit. */
export function paintMarketProfile(
  ctx: CanvasRenderingContext2D,
  panel: _PanelParam,
  bars: readonly KLinePoint[],
  { tRdata }: MarketProfile,
  style: MarketStyle,
): HitShape[] {
  const picture = new MarketPicture(panel, bars, style)
  for (const range of tRdata) picture.add(range)
  return picture.paint(ctx)
}
