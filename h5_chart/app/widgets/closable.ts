/**
 * What lies over the page and closes when the host goes back: sheets and menus. Each counts once while it is open. What isn't about the
 * chart on show stays when another one takes its place.
 */
import { onBeforeUnmount, type Ref, watch } from 'vue'
import { eventBus } from '../eventBus'
import { useMainStore } from '../stores/main'
import { noteCovers } from './orderTap'

export function closeOnBack(show: Ref<boolean>, outlivesChart = false): void {
  const main = useMainStore()
  let isCounted = false
  const close = (onlyChart = false) => {
    if (!(onlyChart && outlivesChart)) show.value = false
  }
  function count(isOpen: boolean): void {
    if (isOpen === isCounted) return
    isCounted = isOpen
    main.popupCount = Math.max(main.popupCount + (isOpen ? 1 : -1), 0)
    if (isOpen) {
      eventBus.on('closePopup', close)
    } else {
      eventBus.off('closePopup', close)
      noteCovers()
    }
  }
  watch(show, count, { immediate: true })
  onBeforeUnmount(() => count(false))
}
