/*
 * Checks how a new template gets its id and when saving is refused, first with `saveTemplate`
 * alone and then through the real setting sheets. The direct tests pass stubs for loading the
 * list, uploading, and telling whether the name sheet is open. The last test replaces the requests
 * of `quotesApi` with a small server in memory, whose responses the test releases by hand. This
 * lets it keep several uploads pending at once and answer them out of order.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { createNewDrawingObj, webChart_ToolType as T, webChart_CreatePanelParam } from '../../webchart/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts } from '../../webchart/testing/fixtures'
import drawingSetting from '../drawing/drawingSetting.vue'
import { quotesApi } from '../net/quotesApi'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { clearSheets, openSettings, sheetButton } from '../testing/settingSheet'
import { saveTemplate } from './newTemplate'
import templatePop from './templatePop.vue'

// New stores for each test, so that the user and the panel set by one don't reach the next.
beforeEach(() => setActivePinia(createPinia()))

/** Saves a template "mine". The response to the upload has no id. */
function saveWithoutId(listAfterUpload: { id: number; name: string }[]) {
  // The first load returns an empty list, the second one the list after the upload.
  const lists = [[], listAfterUpload]
  return saveTemplate(
    { name: 'mine' },
    async () => lists.shift() ?? [],
    async () => undefined,
    () => true,
  )
}

test('a new template without an id in the response gets its id from the list of templates', async () => {
  expect(await saveWithoutId([{ id: 7, name: 'mine' }])).toBe(7)
})

test('saving a template fails if neither the response nor the list of templates contains its id', async () => {
  await expect(saveWithoutId([{ id: 8, name: 'other' }])).rejects.toThrow('Unable to load')
})

test('a template without a name is not saved', async () => {
  const upload = vi.fn(async () => 7)
  const saved = saveTemplate(
    { name: '' },
    async () => [],
    upload,
    () => true,
  )
  await expect(saved).rejects.toThrow('Please set template name')
  // The name must be checked before the upload, not just before the result is returned.
  expect(upload).not.toHaveBeenCalled()
})

test('saving a template fails if one with the same name is still being saved, and the name sheet is closed', async () => {
  const save = (upload: () => Promise<number>, isNameSheetOpen: boolean) =>
    saveTemplate(
      { name: 'mine' },
      async () => [],
      upload,
      () => isNameSheetOpen,
    )
  // This upload never finishes, so the name stays in use. Awaiting the call would block the test
  // forever.
  save(() => new Promise(() => {}), true)
  const upload = vi.fn(async () => 7)
  await expect(save(upload, false)).rejects.toThrow('Operation failed')
  expect(upload).not.toHaveBeenCalled()
})

test.each([
  ['charts', templatePop],
  ['drawings', drawingSetting],
])('the user can save several templates for %s while the first ones are still being saved', async (_, sheet) => {
  startChartPage()
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  useChartStore().panelData.panelName = panel.name
  Object.assign(useMainStore(), { uid: 10_001, token: 'own' })

  const serverList: object[] = []
  /** Functions that carry out the uploads, and respond to them. */
  const responses: (() => void)[] = []
  const upload = (template: object) =>
    new Promise<number>((resolve) => {
      // `push` returns the new length, which serves as the id. Ids therefore follow the order of
      // the responses, not that of the uploads: the second template is answered first and gets 1,
      // the first one gets 2.
      responses.push(() => resolve(serverList.push(template)))
    })
  // Returns a copy, so that a later upload doesn't change a list that the page has already
  // received.
  const loadList = async () => [...serverList] as never[]
  // Chart and drawing templates have separate requests. Both use the same stubs, so one test body
  // serves both sheets.
  vi.spyOn(quotesApi, 'getChartTemplate').mockImplementation(loadList)
  vi.spyOn(quotesApi, 'getDrawTemplate').mockImplementation(loadList)
  vi.spyOn(quotesApi, 'addChartTemplate').mockImplementation(upload)
  vi.spyOn(quotesApi, 'addDrawTemplate').mockImplementation(upload)

  const findNameField = () => document.querySelector('textarea')
  /** Opens the name sheet. Enters the name if the sheet doesn't propose one, and returns the name. */
  async function openNameSheet(name: string): Promise<string> {
    sheetButton('Save as Template').click()
    await expect.poll(findNameField).not.toBeNull()
    const field = findNameField()!
    // Keeps a proposed name. The caller needs the returned value, because it may differ from
    // `name`.
    field.value ||= name
    // Setting `value` from a script fires no event, so the page wouldn't notice the text.
    field.dispatchEvent(new Event('input'))
    await nextTick()
    return field.value
  }
  async function save(): Promise<void> {
    // Counted before the click, to wait until this upload has started. It is still unanswered when
    // the function returns.
    const uploadCount = responses.length
    sheetButton('Done').click()
    await expect.poll(() => responses.length).toBe(uploadCount + 1)
  }
  async function closeNameSheet(): Promise<void> {
    findNameField()!.closest('.sheet')!.querySelector<HTMLElement>('[aria-label="Close"]')!.click()
    await expect.poll(findNameField).toBeNull()
  }

  await openSettings(sheet, createNewDrawingObj(T.SLASH, panel))
  const names = [await openNameSheet('First')]
  await save()
  await closeNameSheet()
  names.push(await openNameSheet('Second'))
  await save()
  await closeNameSheet()
  names.push(await openNameSheet('Third'))
  // The first two uploads are answered in reverse order while the sheet for the third name is
  // open.
  responses[1]()
  responses[0]()
  // The button is optional, because the list of templates may already be visible without it.
  sheetButton('Use Template')?.click()
  await expect.poll(() => document.body.textContent).toContain(names[0])
  await save()
  responses[2]()
  // After the last response the name sheet must close by itself.
  await expect.poll(findNameField).toBeNull()
  for (const name of names) expect(document.body.textContent).toContain(name)
  // The text check above would also pass if two templates had the same name.
  expect(new Set(names).size).toBe(3)
  // Sheets and charts exist outside the stores, so `beforeEach` doesn't remove them before the
  // next run.
  clearSheets()
  clearCharts()
})
