/**
 * The price line on the opinion card: a canvas that a finger can read, zoom and move. Points stand at equal distances,
 * whatever time lies between them.
 */
import { exactRange, roundedRange } from './chartRange'
import { div, el, frameBlock } from './dom'
import { decimalsIn, knownPrice, numberIn } from './numbers'
import type { MiniKlineData } from './record'
import { page } from './state'
import { themeColors } from './theme'
import { formatDates } from './time'

const LINE = '#2e8ae6'
const AREA = ['rgba(70, 155, 240, 0.5)', 'rgba(70, 155, 240, 0)'] as const
const FEWEST_POINTS = 5

class MiniChart {
  private precision = 0
  private points: { time: number; price: number }[] = []
  /** The points in sight: the index of the first and how many. */
  private view = { first: 0, count: 0 }
  private hovered: number | null = null
  private readonly canvas = el('canvas')
  private readonly tip = div('tool_tip')
  private pointFill = ''
  /** Where the fingers went down, and whether the chart has them or still might be passed over by a scroll. */
  private fingers: {
    x: number
    y: number
    span: number
    held: boolean
    view: { first: number; count: number }
  } | null = null

  constructor(readonly place: HTMLElement) {
    place.textContent = ''
    place.append(this.canvas, this.tip)
    this.tip.hidden = true
    place.addEventListener('touchstart', (event) => this.touch(event), { passive: true })
    place.addEventListener('touchmove', (event) => this.move(event), { passive: false })
    place.addEventListener('touchend', (event) => this.release(event))
    place.addEventListener('touchcancel', (event) => this.release(event))
  }

  show({ precision, t, c, h }: MiniKlineData): void {
    const decimals = numberIn(precision) ?? decimalsIn(c)
    this.precision = decimals
    // A bar whose close is missing has no point: the line goes on to the next.
    this.points = h.flatMap((_, n) => {
      const close = knownPrice(c[n])
      return close === null ? [] : [{ time: t[n]! * 1000, price: Number(close.toFixed(decimals)) }]
    })
    this.view = { first: 0, count: this.points.length }
    this.pointFill = themeColors.setBgColor
    this.hover(null)
    this.resize()
  }

  resize(): void {
    const { clientWidth, clientHeight } = this.place
    const ratio = window.devicePixelRatio || 1
    this.canvas.width = Math.round(clientWidth * ratio)
    this.canvas.height = Math.round(clientHeight * ratio)
    this.paint()
  }

  private range(): [number, number] {
    const seen = this.points.slice(Math.floor(this.view.first), Math.ceil(this.view.first + this.view.count))
    const prices = seen.map(({ price }) => price)
    const [min, max] = [Math.min(...prices), Math.max(...prices)]
    return exactRange(min, max, this.precision) ?? roundedRange(min, max)
  }

  /** Centre of a point's slot, in CSS pixels. The plot ends 1 % before the right edge. */
  private x(index: number): number {
    return ((index + 0.5 - this.view.first) / this.view.count) * this.place.clientWidth * 0.99
  }

  private paint(): void {
    const context = this.canvas.getContext('2d')
    const { clientWidth: width, clientHeight: height } = this.place
    if (!context || width === 0 || this.points.length === 0) return
    const ratio = this.canvas.width / width
    context.setTransform(ratio, 0, 0, ratio, 0, 0)
    context.clearRect(0, 0, width, height)

    const [low, high] = this.range()
    const [top, bottom] = [height * 0.05, height * 0.95]
    const y = (price: number) => bottom - ((price - low) / (high - low || 1)) * (bottom - top)
    const first = Math.max(0, Math.floor(this.view.first))
    const last = Math.min(this.points.length, Math.ceil(this.view.first + this.view.count)) - 1

    context.beginPath()
    for (let n = first; n <= last; n++) context.lineTo(this.x(n), y(this.points[n]!.price))
    context.strokeStyle = LINE
    context.lineWidth = 1
    context.lineJoin = 'round'
    context.stroke()

    context.lineTo(this.x(last), bottom)
    context.lineTo(this.x(first), bottom)
    const area = context.createLinearGradient(0, top, 0, bottom)
    area.addColorStop(0, AREA[0])
    area.addColorStop(1, AREA[1])
    context.fillStyle = area
    context.fill()

    if (this.hovered === null) return
    context.beginPath()
    context.arc(this.x(this.hovered), y(this.points[this.hovered]!.price), 3, 0, 2 * Math.PI)
    context.fillStyle = this.pointFill
    context.fill()
    context.lineWidth = 2
    context.stroke()
  }

