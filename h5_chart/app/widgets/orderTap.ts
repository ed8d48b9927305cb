/**
 * No order by accident: `v-costly` stands on every control that costs money. It lets a tap through only when the finger came
 * down on what the trader had had the time to see: the control in its place, nothing over it, and the same order behind it.
 * Else the second half of a double tap trades where the first half closed a sheet. What the tap itself sets off, such as a
 * keyboard that goes away, comes after the finger and stops nothing. Until it takes a tap, the control has `aria-disabled`, by
 * which it can look shut.
 *
 * Quick taps on a control after one that counted mean the same order, however many they are and whenever its answer comes. Of
 * one that is refused nothing has come: whoever goes on tapping still wants his.
 *
 * Some sheets leave the chart free, without a shade. A tap beside them closes them all the same, where it would have traded.
 */
import type { Directive } from 'vue'
import { openDialogs } from '../host/dialogs'
import { spread, touchTime } from '../tapGuard'

/** ms that it takes to read what a tap would do by now. A double tap is quicker. */
export const readingTime = 500

/**
 * Calls `then` once a frame has shown what the page has become, and tells when that was. A busy page is late with it, and a
 * hidden one has none until it is seen again. Gives back what calls it off.
 */
function onceShown(then: (time: number) => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const frame = requestAnimationFrame(() => {
    // The page is painted after this.
    timer = setTimeout(() => then(performance.now()))
  })
  return () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
}

let downAt = Number.NEGATIVE_INFINITY
const isSeen = (since: number) => downAt - since >= readingTime

interface Sheet {
  holds(control: HTMLElement): boolean
  close(): void
}
/** The topmost comes last. One that is on its way down isn't among them any more. */
export const sheetStack: Sheet[] = []
const sheetOf = (control: HTMLElement) => sheetStack.find((sheet) => sheet.holds(control))
/** The topmost sheet, unless the control is its own. */
function sheetBeside(control: HTMLElement): Sheet | undefined {
  const top = sheetStack.at(-1)
  return top === sheetOf(control) ? undefined : top
}

type Place = Pick<DOMRectReadOnly, 'left' | 'top' | 'width' | 'height'>
const nowhere: Place = { left: 0, top: 0, width: 0, height: 0 }
const differenceOf = (a: Place, b: Place) =>
  Math.max(...(['left', 'top', 'width', 'height'] as const).map((side) => Math.abs(a[side] - b[side])))

/** Where a control is looked at, as shares of its width and height. */
const spots = [
  [0.5, 0.5],
  [0.1, 0.1],
  [0.1, 0.9],
  [0.9, 0.1],
  [0.9, 0.9],
] as const

/** Vue names so what fades or slides away: until its end it covers the page. */
const isSomethingLeaving = () => document.querySelector('[class*="-leave-active"]') !== null

/** Since when a control can be seen. It is looked at when something happens to the page, in frames only while something leaves. */
class Sight {
  private place = nowhere
  private placedAt = performance.now()
  /** When a frame has shown what it trades by now. */
  private changedAt = Number.NEGATIVE_INFINITY
  /** When each spot was last found covered, and that has been shown. */
  private coveredAt = spots.map(() => Number.NEGATIVE_INFINITY)
  private dropOlderCover = () => {}
  private frame?: IntersectionObserver
  /** Ends the rest, while there is one. */
  private resting?: () => void
  /** Whether the newest finger came down on a control that had been seen. */
  isClear = false
  /** When the finger of the last tap that counted came down, or of a quick one after it. */
  takenAt = Number.NEGATIVE_INFINITY

  constructor(private readonly control: HTMLElement) {
    this.frameIt()
    this.rest()
  }

  /** It takes no tap until it has been read. */
  rest(): void {
    this.resting?.()
    this.control.setAttribute('aria-disabled', 'true')
    let timer: ReturnType<typeof setTimeout> | undefined
    const open = () => {
      this.resting = undefined
      this.control.removeAttribute('aria-disabled')
    }
    const dropFrame = onceShown((time) => {
      this.changedAt = Math.min(this.changedAt, time)
      timer = setTimeout(open, readingTime)
    })
    this.resting = () => {
      dropFrame()
      clearTimeout(timer)
    }
  }

  /** It trades something else. */
  change(): void {
    this.changedAt = Number.POSITIVE_INFINITY
    this.rest()
  }

  hasSeenChange(): boolean {
    return isSeen(this.changedAt)
  }

  isNear({ clientX: x, clientY: y }: Pick<Touch, 'clientX' | 'clientY'>): boolean {
    const { left, top, width, height } = this.place
    return Math.abs(x - left - width / 2) < width / 2 + spread && Math.abs(y - top - height / 2) < height / 2 + spread
  }

  /** Has the browser tell when the control leaves a frame of its own size, or appears at all. */
  private frameIt(): void {
    this.frame?.disconnect()
    const { left, top, width, height } = this.place
    const { clientWidth, clientHeight } = document.documentElement
    const gaps = width > 0 ? [top, clientWidth - left - width, clientHeight - top - height, left] : [0]
    const rootMargin = gaps.map((gap) => `${-Math.floor(gap)}px`).join(' ')
    const take = (news: readonly IntersectionObserverEntry[]) => {
      const { boundingClientRect, time } = news[news.length - 1]
      this.put(boundingClientRect, time)
    }
    this.frame = new IntersectionObserver(take, { rootMargin, threshold: [0, 1] })
    this.frame.observe(this.control)
  }

