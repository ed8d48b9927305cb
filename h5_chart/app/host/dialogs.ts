/** Questions and notices to the user. One counts while it is open, so that the host's back gesture closes it first. */

import { ref } from 'vue'
import { t } from '../locales/translator'
import { closeDialog as hideDialog, showConfirmDialog, showDialog } from './uiKit'

const dangerColour = '#f56c6c'

/** The main store's `dialogCount`. */
export const openDialogs = ref(0)

/** Cancels the dialog on show. There is one at a time: a new one takes the place of the one before. */
let cancel = () => {}
function counted<Result>(dialog: Promise<Result>): Promise<Result> {
  cancel()
  openDialogs.value = 1
  return new Promise((resolve, reject) => {
    const end = () => {
      if (cancel === cancelThis) openDialogs.value = 0
    }
    const cancelThis = () => {
      end()
      reject('cancel')
    }
    cancel = cancelThis
    dialog.finally(end).then(resolve, reject)
  })
}

/** Whoever asked goes on as if the user had cancelled. */
export function closeDialog(): void {
  cancel()
  hideDialog()
}

/** Messages may hold markup: whoever puts a value in escapes it. All three reject when the user cancels. */
const content = (title: string, message: string) => ({ title, message, allowHtml: true })

export const delDialog = (title: string, message: string) =>
  counted(
    showConfirmDialog({
      ...content(title, message),
      confirmButtonText: t('chart.remove'),
      confirmButtonColor: dangerColour,
      cancelButtonText: t('chart.cancel'),
    }),
  )

export const confirmDialog = (
  title: string,
  message: string,
  confirmText = t('chart.confirm'),
  /** Whether a tap counts: else the question stays. */
  counts = () => true,
) =>
  counted(
    showConfirmDialog({
      ...content(title, message),
      confirmButtonText: confirmText,
      cancelButtonText: t('chart.cancel'),
      beforeClose: (action) => action !== 'confirm' || counts(),
    }),
  )

export const alertDialog = (title: string, message: string) =>
  counted(showDialog({ ...content(title, message), confirmButtonText: t('chart.IKnow') }))

/** For components. */
export const useDialogs = () => ({ delDialog, confirmDialog, alertDialog })
