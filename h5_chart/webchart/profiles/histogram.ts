/**
 * Paints volume profiles: a histogram with a bar for each price row, lines at the busiest price and at the edges of the
 * value area, and the volumes as numbers. An indicator adds all of its profiles to one `ProfileShapes`, which paints
 * them together, so that each colour and line style is set only once.
 */
import { getYaxisValue } from '../axes/priceScale'
import { isInValueArea } from '../objects/valueArea'
import { getFontColorByBgColor } from '../paint/colours'
import { crispPen } from '../paint/crispLines'
import type { HitRect, HitSegment, HitShape } from '../paint/hit'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { horizontalLine } from '../paint/segments'
import { canvasFillText, type TextStyle } from '../paint/textBox'
import type { _PanelParam } from '../state/records'
import type { ValueArea, VolumeRows } from '../state/volumeProfiles'
import { getFontSize, labelSize, largestFontSize, largeVolume, transFormNum } from './volumeTexts'

type Context = CanvasRenderingContext2D

/** Settings that all volume profiles have. Saved charts may contain a number instead of a boolean. */
export interface ProfileStyle extends Pick<TextStyle, 'paddingSize'> {
  readonly showRow: boolean | number
  readonly showNum: boolean | number
  readonly fontColor: string
  /** Length of the longest bar in percent of `Histogram.baseWidth`. */
  readonly width: number
  /** Colour of the bars inside the value area. */
  readonly valueAreaColor: string
  /** Colour of the bars outside the value area. */
  readonly disValueAreaColor: string
  /** POC is the point of control, the price with the largest volume. */
  readonly showPOC: boolean
  readonly pocLineColor: string
  readonly pocLineWidth: number
  readonly pocLineStyle: number
  readonly extendPOC?: boolean
  /** VAH is the value area high, the upper edge of the value area. */
  readonly showVAH: boolean
  readonly vahLineColor: string
  readonly vahLineWidth: number
  readonly vahLineStyle: number
  readonly extendVAH?: boolean
  /** VAL is the value area low, the lower edge of the value area. */
  readonly showVAL: boolean
  readonly valLineColor: string
  readonly valLineWidth: number
  readonly valLineStyle: number
  readonly extendVAL?: boolean
}

/** The rows of one profile and their position in the panel, in px. */
export interface Histogram {
  readonly rows: VolumeRows
  readonly area: ValueArea | undefined
  readonly rowHeight: number
  readonly left: number
  readonly right: number
  /** The side at which all bars begin. */
  readonly growsFrom: 'left' | 'right'
  /** Length of the longest bar in px, if `ProfileStyle.width` is 100. */
  readonly baseWidth: number
  /** Ends of the lines at the point of control and the value area. Default: `left` and `right` of the histogram. */
  readonly lineRange?: { readonly left: number; readonly right: number }
  /**
   * Returns the x at which an extended line ends. `price` is the lower edge of the price row in which the line lies.
   * Missing if the profile can't extend its lines.
   */
  readonly extendedEndX?: (price: number) => number
  /** What is painted for a row without volume: nothing, only its lines, or its lines and label. */
  readonly emptyRows: 'nothing' | 'lines' | 'labels'
  /** Whether all labels have the same font size, or each label is at most as large as the one below it. */
  readonly labelSizes: 'shared' | 'shrinking'
}

interface Label {
  readonly text: string
  readonly x: number
  readonly y: number
  readonly style: TextStyle
  readonly color: string
}

export interface Pen {
  readonly color: string
  readonly width: number
  readonly dash: number
}

/** A line at the point of control, or at an edge of the value area. */
type ValueLine = ReturnType<typeof valueAreaLines>[number]

/** Minimum height in px of a row with a label. */
const minLabelledHeight = 12
/** Labels that begin more than this many px to the left of the plot area aren't painted. */
const maxLabelOverhang = 60
/** Distance in px between a label and the right edge. */
const labelGap = 8
/** Default colour of the labels. It can't be read on a dark background, and is replaced there. */
const defaultLabelColor = '#1F2533'

