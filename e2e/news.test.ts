/** The built news pages, filled in and driven as a host app does, from local files. */
import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { BrowserContextOptions, Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { article, opinion } from '../standin/news/samples'
import { fillTemplate, pages, type StartCall } from '../standin/news/template'
import { phone } from './browser'
import { browser, setStage, standin } from './fixtures'

let folder: string
setStage()
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'news-'))
  await cp(fileURLToPath(new URL('../dist/news', import.meta.url)), folder, { recursive: true })
  await cp(fileURLToPath(new URL('../standin/news/samples', import.meta.url)), join(folder, 'samples'), {
    recursive: true,
  })
})
afterAll(() => rm(folder, { recursive: true }))

const IPHONE = 1
const ANDROID = 2
const colors = { type: 2, up: '#00a480', down: '#e63c51', mainColor: '#2a78fe' }

interface Message {
  type: string
  payload: Record<string, unknown> | null
}
type HostPage = Page & { said: Message[] }

/** Opens a filled page with the bridges of both hosts. What fails to load or run fails the test that looks. */
async function open(kind: keyof typeof pages, call: Partial<StartCall>, device: BrowserContextOptions = {}) {
  const page = (await browser.newPage({ ...phone, ...device })) as HostPage
  page.said = []
  await page.exposeFunction('say', (type: string, text: string) => {
    page.said.push({ type, payload: JSON.parse(text) })
  })
  await page.addInitScript(`
    window.nativeMethod = new Proxy({}, { get: (_, type) => (text) => say(type, text) })
    window.webkit = { messageHandlers: new Proxy({}, { get: (_, type) => ({ postMessage: (text) => say(type, text) }) }) }`)
  page.on('pageerror', (error) => page.said.push({ type: 'failure', payload: { error: error.message } }))
  page.on('requestfailed', (request) => page.said.push({ type: 'failure', payload: { url: request.url() } }))
  const { file, values } = pages[kind]
  const template = await readFile(join(folder, file), 'utf8')
  const preset = { phoneType: ANDROID, langId: 0, utc: 0, fontLevel: 2, pointPip: 2, dark: 0, colors, news: null }
  const name = `${kind}-${Math.random().toString(36).slice(2)}.html`
  await writeFile(join(folder, name), fillTemplate(template, values({ ...preset, ...call })))
  await page.goto(`file://${join(folder, name)}`)
  return page
}

/** Calls a function of the page as the host does. */
const host = (page: Page, name: string, ...values: unknown[]) =>
  page.evaluate(
    ([name, values]) => (window as never as Record<string, (...v: unknown[]) => unknown>)[name]!(...values),
    [name, values] as const,
  )

const lastMessage = (page: HostPage) => expect.poll(() => page.said.at(-1))

test('an article on an iPhone: it reports its end, a picture opens the preview, a symbol its page', async () => {
  const page = await open('article', { phoneType: IPHONE, news: article(0) })
  await lastMessage(page).toEqual({ type: 'pageOver', payload: { isOver: true, newsId: 5001 } })
  await page.locator('.news_details img').nth(1).tap()
  await lastMessage(page).toEqual({
    type: 'PreviewImg',
    payload: { imgList: ['samples/gold.svg', 'samples/harbour.svg'], index: 1 },
  })
  await page.tap('.stock_box')
  await lastMessage(page).toEqual({
    type: 'stockDetail',
    payload: { id: 'SPXAUUSD', mainType: '101', symbol: 'XAUUSD' },
  })
  await page.tap('.btn_font_size')
  await lastMessage(page).toEqual({ type: 'fontSizeNews', payload: null })
  await page.tap('.shear_btapp')
  await expect.poll(() => page.said.at(-1)?.type).toBe('shearDetail')
  const { title, pic, type } = page.said.at(-1)!.payload!
  expect(decodeURIComponent(atob(title as string))).toBe(article(0).title)
  expect(pic).toBe('')
  expect(type).toBe(1)
  expect(await page.evaluate(() => document.querySelector<HTMLImageElement>('.news_viplogo')!.naturalWidth)).not.toBe(0)
  expect(page.said.filter((message) => message.type === 'failure')).toEqual([])
})

