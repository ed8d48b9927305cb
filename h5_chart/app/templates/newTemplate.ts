/** Saves new templates on the server. A new template replaces the one with the same name. */
import { confirmDialog } from '../host/dialogs'
import { htmlText, t } from '../locales/translator'
import { requireData } from '../net/responses'
import { useMainStore } from '../stores/main'

type Id = string | number

interface NamedTemplate {
  readonly id?: Id
  readonly name: string
  readonly isDefault?: boolean
}

/** Asks whether the new template should replace the one with the same name. */
async function confirmReplacement(name: string): Promise<boolean> {
  try {
    await confirmDialog(t('chart.tips'), htmlText('chart.tempNameExist', { x: name }))
    return true
  } catch {
    return false
  }
}

/**
 * Saves a template. If the user already has a template with the same name, asks whether to replace it. Returns the id
 * of the new template, and the previous list of templates. Returns undefined if the existing template is kept, or if
 * the user has signed out.
 *
 * First loads the list, because other devices may have changed it. Saves nothing if the list can't be loaded.
 */
export async function saveTemplate<Template extends NamedTemplate>(
  name: string,
  loadList: () => Promise<Template[]>,
  upload: () => Promise<Id | undefined>,
  /**
   * Whether the sheet for the name is still open. If the user has closed the sheet, an existing template with the same
   * name is kept without a question.
   */
  isNameSheetOpen: () => boolean,
): Promise<{ id: Id; list: Template[] } | undefined> {
  if (!name) throw new Error(t('chart.inputTempName'))
  const main = useMainStore()
  const { uid } = main
  const list = await loadList().catch(() => {
    throw new Error(t('chart.networkAnomaly'))
  })
  const hasSameName = (template: Template) => template.name === name && !template.isDefault
  if (list.some(hasSameName)) {
    const mayReplace = isNameSheetOpen() && (await confirmReplacement(name))
    if (!mayReplace) return undefined
  }
  if (main.uid !== uid) return undefined

  let id = await upload()
  if (id === undefined) {
    // The service hasn't returned the id of the new template, but the list contains it.
    const newList = await loadList()
    id = requireData(newList.find(hasSameName)?.id)
  }
  return main.uid === uid ? { id, list } : undefined
}
