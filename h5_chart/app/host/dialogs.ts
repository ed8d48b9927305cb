/**
 * Shows dialogs, one at a time. The returned promises reject if the user cancels. The number of open dialogs is
 * counted, so that the host's back gesture closes the dialog before it leaves the page.
 */

import { ref } from 'vue'
import { t } from '../locales/translator'
import { closeDialog as hideDialog, showConfirmDialog, showDialog } from './uiKit'

const dangerColour = '#f56c6c'

/** The number of open dialogs: 0 or 1. The main store provides it as `dialogCount`. */
export const openDialogCount = ref(0)

let newestDialog: Promise<unknown> | undefined
let cancelNewestDialog = () => {}
/** Cancels the previous dialog. Sets `openDialogCount` to 1 until the new dialog is closed. */
function trackDialog<Result>(dialog: Promise<Result>): Promise<Result> {
  cancelNewestDialog()
  newestDialog = dialog
  openDialogCount.value = 1
  const resetDialogCount = () => {
    if (newestDialog === dialog) openDialogCount.value = 0
  }
  return new Promise((resolve, reject) => {
    cancelNewestDialog = () => {
      openDialogCount.value = 0
      reject('cancel')
    }
    dialog.finally(resetDialogCount).then(resolve, reject)
  })
}

/** Closes the open dialog, as if the user had cancelled it. */
export function closeDialog(): void {
  cancelNewestDialog()
  hideDialog()
}

/**
 * Returns the common options of all dialogs. The message may contain HTML, so values in it must be
 * escaped (see `htmlText`).
 */
const commonOptions = (title: string, message: string) => ({ title, message, allowHtml: true })

export const delDialog = (title: string, message: string) =>
  trackDialog(
    showConfirmDialog({
      ...commonOptions(title, message),
      confirmButtonText: t('chart.remove'),
      confirmButtonColor: dangerColour,
      cancelButtonText: t('chart.cancel'),
    }),
  )

export const confirmDialog = (
  title: string,
  message: string,
  confirmText = t('chart.confirm'),
  /** Whether a tap on the confirm button is accepted. Otherwise the dialog stays open. */
  acceptsTap = () => true,
) =>
  trackDialog(
    showConfirmDialog({
      ...commonOptions(title, message),
      confirmButtonText: confirmText,
      cancelButtonText: t('chart.cancel'),
      beforeClose: (action) => action !== 'confirm' || acceptsTap(),
    }),
  )

export const alertDialog = (title: string, message: string) =>
  trackDialog(showDialog({ ...commonOptions(title, message), confirmButtonText: t('chart.IKnow') }))

export const useDialogs = () => ({ delDialog, confirmDialog, alertDialog })