test('a second article leaves nothing of the first', async () => {
  const marked = JSON.parse(
    JSON.stringify(article(0)).replace(/"(title|brief|summary|content|authorName|stockName|symbol)":"/g, '$&FIRST '),
  )
  const page = await open('article', { news: marked })
  expect(await page.content()).toContain('FIRST')
  // The start call itself still holds the first record.
  await page.evaluate(() => document.querySelector('body > script:last-of-type')!.remove())
  const bare = { newsId: 2, title: 'Second', content: 'Only this.' }
  await host(page, 'setHtmlText', 0, bare, ANDROID, 8, 0, 0, '', 5, 1, colors, '', '', 10_000)
  await lastMessage(page).toEqual({ type: 'pageOver', payload: { isOver: false, newsId: 2 } })
  expect(await page.content()).not.toContain('FIRST')
  expect((await page.innerText('.main')).split(/\s*\n\s*/)).toEqual(['Second', '--', 'Only this.'])
})

test('an opinion: a finger reads its price line, a quote closes it at its target, sharing sends its card', async () => {
  const page = await open('opinion', { news: opinion(0) })
  const start = Date.UTC(2026, 0, 5) / 1000
  // Closes that are missing have no point.
  const c = [1.0851, '', 1.0862, 1.0874, null, 1.0869, 1.0873]
  await host(page, 'getKlineData', { precision: 5, t: c.map((_, n) => start + n * 3600), c, h: c })
  const chart = (await page.locator('#news_quo').boundingBox())!
  const finger = await page.context().newCDPSession(page)
  const touch = { x: chart.x + chart.width / 2, y: chart.y + 10 }
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [touch] })
  await expect.poll(() => page.innerText('.tool_tip')).toBe('1.08740\nJan 05 03:00')
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await expect.poll(() => page.isVisible('.tool_tip')).toBe(false)

  expect(await page.innerText('.news_qua_state')).toBe('+18.4\nPips\nProfit')
  await host(page, 'initMessageData', 'FXEURUSD,,1.08950,1.08946,,1.08948,,,,,0.00438,0.00404,,,,,1')
  await expect.poll(() => page.innerText('.close_change')).toBe('1.08948\n+0.40%+0.00438')
  expect(await page.innerText('.analysis_type')).toBe('CLOSED')
  expect(await page.innerText('.news_qua_state')).toBe('+40.0\nPips\nProfit')

  await host(page, 'clickShear')
  await expect.poll(() => page.said.at(-1)?.type).toBe('shearAnalyst')
  const png = Buffer.from(String(page.said.at(-1)!.payload!.shearUrl).split(',')[1]!, 'base64')
  const card = (await page.locator('.news_qua_box').boundingBox())!
  expect(png.readUInt32BE(16)).toBe(Math.round(card.width) * 2)
  expect(page.said.filter((message) => message.type === 'failure')).toEqual([])
})

test('the picture of a dark Arabic card shows its shortened name, on the ground of the page', async () => {
  const news = opinion(8)
  const stockInfo = { ...news.stockInfo!, stockName: 'اليورو '.repeat(9) }
  const page = await open('opinion', { news: { ...news, stockInfo }, langId: 8, dark: 1 })
  await host(page, 'clickShear')
  await expect.poll(() => page.said.at(-1)?.type).toBe('shearAnalyst')
  const { corner, lettering } = await page.evaluate(
    async (source) => {
      const image = new Image()
      image.src = source
      await image.decode()
      const context = document.createElement('canvas').getContext('2d')!
      Object.assign(context.canvas, { width: image.width, height: image.height })
      context.drawImage(image, 0, 0)
      const rectangle = (selector: string) => document.querySelector(selector)!.getBoundingClientRect()
      const [card, name] = [rectangle('.news_qua_box'), rectangle('.news_qua_top .name')]
      const [x, y] = [(name.left - card.left) * 2, (name.top - card.top) * 2]
      const { data } = context.getImageData(x, y, name.width * 2, name.height * 2)
      const white = data.filter((value, i) => i % 4 === 0 && value > 200).length
      return { corner: [...context.getImageData(0, 0, 1, 1).data], lettering: white / (data.length / 4) }
    },
    String(page.said.at(-1)!.payload!.shearUrl),
  )
  expect(corner).toEqual([0x11, 0x12, 0x14, 255])
  expect(lettering).toBeGreaterThan(0.02)
})

