/*
 * Checks which text a translator shows before, during and after the loading of its files, and how
 * it fills in values. Each test creates its own translator, so no language or loaded text carries
 * over to the next. Small loader functions take the place of the language files, and their delays
 * decide which file arrives first. Where a text is wrapped in `computed`, the test also proves
 * that a text already on the screen changes when its file arrives.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { computed } from 'vue'
import english from './en.json'
import { createTranslator } from './translator'

/**
 * The delay starts when the translator calls the loader, not when the loader is created.
 */
const createLoaders = (...responses: [texts: Record<string, string>, ms: number][]) =>
  responses.map(
    ([chart, ms]) =>
      () =>
        new Promise<{ chart: typeof chart }>((done) => setTimeout(done, ms, { chart })),
  )

afterEach(() => vi.restoreAllMocks())

it('t fills placeholders, chooses the form for a number, and keeps spaces', () => {
  const { t } = createTranslator({})
  // Frozen, so that `t` would throw if it wrote to the values of its caller.
  const values = Object.freeze({ x: 2 })
  const cases: [text: string, shown: string][] = [
    [t('chart.hour', { x: 3 }), '3 hours'],
    [t('chart.minuteAgo', { x: 1 }, 1), '1 minute ago'],
    [t('chart.minuteAgo', { x: 0 }, 0), '0 minutes ago'],
    [t('chart.minuteAgo', { x: 0.5 }, 0.5), '0.5 minutes ago'],
    [t('chart.minuteAgo', values, 2), '2 minutes ago'],
    [t('chart.dayUnit'), 'Day'],
    [t('chart.dayUnit', 2), 'Days'],
    [t('chart.yesterday'), 'Yesterday '],
    [t('chart.multiple'), ''],
    [t('chart.noSuchKey'), 'chart.noSuchKey'],
  ]
  expect(cases.map(([text]) => text)).toEqual(cases.map(([, shown]) => shown))
})

it('t returns every text exactly as it is in its file', () => {
  const { t } = createTranslator({})
  // Leaves out texts with a brace or a bar, because `t` fills or splits those.
  const differences = Object.entries(english.chart).filter(
    ([key, text]) => !/[{|]/.test(text) && t(`chart.${key}`) !== text,
  )
  expect(differences).toEqual([])
})

it('htmlText escapes the values in a text', () => {
  const { htmlText } = createTranslator({})
  expect(htmlText('chart.sureToDelTemp', { x: '"<img src=x>" & co' })).toBe(
    'Are you sure you want to delete template &quot;&lt;img src=x&gt;&quot; &amp; co?',
  )
})

it('after a switch to another language, texts are English until the new ones have loaded, and late texts of a previous choice are ignored', async () => {
  // `es` is chosen first but arrives last, after 20 ms instead of 5. The local `vi` hides the one
  // of Vitest in this test.
  const [es, vi] = createLoaders([{ save: 'Guardar' }, 20], [{ save: 'Lưu' }, 5])
  const { t, language, switchLanguage } = createTranslator({ './es.json': es, './vi.json': vi })
  const shown = computed(() => t('chart.save'))
  const first = switchLanguage('es')
  const second = switchLanguage('vi')
  expect([language.value, shown.value]).toEqual(['vi', 'Save'])
  await second
  expect([shown.value, t('chart.dayUnit', 2)]).toEqual(['Lưu', 'Days'])
  await first
  expect(shown.value).toBe('Lưu')
  // Needs no `await`: the late Spanish texts were stored under their own language, so they are
  // there at once.
  switchLanguage('es')
  expect(shown.value).toBe('Guardar')
})

it('texts stay English if the file of a language can’t be loaded, and choosing the language again loads the file again', async () => {
  const logError = vi.spyOn(console, 'error').mockReturnValue()
  const load = vi
    .fn()
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue({ chart: { save: 'Salva' } })
  const { t, switchLanguage } = createTranslator({ './it.json': load })
  // The promise also resolves after a failure, because `loadTexts` catches the error.
  await switchLanguage('it')
  expect([t('chart.save'), logError.mock.calls.length]).toEqual(['Save', 1])
  await switchLanguage('it')
  expect(t('chart.save')).toBe('Salva')
})

it('a lazy-loaded text is empty while it is loading, and is also loaded for a language that is chosen later', async () => {
  const [es, vi] = createLoaders([{ newIntro: 'Hola' }, 10], [{}, 1])
  const [en] = createLoaders([{ newIntro: 'Hello' }, 5])
  const { t, switchLanguage, loadLazyTexts } = createTranslator(
    {},
    { './en.json': en, './es.json': es, './vi.json': vi },
  )
  const shown = computed(() => t('chart.newIntro'))
  expect([shown.value, t('chart.save'), t('Market')]).toEqual(['', 'Save', 'Market'])
  const loading = loadLazyTexts()
  // Lazy loading has already been requested, so this switch also fetches the lazy texts of `vi`.
  // They lack `newIntro`, which is why English appears below.
  switchLanguage('vi')
  await loading
  expect([shown.value, t('chart.noSuchKey')]).toEqual(['Hello', 'chart.noSuchKey'])
  switchLanguage('es')
  // `switchLanguage` doesn't wait for lazy texts, so the test has to poll.
  await expect.poll(() => shown.value).toBe('Hola')
})
