/** The user's templates for the style of a drawing, kept on the server for each tool, and the menu that offers them. */
import { showToast } from 'vant/es/toast'
import { computed, onBeforeUnmount, reactive, ref, watch } from 'vue'
import { type DrawObj, webChart_DrawToolOptions } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { messageOf } from '../format/errors'
import { confirmDialog } from '../host/dialogs'
import { htmlText, t } from '../locales/translator'
import { quotesApi } from '../net/quotesApi'
import type { DrawTemplate } from '../records'
import { isPlainRecord } from '../storage'
import { useMainStore } from '../stores/main'
import { drawToolLabel } from '../tables/drawTools'
import { factoryStyle, textTools } from './factoryStyle'

/** An entry with a text for its type is an action. */
export type TemplateEntry = DrawTemplate | { readonly type: 'save' | 'reset'; readonly name: string }

export const isTemplate = (entry: TemplateEntry): entry is DrawTemplate => typeof entry.type === 'number'

/** Their languages write no blank between two words. */
const closeLanguages: readonly string[] = ['cn', 'tw', 'jp', 'ko']

/** By tool; a tool without a list hasn't been asked for. They outlive the selection. */
const lists = reactive<Record<number, DrawTemplate[]>>({})

/** The first free number behind the tool's name. */
function freeTemplateName(prefix: string, names: readonly string[]): string {
  const taken = names
    .filter((name) => name.startsWith(prefix) && /^\d+$/.test(name.slice(prefix.length)))
    .map((name) => Number(name.slice(prefix.length)))
  let number = 1
  while (taken.includes(number)) number += 1
  return prefix + number
}

/** Nothing for one that has been damaged on its way or in the store. */
function styleIn({ content }: DrawTemplate): object | undefined {
  try {
    const style: unknown = JSON.parse(content)
    return isPlainRecord(style) ? style : undefined
  } catch {
    return undefined
  }
}

export function useDrawTemplates(selected: () => DrawObj | undefined) {
  const main = useMainStore()
  const showAddTempDialog = ref(false)
  const defaultName = ref('')
  const listOf = (type: number | undefined) => (type === undefined ? [] : (lists[type] ?? []))

  async function load(): Promise<void> {
    const type = selected()?.type
    if (!main.isLogin || type === undefined || lists[type]) return
    const { uid } = main
    try {
      const list = await quotesApi.getDrawTemplate({ type })
      if (main.uid === uid) lists[type] = list ?? []
    } catch {
      // The next drawing of this tool asks again.
    }
  }
  watch(() => selected()?.type, load, { immediate: true })
  const forget = () => {
    for (const type of Object.keys(lists)) delete lists[Number(type)]
  }
  eventBus.on('login', load).on('logout', forget)
  onBeforeUnmount(() => eventBus.off('login', load).off('logout', forget))

  const tempList = computed((): TemplateEntry[] => [
    { type: 'save', name: `${t('chart.saveTempTo')}...` },
    { type: 'reset', name: t('chart.useDefaultTemp') },
    ...listOf(selected()?.type),
  ])

  function addTemp(): void {
    const drawing = selected()
    if (!drawing || !main.hasLogin()) return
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
    const { value } = target
    const style = isTemplate(entry) ? styleIn(entry) : factoryStyle(target)
    if (!style) {
      showToast(t('chart.operationFail'))
      return
    }
    Object.assign(target, style)
    if (value) target.value = value
  }

  let isSaving = false
  async function saveTemp(name: string): Promise<void> {
    const drawing = selected()
    if (!drawing || isSaving) return
    const { type } = drawing
    isSaving = true
    try {
      if (listOf(type).some((known) => known.name === name)) {
        const agreed = await confirmDialog(t('chart.tips'), htmlText('chart.tempNameExist', { x: name })).then(
          () => true,
          () => false,
        )
        if (!agreed) return
      }
      const fields = Object.keys(webChart_DrawToolOptions[type] ?? {})
      const style = Object.fromEntries(fields.map((field) => [field, drawing[field]]))
      if (textTools.includes(type)) style.value = ''
      const template = { name, type, content: JSON.stringify(style) }
      const id = await quotesApi.addDrawTemplate(template)
      showToast(t('chart.saveSuccess'))
      showAddTempDialog.value = false
      const list = [...listOf(type)]
      const place = list.findIndex((known) => known.name === name)
      list.splice(place < 0 ? list.length : place, 1, { ...template, id })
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
      lists[type] = listOf(type).filter((known) => known.id !== id)
    } catch (error) {
      showToast(messageOf(error))
    }
  }

  return { tempList, drawTempChange, showAddTempDialog, defaultName, addTemp, saveTemp, delTemp }
}