/** Whether a profile has rows. It has none before the first response. */
export const hasRows = <Profile extends Partial<VolumeRows>>(profile: Profile): profile is Profile & VolumeRows =>
  Boolean(profile.price?.length && profile.volume && profile.volumeRate)

/** Whether a line of a profile is extended to the right. */
export const hasExtendedLines = ({ extendPOC, extendVAH, extendVAL }: Partial<ProfileStyle>): boolean =>
  Boolean(extendPOC || extendVAH || extendVAL)

/** Returns the box between two prices, in the coordinates of the panel. */
export function boxBetweenPrices(panel: _PanelParam, x: number, width: number, high: number, low: number): HitRect {
  const y = getYaxisValue(high, panel)
  return { x, y, width, height: getYaxisValue(low, panel) - y }
}

/** Returns the height in px of a row that covers a price difference. */
export const heightOfPriceStep = (step: number, panel: _PanelParam): number =>
  getYaxisValue(0, panel) - getYaxisValue(step, panel)

/** Collects the shapes of volume profiles and paints them together. */
export class ProfileShapes {
  /** Shapes for hit tests. */
  readonly hits: HitShape[] = []
  private readonly boxesByColor = new Map<string, HitRect[]>()
  private readonly linesByPen = new Map<string, { readonly pen: Pen; readonly segments: HitSegment[] }>()
  private readonly labels: Label[] = []
  private readonly plotRight: number

  constructor(readonly panel: _PanelParam) {
    this.plotRight = panel.width - panel.y_axis.width + 1
  }

  /** Whether a shape overlaps the plot area horizontally. */
  private overlapsPlot(left: number, right: number): boolean {
    return right > 0 && left < this.plotRight
  }

  /** Adds a filled box, unless it is outside the plot area. */
  addBox(color: string, box: HitRect): void {
    if (!this.overlapsPlot(box.x, box.x + box.width)) return
    const boxes = this.boxesByColor.get(color)
    if (boxes) boxes.push(box)
    else this.boxesByColor.set(color, [box])
  }

  /** Adds a filled box that a touch can hit, unless it is outside the plot area. */
  addHitBox(color: string, box: HitRect): void {
    if (!this.overlapsPlot(box.x, box.x + box.width)) return
    this.addBox(color, box)
    this.hits.push(box)
  }

  /** Adds a horizontal line. */
  addLine(pen: Pen, segment: HitSegment): void {
    const key = [pen.color, pen.width, pen.dash].join()
    const group = this.linesByPen.get(key)
    if (group) group.segments.push(segment)
    else this.linesByPen.set(key, { pen, segments: [segment] })
  }

  addHistogram(profile: Histogram, style: ProfileStyle): void {
    // The height is NaN if it can't be derived from a single row.
    if (!(profile.rowHeight > 0)) return
    if (style.showRow) this.addBars(profile, style)
    const valueLines = profile.area ? valueAreaLines(profile.area, style) : []
    for (const line of valueLines) if (line.isShown) this.addValueLine(profile, line)
    if (style.showNum && profile.rowHeight >= minLabelledHeight) this.addLabels(profile, style)
  }

  private addBars(profile: Histogram, style: ProfileStyle): void {
    const { rows, area, rowHeight, left, right, growsFrom } = profile
    const maxLength = Math.max(barLength(1, profile, style), 1)
    const barsLeft = growsFrom === 'left' ? left : right - maxLength
    if (!this.overlapsPlot(barsLeft, barsLeft + maxLength)) return

    // Leaves a gap of 1 px between the bars of the histogram, unless the rows are too small for it.
    const height = Math.max(rowHeight - 1, 1)
    const { firstRow, endRow, rowsPerBar } = this.visibleRows(profile)
    // If rows are less than 1 px high, each bar stands for several rows, and is as long as that of the largest one.
    for (let lowestRow = firstRow; lowestRow < endRow; lowestRow += rowsPerBar) {
      const largestRow = findLargestRow(rows, lowestRow, rowsPerBar)
      if (!rows.volume[largestRow]) continue

      const width = Math.max(barLength(rows.volumeRate[largestRow], profile, style), 1)
      const x = growsFrom === 'left' ? left : right - width
      // The price of a row is its lower edge. A bar for several rows is also 1 px high, and lies at the lowest of them.
      const y = getYaxisValue(rows.price[lowestRow], this.panel) - rowHeight
      const isInArea = area !== undefined && isInValueArea(largestRow, area)
      this.addHitBox(isInArea ? style.valueAreaColor : style.disValueAreaColor, { x, y, width, height })
    }
  }

