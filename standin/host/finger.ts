/**
 * The mouse of a desk as a finger, since the page hears touches alone. Its pressed button is one finger. Over the chart, its
 * wheel or two fingers on a trackpad are a pinch, or move the chart to the side.
 */

/** px that a finger may stray in a tap. */
const reach = 10
/** px of the wheel for each step of a pinch. */
const pinchStep = 20
/** A pinch on a trackpad comes as a wheel with the control key, and rolls so much less than one. */
const trackpadScale = 7

interface Place {
  readonly clientX: number
  readonly clientY: number
}

/** What the chart offers to a host. */
interface Engine {
  webChart_GetPanelParamByCoordinate(x: number, y: number, relativeToPage: true): { e?: object }
  webChart_ChangePanelDisplayArea(panel: object, x: number, y: number): void
  webChart_TryNeedMoreData(panel: object): void
}

/** Not every browser on a desk knows touch events, but all take one that has their fields. False: the page keeps it for itself. */
function touch(type: string, target: Element, changed: readonly Place[], fingers = changed): boolean {
  const listOf = (places: readonly Place[]) =>
    places.map(({ clientX, clientY }, identifier) => ({ clientX, clientY, identifier, target }))
  const event = new Event(type, { bubbles: true, cancelable: true, composed: true })
  const touches = listOf(fingers)
  return target.dispatchEvent(
    Object.assign(event, { touches, targetTouches: touches, changedTouches: listOf(changed) }),
  )
}

/** What the page leaves to the browser: the nearest list that can goes along. */
function scroll(from: Element, direction: 'Left' | 'Top', way: number): void {
  const [place, overflow] = [`scroll${direction}`, direction === 'Left' ? 'overflowX' : 'overflowY'] as const
  for (let list: Element | null = from; list && way !== 0; list = list.parentElement) {
    if (getComputedStyle(list)[overflow] === 'hidden') continue
    const before = list[place]
    list[place] -= way
    if (list[place] !== before) return
  }
}

/** A finger would take a drawing along that is under the pointer. */
function moveChart(page: Window, x: number, y: number, way: number): void {
  const engine = page as unknown as Engine
  const { e: panel } = engine.webChart_GetPanelParamByCoordinate(x, y, true)
  if (!panel) return
  engine.webChart_ChangePanelDisplayArea(panel, way, 0)
  engine.webChart_TryNeedMoreData(panel)
}

export function makeFinger(page: Window): void {
  let finger: { readonly target: Element; readonly start: Place; last: Place } | undefined
  let isTap = true

  page.addEventListener('pointerdown', (event) => {
    isTap = true
    if (event.pointerType !== 'mouse' || event.button !== 0) return
    finger = { target: event.target as Element, start: event, last: event }
    isTap = touch('touchstart', finger.target, [event])
  })
  const follow = (event: PointerEvent) => {
    if (!finger || event.pointerType !== 'mouse') return
    const { target, start, last } = finger
    if (event.buttons === 0) {
      finger = undefined
      isTap = touch('touchend', target, [event], []) && isTap
      return
    }
    finger.last = event
    if (Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) > reach) isTap = false
    if (!touch('touchmove', target, [event])) return
    scroll(target, 'Left', event.clientX - last.clientX)
    scroll(target, 'Top', event.clientY - last.clientY)
  }
  for (const type of ['pointermove', 'pointerup', 'pointercancel'] as const) page.addEventListener(type, follow)

  // A browser clicks after a drag, too.
  const click = (event: MouseEvent) => {
    if (isTap || event.detail === 0) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  page.addEventListener('click', click, true)
  // A finger neither takes pictures along nor selects words, but those that are being typed.
  const keep = (event: Event) => finger && !finger.target.matches('input, textarea') && event.preventDefault()
  for (const type of ['dragstart', 'selectstart']) page.addEventListener(type, keep)

  let rolled = 0
  const roll = (event: WheelEvent) => {
    const target = event.target as Element
    // Some mice roll under the hand that drags.
    if (finger || !target.closest('#web-chart-container')) return
    event.preventDefault()
    const { clientX, clientY, pageX, pageY, deltaX, ctrlKey } = event
    // A mouse's own wheel is known by its large steps.
    const deltaY = event.deltaY * (ctrlKey && Math.abs(event.deltaY) < 50 ? trackpadScale : 1)
    let distance = 200
    const fingers = () => [event, { clientX, clientY: clientY + distance }]
    touch('touchstart', target, fingers())
    if (Math.abs(deltaX) > Math.abs(deltaY)) moveChart(page, pageX, pageY, -deltaX)
    else {
      for (rolled += deltaY; Math.abs(rolled) >= pinchStep; rolled -= Math.sign(rolled) * pinchStep) {
        distance -= 2 * Math.sign(rolled)
        touch('touchmove', target, fingers())
      }
    }
    touch('touchend', target, fingers(), [])
  }
  page.addEventListener('wheel', roll, { passive: false })
}