test('every language fits the narrowest phone at the largest font, also with an unruly article', async () => {
  const unruly = `<p>${'wide'.repeat(80)}</p><table width="2000"><tr>${'<td>cell</td>'.repeat(9)}</tr></table>
    <pre>${'code '.repeat(60)}</pre><img src="samples/gold.svg" width="3000"><div style="width: 4000px">x</div></div></div>`
  const device = { viewport: { width: 320, height: 640 } }
  for (const kind of ['article', 'opinion'] as const) {
    const page = await open(kind, { news: null }, device)
    for (let langId = 0; langId <= 16; langId++) {
      const news = kind === 'article' ? article(langId) : opinion(langId)
      const call = {
        news: { ...news, summary: unruly, content: news.content + unruly },
        phoneType: ANDROID,
        langId,
        utc: 0,
        fontLevel: 6,
      }
      const values = pages[kind].values({ ...call, pointPip: 2, dark: 0, colors })
      await host(page, kind === 'article' ? 'setHtmlText' : 'analystHtmlText', ...values)
      const width = await page.evaluate(() => document.documentElement.scrollWidth)
      expect(width, `${kind} in language ${langId}`).toBe(320)
    }
    await page.close()
  }
})

test('the label of an entry near an end of the range keeps to the range in every language', async () => {
  const page = await open('opinion', { news: null }, { viewport: { width: 320, height: 640 } })
  for (let langId = 0; langId <= 16; langId++) {
    for (const entryPrice of [1.0841, 1.0885]) {
      const news = opinion(langId)
      const call = { news: { ...news, stockInfo: { ...news.stockInfo, entryPrice } }, langId, utc: 0, fontLevel: 2 }
      await host(
        page,
        'analystHtmlText',
        ...pages.opinion.values({ ...call, phoneType: 0, pointPip: 2, dark: 0, colors }),
      )
      const [entry, ...ends] = await Promise.all(
        ['admission', 'stop', 'target'].map((part) => page.locator(`.speed_${part} .abso`).boundingBox()),
      )
      const leftmost = Math.min(...ends.map((end) => end!.x))
      const rightmost = Math.max(...ends.map((end) => end!.x + end!.width))
      expect(entry!.x, `${entryPrice} in language ${langId}`).toBeGreaterThan(leftmost - 1)
      expect(entry!.x + entry!.width, `${entryPrice} in language ${langId}`).toBeLessThan(rightmost + 1)
    }
  }
})