  /**
   * Returns the range of visible rows. If rows are less than 1 px high, several of them are painted as
   * one bar of the histogram.
   */
  private visibleRows({ rows: { price }, rowHeight }: Histogram) {
    // The lower and the upper edge of the lowest row. y grows downwards.
    const bottomY = getYaxisValue(price[0], this.panel)
    const topY = bottomY - rowHeight
    // The distance between the lower edges of neighbouring rows.
    const rowDistance = price.length > 1 ? bottomY - getYaxisValue(price[1], this.panel) : rowHeight
    const rowsPerBar = Math.max(Math.floor(1 / rowDistance), 1)
    // Rows are hidden if their upper edge is below the panel, or their lower edge above it.
    const firstVisibleRow = Math.max(Math.floor((topY - this.panel.height) / rowDistance), 0)
    const firstRowAbovePanel = Math.ceil(bottomY / rowDistance)
    // The first row is a multiple of `rowsPerBar`, so that each bar of the histogram combines the same rows
    // after the chart was scrolled.
    const firstRow = firstVisibleRow - (firstVisibleRow % rowsPerBar)
    return { firstRow, endRow: Math.min(firstRowAbovePanel, price.length), rowsPerBar }
  }

  private addValueLine(profile: Histogram, { row, heightFraction, isExtended, pen }: ValueLine): void {
    const { rows, rowHeight, lineRange, extendedEndX, emptyRows } = profile
    const price = rows.price[row]
    // `emptyRows` says what is painted for a row without volume.
    const isLeftOut = emptyRows === 'nothing' && !rows.volume[row]
    if (price === undefined || isLeftOut) return

    // Without a range of its own, the line is as wide as the histogram.
    const { left, right } = lineRange ?? profile
    const endX = isExtended && extendedEndX ? extendedEndX(price) : right
    if (!this.overlapsPlot(left, endX)) return

    const y = getYaxisValue(price, this.panel) - heightFraction * rowHeight
    this.addLine(pen, horizontalLine(y, Math.max(left, 0), endX))
    // A touch can't hit the extension.
    this.hits.push(horizontalLine(y, left, right))
  }

  /** Whether a label that begins at `x` is painted. A long label disappears before all of it has left the plot area. */
  private isLabelShown(x: number): boolean {
    return this.overlapsPlot(x, x + maxLabelOverhang)
  }

  private addLabels(profile: Histogram, style: ProfileStyle): void {
    const { rowHeight, left, right, growsFrom, labelSizes } = profile
    // Only saves time: all labels would begin at `left`, and be left out below after their texts were measured.
    if (growsFrom === 'left' && !this.isLabelShown(left)) return

    const color = this.labelColor(style)
    const rowTexts = fitRowTexts(profile, style)
    // No text is larger than the one before it.
    const smallestFontSize = rowTexts.at(-1)?.fontSize
    for (const row of rowTexts) {
      const { text, lowerPrice } = row
      const fontSize = labelSizes === 'shared' ? smallestFontSize : row.fontSize
      const textStyle = { fontSize, paddingSize: style.paddingSize }
      const { clientWidth, clientHeight } = labelSize(text, textStyle)
      const x = growsFrom === 'left' ? left : right - clientWidth - labelGap
      if (!this.isLabelShown(x)) continue

      const rowBottom = getYaxisValue(lowerPrice, this.panel)
      // The top of a label that is centred in its row.
      const y = rowBottom - (rowHeight + clientHeight) / 2
      this.labels.push({ text, x, y, style: textStyle, color })
    }
  }

