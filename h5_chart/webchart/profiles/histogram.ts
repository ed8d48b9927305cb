/**
 * Paints volume profiles: for each row of prices a bar as long as its volume, the lines of the busiest price and of the
 * value area, and the volumes as texts. The profiles of an indicator go onto one sheet and are painted together, each colour
 * and each kind of line once.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getFontColorByBgColor } from '../paint/colours'
import { crispPen } from '../paint/crispLines'
import type { HitRect, HitSegment, HitShape } from '../paint/hit'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { canvasFillText, type TextStyle } from '../paint/textBox'
import type { _PanelParam } from '../state/records'
import type { ValueArea, VolumeRows } from '../state/volumeProfiles'
import { getFontSize, labelBox, largestFont, largeVolume, transFormNum } from './volumeTexts'

type Context = CanvasRenderingContext2D

/** The settings of every volume profile. A switch may be stored as a number. */
export interface ProfileStyle extends Pick<TextStyle, 'paddingSize'> {
  readonly showRow: boolean | number
  readonly showNum: boolean | number
  readonly fontColor: string
  /** Length of the longest bar, in percent. */
  readonly width: number
  readonly valueAreaColor: string
  readonly disValueAreaColor: string
  readonly showPOC: boolean
  readonly pocLineColor: string
  readonly pocLineWidth: number
  readonly pocLineStyle: number
  readonly extendPOC?: boolean
  readonly showVAH: boolean
  readonly vahLineColor: string
  readonly vahLineWidth: number
  readonly vahLineStyle: number
  readonly extendVAH?: boolean
  readonly showVAL: boolean
  readonly valLineColor: string
  readonly valLineWidth: number
  readonly valLineStyle: number
  readonly extendVAL?: boolean
}

/** The rows of one range and their place in the panel, in px. */
export interface Histogram extends VolumeRows {
  readonly area: ValueArea | undefined
  readonly rowHeight: number
  /** Bars begin at the left edge, or end at the right one. */
  readonly left: number
  readonly right: number
  readonly growsFrom: 'left' | 'right'
  /** The length of a bar of 100 %. */
  readonly baseWidth: number
  /** From where to where the lines run, if not from edge to edge. */
  readonly lines?: readonly [from: number, to: number]
  /** Where a line ends that is drawn on to the right, by the price at which its row begins. */
  readonly extendedTo?: (price: number) => number
  /** What a row without volume still shows: its lines, or its text as well. */
  readonly emptyRows: 'nothing' | 'lines' | 'labels'
  /** Labels share one size, or none is larger than those below it. */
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

/** Below this height of a row, in px, its volume isn't written. */
const labelledHeight = 12
/** px that a label may reach into the plot from beyond its left edge. */
const labelReach = 60
/** px between a label and the right edge. */
const labelGap = 8
/** The colour of volumes until the trader chooses another one. On a dark chart it can't be read. */
const darkInk = '#1F2533'

export class ProfileSheet {
  /** What a finger can hit. */
  readonly hits: HitShape[] = []
  private readonly boxes = new Map<string, HitRect[]>()
  private readonly lines = new Map<string, { readonly pen: Pen; readonly segments: HitSegment[] }>()
  private readonly labels: Label[] = []
  private readonly plotRight: number

  constructor(private readonly panel: _PanelParam) {
    this.plotRight = panel.width - panel.y_axis.width + 1
  }

  /** What lies beside the plot is left out. */
  private reachesPlot(left: number, right: number): boolean {
    return right > 0 && left < this.plotRight
  }

  addBox(color: string, box: HitRect): boolean {
    if (!this.reachesPlot(box.x, box.x + box.width)) return false
    const others = this.boxes.get(color)
    if (others) others.push(box)
    else this.boxes.set(color, [box])
    return true
  }

  /** A level line. */
  addLine(pen: Pen, segment: HitSegment): void {
    const key = [pen.color, pen.width, pen.dash].join()
    const others = this.lines.get(key)
    if (others) others.segments.push(segment)
    else this.lines.set(key, { pen, segments: [segment] })
  }

  addHistogram(profile: Histogram, style: ProfileStyle): void {
    if (!(profile.rowHeight > 0)) return
    this.addBars(profile, style)
    this.addValueLines(profile, style)
    if (style.showNum && profile.rowHeight >= labelledHeight) this.addLabels(profile, style)
  }

  private addBars(profile: Histogram, style: ProfileStyle): void {
    const { price, volume, volumeRate, area, rowHeight, left, right, growsFrom, baseWidth } = profile
    const longest = Math.max(style.width * 0.01 * baseWidth, 1)
    const start = growsFrom === 'left' ? left : right - longest
    if (!style.showRow || !this.reachesPlot(start, start + longest)) return
    const { from, to, shared } = this.rowsInSight(profile)
    // Fine rows lie closer than the gap between two bars is wide.
    const height = Math.max(rowHeight - 1, 1)
    for (let first = from; first < to; first += shared) {
      let row = first
      for (let i = first + 1; i < first + shared; i++) if (volumeRate[i] > volumeRate[row]) row = i
      if (!volume[row]) continue
      const width = Math.max(volumeRate[row] * style.width * 0.01 * baseWidth, 1)
      const isInArea = area && row > area.beforeSize && row < area.afterSize
      const x = growsFrom === 'left' ? left : right - width
      const box = { x, y: getYaxisValue(price[first], this.panel) - rowHeight, width, height }
      if (this.addBox(isInArea ? style.valueAreaColor : style.disValueAreaColor, box)) this.hits.push(box)
    }
  }