test('a wide table scrolls to its last column, and pictures keep their proportions wherever they stand', async () => {
  const picture = (attributes: string) => `<img src="samples/gold.svg" ${attributes}>`
  const sized = picture('width="800" height="450"')
  const content = `<table style="min-width: 600px"><tr>${'<td>2391.36</td>'.repeat(6)}<td id="last">Close</td></tr></table>
    ${picture('width="800" height="450" style="width: 800px; height: 450px"')}${picture('style="height: 400px; width: 100%"')}
    <table><tr><td>${sized}</td><td>${'beside it '.repeat(30)}</td></tr></table>
    <div style="display: flex">${sized}<p>beside it</p></div>
    <video src="samples/ticker.webm" width="640" height="720"></video>
    <p style="white-space: nowrap; min-width: 900px; max-width: none">${'read to its end '.repeat(9)}<b id="end">.</b></p>`
  const page = await open('article', { news: { newsId: 1, content } }, { viewport: { width: 320, height: 640 } })
  await expect.poll(() => page.locator('.img_box.nobg').count()).toBe(4)
  await expect.poll(() => page.evaluate('videoFinish')).toBe(true)
  const boxes = await Promise.all(
    (await page.locator('.news_details img, .news_details video').all()).map((element) => element.boundingBox()),
  )
  for (const box of boxes) expect(box!.width / box!.height).toBeCloseTo(16 / 9, 1)
  expect(Math.min(...boxes.map((box) => box!.width))).toBeGreaterThan(80)

  const right = async (selector: string) => {
    const box = (await page.locator(selector).boundingBox())!
    return box.x + box.width
  }
  expect(await right('#end')).toBeLessThanOrEqual(300)
  expect(await right('#last')).toBeGreaterThan(320)
  await page
    .locator('.table_box')
    .first()
    .evaluate((box) => box.scrollBy(1000, 0))
  expect(await right('#last')).toBeLessThanOrEqual(300)
})

test('a player keeps its proportions in the boxes that articles build for one, a chart its height, and a table gives its texts room', async () => {
  const player = (style: string, height = '') =>
    `<div style="${style}"><iframe src="about:blank" height="${height}" style="position: absolute; height: 100%"></iframe></div>`
  const charts = [
    'width="100%" height="400"',
    'height="400" style="width: 0; min-width: 100%"',
    'style="height: 25rem"',
  ]
  const content = `${player('position: relative; height: 0; padding-bottom: 56.25%; overflow: hidden')}${player('height: 700px', '700')}
    <p id="under">under</p><iframe id="counter" width="1" height="1" style="position: fixed; width: 100%"></iframe>${charts.map((size) => `<iframe class="chart" ${size}>No frames here.</iframe>`).join('')}<table width="300"><tr><td width="20">2026-12-24</td><td id="text">${'a comfortable line '.repeat(6)}</td>
    <td>${'The rate stays where it is. '.repeat(3)}</td></tr></table>`
  const page = await open('article', { news: { newsId: 1, content } })
  const boxOf = async (selector: string) => (await page.locator(selector).boundingBox())!
  const [first, second] = await Promise.all([boxOf('iframe >> nth=0'), boxOf('iframe >> nth=1')])
  for (const { width, height } of [first, second]) {
    expect(width).toBe(350)
    expect(width / height).toBeCloseTo(16 / 9, 1)
  }
  expect(second.y - first.y - first.height).toBeLessThan(40)
  expect((await boxOf('#under')).y - second.y - second.height).toBeLessThan(40)
  expect(await page.locator('#counter').isVisible()).toBe(false)
  for (const chart of await page.locator('.chart').all())
    expect(await chart.boundingBox()).toMatchObject({ width: 350, height: 400 })
  const text = await boxOf('#text')
  expect(text.width).toBeGreaterThan(180)
  expect(text.height).toBeLessThan(200)
  expect((await boxOf('td >> nth=0')).width).toBeGreaterThan(90)
})

