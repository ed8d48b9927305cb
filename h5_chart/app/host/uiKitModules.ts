/** Toasts and dialogs of the UI kit, with their styles. `uiKit.ts` loads this module lazily. */
import 'vant/es/dialog/style/index'
import { setToastDefaultOptions } from 'vant/es/toast'
import 'vant/es/toast/style/index'

// Without this option, lines could break inside words.
setToastDefaultOptions({ wordBreak: 'break-word' })

export { closeDialog, showConfirmDialog, showDialog } from 'vant/es/dialog'
// biome-ignore lint/style/noRestrictedImports: `uiKit.ts` gets `showToast` from this file.
export { closeToast, showToast } from 'vant/es/toast'
