/**
 * Controls the statistics chart of the replay history. Up to five replays are visible, at first the newest ones. A
 * swipe scrolls to other replays, and a tap selects one. `StatsChart.vue` shows the details of the selected replay.
 */
import { onBeforeUnmount, onMounted, type Ref, ref, watch } from 'vue'
import { useMainStore } from '../../stores/main'
import { paintStats, type ReplayStat, type StatsStyle } from './statsPainter'

const maxVisible = 5
/** The maximum movement of a tap, in px. */
const tapTolerance = 5

export function useReplayStatsChart(
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  stats: () => readonly ReplayStat[],
) {
  const main = useMainStore()
  /** The index of the selected replay. */
  const selectedIndex = ref<number>()
  let style: StatsStyle | undefined
  let size = { width: 0, height: 0 }
  // Replaced by each paint. Swipes and taps use it to turn pixels into replays.
  let plot = { left: 0, slotWidth: 0 }
  let view = { firstIndex: 0, count: 1 }
  let swipeStart: { readonly x: number; readonly firstIndex: number } | undefined
  // Stays true after the pointer is lifted, so that the click that follows a swipe selects
  // nothing. Only the next `pointerdown` clears it.
  let isSwipe = false

  function paint(): void {
    const ctx = canvas.value?.getContext('2d')
    // Before mounting there is no canvas, style or size, so the immediate run of the watcher below
    // paints nothing.
    if (ctx && style && size.width > 0)
      plot = paintStats(ctx, size, stats(), { ...view, selectedIndex: selectedIndex.value }, style)
  }

  function readStyle(): void {
    if (!canvas.value) return
    const computedStyle = getComputedStyle(canvas.value)
    const cssValue = (name: string) => computedStyle.getPropertyValue(`--${name}`).trim()
    style = {
      rise: cssValue('rise-color'),
      fall: cssValue('fall-color'),
      line: cssValue('color-line'),
      text: cssValue('color-text-weak'),
      selection: cssValue('color-surface'),
      font: `${cssValue('size-micro')} ${cssValue('font')}`,
    }
    paint()
  }

  const resizeObserver = new ResizeObserver(() => {
    const element = canvas.value
    if (!element) return
    const { clientWidth: width, clientHeight: height } = element
    size = { width, height }
    // Setting the width or height of a canvas erases it, so `paint` must follow.
    element.width = Math.round(width * devicePixelRatio)
    element.height = Math.round(height * devicePixelRatio)
    paint()
  })
  onMounted(() => {
    readStyle()
    if (canvas.value) resizeObserver.observe(canvas.value)
  })
  onBeforeUnmount(() => resizeObserver.disconnect())
  // Waits until Vue has updated the page, because the colours are read from the computed style of
  // the canvas.
  watch(() => [main.dark, main.riseColor, main.fallColor], readStyle, { flush: 'post' })
  watch(selectedIndex, paint)
  watch(
    stats,
    ({ length }) => {
      // At least 1, because the slot width is divided by it. With 12 replays, `count` is 5 and
      // `firstIndex` is 7.
      const count = Math.max(1, Math.min(maxVisible, length))
      view = { firstIndex: length - count, count }
      selectedIndex.value = undefined
      paint()
    },
    { immediate: true },
  )

  function scrollTo(firstIndex: number): void {
    // With 12 replays of which 5 are visible, the index stays from 0 to 7.
    view.firstIndex = Math.min(Math.max(firstIndex, 0), stats().length - view.count)
    paint()
  }
  const pointerListeners = {
    pointerdown({ clientX: x }: PointerEvent): void {
      swipeStart = { x, firstIndex: view.firstIndex }
      isSwipe = false
    },
    pointermove({ clientX }: PointerEvent): void {
      if (!swipeStart) return
      const distance = clientX - swipeStart.x
      isSwipe ||= Math.abs(distance) > tapTolerance
      if (!isSwipe) return
      selectedIndex.value = undefined
      // Measured from the start of the swipe, so errors don't add up. A move of 120 px to the
      // right with slots of 60 px goes from index 7 back to 5.
      scrollTo(swipeStart.firstIndex - distance / plot.slotWidth)
    },
    pointerup: endSwipe,
    pointercancel: endSwipe,
    click({ offsetX }: MouseEvent): void {
      if (isSwipe) return
      // With `left` at 50 and slots of 60 px, a tap at 200 gives slot 2, which is replay 9 if the
      // first visible one is 7. A tap beside the slots clears the selection.
      const slot = Math.floor((offsetX - plot.left) / plot.slotWidth)
      selectedIndex.value = slot >= 0 && slot < view.count ? view.firstIndex + slot : undefined
    },
  }
  /** Ends a swipe, and scrolls so that no replay is only partly visible. */
  function endSwipe(): void {
    swipeStart = undefined
    // An index of 5.4 becomes 5. After a tap, nothing moves.
    if (isSwipe) scrollTo(Math.round(view.firstIndex))
  }

  return { selectedIndex, pointerListeners }
}
