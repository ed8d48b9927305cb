/** Saves new templates on the server. A new template replaces the one with the same name. */
import { eventBus } from '../eventBus'
import { confirmDialog } from '../host/dialogs'
import { htmlText, t } from '../locales/translator'
import { requireData } from '../net/responses'
import { useMainStore } from '../stores/main'

type Id = string | number

interface NamedTemplate {
  readonly id?: Id
  readonly name: string
  /** The drawing tool, if this is a template for drawings. */
  readonly type?: number
  readonly isDefault?: boolean
}

/** The templates that are being saved. Their names are in use, although the user's list doesn't contain them yet. */
export const pendingTemplates = new Set<NamedTemplate>()
eventBus.on('logout', () => pendingTemplates.clear())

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
 * of the new template. Returns undefined if the existing template is kept, or if the user has signed out.
 */
export async function saveTemplate(
  template: NamedTemplate,
  /**
   * Loads the user's templates, because other devices may have changed them. Nothing is saved if they can't be loaded.
   */
  refreshList: () => Promise<readonly NamedTemplate[]>,
  upload: () => Promise<Id | undefined>,
  /**
   * Whether the sheet for the name is still open. If the user has closed the sheet, saving fails without a question if
   * there is a template with the same name.
   */
  isNameSheetOpen: () => boolean,
): Promise<Id | undefined> {
  const { name, type } = template
  if (!name) throw new Error(t('chart.inputTempName'))
  const main = useMainStore()
  const { uid } = main
  const hasSameName = (other: NamedTemplate) => other.name === name && !other.isDefault
  const isNamePending = [...pendingTemplates].some((pending) => pending.type === type && hasSameName(pending))
  pendingTemplates.add(template)
  try {
    const list = await refreshList().catch(() => {
      throw new Error(t('chart.networkAnomaly'))
    })
    if (main.uid !== uid) return undefined
    if (isNamePending || list.some(hasSameName)) {
      if (!isNameSheetOpen()) throw new Error(t('chart.operationFail'))
      // A sign-out closes the question, so the user is still the same afterwards.
      const mayReplace = await confirmReplacement(name)
      if (!mayReplace) return undefined
    }

    let id = await upload()
    if (id === undefined) {
      // The service hasn't returned the id of the new template, but the list contains it.
      const newList = await refreshList()
      id = requireData(newList.find(hasSameName)?.id)
    }
    return main.uid === uid ? id : undefined
  } finally {
    pendingTemplates.delete(template)
  }
}