  private hover(index: number | null): void {
    this.hovered = index
    this.tip.hidden = index === null
    if (index === null) return
    const { time, price } = this.points[index]!
    this.tip.textContent = ''
    this.tip.append(div('denkuan', price.toFixed(this.precision)), div('', formatDates(time, 16, page.langId ?? 0)))
    // Over the point, but never beyond the chart: on a narrow phone the page would grow with it.
    const room = this.place.clientWidth - this.tip.offsetWidth
    this.tip.style.left = `${Math.max(0, Math.min(room, this.x(index) - this.tip.offsetWidth / 2))}px`
  }

  private touch(event: TouchEvent): void {
    const grip = this.grip(event.touches)
    this.fingers = { ...grip, held: event.touches.length > 1, view: { ...this.view } }
    this.point(grip.x)
  }

  private move(event: TouchEvent): void {
    const from = this.fingers
    if (!from) return
    const { x, y, span } = this.grip(event.touches)
    if (!from.held && Math.abs(y - from.y) > Math.abs(x - from.x)) {
      this.letGo()
      return
    }
    from.held = true
    if (event.cancelable) event.preventDefault()
    const slots = (pixels: number) => pixels / (this.place.clientWidth * 0.99)
    const count = event.touches.length > 1 && span > 0 ? (from.view.count * from.span) / span : from.view.count
    this.view.count = Math.min(this.points.length, Math.max(Math.min(FEWEST_POINTS, this.points.length), count))
    const grabbed = from.view.first + slots(from.x) * from.view.count
    const first = grabbed - slots(x) * this.view.count
    this.view.first = Math.min(this.points.length - this.view.count, Math.max(0, first))
    this.point(x)
  }

  private release(event: TouchEvent): void {
    if (event.touches.length > 0) {
      this.touch(event)
    } else {
      this.letGo()
    }
  }

  private letGo(): void {
    this.fingers = null
    this.hover(null)
    this.paint()
  }

  /** Middle of the fingers and the distance between them. */
  private grip(touches: TouchList): { x: number; y: number; span: number } {
    const { left } = this.place.getBoundingClientRect()
    const [a, b] = [touches[0]!, touches[1] ?? touches[0]!]
    return { x: (a.clientX + b.clientX) / 2 - left, y: a.clientY, span: Math.abs(a.clientX - b.clientX) }
  }

  private point(x: number): void {
    if (this.points.length === 0) return
    const slot = Math.floor(this.view.first + (x / (this.place.clientWidth * 0.99)) * this.view.count)
    this.hover(Math.min(this.points.length - 1, Math.max(0, slot)))
    this.paint()
  }
}

/** Draws the chart into an element of the card; a second call for the same element replaces the data. */
export function initChart(data: MiniKlineData, elementId: string): void {
  const place = frameBlock('news_qua_box_app')?.querySelector<HTMLElement>(`#${elementId}`)
  // Without a card there is no chart to draw.
  if (!place) return
  if (page.chartData?.place !== place) page.chartData = new MiniChart(place)
  page.chartData.show(data)
}

export const getKlineData = (data: MiniKlineData) => initChart(data, 'news_quo')
export const chartResize = () => page.chartData?.resize()
