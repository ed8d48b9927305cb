/**
 * Toasts and dialogs of the UI kit, for code that is loaded at the start. The kit itself is lazy-loaded after the first
 * candles, even if no toast is needed yet: once the connection is lost, the page couldn't load the kit to report this.
 */
import type { DialogOptions } from 'vant/es/dialog'
import type { ToastOptions } from 'vant/es/toast'

let uiKitPromise: Promise<typeof import('./uiKitModules')> | undefined
/**
 * Loads the kit. All calls share one promise, so that callers continue in the order of their calls. If loading fails,
 * the next call tries again.
 */
export function loadUiKit(): NonNullable<typeof uiKitPromise> {
  uiKitPromise ??= import('./uiKitModules').catch((error) => {
    uiKitPromise = undefined
    throw error
  })
  return uiKitPromise
}

/** Time of the newest toast, from `performance.now()`. */
export let toastShownAt = Number.NEGATIVE_INFINITY
export async function showToast(options: string | ToastOptions) {
  const { showToast: showLoadedToast } = await loadUiKit()
  toastShownAt = performance.now()
  return showLoadedToast(options)
}
/** Returns the UI kit if it is loaded or loading. Otherwise, no toast or dialog can be open. */
const uiKitIfRequested = () => uiKitPromise?.catch(() => undefined)
export const closeToast = async (all: boolean) => (await uiKitIfRequested())?.closeToast(all)
export const showDialog = async (options: DialogOptions) => (await loadUiKit()).showDialog(options)
export const showConfirmDialog = async (options: DialogOptions) => (await loadUiKit()).showConfirmDialog(options)
export const closeDialog = async () => (await uiKitIfRequested())?.closeDialog()
