/**
 * Closes a sheet or a menu when the user goes back in the host app. The main store counts the open sheets and menus.
 */
import { onBeforeUnmount, type Ref, watch } from 'vue'
import { eventBus } from '../eventBus'
import { useMainStore } from '../stores/main'
import { detectCoveredButtons } from './orderTap'

/**
 * Closes a sheet or menu at the event `closePopup`, for example when the user goes back in the host app. `isOpen` is
 * the state of the sheet or menu. With `staysOnChartChange`, it stays open if the reason of the event is that another
 * chart replaces the current one.
 */
export function closeOnBack(isOpen: Ref<boolean>, staysOnChartChange = false): void {
  const main = useMainStore()
  /** Whether `popupCount` includes this sheet or menu. */
  let isCounted = false
  const close = (isChartChange = false) => {
    if (!(isChartChange && staysOnChartChange)) isOpen.value = false
  }
  function updatePopupCount(isOpenNow: boolean): void {
    // An open sheet is removed from the count when it closes, or when its component is unmounted.
    if (isOpenNow === isCounted) return
    isCounted = isOpenNow
    main.popupCount = Math.max(main.popupCount + (isOpenNow ? 1 : -1), 0)
    if (isOpenNow) {
      eventBus.on('closePopup', close)
    } else {
      eventBus.off('closePopup', close)
      // Order buttons below a closing menu must ignore the second half of a double tap.
      detectCoveredButtons()
    }
  }
  watch(isOpen, updatePopupCount, { immediate: true })
  onBeforeUnmount(() => updatePopupCount(false))
}
