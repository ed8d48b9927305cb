/**
 * The sheets that lie over the chart. Whoever opens one names its component by a lazy import, so that its code loads when it
 * is first opened; `SheetHost.vue` shows it, and takes it away once it has closed.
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
/** The last tap whose code is on its way, and whether the trader still wants what it opens. */
const lastTap = shallowRef<{ isWanted(): boolean }>()
export const isComing = computed(() => lastTap.value?.isWanted() === true)
/** What stands over the chart can't be seen, or not for long. */
export const isChartCovered = () => isComing.value || openSheets.some(({ show }) => show)
export function dropComing(): void {
  lastTap.value = undefined
}

/**
 * Brings the code of what was tapped. On a slow line that takes long: it comes to nothing when the trader has tapped something
 * else meanwhile, has closed the sheet under it, or when it isn't wanted any more.
 */
export async function bringTapped<Code>(load: () => Promise<Code>, isWanted = () => true): Promise<Code | undefined> {
  const under = shallowRef<OpenSheet>()
  const tap = { isWanted: () => under.value?.show !== false && isWanted() }
  lastTap.value = tap
  // Those that give way to what was tapped have closed by then.
  queueMicrotask(() => {
    under.value = openSheets.filter(({ show }) => show).at(-1)
  })
  const isDue = () => lastTap.value === tap && tap.isWanted()
  try {
    const code = await load()
    return isDue() ? code : undefined
  } catch (error) {
    console.error('What was tapped could not be loaded.', error)
    if (isDue()) showToast(t('chart.networkAnomaly'))
    return undefined
  } finally {
    if (lastTap.value === tap) dropComing()
  }
}

/** What a component is given; its visibility is the host's. */
type PropsOf<Sheet> = Sheet extends abstract new (
  ...args: never[]
) => { $props: infer Props }
  ? Omit<Props, 'show' | 'onUpdate:show' | keyof VNodeProps>
  : never

/** False when the sheet doesn't open. A text among its props is a getter, which follows the language. */
export async function openSheet<Sheet extends Component>(
  load: () => Promise<{ default: Sheet }>,
  props: PropsOf<Sheet>,
  isWanted?: () => boolean,
): Promise<boolean> {
  const component = (await bringTapped(load, isWanted))?.default
  // The second half of a double tap comes to a sheet that is open.
  if (!component || openSheets.some((sheet) => sheet.component === component && sheet.show)) return false
  lastId += 1
  openSheets.push(shallowReactive({ id: lastId, component: markRaw(component), props, show: true }))
  return true
}

export function removeSheet(id: number): void {
  const place = openSheets.findIndex((sheet) => sheet.id === id)
  if (place >= 0) openSheets.splice(place, 1)
}
