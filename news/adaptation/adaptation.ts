/**
 * Scales the root font size of a web page with the window, so that lengths in rem follow the size of the screen.
 * This script is for other web pages, which only have to load it. The news pages scale themselves.
 */
import { rootFontSize } from './size'

const settings: {
  /** The screen for which the page was designed, in portrait orientation. If its height is 0, only the width counts. */
  designWidth: number
  designHeight: number
  designFontSize: number
  callback?: (size: number) => void
} = { designWidth: 320, designHeight: 568, designFontSize: 8 }

const MAX_RETRIES = 20
const DELAY_MS = 200

let retries = 0
let timer: ReturnType<typeof setTimeout> | undefined
let designScreen = { width: settings.designWidth, height: settings.designHeight }

/**
 * Swaps the width and height of the screen for which the page was designed, if the device is in landscape orientation.
 * Changes nothing if the device doesn't report its orientation.
 */
function updateDesignScreen(): void {
  const { designWidth, designHeight } = settings
  const angle = Math.abs(window.orientation ?? Number.NaN)
  if (angle === 0 || angle === 180) designScreen = { width: designWidth, height: designHeight }
  if (angle === 90) designScreen = { width: designHeight, height: designWidth }
}

function updateFontSize(): void {
  const root = document.documentElement
  const rootWidth = root.getBoundingClientRect().width
  applyFontSize(root, rootWidth)
}

function applyFontSize(root: HTMLElement, rootWidth: number): void {
  const { innerWidth: width, innerHeight: height } = window
  if (!width || !height) {
    timer = setTimeout(() => applyFontSize(root, rootWidth), DELAY_MS)
    return
  }
  // Some web views update their layout only a moment after the device was turned.
  if (rootWidth !== width && retries < MAX_RETRIES) {
    retries++
    timer = setTimeout(updateFontSize)
    return
  }
  updateDesignScreen()
  const fontSize = rootFontSize({ width, height }, designScreen, settings.designFontSize)
  if (fontSize === Number.parseFloat(getComputedStyle(root).fontSize)) return
  root.style.fontSize = `${fontSize}px`
  settings.callback?.(fontSize)
}

window.addEventListener('onorientationchange' in window ? 'orientationchange' : 'resize', () => {
  clearTimeout(timer)
  timer = setTimeout(updateFontSize, DELAY_MS)
})
updateFontSize()
