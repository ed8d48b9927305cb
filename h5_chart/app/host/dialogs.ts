/** Questions and notices to the user. One counts while it is open, so that the host's back gesture closes it first. */

import { ref } from 'vue'
import { t } from '../locales/translator'
import { showConfirmDialog, showDialog } from './kit'

const dangerColour = '#f56c6c'

/** The main store's `dialogCount`. */
export const openDialogs = ref(0)

/** There is one dialog at a time: a new one takes the place of the one before, which then never settles. */
let shown: Promise<unknown> | undefined
async function counted<Result>(dialog: Promise<Result>): Promise<Result> {
  shown = dialog
  openDialogs.value = 1
  try {
    return await dialog
  } finally {
    if (shown === dialog) openDialogs.value = 0
  }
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
