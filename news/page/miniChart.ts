/**
 * Draws the price line on the opinion card. Touching the chart shows a price; users can also zoom and scroll it.
 * The points have equal distances, whatever time lies between them.
 */
import { roundedRange, tightRange } from './chartRange'
import { div, el, findBlock } from './dom'
import { maxDecimals, parseNumber, parsePrice } from './numbers'
import type { MiniKlineData } from './record'
import { page } from './state'
import { themeColors } from './theme'
import { formatDates } from './time'

const LINE_COLOUR = '#2e8ae6'
const AREA_COLOURS = ['rgba(70, 155, 240, 0.5)', 'rgba(70, 155, 240, 0)'] as const
const MIN_VISIBLE_POINTS = 5

class MiniChart {
  private precision = 0
  private points: { time: number; price: number }[] = []
  /** The visible points: the index of the first one, and their number. Both may have decimals. */
  private view = { first: 0, count: 0 }
  private highlightedIndex: number | null = null
  private readonly canvas = el('canvas')
  private readonly tooltip = div('tool_tip')
  private pointFill = ''
  /**
   * The touch points and the view when the current gesture began. `isChartGesture` is false as long as the gesture may
   * still scroll the page.
   */
  private gestureStart: {
    x: number
    y: number
    distance: number
    isChartGesture: boolean
    view: { first: number; count: number }
  } | null = null

  constructor(readonly container: HTMLElement) {
    container.textContent = ''
    container.append(this.canvas, this.tooltip)
    this.tooltip.hidden = true
    container.addEventListener('touchstart', (event) => this.startGesture(event), { passive: true })
    container.addEventListener('touchmove', (event) => this.moveGesture(event), { passive: false })
    container.addEventListener('touchend', (event) => this.handleTouchEnd(event))
    container.addEventListener('touchcancel', (event) => this.handleTouchEnd(event))
  }

  show({ precision, t: times, c: closes, h: highs }: MiniKlineData): void {
    const decimals = parseNumber(precision) ?? maxDecimals(closes)
    this.precision = decimals
    // A bar without a closing price gets no point. The line leads straight to the next point.
    this.points = highs.flatMap((_, n) => {
      const close = parsePrice(closes[n])
      return close === null ? [] : [{ time: times[n]! * 1000, price: Number(close.toFixed(decimals)) }]
    })
    this.view = { first: 0, count: this.points.length }
    this.pointFill = themeColors.setBgColor
    this.highlightPoint(null)
    this.resize()
  }

  resize(): void {
    const { clientWidth, clientHeight } = this.container
    const pixelRatio = window.devicePixelRatio || 1
    this.canvas.width = Math.round(clientWidth * pixelRatio)
    this.canvas.height = Math.round(clientHeight * pixelRatio)
    this.paint()
  }

  private priceRange(): [number, number] {
    const visiblePoints = this.points.slice(Math.floor(this.view.first), Math.ceil(this.view.first + this.view.count))
    const prices = visiblePoints.map(({ price }) => price)
    const [min, max] = [Math.min(...prices), Math.max(...prices)]
    return tightRange(min, max, this.precision) ?? roundedRange(min, max)
  }

  /**
   * Returns the horizontal position of a point, in CSS pixels. The chart leaves 1 % of its width free at the right
   * edge.
   */
  private xOf(index: number): number {
    return ((index + 0.5 - this.view.first) / this.view.count) * this.container.clientWidth * 0.99
  }

  private paint(): void {
    const context = this.canvas.getContext('2d')
    const { clientWidth: width, clientHeight: height } = this.container
    if (!context || width === 0 || this.points.length === 0) return
    const pixelRatio = this.canvas.width / width
    context.setTransform(pixelRatio, 0, 0, pixelRatio, 0, 0)
    context.clearRect(0, 0, width, height)

    const [low, high] = this.priceRange()
    const [top, bottom] = [height * 0.05, height * 0.95]
    const yOf = (price: number) => bottom - ((price - low) / (high - low || 1)) * (bottom - top)
    const firstIndex = Math.max(0, Math.floor(this.view.first))
    const lastIndex = Math.min(this.points.length, Math.ceil(this.view.first + this.view.count)) - 1

    context.beginPath()
    for (let n = firstIndex; n <= lastIndex; n++) context.lineTo(this.xOf(n), yOf(this.points[n]!.price))
    context.strokeStyle = LINE_COLOUR
    context.lineWidth = 1
    context.lineJoin = 'round'
    context.stroke()

    context.lineTo(this.xOf(lastIndex), bottom)
    context.lineTo(this.xOf(firstIndex), bottom)
    const gradient = context.createLinearGradient(0, top, 0, bottom)
    gradient.addColorStop(0, AREA_COLOURS[0])
    gradient.addColorStop(1, AREA_COLOURS[1])
    context.fillStyle = gradient
    context.fill()

    if (this.highlightedIndex === null) return
    context.beginPath()
    context.arc(this.xOf(this.highlightedIndex), yOf(this.points[this.highlightedIndex]!.price), 3, 0, 2 * Math.PI)
    context.fillStyle = this.pointFill
    context.fill()
    context.lineWidth = 2
    context.stroke()
  }

