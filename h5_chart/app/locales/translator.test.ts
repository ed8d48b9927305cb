import { afterEach, expect, it, vi } from 'vitest'
import { computed } from 'vue'
import english from './en.json'
import { createTranslator } from './translator'

const inTurn = (...languages: [texts: Record<string, string>, ms: number][]) =>
  languages.map(
    ([chart, ms]) =>
      () =>
        new Promise<{ chart: typeof chart }>((done) => setTimeout(done, ms, { chart })),
  )

afterEach(() => vi.restoreAllMocks())

it('fills placeholders, chooses the form for a count and keeps blanks', () => {
  const { t } = createTranslator({})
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

it('shows every text as it stands in its file', () => {
  const { t } = createTranslator({})
  const changed = Object.entries(english.chart).filter(
    ([key, text]) => !/[{|]/.test(text) && t(`chart.${key}`) !== text,
  )
  expect(changed).toEqual([])
})

it('lets no value bring markup into a text that is shown as HTML', () => {
  const { htmlText } = createTranslator({})
  expect(htmlText('chart.sureToDelTemp', { x: '"<img src=x>" & co' })).toBe(
    'Are you sure you want to delete template &quot;&lt;img src=x&gt;&quot; &amp; co?',
  )
})

it('switches at once, fills in from English and ends on the last of two quick switches', async () => {
  const [es, vi] = inTurn([{ save: 'Guardar' }, 20], [{ save: 'Lưu' }, 5])
  const { t, language, switchLanguage } = createTranslator({ './es.json': es, './vi.json': vi })
  const shown = computed(() => t('chart.save'))
  const first = switchLanguage('es')
  const second = switchLanguage('vi')
  expect([language.value, shown.value]).toEqual(['vi', 'Save'])
  await second
  expect([shown.value, t('chart.dayUnit', 2)]).toEqual(['Lưu', 'Days'])
  await first
  expect(shown.value).toBe('Lưu')
  switchLanguage('es')
  expect(shown.value).toBe('Guardar')
})

it('goes on in English when the file of a language is out of reach, and tries again next time', async () => {
  const report = vi.spyOn(console, 'error').mockReturnValue()
  const load = vi
    .fn()
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue({ chart: { save: 'Salva' } })
  const { t, switchLanguage } = createTranslator({ './it.json': load })
  await switchLanguage('it')
  expect([t('chart.save'), report.mock.calls.length]).toEqual(['Save', 1])
  await switchLanguage('it')
  expect(t('chart.save')).toBe('Salva')
})

it('shows nothing for a text that is on its way, and lets a language chosen meanwhile bring its own', async () => {
  const [es, vi] = inTurn([{ newIntro: 'Hola' }, 10], [{}, 1])
  const [en] = inTurn([{ newIntro: 'Hello' }, 5])
  const { t, switchLanguage, loadLateTexts } = createTranslator(
    {},
    { './en.json': en, './es.json': es, './vi.json': vi },
  )
  const shown = computed(() => t('chart.newIntro'))
  expect([shown.value, t('chart.save'), t('Market')]).toEqual(['', 'Save', 'Market'])
  const arrival = loadLateTexts()
  switchLanguage('vi')
  await arrival
  expect([shown.value, t('chart.noSuchKey')]).toEqual(['Hello', 'chart.noSuchKey'])
  switchLanguage('es')
  await expect.poll(() => shown.value).toBe('Hola')
})
