/**
 * Loads, saves, applies and deletes the user's style templates for drawings. The server has a list of
 * templates for each drawing tool.
 */

import { computed, onBeforeUnmount, reactive, ref, watch } from 'vue'
import { type DrawObj, webChart_DrawToolOptions } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { messageOf } from '../format/errors'
import { showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import { requestUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import type { DrawTemplate } from '../records'
import { isPlainRecord } from '../storage'
import { useMainStore } from '../stores/main'
import { drawToolLabel } from '../tables/drawTools'
import { pendingTemplates, saveTemplate } from '../templates/newTemplate'
import { applyStyle, defaultStyleOf, styleFieldsOf } from './drawingStyle'

/** An entry of the template menu: a template, or an action if `type` is a text. */
export type TemplateEntry = DrawTemplate | { readonly type: 'save' | 'reset'; readonly name: string }

export const isTemplate = (entry: TemplateEntry): entry is DrawTemplate => typeof entry.type === 'number'

/** Languages without spaces in the names of new templates. */
const languagesWithoutSpaces: readonly string[] = ['cn', 'tw', 'jp', 'ko']

/**
 * Maps the type of a drawing tool to its templates. A tool without a list hasn't been loaded yet. The lists are kept
 * when the user selects another drawing, and deleted when the user signs out.
 */
const templatesByTool = reactive<Record<number, DrawTemplate[]>>({})
eventBus.on('logout', () => {
  for (const type of Object.keys(templatesByTool)) delete templatesByTool[Number(type)]
})

/** Returns a name for a new template: the prefix with the first number that isn't in use. */
function unusedTemplateName(prefix: string, templates: readonly { name: string }[]): string {
  const usedNumbers = new Set<number>()
  for (const { name } of templates) {
    const suffix = name.slice(prefix.length)
    if (name.startsWith(prefix) && /^\d+$/.test(suffix)) usedNumbers.add(Number(suffix))
  }
  let number = 1
  while (usedNumbers.has(number)) number += 1
  return prefix + number
}

/**
 * Returns the style in a template, or undefined if the content is damaged. Older templates also contain other
 * fields, which are left out.
 */
function parseStyle({ type, content }: DrawTemplate): Partial<DrawObj> | undefined {
  try {
    const style: unknown = JSON.parse(content)
    return isPlainRecord(style) ? styleFieldsOf(type, style) : undefined
  } catch {
    return undefined
  }
}

/** Returns the style of a drawing as the content of a template. */
function styleContentOf(drawing: DrawObj): string {
  const options: Partial<DrawObj> = {}
  for (const name of Object.keys(webChart_DrawToolOptions[drawing.type] ?? {})) options[name] = drawing[name]
  return JSON.stringify(styleFieldsOf(drawing.type, options))
}

/** Returns a list with a template added at the end, or with the template of the same name replaced. */
function appendOrReplace(list: readonly DrawTemplate[], template: DrawTemplate): DrawTemplate[] {
  const index = list.findIndex(({ name }) => name === template.name)
  if (index < 0) return [...list, template]
  return list.map((entry, i) => (i === index ? template : entry))
}

export function useDrawTemplates(getDrawing: () => DrawObj | undefined) {
  const main = useMainStore()
  const showAddTempDialog = ref(false)
  const defaultName = ref('')
  const templatesOf = (type: number | undefined) => (type === undefined ? [] : (templatesByTool[type] ?? []))

  /** Requests the templates of a tool once, and returns them. */
  async function refreshTemplates(type: number): Promise<DrawTemplate[]> {
    const { uid } = main
    const previousList = templatesByTool[type]
    const templates = await quotesApi.getDrawTemplate({ type })
    // Ignore the response if the user has saved or deleted a template since the request.
    if (main.uid === uid && templatesByTool[type] === previousList) templatesByTool[type] = templates
    return templates
  }

  let isMounted = true
  async function loadTemplates(): Promise<void> {
    const type = getDrawing()?.type
    if (!main.isLogin || type === undefined) return
    const { uid } = main
    const isStillNeeded = () => isMounted && main.uid === uid && getDrawing()?.type === type && !templatesByTool[type]
    await requestUntilAnswered({ request: () => refreshTemplates(type), isStillNeeded })
  }
  watch(() => getDrawing()?.type, loadTemplates, { immediate: true })
  eventBus.on('login', loadTemplates)
  onBeforeUnmount(() => {
    isMounted = false
    eventBus.off('login', loadTemplates)
  })

  const tempList = computed((): TemplateEntry[] => [
    { type: 'save', name: `${t('chart.saveTempTo')}...` },
    { type: 'reset', name: t('chart.useDefaultTemp') },
    ...templatesOf(getDrawing()?.type),
  ])

  /** The template that was last saved in the open name sheet. */
  let sheetTemplate: Omit<DrawTemplate, 'id'> | undefined
  function addTemp(): void {
    const drawing = getDrawing()
    if (!drawing || !main.hasLogin()) return
    // Allows a new save while a previous one is still pending.
    sheetTemplate = undefined
    const space = languagesWithoutSpaces.includes(main.lang) ? '' : ' '
    const prefix = `${drawToolLabel(drawing)}${space}${t('chart.template')}`
    defaultName.value = unusedTemplateName(prefix, [...templatesOf(drawing.type), ...pendingTemplates])
    showAddTempDialog.value = true
  }

  /**
   * Handles the choice of a menu entry. Writes the style of a template into `target`: the drawing
   * itself, or its edited settings.
   */
  function drawTempChange(entry: TemplateEntry, target: DrawObj): void {
    if (entry.type === 'save') {
      addTemp()
      return
    }
    const style = isTemplate(entry) ? parseStyle(entry) : defaultStyleOf(target)
    if (!style) {
      showToast(t('chart.operationFail'))
      return
    }
    applyStyle(target, style)
  }

  async function saveTemp(name: string): Promise<void> {
    const drawing = getDrawing()
    if (!drawing || (sheetTemplate && pendingTemplates.has(sheetTemplate))) return
    const { type } = drawing
    const template = { name, type, content: styleContentOf(drawing) }
    const refreshList = () => refreshTemplates(type)
    const upload = () => quotesApi.addDrawTemplate(template)
    const isNameSheetOpen = () => showAddTempDialog.value && sheetTemplate === template
    sheetTemplate = template
    try {
      const id = await saveTemplate(template, refreshList, upload, isNameSheetOpen)
      if (id === undefined) return
      showToast(t('chart.saveSuccess'))
      if (isNameSheetOpen()) showAddTempDialog.value = false
      if (templatesByTool[type]) templatesByTool[type] = appendOrReplace(templatesByTool[type], { ...template, id })
    } catch (error) {
      showToast(messageOf(error))
    }
  }

  async function delTemp({ id, type }: DrawTemplate): Promise<void> {
    try {
      await quotesApi.delDrawTemplate({ idList: [id] })
      if (templatesByTool[type]) templatesByTool[type] = templatesByTool[type].filter((template) => template.id !== id)
    } catch (error) {
      showToast(messageOf(error))
    }
  }

  return { tempList, drawTempChange, showAddTempDialog, defaultName, addTemp, saveTemp, delTemp }
}
