/** What `kit.ts` loads late: the UI kit's toasts and dialogs with their styles. */
import 'vant/es/dialog/style/index'
import 'vant/es/toast/style/index'

export { closeDialog, showConfirmDialog, showDialog } from 'vant/es/dialog'
export { closeToast, showToast } from 'vant/es/toast'
