/**
 * Paints volume profiles: a histogram with a bar for each price row, lines at the busiest price and at the edges of the
 * value area, and the volumes as numbers. An indicator adds all of its profiles to one `ProfileShapes`, which paints
 * them together, so that each colour and line style is set only once.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getFontColorByBgColor } from '../paint/colours'
import { crispPen } from '../paint/crispLines'
import type { HitRect, HitSegment, HitShape } from '../paint/hit'
import { setContext, setLineStyle } from '../paint/lineStyle'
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
export interface Histogram extends VolumeRows {
  readonly area: ValueArea | undefined
  readonly rowHeight: number
  readonly left: number
  readonly right: number
  /** The side at which all bars begin. */
  readonly growsFrom: 'left' | 'right'
  /** Length of the longest bar in px, if `ProfileStyle.width` is 100. */
  readonly baseWidth: number
  /** Left and right end of the lines at the point of control and the value area. Default: `left` and `right`. */
  readonly lineRange?: readonly [from: number, to: number]
  /**
   * Returns the x at which an extended line ends. `price` is the lower edge of the price row in which the line lies.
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

interface Pen {
  readonly color: string
  readonly width: number
  readonly dash: number
}

/** Minimum height in px of a row with a label. */
const minLabelledHeight = 12
/** Labels that begin more than this many px to the left of the plot area aren't painted. */
const maxLabelOverhang = 60
/** Distance in px between a label and the right edge. */
const labelGap = 8
/** Default colour of the labels. It can't be read on a dark background, and is replaced there. */
const defaultLabelColor = '#1F2533'

/** Collects the shapes of volume profiles and paints them together. */
export class ProfileShapes {
  /** Shapes for hit tests. */
  readonly hits: HitShape[] = []
  private readonly boxesByColor = new Map<string, HitRect[]>()
  private readonly linesByPen = new Map<string, { readonly pen: Pen; readonly segments: HitSegment[] }>()
  private readonly labels: Label[] = []
  private readonly plotRight: number

  constructor(private readonly panel: _PanelParam) {
    this.plotRight = panel.width - panel.y_axis.width + 1
  }

  /** Whether a shape overlaps the plot area horizontally. */
  private overlapsPlot(left: number, right: number): boolean {
    return right > 0 && left < this.plotRight
  }

  /** Adds a filled box. Returns false if the box is outside the plot area. */
  addBox(color: string, box: HitRect): boolean {
    if (!this.overlapsPlot(box.x, box.x + box.width)) return false
    const boxes = this.boxesByColor.get(color)
    if (boxes) boxes.push(box)
    else this.boxesByColor.set(color, [box])
    return true
  }

  /** Adds a horizontal line. */
  addLine(pen: Pen, segment: HitSegment): void {
    const key = [pen.color, pen.width, pen.dash].join()
    const group = this.linesByPen.get(key)
    if (group) group.segments.push(segment)
    else this.linesByPen.set(key, { pen, segments: [segment] })
  }

  addHistogram(profile: Histogram, style: ProfileStyle): void {
    if (!(profile.rowHeight > 0)) return
    this.addBars(profile, style)
    this.addValueLines(profile, style)
    if (style.showNum && profile.rowHeight >= minLabelledHeight) this.addLabels(profile, style)
  }

  private addBars(profile: Histogram, style: ProfileStyle): void {
    const { price, volume, volumeRate, area, rowHeight, left, right, growsFrom, baseWidth } = profile
    const maxBarLength = Math.max(style.width * 0.01 * baseWidth, 1)
    const barsX = growsFrom === 'left' ? left : right - maxBarLength
    if (!style.showRow || !this.overlapsPlot(barsX, barsX + maxBarLength)) return
    const { firstRow, endRow, rowsPerBar } = this.visibleRows(profile)
    // Leaves a gap of 1 px between the bars of the histogram, unless the rows are too small for it.
    const height = Math.max(rowHeight - 1, 1)
    for (let groupStart = firstRow; groupStart < endRow; groupStart += rowsPerBar) {
      let longestRow = groupStart
      for (let i = groupStart + 1; i < groupStart + rowsPerBar; i++)
        if (volumeRate[i] > volumeRate[longestRow]) longestRow = i
      if (!volume[longestRow]) continue
      const width = Math.max(volumeRate[longestRow] * style.width * 0.01 * baseWidth, 1)
      const isInValueArea = area && longestRow > area.beforeSize && longestRow < area.afterSize
      const x = growsFrom === 'left' ? left : right - width
      const box = { x, y: getYaxisValue(price[groupStart], this.panel) - rowHeight, width, height }
      if (this.addBox(isInValueArea ? style.valueAreaColor : style.disValueAreaColor, box)) this.hits.push(box)
    }
  }

