/**
 * The sheets that lie over the chart. Whoever opens one names its component by a lazy import, so that its code loads when it
 * is first opened; `SheetHost.vue` shows it, and takes it away once it has closed.
 */
import { type Component, markRaw, ref, shallowReactive, type VNodeProps } from 'vue'
import { showToast } from './host/kit'
import { t } from './locales/translator'

interface OpenSheet {
  readonly id: number
  readonly component: Component
  readonly props: object
  show: boolean
}

export const openSheets = shallowReactive<OpenSheet[]>([])
let lastId = 0
/** Sheets whose code is on its way. */
const coming = ref(0)
/** What stands over the chart can't be seen, or not for long. */
export const isChartCovered = () => coming.value > 0 || openSheets.some(({ show }) => show)

/** What a component is given; its visibility is the host's. */
type PropsOf<Sheet> = Sheet extends abstract new (
  ...args: never[]
) => { $props: infer Props }
  ? Omit<Props, 'show' | 'onUpdate:show' | keyof VNodeProps>
  : never

export async function openSheet<Sheet extends Component>(
  load: () => Promise<{ default: Sheet }>,
  props: PropsOf<Sheet>,
): Promise<void> {
  coming.value += 1
  const code = await load().catch((error) => {
    console.error('A sheet could not be loaded.', error)
    showToast(t('chart.networkAnomaly'))
  })
  coming.value -= 1
  if (!code) return
  const component = code.default
  // The second half of a double tap, or of an impatient one while the code was loading.
  if (openSheets.some((sheet) => sheet.component === component && sheet.show)) return
  lastId += 1
  openSheets.push(shallowReactive({ id: lastId, component: markRaw(component), props, show: true }))
}

export function removeSheet(id: number): void {
  const place = openSheets.findIndex((sheet) => sheet.id === id)
  if (place >= 0) openSheets.splice(place, 1)
}
