/** What `kit.ts` loads late: the UI kit's toasts and dialogs with their styles. */
import { showConfirmDialog as askInDialog, type DialogOptions, showDialog as tellInDialog } from 'vant/es/dialog'
import 'vant/es/dialog/style/index'
import { setToastDefaultOptions } from 'vant/es/toast'
import 'vant/es/toast/style/index'
import { stopSecondTap } from './secondTap'

// Else a line may end in the middle of a word.
setToastDefaultOptions({ wordBreak: 'break-word' })

export { closeDialog } from 'vant/es/dialog'
export { closeToast, showToast } from 'vant/es/toast'
export function showDialog(options: DialogOptions) {
  stopSecondTap()
  return tellInDialog(options)
}
export function showConfirmDialog(options: DialogOptions) {
  stopSecondTap()
  return askInDialog(options)
}
