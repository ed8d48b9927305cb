/** The user's templates for the style of a drawing, kept on the server for each tool, and the menu that offers them. */

import { computed, onBeforeUnmount, reactive, ref, watch } from 'vue'
import { type DrawObj, webChart_DrawToolOptions } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { messageOf } from '../format/errors'
import { showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import { askUntilAnswered } from '../net/persistentRequest'
import { quotesApi } from '../net/quotesApi'
import type { DrawTemplate } from '../records'
import { isPlainRecord } from '../storage'
import { useMainStore } from '../stores/main'
import { drawToolLabel } from '../tables/drawTools'
import { saveTemplate } from '../templates/newTemplate'
import { factoryStyle, giveStyle, styleAmong } from './drawingStyle'

/** An entry with a text for its type is an action. */
export type TemplateEntry = DrawTemplate | { readonly type: 'save' | 'reset'; readonly name: string }

export const isTemplate = (entry: TemplateEntry): entry is DrawTemplate => typeof entry.type === 'number'

/** Their languages write no blank between two words. */
const closeLanguages: readonly string[] = ['cn', 'tw', 'jp', 'ko']

/** By tool; the templates of a tool without a list aren't known. They outlive the selection, but not the sign-out. */
const lists = reactive<Record<number, DrawTemplate[]>>({})
eventBus.on('logout', () => {
  for (const type of Object.keys(lists)) delete lists[Number(type)]
})

/** The first free number behind the tool's name. */
function freeTemplateName(prefix: string, names: readonly string[]): string {
  const taken = names
    .filter((name) => name.startsWith(prefix) && /^\d+$/.test(name.slice(prefix.length)))
    .map((name) => Number(name.slice(prefix.length)))
  let number = 1
  while (taken.includes(number)) number += 1
  return prefix + number
}

/** Nothing for one that has been damaged on its way or in the store. Older ones hold more than a look. */
function styleIn({ type, content }: DrawTemplate): Partial<DrawObj> | undefined {
  try {
    const style: unknown = JSON.parse(content)
    return isPlainRecord(style) ? styleAmong(type, style) : undefined
  } catch {
    return undefined
  }
}

export function useDrawTemplates(selected: () => DrawObj | undefined) {
  const main = useMainStore()
  const showAddTempDialog = ref(false)
  const defaultName = ref('')
  const listOf = (type: number | undefined) => (type === undefined ? [] : (lists[type] ?? []))

  let isOpen = true
  async function load(): Promise<void> {
    const type = selected()?.type
    if (!main.isLogin || type === undefined) return
    const { uid } = main
    const isWanted = () => isOpen && main.uid === uid && selected()?.type === type && !lists[type]
    const known = await askUntilAnswered({ ask: () => quotesApi.getDrawTemplate({ type }), isWanted })
    if (known) lists[type] = known.answer
  }
  watch(() => selected()?.type, load, { immediate: true })
  eventBus.on('login', load)
  onBeforeUnmount(() => {
    isOpen = false
    eventBus.off('login', load)
  })

  const tempList = computed((): TemplateEntry[] => [
    { type: 'save', name: `${t('chart.saveTempTo')}...` },
    { type: 'reset', name: t('chart.useDefaultTemp') },
    ...listOf(selected()?.type),
  ])

  let isSaving = false
  function addTemp(): void {
    const drawing = selected()
    if (!drawing || !main.hasLogin()) return
    // The phone's back gesture closes the question of a save, which is never answered then.
    isSaving = false
    const blank = closeLanguages.includes(main.lang) ? '' : ' '
    const prefix = `${drawToolLabel(drawing)}${blank}${t('chart.template')}`
    defaultName.value = freeTemplateName(
      prefix,
      listOf(drawing.type).map(({ name }) => name),
    )
    showAddTempDialog.value = true
  }

  /** Chooses an entry of the menu. The style that it stands for goes into `target`: the drawing, or its settings under edit. */
  function drawTempChange(entry: TemplateEntry, target: DrawObj): void {
    if (entry.type === 'save') {
      addTemp()
      return
    }
    const style = isTemplate(entry) ? styleIn(entry) : factoryStyle(target)
    if (!style) {
      showToast(t('chart.operationFail'))
      return
    }
    giveStyle(target, style)
  }

  async function saveTemp(name: string): Promise<void> {
    const drawing = selected()
    if (!drawing || isSaving) return
    const { type } = drawing
    const fields = Object.keys(webChart_DrawToolOptions[type] ?? {})
    const style = styleAmong(type, Object.fromEntries(fields.map((field) => [field, drawing[field]])))
    const template = { name, type, content: JSON.stringify(style) }
    isSaving = true
    try {
      const saved = await saveTemplate(
        name,
        () => quotesApi.getDrawTemplate({ type }),
        () => quotesApi.addDrawTemplate(template),
        () => showAddTempDialog.value,
      )
      if (!saved) return
      showToast(t('chart.saveSuccess'))
      showAddTempDialog.value = false
      const list = [...saved.list]
      const place = list.findIndex((known) => known.name === name)
      list.splice(place < 0 ? list.length : place, 1, { ...template, id: saved.id })
      lists[type] = list
    } catch (error) {
      showToast(messageOf(error))
    } finally {
      isSaving = false
    }
  }

  async function delTemp({ id, type }: DrawTemplate): Promise<void> {
    try {
      await quotesApi.delDrawTemplate({ idList: [id] })
      if (lists[type]) lists[type] = lists[type].filter((known) => known.id !== id)
    } catch (error) {
      showToast(messageOf(error))
    }
  }

  return { tempList, drawTempChange, showAddTempDialog, defaultName, addTemp, saveTemp, delTemp }
}
