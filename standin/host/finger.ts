/**
 * Turns mouse events into touches, because the page handles only touches. A pressed mouse button acts as a finger. Over
 * the chart, the wheel (or two fingers on a trackpad) zooms or scrolls sideways.
 */

/** Maximum movement of a tap, in px. */
const tapTolerance = 10
/** Movement of the wheel for each step of a pinch, in px. */
const pinchStep = 20
/**
 * Factor for pinches on a trackpad. They arrive as wheel events with the control key, but with smaller movements
 * than those of a mouse wheel.
 */
const trackpadScale = 7

interface Point {
  readonly clientX: number
  readonly clientY: number
}

/** Functions of the chart engine that the page offers to hosts. */
interface Engine {
  webChart_GetPanelParamByCoordinate(x: number, y: number, relativeToPage: true): { e?: object }
  webChart_ChangePanelDisplayArea(panel: object, x: number, y: number): void
  webChart_TryNeedMoreData(panel: object): void
}

/**
 * Dispatches a touch event. Returns false if the page has prevented the default action. Not every desktop browser can
 * create touch events, so this is a plain event with the same fields.
 */
function dispatchTouch(
  type: string,
  target: Element,
  changedPoints: readonly Point[],
  touchPoints = changedPoints,
): boolean {
  const toTouches = (points: readonly Point[]) =>
    points.map(({ clientX, clientY }, identifier) => ({ clientX, clientY, identifier, target }))
  const event = new Event(type, { bubbles: true, cancelable: true, composed: true })
  const touches = toTouches(touchPoints)
  return target.dispatchEvent(
    Object.assign(event, { touches, targetTouches: touches, changedTouches: toTouches(changedPoints) }),
  )
}

/**
 * Scrolls the nearest scrollable element, as a browser does if the page doesn't prevent the default action of a touch.
 */
function scrollNearestAncestor(startElement: Element, direction: 'Left' | 'Top', distance: number): void {
  const [property, overflow] = [`scroll${direction}`, direction === 'Left' ? 'overflowX' : 'overflowY'] as const
  for (let element: Element | null = startElement; element && distance !== 0; element = element.parentElement) {
    if (getComputedStyle(element)[overflow] === 'hidden') continue
    const previousPosition = element[property]
    element[property] -= distance
    if (element[property] !== previousPosition) return
  }
}

/**
 * Scrolls the chart sideways. Calls the engine directly, because a simulated drag would move a
 * drawing under the pointer.
 */
function scrollChart(page: Window, x: number, y: number, distance: number): void {
  const engine = page as unknown as Engine
  const { e: panel } = engine.webChart_GetPanelParamByCoordinate(x, y, true)
  if (!panel) return
  engine.webChart_ChangePanelDisplayArea(panel, distance, 0)
  engine.webChart_TryNeedMoreData(panel)
}

export function simulateTouches(page: Window): void {
  let activeTouch: { readonly target: Element; readonly startPoint: Point; lastPoint: Point } | undefined
  let isTap = true

  page.addEventListener('pointerdown', (event) => {
    isTap = true
    if (event.pointerType !== 'mouse' || event.button !== 0) return
    activeTouch = { target: event.target as Element, startPoint: event, lastPoint: event }
    isTap = dispatchTouch('touchstart', activeTouch.target, [event])
  })
  const moveOrEndTouch = (event: PointerEvent) => {
    if (!activeTouch || event.pointerType !== 'mouse') return
    const { target, startPoint, lastPoint } = activeTouch
    if (event.buttons === 0) {
      activeTouch = undefined
      isTap = dispatchTouch('touchend', target, [event], []) && isTap
      return
    }
    activeTouch.lastPoint = event
    if (Math.hypot(event.clientX - startPoint.clientX, event.clientY - startPoint.clientY) > tapTolerance) isTap = false
    if (!dispatchTouch('touchmove', target, [event])) return
    scrollNearestAncestor(target, 'Left', event.clientX - lastPoint.clientX)
    scrollNearestAncestor(target, 'Top', event.clientY - lastPoint.clientY)
  }
  for (const type of ['pointermove', 'pointerup', 'pointercancel'] as const) page.addEventListener(type, moveOrEndTouch)

  // Suppress the click that browsers send even after a drag.
  const suppressClick = (event: MouseEvent) => {
    if (isTap || event.detail === 0) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  page.addEventListener('click', suppressClick, true)
  // Touches don't drag pictures, and they select text only in text fields.
  const preventMouseDrag = (event: Event) =>
    activeTouch && !activeTouch.target.matches('input, textarea') && event.preventDefault()
  for (const type of ['dragstart', 'selectstart']) page.addEventListener(type, preventMouseDrag)

  let wheelDelta = 0
  const handleWheel = (event: WheelEvent) => {
    const target = event.target as Element
    // Ignore the wheel during a drag, because some mice report movements of the wheel then.
    if (activeTouch || !target.closest('#web-chart-container')) return
    event.preventDefault()
    const { clientX, clientY, pageX, pageY, deltaX, ctrlKey } = event
    // A pinch on a trackpad has small steps, a mouse wheel has large ones.
    const deltaY = event.deltaY * (ctrlKey && Math.abs(event.deltaY) < 50 ? trackpadScale : 1)
    let fingerDistance = 200
    const getTouchPoints = () => [event, { clientX, clientY: clientY + fingerDistance }]
    dispatchTouch('touchstart', target, getTouchPoints())
    if (Math.abs(deltaX) > Math.abs(deltaY)) scrollChart(page, pageX, pageY, -deltaX)
    else {
      for (wheelDelta += deltaY; Math.abs(wheelDelta) >= pinchStep; wheelDelta -= Math.sign(wheelDelta) * pinchStep) {
        fingerDistance -= 2 * Math.sign(wheelDelta)
        dispatchTouch('touchmove', target, getTouchPoints())
      }
    }
    dispatchTouch('touchend', target, getTouchPoints(), [])
  }
  page.addEventListener('wheel', handleWheel, { passive: false })
}