test('what editors and word processors lay out for paper can be read to its end on a phone', async () => {
  const text = 'The bank kept its rates where they were. '.repeat(5)
  const player = '<iframe src="about:blank" style="width: 900px; height: 900px">No frames here.</iframe>'
  const content = `<div style="display: flex">${player}</div><span style="display: inline-block">${player}</span>
    <figure style="display: table">${player}</figure><div style="padding-bottom: 56.25%">${player}</div>
    <table><tr><td>${player}</td></tr></table><iframe src="about:blank" style="display: none"></iframe>
    <table width="600"><tr><td><p class="line">${text}</p><table><tr><td>Gold</td><td>${text}</td></tr></table></td></tr></table>
    <p class="line" style="margin-left: -20px; line-height: 12pt">${text}</p>
    <p class="line" style="width: 468pt; max-width: 468pt"><span style="font-size: 28pt">${text}</span></p>
    <div style="height: 40px"><p class="line">${text}</p></div><p class="line" style="float: left; width: 300px">${text}</p>
    <div class="line" style="background: #000060">${text}<table id="navy"><tr><td>Gold</td></tr></table></div>`
  const summary = `<a href="vornik://1">link</a><pre>${text}</pre>`
  const page = await open('article', { news: { newsId: 1, content, summary }, fontLevel: 6, dark: 1 })
  const players = await page.locator('.player_box').evaluateAll((all) =>
    all.map((box) => {
      const { width, height, right } = box.firstElementChild!.getBoundingClientRect()
      return { isWide: width > 320 && right <= 370, shape: (width / height).toFixed(1) }
    }),
  )
  expect(players).toEqual(Array(5).fill({ isWide: true, shape: '1.8' }))
  const lines = await page.locator('.line').evaluateAll((all) =>
    all.map((line, i) => {
      const { left, right, top } = line.getBoundingClientRect()
      const { fontSize, lineHeight } = getComputedStyle(line.querySelector('span') ?? line)
      const isApart = top >= (all[i - 1]?.getBoundingClientRect().bottom ?? 0)
      return isApart && left >= 20 && right <= 370 && Number.parseFloat(lineHeight) > 1.2 * Number.parseFloat(fontSize)
    }),
  )
  expect(lines).toEqual(Array(6).fill(true))
  const scroller = page.locator('.table_box:has(#navy)')
  expect(await scroller.evaluate((box) => getComputedStyle(box).backgroundImage)).toContain('rgb(0, 0, 96)')
  const link = page.locator('.abstract_text a')
  expect(await link.evaluate((element) => getComputedStyle(element).color)).toBe('rgb(22, 119, 255)')
  expect(await page.locator('.abstract_text').evaluate((box) => box.scrollWidth - box.clientWidth)).toBe(0)
})

test.each([
  ['in English', 0],
  ['in Arabic', 8],
])('lists, hanging lines and columns show their first and last letters at every font level, %s', async (_, langId) => {
  const text = 'The bank kept its rates. '.repeat(3)
  const lists = `<ul style="padding: 0; margin-left: -18pt"><li style="text-indent: -18pt">${text}</li></ul>
    <ol style="padding-left: 0"><li style="margin: 0">${text}</li></ol><ul><li dir="rtl">${text}</li></ul>`
  const content = `${lists}
    <p style="text-indent: -18pt">1.&nbsp;&nbsp;${text}</p><p style="margin: 0 0 8pt 36pt; text-indent: -18pt">2. ${text}</p>
    <p style="text-indent: -2in">${text}</p><div style="text-indent: -2em"><p>${text}</p></div><div style="width: 600px; margin-left: 40px">${text}</div>
    <div style="display: flex"><p style="flex: 0 0 300px">${text}</p><p style="flex: 0 0 300px">${text}</p></div>
    <div style="display: grid; grid-template-columns: 300px 300px"><p>${text}</p><p>${text}</p></div>
    <div style="display: flex" id="row"><b style="flex: 0 0 40px">1</b><p>${text}</p></div>
    <div style="display: flex" id="cards"><p style="flex: 1">Unemployment</p><p style="flex: 1">Manufacturing</p></div>`
  const page = await open('article', { news: { newsId: 1, content, summary: content }, langId })
  for (const level of [2, 6, 1]) {
    await host(page, 'setSize', level)
    const found = await page.evaluate(() => {
      const rooms = [...document.querySelectorAll('li')].map((item) => {
        const [list, own] = [item.parentElement!.getBoundingClientRect(), item.getBoundingClientRect()]
        return getComputedStyle(item).direction === 'rtl' ? list.right - own.right : own.left - list.left
      })
      const cut = [...document.querySelectorAll('.abstract_text, .news_details')].flatMap((place) => {
        const { left, right } = place.getBoundingClientRect()
        const letters = document.createRange()
        letters.selectNodeContents(place)
        return [...letters.getClientRects()].filter((line) => line.left < left - 1 || line.right > right + 1)
      })
      const rows = ['#row', '#cards'].filter((name) => {
        const columns = document.querySelectorAll(`.news_details ${name} > *`)
        const [first, second] = [...columns].map((column) => column.getBoundingClientRect())
        return second!.top < first!.bottom
      })
      return { least: Math.min(...rooms), cut: cut.length, rows }
    })
    const rows = level === 6 ? ['#row'] : ['#row', '#cards']
    expect(found, `level ${level}`).toEqual({ least: 40, cut: 0, rows })
  }
})

