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
 * of the new template, and the list of the user's other templates. Returns undefined if the existing template is kept,
 * or if the user has signed out.
 *
 * First loads the list, because other devices may have changed it. Saves nothing if the list can't be loaded.
 */
export async function saveTemplate<Template extends NamedTemplate>(
  template: NamedTemplate,
  /** Returns the list that the user sees, or undefined if it hasn't been loaded. */
  visibleList: () => Template[] | undefined,
  loadList: () => Promise<Template[]>,
  upload: () => Promise<Id | undefined>,
  /**
   * Whether the sheet for the name is still open. If the user has closed the sheet, saving fails without a question if
   * there is a template with the same name.
   */
  isNameSheetOpen: () => boolean,
): Promise<{ id: Id; list: Template[] } | undefined> {
  const { name, type } = template
  if (!name) throw new Error(t('chart.inputTempName'))
  const main = useMainStore()
  const { uid } = main
  const hasSameName = (other: NamedTemplate) => other.name === name && !other.isDefault
  const isNamePending = [...pendingTemplates].some((pending) => pending.type === type && hasSameName(pending))
  const previousList = visibleList()
  pendingTemplates.add(template)
  try {
    const loadedList = await loadList().catch(() => {
      throw new Error(t('chart.networkAnomaly'))
    })
    if (main.uid !== uid) return undefined
    if (isNamePending || loadedList.some(hasSameName)) {
      if (!isNameSheetOpen()) throw new Error(t('chart.operationFail'))
      // A sign-out closes the question, so the user is still the same afterwards.
      const mayReplace = await confirmReplacement(name)
      if (!mayReplace) return undefined
    }

    let id = await upload()
    if (id === undefined) {
      // The service hasn't returned the id of the new template, but the list contains it.
      const newList = await loadList()
      id = requireData(newList.find(hasSameName)?.id)
    }
    if (main.uid !== uid) return undefined

    // The loaded list is outdated if the user has saved or deleted another template since.
    const currentList = visibleList()
    return { id, list: currentList && currentList !== previousList ? currentList : loadedList }
  } finally {
    pendingTemplates.delete(template)
  }
}
