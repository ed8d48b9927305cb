/** What `uiKit.ts` loads late: the UI kit's toasts and dialogs with their styles. */
import 'vant/es/dialog/style/index'
import { setToastDefaultOptions } from 'vant/es/toast'
import 'vant/es/toast/style/index'

// Else a line may end in the middle of a word.
setToastDefaultOptions({ wordBreak: 'break-word' })

export { closeDialog, showConfirmDialog, showDialog } from 'vant/es/dialog'
// biome-ignore lint/style/noRestrictedImports: `uiKit.ts` takes it from here.
export { closeToast, showToast } from 'vant/es/toast'