  private highlightPoint(index: number | null): void {
    this.highlightedIndex = index
    this.tooltip.hidden = index === null
    if (index === null) return
    const { time, price } = this.points[index]!
    this.tooltip.textContent = ''
    this.tooltip.append(div('denkuan', price.toFixed(this.precision)), div('', formatDates(time, 16, page.langId ?? 0)))
    // Centres the tooltip above the point, but keeps it inside the chart: on a narrow phone, the page would become
    // wider.
    const maxLeft = this.container.clientWidth - this.tooltip.offsetWidth
    this.tooltip.style.left = `${Math.max(0, Math.min(maxLeft, this.xOf(index) - this.tooltip.offsetWidth / 2))}px`
  }

  private startGesture(event: TouchEvent): void {
    const position = this.measureTouches(event.touches)
    this.gestureStart = { ...position, isChartGesture: event.touches.length > 1, view: { ...this.view } }
    this.highlightAt(position.x)
  }

  private moveGesture(event: TouchEvent): void {
    const start = this.gestureStart
    if (!start) return
    const { x, y, distance } = this.measureTouches(event.touches)
    if (!start.isChartGesture && Math.abs(y - start.y) > Math.abs(x - start.x)) {
      this.endGesture()
      return
    }
    start.isChartGesture = true
    if (event.cancelable) event.preventDefault()
    const widthFraction = (pixels: number) => pixels / (this.container.clientWidth * 0.99)
    const count =
      event.touches.length > 1 && distance > 0 ? (start.view.count * start.distance) / distance : start.view.count
    this.view.count = Math.min(this.points.length, Math.max(Math.min(MIN_VISIBLE_POINTS, this.points.length), count))
    const grabbedIndex = start.view.first + widthFraction(start.x) * start.view.count
    const firstIndex = grabbedIndex - widthFraction(x) * this.view.count
    this.view.first = Math.min(this.points.length - this.view.count, Math.max(0, firstIndex))
    this.highlightAt(x)
  }

  private handleTouchEnd(event: TouchEvent): void {
    if (event.touches.length > 0) {
      this.startGesture(event)
    } else {
      this.endGesture()
    }
  }

  private endGesture(): void {
    this.gestureStart = null
    this.highlightPoint(null)
    this.paint()
  }

  /**
   * Returns the position of the touch points and the horizontal distance between them. `x` is the middle between them,
   * and `y` the position of the first one.
   */
  private measureTouches(touches: TouchList): { x: number; y: number; distance: number } {
    const { left } = this.container.getBoundingClientRect()
    const [a, b] = [touches[0]!, touches[1] ?? touches[0]!]
    return { x: (a.clientX + b.clientX) / 2 - left, y: a.clientY, distance: Math.abs(a.clientX - b.clientX) }
  }

  private highlightAt(x: number): void {
    if (this.points.length === 0) return
    const index = Math.floor(this.view.first + (x / (this.container.clientWidth * 0.99)) * this.view.count)
    this.highlightPoint(Math.min(this.points.length - 1, Math.max(0, index)))
    this.paint()
  }
}

/** Draws the chart into an element of the card. Another call for the same element replaces the prices. */
export function initChart(data: MiniKlineData, elementId: string): void {
  const container = findBlock('news_qua_box_app')?.querySelector<HTMLElement>(`#${elementId}`)
  // Without a card there is no chart to draw.
  if (!container) return
  if (page.chartData?.container !== container) page.chartData = new MiniChart(container)
  page.chartData.show(data)
}

/** Draws the chart on the opinion card, with prices from the host. */
export const getKlineData = (data: MiniKlineData) => initChart(data, 'news_quo')
export const chartResize = () => page.chartData?.resize()
