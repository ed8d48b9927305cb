/**
 * The UI kit's toasts and dialogs for what the page starts with. Their code comes behind the first candles, so that the
 * word of a lost connection can still be shown.
 */
import type { DialogOptions } from 'vant/es/dialog'
import type { ToastOptions } from 'vant/es/toast'

let kit: Promise<typeof import('./uiKitModules')> | undefined
/** One promise for all: of several calls that wait for the kit, each is answered in its turn. A failed load is tried again. */
export function loadKit(): NonNullable<typeof kit> {
  kit ??= import('./uiKitModules').catch((error) => {
    kit = undefined
    throw error
  })
  return kit
}

/** When the newest toast came, on the clock of `performance`. */
export let toastShownAt = Number.NEGATIVE_INFINITY
export async function showToast(options: string | ToastOptions) {
  const { showToast: show } = await loadKit()
  toastShownAt = performance.now()
  return show(options)
}
/** Before the kit there is nothing to close. */
const ifLoaded = () => kit?.catch(() => undefined)
export const closeToast = async (all: boolean) => (await ifLoaded())?.closeToast(all)
export const showDialog = async (options: DialogOptions) => (await loadKit()).showDialog(options)
export const showConfirmDialog = async (options: DialogOptions) => (await loadKit()).showConfirmDialog(options)
export const closeDialog = async () => (await ifLoaded())?.closeDialog()
