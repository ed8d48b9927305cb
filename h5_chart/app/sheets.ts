/**
 * Loads and opens the sheets over the chart. `openSheet` gets a lazy import of the component, so that its code loads
 * when the sheet is first opened. `SheetHost.vue` shows the open sheets, and removes each after it has closed.
 */
import { type Component, computed, markRaw, shallowReactive, shallowRef, type VNodeProps } from 'vue'
import { showToast } from './host/uiKit'
import { t } from './locales/translator'

interface OpenSheet {
  readonly id: number
  readonly component: Component
  readonly props: object
  show: boolean
}

export const openSheets = shallowReactive<OpenSheet[]>([])
let lastId = 0
/** The last tap that opens something whose code is still loading, and whether the user still wants to open it. */
const pendingTap = shallowRef<{ isStillWanted(): boolean }>()
/** Whether the user has tapped something whose code is still loading, and still wants to open it. */
export const isTapPending = computed(() => pendingTap.value?.isStillWanted() === true)
/** Whether sheets cover the chart, or will cover it in a moment. */
export const isChartCovered = () => isTapPending.value || openSheets.some(({ show }) => show)
export function cancelPendingTap(): void {
  pendingTap.value = undefined
}

/**
 * Loads the code for what the user has tapped. This takes long on a slow connection. Returns undefined if the
 * request fails, if `isStillWanted` returns false, or if the user has tapped something else or closed the
 * topmost sheet in the meantime.
 */
export async function loadCodeAfterTap<Code>(
  load: () => Promise<Code>,
  isStillWanted = () => true,
): Promise<Code | undefined> {
  const sheetBelow = shallowRef<OpenSheet>()
  const tap = { isStillWanted: () => sheetBelow.value?.show !== false && isStillWanted() }
  pendingTap.value = tap
  // Runs in a microtask, because a sheet that makes way for the new one closes right after this call.
  queueMicrotask(() => {
    sheetBelow.value = openSheets.filter(({ show }) => show).at(-1)
  })
  const isCurrentTap = () => pendingTap.value === tap && tap.isStillWanted()
  try {
    const loadedCode = await load()
    return isCurrentTap() ? loadedCode : undefined
  } catch (error) {
    console.error('What was tapped could not be loaded.', error)
    if (isCurrentTap()) showToast(t('chart.networkAnomaly'))
    return undefined
  } finally {
    if (pendingTap.value === tap) cancelPendingTap()
  }
}

/** The props of a sheet's component without its open state, which `SheetHost.vue` controls. */
type PropsOf<Sheet> = Sheet extends abstract new (
  ...args: never[]
) => { $props: infer Props }
  ? Omit<Props, 'show' | 'onUpdate:show' | keyof VNodeProps>
  : never

/**
 * Returns false if the sheet doesn't open. A text in `props` must be a getter, so that it changes with the language.
 */
export async function openSheet<Sheet extends Component>(
  load: () => Promise<{ default: Sheet }>,
  props: PropsOf<Sheet>,
  isStillWanted?: () => boolean,
): Promise<boolean> {
  const component = (await loadCodeAfterTap(load, isStillWanted))?.default
  // The second half of a double tap may find the sheet already open.
  const isAlreadyOpen = openSheets.some((sheet) => sheet.component === component && sheet.show)
  if (!component || isAlreadyOpen) return false
  lastId += 1
  openSheets.push(shallowReactive({ id: lastId, component: markRaw(component), props, show: true }))
  return true
}

export function removeSheet(id: number): void {
  const index = openSheets.findIndex((sheet) => sheet.id === id)
  if (index >= 0) openSheets.splice(index, 1)
}
