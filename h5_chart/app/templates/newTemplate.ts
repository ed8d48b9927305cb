/** How a new template is saved. The service puts it in the place of the one that has its name already. */
import { confirmDialog } from '../host/dialogs'
import { htmlText, t } from '../locales/translator'
import { needed } from '../net/responses'
import { useMainStore } from '../stores/main'

type Id = string | number

interface Named {
  readonly id?: Id
  readonly name: string
  readonly isDefault?: boolean
}

/**
 * Other devices make templates, too, so the list is asked for each time, and without it nothing is saved. Gives the new
 * template's id and the list before it; nothing when the user wants to keep the one of this name, or has left.
 */
export async function saveTemplate<Template extends Named>(
  name: string,
  askList: () => Promise<Template[]>,
  send: () => Promise<Id | undefined>,
  /** The name's sheet is open: without it there is nobody to ask. */
  isNaming: () => boolean,
): Promise<{ id: Id; list: Template[] } | undefined> {
  if (!name) throw new Error(t('chart.inputTempName'))
  const main = useMainStore()
  const { uid } = main
  const list = await askList().catch(() => {
    throw new Error(t('chart.networkAnomaly'))
  })
  const isSame = (known: Template) => known.name === name && !known.isDefault
  if (list.some(isSame)) {
    if (!isNaming()) return undefined
    try {
      await confirmDialog(t('chart.tips'), htmlText('chart.tempNameExist', { x: name }))
    } catch {
      return undefined
    }
  }
  if (main.uid !== uid) return undefined
  const id = (await send()) ?? needed((await askList()).find(isSame)?.id)
  return main.uid === uid ? { id, list } : undefined
}