  /** From which row to which the panel reaches. Of tens of thousands, as many as lie within a px are `shared` by one bar. */
  private rowsInSight({ price, rowHeight }: Histogram) {
    const y = getYaxisValue(price[0], this.panel)
    const distance = price.length > 1 ? y - getYaxisValue(price[1], this.panel) : rowHeight
    const shared = Math.max(Math.floor(1 / distance), 1)
    const lowest = Math.max(Math.floor((y - rowHeight - this.panel.height) / distance), 0)
    // Always the same rows share a bar, wherever the chart is moved.
    return { from: lowest - (lowest % shared), to: Math.min(Math.ceil(y / distance), price.length), shared }
  }

  private addValueLines(profile: Histogram, style: ProfileStyle): void {
    const { price, volume, area, rowHeight, left, right, lines = [left, right], extendedTo, emptyRows } = profile
    if (!area) return
    for (const { row, part, isShown, isExtended, pen } of valueLines(area, style)) {
      if (!isShown || price[row] === undefined || (emptyRows === 'nothing' && !volume[row])) continue
      const [from, to] = lines
      const end = isExtended && extendedTo ? extendedTo(price[row]) : to
      if (!this.reachesPlot(from, end)) continue
      const y = getYaxisValue(price[row], this.panel) - part * rowHeight
      this.addLine(pen, [
        { x: Math.max(from, 0), y },
        { x: end, y },
      ])
      this.hits.push([
        { x: from, y },
        { x: to, y },
      ])
    }
  }

  private addLabels(profile: Histogram, style: ProfileStyle): void {
    const { price, volume, rowHeight, left, right, growsFrom, baseWidth, emptyRows, labelSizes } = profile
    if (growsFrom === 'left' && !this.reachesPlot(left, left + labelReach)) return
    const isLarge = volume.some((size) => size >= largeVolume)
    const { paddingSize, fontColor } = style
    const { backgroundColor, foregroundColor } = this.panel._themeOption
    const isLost = fontColor === darkInk && getFontColorByBgColor(backgroundColor) === '#fff'
    const color = isLost ? foregroundColor : fontColor
    const longest = style.width * 0.01 * baseWidth
    let fontSize = largestFont
    const rows = price.flatMap((bound, i) => {
      if (!volume[i] && emptyRows !== 'labels') return []
      const text = transFormNum(volume[i] ?? 0, isLarge)
      fontSize = getFontSize(longest, rowHeight - 1, { paddingSize, maxFontSize: fontSize }, text)
      return { bound, text, fontSize }
    })
    for (const row of rows) {
      const look = { fontSize: labelSizes === 'shared' ? fontSize : row.fontSize, paddingSize }
      const { clientWidth, clientHeight } = labelBox(row.text, look)
      const x = growsFrom === 'left' ? left : right - clientWidth - labelGap
      if (!this.reachesPlot(x, x + labelReach)) continue
      const y = getYaxisValue(row.bound, this.panel) - (rowHeight + clientHeight) / 2
      this.labels.push({ text: row.text, x, y, style: look, color })
    }
  }

  paint(ctx: Context): void {
    for (const [fillStyle, boxes] of this.boxes) {
      setContext(ctx, { fillStyle })
      ctx.beginPath()
      for (const { x, y, width, height } of boxes) ctx.rect(x, y, width, height)
      ctx.fill()
    }
    for (const { pen, segments } of this.lines.values()) {
      const { lineWidth, at } = crispPen(ctx, pen.width)
      setContext(ctx, { strokeStyle: pen.color, lineWidth })
      setLineStyle(ctx, pen.dash, lineWidth)
      ctx.beginPath()
      for (const [from, to] of segments) {
        ctx.moveTo(from.x, at(from.y))
        ctx.lineTo(to.x, at(to.y))
      }
      ctx.stroke()
    }
    ctx.setLineDash([])
    for (const { text, x, y, style, color } of this.labels) canvasFillText(ctx, x, y, text, style, color)
  }
}

/** `part` is the height within the row at which the line lies. */
function valueLines({ midSize, beforeSize, afterSize }: ValueArea, style: ProfileStyle) {
  return [
    {
      row: midSize,
      part: 0.5,
      isShown: style.showPOC,
      isExtended: style.extendPOC,
      pen: { color: style.pocLineColor, width: style.pocLineWidth, dash: style.pocLineStyle },
    },
    {
      row: afterSize - 1,
      part: 1,
      isShown: style.showVAH,
      isExtended: style.extendVAH,
      pen: { color: style.vahLineColor, width: style.vahLineWidth, dash: style.vahLineStyle },
    },
    {
      row: beforeSize + 1,
      part: 0,
      isShown: style.showVAL,
      isExtended: style.extendVAL,
      pen: { color: style.valLineColor, width: style.valLineWidth, dash: style.valLineStyle },
    },
  ]
}