  private labelColor({ fontColor }: ProfileStyle): string {
    const { backgroundColor, foregroundColor } = this.panel._themeOption
    const isUnreadable = fontColor === defaultLabelColor && getFontColorByBgColor(backgroundColor) === '#fff'
    return isUnreadable ? foregroundColor : fontColor
  }

  paint(ctx: Context): void {
    this.paintBoxes(ctx)
    this.paintLinesAndLabels(ctx)
  }

  paintBoxes(ctx: Context): void {
    for (const [fillStyle, boxes] of this.boxesByColor) {
      setContext(ctx, { fillStyle })
      ctx.beginPath()
      for (const { x, y, width, height } of boxes) ctx.rect(x, y, width, height)
      ctx.fill()
    }
  }

  paintLinesAndLabels(ctx: Context): void {
    for (const { pen, segments } of this.linesByPen.values()) {
      const { lineWidth, lineCentre } = crispPen(ctx, pen.width)
      setContext(ctx, { strokeStyle: pen.color, lineWidth })
      setLineStyle(ctx, pen.dash, lineWidth)
      ctx.beginPath()
      // All lines are horizontal.
      for (const [from, to] of segments) {
        ctx.moveTo(from.x, lineCentre(from.y))
        ctx.lineTo(to.x, lineCentre(to.y))
      }
      ctx.stroke()
    }
    ctx.setLineDash([])

    for (const { text, x, y, style, color } of this.labels) canvasFillText(ctx, x, y, text, style, color)
  }
}

/** Returns the length in px of the bar for a volume. `volumeRate` is the volume as a fraction of the largest one. */
const barLength = (volumeRate: number, { baseWidth }: Histogram, { width }: ProfileStyle): number =>
  volumeRate * width * 0.01 * baseWidth

/** Returns the row with the largest volume among `count` rows. */
function findLargestRow({ volumeRate }: VolumeRows, firstRow: number, count: number): number {
  let largestRow = firstRow
  for (let row = firstRow + 1; row < firstRow + count; row++) {
    if (volumeRate[row] > volumeRate[largestRow]) largestRow = row
  }
  return largestRow
}

/** Returns the volumes as texts, from the lowest row to the highest one. No text is larger than the one below it. */
function fitRowTexts(profile: Histogram, style: ProfileStyle) {
  const { rows, rowHeight, emptyRows } = profile
  const { paddingSize } = style
  const maxWidth = barLength(1, profile, style)
  const mayAbbreviate = rows.volume.some((rowVolume) => rowVolume >= largeVolume)
  const rowTexts: { text: string; fontSize: number; lowerPrice: number }[] = []
  let fontSize = largestFontSize
  for (const [row, lowerPrice] of rows.price.entries()) {
    const rowVolume = rows.volume[row] ?? 0
    if (!rowVolume && emptyRows !== 'labels') continue

    const text = transFormNum(rowVolume, mayAbbreviate)
    fontSize = getFontSize(maxWidth, rowHeight - 1, { paddingSize, maxFontSize: fontSize }, text)
    rowTexts.push({ text, fontSize, lowerPrice })
  }
  return rowTexts
}

/**
 * Returns the lines at the point of control and at the edges of the value area. `heightFraction` is the position of a
 * line within its row, from 0 (bottom) to 1 (top). `beforeSize` and `afterSize` are the first rows outside the area.
 */
function valueAreaLines({ midSize, beforeSize, afterSize }: ValueArea, style: ProfileStyle) {
  const pocPen = { color: style.pocLineColor, width: style.pocLineWidth, dash: style.pocLineStyle }
  const vahPen = { color: style.vahLineColor, width: style.vahLineWidth, dash: style.vahLineStyle }
  const valPen = { color: style.valLineColor, width: style.valLineWidth, dash: style.valLineStyle }
  return [
    { row: midSize, heightFraction: 0.5, isShown: style.showPOC, isExtended: style.extendPOC, pen: pocPen },
    { row: afterSize - 1, heightFraction: 1, isShown: style.showVAH, isExtended: style.extendVAH, pen: vahPen },
    { row: beforeSize + 1, heightFraction: 0, isShown: style.showVAL, isExtended: style.extendVAL, pen: valPen },
  ]
}
