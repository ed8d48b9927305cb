/**
 * Toasts and dialogs of the UI kit, for code that is loaded at the start. The kit itself is lazy-loaded after the first
 * candles, even if no toast is needed yet: once the connection is lost, the page couldn't load the kit to report this.
 */
import type { DialogOptions } from 'vant/es/dialog'
import type { ToastOptions } from 'vant/es/toast'

let kitLoad: Promise<typeof import('./uiKitModules')> | undefined
/**
 * Loads the kit. All calls share one promise, so that callers continue in their order. If loading fails,
 * the next call tries again.
 */
export function loadUiKit(): NonNullable<typeof kitLoad> {
  kitLoad ??= import('./uiKitModules').catch((error) => {
    kitLoad = undefined
    throw error
  })
  return kitLoad
}

/** Time of the newest toast, from `performance.now()`. */
export let toastShownAt = Number.NEGATIVE_INFINITY
export async function showToast(options: string | ToastOptions) {
  const { showToast: show } = await loadUiKit()
  toastShownAt = performance.now()
  return show(options)
}
/** Returns the UI kit if it is loaded or loading. Otherwise, no toast or dialog can be open. */
const loadedKit = () => kitLoad?.catch(() => undefined)
export const closeToast = async (all: boolean) => (await loadedKit())?.closeToast(all)
export const showDialog = async (options: DialogOptions) => (await loadUiKit()).showDialog(options)
export const showConfirmDialog = async (options: DialogOptions) => (await loadUiKit()).showConfirmDialog(options)
export const closeDialog = async () => (await loadedKit())?.closeDialog()