test('drawings and pictures can be seen by day and by night, and one that floated is centred', async () => {
  const chart = (ink: string, more = '') =>
    `<svg width="200" height="90"><path d="M0 90L200 0" fill="none" stroke="${ink}"/><line x2="9" stroke="#888"/>${more}</svg>`
  const icon = '<svg width="16" height="16"><defs><path d="M0 0h9v9z"/></defs><path d="M0 0h9v9z"/></svg>'
  const mark = '<svg width="16" height="16"><circle r="8" fill="#00a480"/><path d="M0 0h9v9z" fill="#fff"/></svg>'
  const label = (ink: string) => `<text y="20" fill="${ink}">2391.36</text>`
  const picture = (style: string) => `<img src="samples/gold.svg" width="160" height="90" style="${style}">`
  const content = `<p>Gold ${icon} rises ${mark}</p>${chart('currentColor')}${chart('#f80', label('#000'))}${chart('#fff', label('#fff'))}
    <div style="background: #000060">${chart('white')}</div>
    <p>${picture('float: left; margin: 0 20px 10px 0')}text</p><p>${picture('margin-left: 60px')}text</p>
    <figure style="float: right; width: 200px; margin-left: 40px">${picture('')}</figure>`
  const [none, white, night] = ['rgba(0, 0, 0, 0)', 'rgb(255, 255, 255)', 'rgb(17, 18, 20)']
  for (const [dark, ink] of [
    [0, 'rgb(31, 37, 51)'],
    [1, white],
  ] as const) {
    const page = await open('article', { news: { newsId: 1, content }, dark })
    const drawings = page.locator('.news_details svg')
    const grounds = await drawings.evaluateAll((all) => all.map((one) => getComputedStyle(one).backgroundColor))
    expect(grounds).toEqual([none, none, none, white, night, none])
    expect(await page.locator('svg > path >> nth=0').evaluate((path) => getComputedStyle(path).fill)).toBe(ink)
    await expect.poll(() => page.locator('.img_box.paper').count()).toBe(3)
    const boxes = await Promise.all((await page.locator('.news_details img').all()).map((image) => image.boundingBox()))
    expect(boxes.map((box) => box!.x + box!.width / 2)).toEqual([195, 195, 195])
    await page.close()
  }
})

const priceRows = [
  ['Symbol', 'Bid', 'Ask', 'Change since yesterday'],
  ['Gold', '2391.36', '2391.66', '-0.52%'],
  ['Euro', '1.08421', '1.08423', '+0.10%'],
]
const boxes = (cells: readonly string[], style = '') =>
  cells.map((cell) => `<div style="${style}">${cell}</div>`).join('')