  /**
   * Returns the range of visible rows. If rows are less than 1 px high, several of them are painted as
   * one bar of the histogram.
   */
  private visibleRows({ price, rowHeight }: Histogram) {
    const y = getYaxisValue(price[0], this.panel)
    const rowDistance = price.length > 1 ? y - getYaxisValue(price[1], this.panel) : rowHeight
    const rowsPerBar = Math.max(Math.floor(1 / rowDistance), 1)
    const lowestRow = Math.max(Math.floor((y - rowHeight - this.panel.height) / rowDistance), 0)
    // The first row is a multiple of `rowsPerBar`, so that each bar of the histogram combines the same rows
    // after the chart was scrolled.
    return {
      firstRow: lowestRow - (lowestRow % rowsPerBar),
      endRow: Math.min(Math.ceil(y / rowDistance), price.length),
      rowsPerBar,
    }
  }

  private addValueLines(profile: Histogram, style: ProfileStyle): void {
    const { price, volume, area, rowHeight, left, right, lineRange = [left, right], extendedEndX, emptyRows } = profile
    if (!area) return
    for (const { row, heightFraction, isShown, isExtended, pen } of valueAreaLines(area, style)) {
      if (!isShown || price[row] === undefined || (emptyRows === 'nothing' && !volume[row])) continue
      const [startX, defaultEndX] = lineRange
      const endX = isExtended && extendedEndX ? extendedEndX(price[row]) : defaultEndX
      if (!this.overlapsPlot(startX, endX)) continue
      const y = getYaxisValue(price[row], this.panel) - heightFraction * rowHeight
      this.addLine(pen, [
        { x: Math.max(startX, 0), y },
        { x: endX, y },
      ])
      this.hits.push([
        { x: startX, y },
        { x: defaultEndX, y },
      ])
    }
  }

  private addLabels(profile: Histogram, style: ProfileStyle): void {
    const { price, volume, rowHeight, left, right, growsFrom, baseWidth, emptyRows, labelSizes } = profile
    if (growsFrom === 'left' && !this.overlapsPlot(left, left + maxLabelOverhang)) return
    const mayAbbreviate = volume.some((rowVolume) => rowVolume >= largeVolume)
    const { paddingSize, fontColor } = style
    const { backgroundColor, foregroundColor } = this.panel._themeOption
    const isUnreadable = fontColor === defaultLabelColor && getFontColorByBgColor(backgroundColor) === '#fff'
    const color = isUnreadable ? foregroundColor : fontColor
    const maxBarLength = style.width * 0.01 * baseWidth
    let fontSize = largestFontSize
    const rows = price.flatMap((lowerPrice, i) => {
      if (!volume[i] && emptyRows !== 'labels') return []
      const text = transFormNum(volume[i] ?? 0, mayAbbreviate)
      fontSize = getFontSize(maxBarLength, rowHeight - 1, { paddingSize, maxFontSize: fontSize }, text)
      return { lowerPrice, text, fontSize }
    })
    for (const row of rows) {
      const textStyle = { fontSize: labelSizes === 'shared' ? fontSize : row.fontSize, paddingSize }
      const { clientWidth, clientHeight } = labelSize(row.text, textStyle)
      const x = growsFrom === 'left' ? left : right - clientWidth - labelGap
      if (!this.overlapsPlot(x, x + maxLabelOverhang)) continue
      const y = getYaxisValue(row.lowerPrice, this.panel) - (rowHeight + clientHeight) / 2
      this.labels.push({ text: row.text, x, y, style: textStyle, color })
    }
  }

  paint(ctx: Context): void {
    for (const [fillStyle, boxes] of this.boxesByColor) {
      setContext(ctx, { fillStyle })
      ctx.beginPath()
      for (const { x, y, width, height } of boxes) ctx.rect(x, y, width, height)
      ctx.fill()
    }
    for (const { pen, segments } of this.linesByPen.values()) {
      const { lineWidth, lineCentre } = crispPen(ctx, pen.width)
      setContext(ctx, { strokeStyle: pen.color, lineWidth })
      setLineStyle(ctx, pen.dash, lineWidth)
      ctx.beginPath()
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

/**
 * Returns the lines at the point of control and at the edges of the value area. `heightFraction` is the position of a
 * line within its row, from 0 (bottom) to 1 (top).
 */
function valueAreaLines({ midSize, beforeSize, afterSize }: ValueArea, style: ProfileStyle) {
  return [
    {
      row: midSize,
      heightFraction: 0.5,
      isShown: style.showPOC,
      isExtended: style.extendPOC,
      pen: { color: style.pocLineColor, width: style.pocLineWidth, dash: style.pocLineStyle },
    },
    {
      row: afterSize - 1,
      heightFraction: 1,
      isShown: style.showVAH,
      isExtended: style.extendVAH,
      pen: { color: style.vahLineColor, width: style.vahLineWidth, dash: style.vahLineStyle },
    },
    {
      row: beforeSize + 1,
      heightFraction: 0,
      isShown: style.showVAL,
      isExtended: style.extendVAL,
      pen: { color: style.valLineColor, width: style.valLineWidth, dash: style.valLineStyle },
    },
  ]
}