  private put(place: Place, time: number): void {
    const difference = differenceOf(place, this.place)
    if (difference === 0) return
    // Nobody sees a pixel.
    if (difference > 2) {
      this.placedAt = time
      this.rest()
    }
    this.place = place
    this.frameIt()
  }

  /** Notes what is covered, and tells whether everything else has been seen. */
  look(): boolean {
    // A finger may be quicker than the frame that shows a new place.
    this.put(this.control.getBoundingClientRect(), performance.now())
    const { left, top, width, height } = this.place
    let covered = 0
    const areSeen = spots.map(([x, y], i) => {
      const hit = document.elementFromPoint(left + x * width, top + y * height)
      // While a control is shut, touches fall through to what holds it.
      if (this.control.parentElement?.contains(hit)) return isSeen(this.coveredAt[i])
      this.coveredAt[i] = Number.POSITIVE_INFINITY
      covered += 1
      return true
    })
    if (covered > 0) {
      this.dropOlderCover()
      this.dropOlderCover = onceShown((time) => {
        this.coveredAt = this.coveredAt.map((since) => Math.min(since, time))
        if (isSomethingLeaving()) this.look()
      })
    }
    // What covers all of it, and isn't open any more, is on its way out.
    const isAppearing = covered === spots.length && !sheetBeside(this.control) && openDialogs.value === 0
    if (isAppearing || (covered > 0 && this.resting)) this.rest()
    return isSeen(this.placedAt) && !areSeen.includes(false)
  }

  end(): void {
    this.frame?.disconnect()
    this.resting?.()
    this.dropOlderCover()
  }
}

const sights = new Map<HTMLElement, Sight>()

/** Says that a tap would now trade something else than the trader has seen: other lots, another symbol, a second time. */
export function noteNewTrade(): void {
  for (const sight of sights.values()) sight.change()
}
/** A figure is traded by the buttons beside it: those of its own sheet, or of the page. */
export function noteNewFigure(field: HTMLElement): void {
  for (const [control, sight] of sights) if (sheetOf(control) === sheetOf(field)) sight.change()
}
export function noteRefusal(): void {
  for (const sight of sights.values()) sight.takenAt = Number.NEGATIVE_INFINITY
}
export const hasSeenChange = (): boolean => [...sights.values()].every((sight) => sight.hasSeenChange())

/** Called while what covers the page is still there: what goes at once, such as a menu, is heard of in no other way. */
export const noteCovers = () => {
  for (const sight of sights.values()) sight.look()
}

function comeDown(event: MouseEvent | TouchEvent): void {
  downAt = touchTime(event)
  const finger = 'changedTouches' in event ? event.changedTouches[0] : event
  const target = event.target as Node
  for (const [control, sight] of sights) {
    // A quick one more. While the order is on its way, the control is shut, and the browser gives a thumb to what is beside it.
    if (!isSeen(sight.takenAt) && (control.contains(target) || sight.isNear(finger))) {
      sight.takenAt = downAt
      sight.change()
    }
    sight.isClear = sight.look() && control.contains(target) && !sheetBeside(control)
  }
}

addEventListener('onpointerdown' in window ? 'pointerdown' : 'touchstart', comeDown, { capture: true, passive: true })
// Keyboards and screen readers tap without a finger. Any click may close what covers the page.
document.addEventListener('click', (event) => (event.detail === 0 ? comeDown(event) : noteCovers()), true)
// It also closes when a finger lifts, or begins to fade or to slide away by itself.
addEventListener('touchend', noteCovers, { capture: true, passive: true })
addEventListener('animationstart', noteCovers, true)
addEventListener('transitionrun', noteCovers, true)
// A frame grows with the window, and what stands at its end moves within it.
addEventListener('resize', noteCovers)
// The host has screens of its own that cover the page.
document.addEventListener('visibilitychange', noteNewTrade)

export const vCostly: Directive<HTMLElement, void> = {
  // Older browsers call listeners in the order in which they came: this one is before the component's own.
  created(control) {
    const stopBlindTap = (event: Event) => {
      // Some phones don't leave the field that is being typed in. What is sent must be what the trader saw when he tapped.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      const sheet = sheetBeside(control)
      if (sheet) {
        noteNewTrade()
        // A dialog lies over all of them.
        if (openDialogs.value === 0) sheet.close()
      }
      const sight = sights.get(control)
      if (sight?.isClear && sight.hasSeenChange()) {
        sight.takenAt = downAt
        sight.change()
      } else event.stopImmediatePropagation()
    }
    control.addEventListener('click', stopBlindTap, true)
  },
  mounted(control) {
    sights.set(control, new Sight(control))
  },
  // One that was shut may show a price by now, or what became of the last order.
  updated(control, _, { props }, { props: before }) {
    if (props?.disabled !== before?.disabled) sights.get(control)?.change()
  },
  beforeUnmount(control) {
    sights.get(control)?.end()
    sights.delete(control)
  },
}