test.each([
  [
    'one grid',
    `<div style="display: grid; grid-template-columns: 90px repeat(3, minmax(90px, 1fr))"><i style="display: none">x</i>${boxes(priceRows.flat())}</div>`,
  ],
  [
    'one grid of rows',
    `<div style="display: grid; grid-template-columns: repeat(4, 110px)">${priceRows.map((row) => `<div style="display: contents">${boxes(row)}</div>`).join('')}</div>`,
  ],
  [
    'a grid for each row',
    priceRows
      .map((row) => `<div style="display: grid; grid-template-columns: repeat(4, 110px)">${boxes(row)}</div>`)
      .join('\n'),
  ],
  [
    'flexible rows',
    priceRows.map((row) => `<div style="display: flex">${boxes(row, 'flex: 0 0 110px')}</div>`).join('<p></p>'),
  ],
  [
    'a table by its style',
    `<div style="display: table; width: 700px">${priceRows.map((row) => `<div style="display: table-row">${boxes(row, 'display: table-cell')}</div>`).join('')}</div>`,
  ],
  ['typed columns', `<pre>${priceRows.map((row) => row.map((cell) => cell.padEnd(12)).join('')).join('\n')}</pre>`],
])('a price table made of %s keeps each price in its row and column, at every font level', async (_, content) => {
  const page = await open('article', { news: { newsId: 1, content } }, { viewport: { width: 320, height: 640 } })
  for (const level of [2, 6, 1]) {
    await host(page, 'setSize', level)
    const places = await page.evaluate((rows) => {
      const place = document.querySelector('.news_details')!
      const texts = document.createTreeWalker(place, NodeFilter.SHOW_TEXT)
      const found: Record<string, DOMRect> = {}
      while (texts.nextNode()) {
        for (const word of rows.flat()) {
          const at = texts.currentNode.textContent!.indexOf(word)
          if (at < 0) continue
          const range = document.createRange()
          range.setStart(texts.currentNode, at)
          range.setEnd(texts.currentNode, at + word.length)
          found[word] = range.getBoundingClientRect()
        }
      }
      return rows.map((row) => row.map((word) => found[word]!.toJSON() as DOMRect))
    }, priceRows)
    const [head, ...rows] = places
    for (const row of rows) {
      for (const [i, cell] of row.entries()) {
        expect([cell.left, cell.bottom]).toEqual([expect.closeTo(head![i]!.left, 0), expect.closeTo(row[0]!.bottom, 0)])
        if (i > 0) expect(cell.left).toBeGreaterThan(row[i - 1]!.right + 4)
      }
    }
  }
  const last = page.locator('.news_details *', { hasText: priceRows[0]!.at(-1)! }).last()
  const isReached = await last.evaluate((cell) => {
    const box = cell.closest('.table_box, pre')!
    box.scrollBy(2000, 0)
    const letters = document.createRange()
    letters.selectNodeContents(cell)
    // It scrolls by whole pixels.
    return letters.getBoundingClientRect().right < box.getBoundingClientRect().right + 1
  })
  expect(isReached).toBe(true)
})

test('times are those of the reader’s zone, whatever daylight saving the device has had since', async () => {
  const page = await open('article', { news: null }, { timezoneId: 'America/New_York' })
  await page.clock.setFixedTime(Date.UTC(2026, 6, 1))
  const news = { newsId: 1, pubTime: Date.UTC(2026, 0, 15, 12) }
  await host(page, 'setHtmlText', 0, news, ANDROID, 0, 0, 1, '', 2, 0, colors)
  expect(await page.innerText('.time_source')).toBe('Jan 15 12:00')
})

test('the stand-in host shows both pages with living prices and answers them', async () => {
  const page = await browser.newPage(phone)
  await page.goto(`${standin.address}/news/?dark=1`)
  const news = page.frameLocator('iframe')
  const price = () => news.locator('.close').first().innerText()
  expect(await news.locator('.shear_btapp').getAttribute('data-pic')).toMatch(/^http:.*\.png$/)
  const ground = () => news.locator('body').evaluate((body) => getComputedStyle(body).backgroundColor)
  await expect.poll(ground).toBe('rgb(17, 18, 20)')
  await page.evaluate('updateData(\'{"dark":0}\')')
  await expect.poll(ground).toBe('rgb(255, 255, 255)')
  const before = await price()
  await expect.poll(price).not.toBe(before)
  await page.selectOption('#page', 'analystNewsDetail.html')
  await news.locator('#news_quo canvas').waitFor()
  await news.locator('.shear_btapp').tap()
  await page.locator('dialog img').waitFor()
  expect(await page.innerText('summary')).toMatch(/^shearAnalyst/)
})
