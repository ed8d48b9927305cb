/**
 * The life of the statistics chart on its canvas: five replays are in sight, the newest at first; a swipe brings the others,
 * and a tap chooses one. `StatsChart.vue` shows what was chosen.
 */
import { onBeforeUnmount, onMounted, type Ref, ref, watch } from 'vue'
import { useMainStore } from '../../stores/main'
import { paintStats, type ReplayStat, type StatsLook, slotWidth } from './statsPainter'

const inSight = 5
/** A finger that moves less is a tap. */
const wobble = 5

export function useReplayStatsChart(
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  stats: () => readonly ReplayStat[],
) {
  const main = useMainStore()
  /** Its place in the list. */
  const chosen = ref<number>()
  let look: StatsLook | undefined
  let size = { width: 0, height: 0 }
  let plot = { left: 0, right: 0 }
  let view = { first: 0, count: 1 }
  let grip: { readonly x: number; readonly first: number } | undefined
  let isSwipe = false

  function paint(): void {
    const ctx = canvas.value?.getContext('2d')
    if (ctx && look && size.width > 0) plot = paintStats(ctx, size, stats(), { ...view, chosen: chosen.value }, look)
  }

  function readLook(): void {
    if (!canvas.value) return
    const style = getComputedStyle(canvas.value)
    const value = (name: string) => style.getPropertyValue(`--${name}`).trim()
    look = {
      rise: value('rise-color'),
      fall: value('fall-color'),
      line: value('color-line'),
      text: value('color-text-weak'),
      mark: value('color-surface'),
      font: `${value('size-micro')} ${value('font')}`,
    }
    paint()
  }

  const resized = new ResizeObserver(() => {
    const element = canvas.value
    if (!element) return
    const { clientWidth: width, clientHeight: height } = element
    size = { width, height }
    element.width = Math.round(width * devicePixelRatio)
    element.height = Math.round(height * devicePixelRatio)
    paint()
  })
  onMounted(() => {
    readLook()
    if (canvas.value) resized.observe(canvas.value)
  })
  onBeforeUnmount(() => resized.disconnect())
  watch(() => [main.dark, main.riseColor, main.fallColor], readLook, { flush: 'post' })
  watch(chosen, paint)
  watch(
    stats,
    ({ length }) => {
      const count = Math.max(1, Math.min(inSight, length))
      view = { first: length - count, count }
      chosen.value = undefined
      paint()
    },
    { immediate: true },
  )

  function move(first: number): void {
    view.first = Math.min(Math.max(first, 0), stats().length - view.count)
    paint()
  }
  const finger = {
    pointerdown({ clientX: x }: PointerEvent): void {
      grip = { x, first: view.first }
      isSwipe = false
    },
    pointermove({ clientX }: PointerEvent): void {
      if (!grip) return
      const way = clientX - grip.x
      isSwipe ||= Math.abs(way) > wobble
      if (!isSwipe) return
      chosen.value = undefined
      move(grip.first - way / slotWidth(plot, view))
    },
    pointerup: release,
    pointercancel: release,
    click({ offsetX }: MouseEvent): void {
      if (isSwipe) return
      const slot = Math.floor((offsetX - plot.left) / slotWidth(plot, view))
      chosen.value = slot >= 0 && slot < view.count ? view.first + slot : undefined
    },
  }
  /** No replay stays half in sight. */
  function release(): void {
    grip = undefined
    if (isSwipe) move(Math.round(view.first))
  }

  return { chosen, finger }
}
