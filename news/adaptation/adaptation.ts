/**
 * Scales a page's root font with the window, so that lengths in rem follow the screen. A page only has to load it; the
 * news pages scale themselves.
 */
import { rootFontSize } from './size'

const settings: {
  /** The design screen, upright. Without a height only the width counts. */
  designWidth: number
  designHeight: number
  designFontSize: number
  callback?: (size: number) => void
} = { designWidth: 320, designHeight: 568, designFontSize: 8 }

const MOST_REMEASUREMENTS = 20
const PAUSE = 200

let remeasurements = 0
let pending: ReturnType<typeof setTimeout> | undefined
let reference = { width: settings.designWidth, height: settings.designHeight }

/** Without a reported orientation the reference stays as it was. */
function turnReference(): void {
  const { designWidth, designHeight } = settings
  const angle = Math.abs(window.orientation ?? Number.NaN)
  if (angle === 0 || angle === 180) reference = { width: designWidth, height: designHeight }
  if (angle === 90) reference = { width: designHeight, height: designWidth }
}

function measure(): void {
  const root = document.documentElement
  const rootWidth = root.getBoundingClientRect().width
  apply(root, rootWidth)
}

function apply(root: HTMLElement, rootWidth: number): void {
  const { innerWidth: width, innerHeight: height } = window
  if (!width || !height) {
    pending = setTimeout(() => apply(root, rootWidth), PAUSE)
    return
  }
  // Some web views lay the page out a moment after they have turned.
  if (rootWidth !== width && remeasurements < MOST_REMEASUREMENTS) {
    remeasurements++
    pending = setTimeout(measure)
    return
  }
  turnReference()
  const size = rootFontSize({ width, height }, reference, settings.designFontSize)
  if (size === Number.parseFloat(getComputedStyle(root).fontSize)) return
  root.style.fontSize = `${size}px`
  settings.callback?.(size)
}

window.addEventListener('onorientationchange' in window ? 'orientationchange' : 'resize', () => {
  clearTimeout(pending)
  pending = setTimeout(measure, PAUSE)
})
measure()
