/** Tests of the built news pages. They are opened from local files, and filled in and called as host apps do. */
import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { BrowserContextOptions, Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createArticle, createOpinion } from '../standin/news/samples'
import { fillTemplate, pages, type StartCall } from '../standin/news/template'
import { phoneOptions } from './browser'
import { browser, setUpFixtures, standin } from './fixtures'

let folder: string
setUpFixtures()
beforeAll(async () => {
  // `mkdtemp` adds random characters to the prefix, so test runs at the same time don't share a
  // folder.
  folder = await mkdtemp(join(tmpdir(), 'news-'))
  await cp(fileURLToPath(new URL('../dist/news', import.meta.url)), folder, { recursive: true })
  // The samples go next to the pages because the articles refer to them by relative addresses such
  // as `samples/gold.svg`.
  await cp(fileURLToPath(new URL('../standin/news/samples', import.meta.url)), join(folder, 'samples'), {
    recursive: true,
  })
})
// Also deletes the pages that `openPage` has written, which is why it has to be recursive.
afterAll(() => rm(folder, { recursive: true }))

const IPHONE = 1
const ANDROID = 2
const colors = { type: 2, up: '#00a480', down: '#e63c51', mainColor: '#2a78fe' }

interface Message {
  /**
   * The name of the host function that the page has called, or `failure` for entries that the test
   * itself adds.
   */
  type: string
  /**
   * Null for messages without data, such as `fontSizeNews`.
   */
  payload: Record<string, unknown> | null
}
/**
 * The list lives in the test process, not in the browser, so it survives when the page navigates.
 */
type HostPage = Page & { messages: Message[] }

/**
 * Opens a news page with the message bridges of Android and iPhone hosts. Script errors and failed requests are added
 * to `messages` with the type `failure`.
 */
async function openPage(kind: keyof typeof pages, startCall: Partial<StartCall>, device: BrowserContextOptions = {}) {
  // The values of `device` come last, so a test can replace the viewport or set a time zone and
  // keep the other phone options.
  const page = (await browser.newPage({ ...phoneOptions, ...device })) as HostPage
  page.messages = []
  // The bridge passes text, so the payload is parsed here. The text `null` becomes a null payload.
  await page.exposeFunction('recordMessage', (type: string, json: string) => {
    page.messages.push({ type, payload: JSON.parse(json) })
  })
  // Each proxy answers to whatever name the page asks for, and that name becomes the message type.
  // An unexpected message is therefore recorded too, instead of failing as an unknown function.
  // The Android form is `nativeMethod.name(json)`, the iPhone form
  // `messageHandlers.name.postMessage(json)`. The script must be added before `goto`, because the
  // page may report while it loads.
  await page.addInitScript(`
    window.nativeMethod = new Proxy({}, { get: (_, type) => (json) => recordMessage(type, json) })
    window.webkit = { messageHandlers: new Proxy({}, { get: (_, type) => ({ postMessage: (json) => recordMessage(type, json) }) }) }`)
  // Both listeners are attached before the page is opened, or errors during loading would be lost.
  page.on('pageerror', (error) => page.messages.push({ type: 'failure', payload: { error: error.message } }))
  page.on('requestfailed', (request) => page.messages.push({ type: 'failure', payload: { url: request.url() } }))
  const { file, values } = pages[kind]
  const template = await readFile(join(folder, file), 'utf8')
  // A complete start call without an article. Tests override only the values they are about, and
  // can pass `news: null` to send the article later with `callPage`.
  const defaults = { phoneType: ANDROID, langId: 0, utc: 0, fontLevel: 2, pointPip: 2, dark: 0, colors, news: null }
  // The random part keeps pages of the same kind from overwriting each other in the shared folder.
  const fileName = `${kind}-${Math.random().toString(36).slice(2)}.html`
  // `values` turns the named settings into the list of values for the template. Some tests pass
  // the same list directly to a function of the page.
  await writeFile(join(folder, fileName), fillTemplate(template, values({ ...defaults, ...startCall })))
  await page.goto(`file://${join(folder, fileName)}`)
  return page
}

/** Calls a function of the page, as a host does. */
const callPage = (page: Page, name: string, ...values: unknown[]) =>
  page.evaluate(
    ([name, values]) => (window as never as Record<string, (...v: unknown[]) => unknown>)[name]!(...values),
    [name, values] as const,
  )

/**
 * Reads the list anew at each attempt, so it must be awaited together with its matcher. Messages
 * that arrive later than the expected one make it fail, because only the last one counts. With an
 * empty list the value is undefined.
 */
const expectLastMessage = (page: HostPage) => expect.poll(() => page.messages.at(-1))

test('an article reports to an iPhone host that it has loaded, and which picture, symbol or button the user has tapped', async () => {
  const page = await openPage('article', { phoneType: IPHONE, news: createArticle(0) })
  await expectLastMessage(page).toEqual({ type: 'pageOver', payload: { isOver: true, newsId: 5001 } })
  // `nth(1)` is the second picture, which matches the `index: 1` in the message, as both count
  // from zero.
  await page.locator('.news_details img').nth(1).tap()
  await expectLastMessage(page).toEqual({
    type: 'PreviewImg',
    payload: { imgList: ['samples/gold.svg', 'samples/harbour.svg'], index: 1 },
  })
  await page.tap('.stock_box')
  await expectLastMessage(page).toEqual({
    type: 'stockDetail',
    payload: { id: 'SPXAUUSD', mainType: '101', symbol: 'XAUUSD' },
  })
  await page.tap('.btn_font_size')
  await expectLastMessage(page).toEqual({ type: 'fontSizeNews', payload: null })
  await page.tap('.shear_btapp')
  // Waits for the type alone first. Reading the payload at once could still find the null of
  // `fontSizeNews`.
  await expect.poll(() => page.messages.at(-1)?.type).toBe('shearDetail')
  const { title, pic, type } = page.messages.at(-1)!.payload!
  // The title is percent-encoded before it is put into base64, because base64 functions of
  // browsers only take characters up to code 255. Decoding goes the other way round.
  expect(decodeURIComponent(atob(title as string))).toBe(createArticle(0).title)
  expect(pic).toBe('')
  expect(type).toBe(1)
  // A picture that couldn't be loaded has a natural width of 0, even if its box has a size.
  expect(await page.evaluate(() => document.querySelector<HTMLImageElement>('.news_viplogo')!.naturalWidth)).not.toBe(0)
  expect(page.messages.filter((message) => message.type === 'failure')).toEqual([])
})

test('a second article replaces all texts of the first one', async () => {
  // Puts `FIRST ` in front of the listed texts at any depth: `$&` repeats the match, so
  // `"title":"Gold"` becomes `"title":"FIRST Gold"`. Values that are null or numbers don't match,
  // because the pattern ends with the opening quote of a text.
  const markedArticle = JSON.parse(
    JSON.stringify(createArticle(0)).replace(
      /"(title|brief|summary|content|authorName|stockName|symbol)":"/g,
      '$&FIRST ',
    ),
  )
  const page = await openPage('article', { news: markedArticle })
  // Without this check, the later one that `FIRST` is gone would also pass if the marks had never
  // reached the page.
  expect(await page.content()).toContain('FIRST')
  // Removes the script with the start call, which still contains the first article.
  await page.evaluate(() => document.querySelector('body > script:last-of-type')!.remove())
  // Leaves out most fields on purpose. A text that the page only overwrites when the new article
  // has one would stay behind and still show its mark.
  const secondArticle = { newsId: 2, title: 'Second', content: 'Only this.' }
  await callPage(page, 'setHtmlText', 0, secondArticle, ANDROID, 8, 0, 0, '', 5, 1, colors, '', '', 10_000)
  await expectLastMessage(page).toEqual({ type: 'pageOver', payload: { isOver: false, newsId: 2 } })
  expect(await page.content()).not.toContain('FIRST')
  // Splits at line breaks together with the white space around them, so the result lists the
  // visible texts in order. Apart from the title and the content, only the placeholder `--` may be
  // left.
  expect((await page.innerText('.main')).split(/\s*\n\s*/)).toEqual(['Second', '--', 'Only this.'])
})

test('an opinion page shows the price that the user touches, marks the trade as closed at its target, and shares a picture', async () => {
  const page = await openPage('opinion', { news: createOpinion(0) })
  // The chart takes its times in seconds, while `Date.UTC` returns milliseconds.
  const start = Date.UTC(2026, 0, 5) / 1000
  // Bars without a closing price are left out of the line.
  const closes = [1.0851, '', 1.0862, 1.0874, null, 1.0869, 1.0873]
  await callPage(page, 'getKlineData', {
    precision: 5,
    t: closes.map((_, i) => start + i * 3600),
    c: closes,
    h: closes,
  })
  const chartBox = (await page.locator('#news_quo').boundingBox())!
  const devTools = await page.context().newCDPSession(page)
  // Five of the seven bars have a price, and the middle one of them is 1.0874. It comes from the
  // bar with index 3, so its time is 00:00 plus 3 × 3600 seconds, or 03:00. If times were matched
  // to prices after the gaps had been removed, the label would show 02:00.
  const touchPoint = { x: chartBox.x + chartBox.width / 2, y: chartBox.y + 10 }
  // The touch is sent in two halves through the developer tools, because a tap would lift the
  // finger before the label could be read.
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [touchPoint] })
  await expect.poll(() => page.innerText('.tool_tip')).toBe('1.08740\nJan 05 03:00')
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await expect.poll(() => page.isVisible('.tool_tip')).toBe(false)

  expect(await page.innerText('.news_qua_state')).toBe('+18.0\nPips\nProfit')
  // The price message is a list separated by commas, in which empty places are values that aren't
  // sent. The page shows 1.08948 from index 5, the change 0.00438 from index 10, and the ratio
  // 0.00404 from index 11 as +0.40%.
  await callPage(page, 'initMessageData', 'FXEURUSD,,1.08950,1.08946,,1.08948,,,,,0.00438,0.00404,,,,,1')
  await expect.poll(() => page.innerText('.close_change')).toBe('1.08948\n+0.40%+0.00438')
  expect(await page.innerText('.analysis_type')).toBe('CLOSED')
  // The same price message has closed the trade, so the result has moved from +18.0 to +40.0 pips.
  expect(await page.innerText('.news_qua_state')).toBe('+40.0\nPips\nProfit')

  await callPage(page, 'clickShear')
  await expect.poll(() => page.messages.at(-1)?.type).toBe('shearAnalyst')
  // The picture arrives as a data address, in which the base64 text follows the first comma.
  const png = Buffer.from(String(page.messages.at(-1)!.payload!.shearUrl).split(',')[1]!, 'base64')
  const cardBox = (await page.locator('.news_qua_box').boundingBox())!
  // A PNG file starts with 8 bytes of signature, then 4 bytes of length and 4 of chunk type, so
  // the width is the big-endian number at byte 16. The picture has two pixels for each CSS pixel
  // of the card.
  expect(png.readUInt32BE(16)).toBe(Math.round(cardBox.width) * 2)
  expect(page.messages.filter((message) => message.type === 'failure')).toEqual([])
})

test('the picture that is shared from an analyst’s opinion has the shortened Arabic symbol name, and the dark background of the page', async () => {
  const news = createOpinion(8)
  // Nine repetitions make the name too long for its line, so that it has to be shortened.
  const stockInfo = { ...news.stockInfo!, stockName: 'اليورو '.repeat(9) }
  const page = await openPage('opinion', { news: { ...news, stockInfo }, langId: 8, dark: 1 })
  await callPage(page, 'clickShear')
  await expect.poll(() => page.messages.at(-1)?.type).toBe('shearAnalyst')
  // The picture is decoded in the page, where a canvas can read its pixels and the boxes of the
  // card and the name can be measured.
  const { cornerColour, brightRatio } = await page.evaluate(
    async (source) => {
      const image = new Image()
      image.src = source
      await image.decode()
      const context = document.createElement('canvas').getContext('2d')!
      // The size is set before drawing, because setting the width or height of a canvas clears it.
      Object.assign(context.canvas, { width: image.width, height: image.height })
      context.drawImage(image, 0, 0)
      const rectangle = (selector: string) => document.querySelector(selector)!.getBoundingClientRect()
      const [cardBox, nameBox] = [rectangle('.news_qua_box'), rectangle('.news_qua_top .name')]
      // Positions are taken relative to the card, since the picture shows only the card, and are
      // doubled to match its two pixels per CSS pixel.
      const [x, y] = [(nameBox.left - cardBox.left) * 2, (nameBox.top - cardBox.top) * 2]
      const { data } = context.getImageData(x, y, nameBox.width * 2, nameBox.height * 2)
      // Pixel data has four numbers for each pixel, so `i % 4 === 0` selects the red values. Light
      // text has high ones, the dark background has 17.
      const brightPixels = data.filter((value, i) => i % 4 === 0 && value > 200).length
      return { cornerColour: [...context.getImageData(0, 0, 1, 1).data], brightRatio: brightPixels / (data.length / 4) }
    },
    String(page.messages.at(-1)!.payload!.shearUrl),
  )
  // The same colour as `rgb(17, 18, 20)`, and fully opaque.
  expect(cornerColour).toEqual([0x11, 0x12, 0x14, 255])
  // If the name were missing from the picture, its area would be plain background and the ratio
  // close to 0.
  expect(brightRatio).toBeGreaterThan(0.02)
})

test('news pages fit on a small phone in every language, even with large fonts and oversized content', async () => {
  // Has a word without break points, a wide table, unwrapped code, and a picture and a box with
  // fixed widths far beyond the screen. The two surplus closing tags at the end check that
  // unbalanced markup doesn't harm the layout either.
  const oversizedContent = `<p>${'wide'.repeat(80)}</p><table width="2000"><tr>${'<td>cell</td>'.repeat(9)}</tr></table>
    <pre>${'code '.repeat(60)}</pre><img src="samples/gold.svg" width="3000"><div style="width: 4000px">x</div></div></div>`
  const device = { viewport: { width: 320, height: 640 } }
  for (const kind of ['article', 'opinion'] as const) {
    // One page serves all languages, so each article also has to replace the one in the language
    // before it, including changes between left-to-right and right-to-left text.
    const page = await openPage(kind, { news: null }, device)
    for (let langId = 0; langId <= 16; langId++) {
      const news = kind === 'article' ? createArticle(langId) : createOpinion(langId)
      const startCall = {
        news: { ...news, summary: oversizedContent, content: news.content + oversizedContent },
        phoneType: ANDROID,
        langId,
        utc: 0,
        fontLevel: 6,
      }
      const values = pages[kind].values({ ...startCall, pointPip: 2, dark: 0, colors })
      await callPage(page, kind === 'article' ? 'setHtmlText' : 'analystHtmlText', ...values)
      // The scroll width is never smaller than the viewport, so exactly 320 means that nothing
      // sticks out.
      const width = await page.evaluate(() => document.documentElement.scrollWidth)
      expect(width, `${kind} in language ${langId}`).toBe(320)
    }
    await page.close()
  }
})

test('the label of an entry price doesn’t reach beyond the labels of the stop loss and the target in any language', async () => {
  const page = await openPage('opinion', { news: null }, { viewport: { width: 320, height: 640 } })
  for (let langId = 0; langId <= 16; langId++) {
    // A lower and a higher price are tried, because the label has to stay within the limits on
    // both sides.
    for (const entryPrice of [1.0841, 1.0885]) {
      const news = createOpinion(langId)
      const startCall = {
        news: { ...news, stockInfo: { ...news.stockInfo, entryPrice } },
        langId,
        utc: 0,
        fontLevel: 2,
      }
      await callPage(
        page,
        'analystHtmlText',
        ...pages.opinion.values({ ...startCall, phoneType: 0, pointPip: 2, dark: 0, colors }),
      )
      // The entry label comes first in the list, and the rest are the two end labels, so the order
      // of the names matters here.
      const [entryLabel, ...endLabels] = await Promise.all(
        ['admission', 'stop', 'target'].map((part) => page.locator(`.speed_${part} .abso`).boundingBox()),
      )
      // The outer edges are calculated from both labels, because the test doesn't assume which of
      // them is on the left. One pixel of tolerance absorbs rounding.
      const leftmost = Math.min(...endLabels.map((label) => label!.x))
      const rightmost = Math.max(...endLabels.map((label) => label!.x + label!.width))
      expect(entryLabel!.x, `${entryPrice} in language ${langId}`).toBeGreaterThan(leftmost - 1)
      expect(entryLabel!.x + entryLabel!.width, `${entryPrice} in language ${langId}`).toBeLessThan(rightmost + 1)
    }
  }
})

test('a wide table scrolls to its last column, and pictures and videos keep their proportions in any layout', async () => {
  const picture = (attributes: string) => `<img src="samples/gold.svg" ${attributes}>`
  const sizedPicture = picture('width="800" height="450"')
  // The sizes in styles and attributes contradict the proportions on purpose. The second picture,
  // for example, asks for the full width and a height of 400 pixels, which would make it taller
  // than wide on this phone. The last paragraph forbids line breaks and demands 900 pixels.
  const content = `<table style="min-width: 600px"><tr>${'<td>2391.36</td>'.repeat(6)}<td id="last">Close</td></tr></table>
    ${picture('width="800" height="450" style="width: 800px; height: 450px"')}${picture('style="height: 400px; width: 100%"')}
    <table><tr><td>${sizedPicture}</td><td>${'beside it '.repeat(30)}</td></tr></table>
    <div style="display: flex">${sizedPicture}<p>beside it</p></div>
    <video src="samples/ticker.webm" width="640" height="720"></video>
    <p style="white-space: nowrap; min-width: 900px; max-width: none">${'read to its end '.repeat(9)}<b id="end">.</b></p>`
  const page = await openPage('article', { news: { newsId: 1, content } }, { viewport: { width: 320, height: 640 } })
  // Four pictures are in the content: two by themselves, one in a table cell and one in a flexbox
  // row. Measuring before all are handled would give sizes that still change.
  await expect.poll(() => page.locator('.img_box.nobg').count()).toBe(4)
  // A text given to `evaluate` runs as a script of the page, so it can also read global variables
  // that aren't properties of `window`.
  await expect.poll(() => page.evaluate('videoFinish')).toBe(true)
  const boxes = await Promise.all(
    (await page.locator('.news_details img, .news_details video').all()).map((element) => element.boundingBox()),
  )
  // With one decimal place, the ratio may differ from 1.78 by less than 0.05. The video has to
  // meet it too, although its attributes say 640 by 720.
  for (const box of boxes) expect(box!.width / box!.height).toBeCloseTo(16 / 9, 1)
  // Correct proportions alone would also be met by a picture that the text beside it has squeezed
  // to almost nothing.
  expect(Math.min(...boxes.map((box) => box!.width))).toBeGreaterThan(80)

  const rightEdgeOf = async (selector: string) => {
    const box = (await page.locator(selector).boundingBox())!
    return box.x + box.width
  }
  // The page keeps a margin of 20 pixels, so readable text ends at 320 − 20 = 300.
  expect(await rightEdgeOf('#end')).toBeLessThanOrEqual(300)
  // Shows that the last column really starts out beyond the screen, so the check after scrolling
  // means something.
  expect(await rightEdgeOf('#last')).toBeGreaterThan(320)
  await page
    .locator('.table_box')
    .first()
    .evaluate((box) => box.scrollBy(1000, 0))
  expect(await rightEdgeOf('#last')).toBeLessThanOrEqual(300)
})

test('embedded players keep their proportions, embedded charts keep their height, and table columns are wide enough for their texts', async () => {
  // Imitates the usual wrapper of an embedded video, in which the frame is positioned absolutely
  // and takes its height from the element around it.
  const player = (style: string, height = '') =>
    `<div style="${style}"><iframe src="http://localhost" height="${height}" style="position: absolute; height: 100%"></iframe></div>`
  // Three ways to ask for the same 400 pixels. The last one relies on a root font size of 16
  // pixels: 25 × 16 = 400.
  const chartSizes = [
    'width="100%" height="400"',
    'height="400" style="width: 0; min-width: 100%"',
    'style="height: 25rem"',
  ]
  // The first player gets its height from padding of 56.25%, which is 9/16 of the width. The
  // second has a fixed height of 700 instead. The frame `counter` is one pixel in its attributes
  // but is stretched by its style, and has to stay hidden.
  const content = `${player('position: relative; height: 0; padding-bottom: 56.25%; overflow: hidden')}${player('height: 700px', '700')}
    <p id="under">under</p><iframe id="counter" src="http://localhost" width="1" height="1" style="position: fixed; width: 100%"></iframe>${chartSizes.map((size) => `<iframe class="chart" src="http://localhost" ${size}>No frames here.</iframe>`).join('')}<table width="300"><tr><td width="20">2026-12-24</td><td id="text">${'a comfortable line '.repeat(6)}</td>
    <td>${'The rate stays where it is. '.repeat(3)}</td></tr></table>`
  const page = await openPage('article', { news: { newsId: 1, content } })
  const boxOf = async (selector: string) => (await page.locator(selector).boundingBox())!
  const [firstPlayer, secondPlayer] = await Promise.all([boxOf('iframe >> nth=0'), boxOf('iframe >> nth=1')])
  for (const { width, height } of [firstPlayer, secondPlayer]) {
    // The phone is 390 pixels wide, less 20 on each side.
    expect(width).toBe(350)
    expect(width / height).toBeCloseTo(16 / 9, 1)
  }
  // A wrapper that kept its old height, such as the 700 pixels of the second one, would leave a
  // large gap below its player.
  expect(secondPlayer.y - firstPlayer.y - firstPlayer.height).toBeLessThan(40)
  expect((await boxOf('#under')).y - secondPlayer.y - secondPlayer.height).toBeLessThan(40)
  expect(await page.locator('#counter').isVisible()).toBe(false)
  for (const chart of await page.locator('.chart').all())
    expect(await chart.boundingBox()).toMatchObject({ width: 350, height: 400 })
  const textCell = await boxOf('#text')
  // The column widths in the markup suit a wide screen. The long text needs enough width to stay
  // below 200 pixels in height, and the date has to fit although its cell asks for only 20 pixels.
  expect(textCell.width).toBeGreaterThan(180)
  expect(textCell.height).toBeLessThan(200)
  expect((await boxOf('td >> nth=0')).width).toBeGreaterThan(90)
})

test('articles that were formatted for paper are fully readable on a phone', async () => {
  const text = 'The bank kept its rates where they were. '.repeat(5)
  const player = '<iframe src="http://localhost" style="width: 900px; height: 900px"><p>No frames here.</p></iframe>'
  // Each of the first five players is in a different kind of container, and the sixth frame is
  // hidden and must not be counted. After them come six elements with the class `line`, each with
  // a different obstacle: nesting in tables, a negative margin, a fixed width, a large font, a box
  // that is too low, and a float.
  const content = `<div style="display: flex">${player}</div><span style="display: inline-block">${player}</span>
    <figure style="display: table">${player}</figure><div style="padding-bottom: 56.25%">${player}</div>
    <table><tr><td>${player}</td></tr></table><iframe src="http://localhost" style="display: none"></iframe>
    <table width="600"><tr><td><p class="line">${text}</p><table><tr><td>Gold</td><td>${text}</td></tr></table></td></tr></table>
    <p class="line" style="margin-left: -20px; line-height: 12pt">${text}</p>
    <p class="line" style="width: 468pt; max-width: 468pt"><span style="font-size: 28pt">${text}</span></p>
    <div style="height: 40px"><p class="line">${text}</p></div><p class="line" style="float: left; width: 300px">${text}</p>
    <div class="line" style="background: #000060">${text}<table id="navy"><tr><td>Gold</td></tr></table></div>`
  const summary = `<a href="vornik://1">link</a><pre>${text}</pre>`
  const page = await openPage('article', { news: { newsId: 1, content, summary }, fontLevel: 6, dark: 1 })
  const players = await page.locator('.player_box').evaluateAll((boxes) =>
    boxes.map((box) => {
      const { width, height, right } = box.firstElementChild!.getBoundingClientRect()
      // 16:9 is 1.78, which is rounded to 1.8.
      return { isWide: width > 320 && right <= 370, aspectRatio: (width / height).toFixed(1) }
    }),
  )
  expect(players).toEqual(Array(5).fill({ isWide: true, aspectRatio: '1.8' }))
  const areReadable = await page.locator('.line').evaluateAll((elements) =>
    elements.map((element, i) => {
      const { left, right, top } = element.getBoundingClientRect()
      // The font of the third line is set on a `span` within it, so that is measured if there is
      // one. A line height of `normal` isn't a number, and would make the comparison false.
      const { fontSize, lineHeight } = getComputedStyle(element.querySelector('span') ?? element)
      // Each text must start below the end of the one before it. Otherwise the text in the box of
      // 40 pixels would run over the next paragraph. The first element has no predecessor and is
      // compared with 0.
      const isBelow = top >= (elements[i - 1]?.getBoundingClientRect().bottom ?? 0)
      return isBelow && left >= 20 && right <= 370 && Number.parseFloat(lineHeight) > 1.2 * Number.parseFloat(fontSize)
    }),
  )
  expect(areReadable).toEqual(Array(6).fill(true))
  const tableBox = page.locator('.table_box:has(#navy)')
  // The scroll box of the table has to take over the background around it: hexadecimal 60 is 96.
  expect(await tableBox.evaluate((box) => getComputedStyle(box).backgroundImage)).toContain('rgb(0, 0, 96)')
  const link = page.locator('.abstract_text a')
  expect(await link.evaluate((element) => getComputedStyle(element).color)).toBe('rgb(22, 119, 255)')
  expect(await page.locator('.abstract_text').evaluate((box) => box.scrollWidth - box.clientWidth)).toBe(0)
})

test.each([
  ['in English', 0],
  ['in Arabic', 8],
])('lists, hanging indents and columns are not cut off at small and large font sizes: %s', async (_, langId) => {
  const text = 'The bank kept its rates. '.repeat(3)
  const lists = `<ul style="padding: 0; margin-left: -18pt"><li style="text-indent: -18pt">${text}</li></ul>
    <ol style="padding-left: 0"><li style="margin: 0">${text}</li></ol><ul><li dir="rtl">${text}</li></ul>`
  // Combines negative indents in several units and containers with columns whose fixed widths add
  // up to more than the screen.
  const content = `${lists}
    <p style="text-indent: -18pt">1.&nbsp;&nbsp;${text}</p><p style="margin: 0 0 8pt 36pt; text-indent: -18pt">2. ${text}</p>
    <p style="text-indent: -2in">${text}</p><div style="text-indent: -2em"><p>${text}</p></div><div style="width: 600px; margin-left: 40px">${text}</div>
    <div style="display: flex"><p style="flex: 0 0 300px">${text}</p><p style="flex: 0 0 300px">${text}</p></div>
    <div style="display: grid; grid-template-columns: 300px 300px"><p>${text}</p><p>${text}</p></div>
    <div style="display: flex" id="row"><b style="flex: 0 0 40px">1</b><p>${text}</p></div>
    <div style="display: flex" id="cards"><p style="flex: 1">Unemployment</p><p style="flex: 1">Manufacturing</p></div>`
  const page = await openPage('article', { news: { newsId: 1, content, summary: content }, langId })
  // Going from the largest size back to the smallest checks that changes made for large text are
  // undone again.
  for (const level of [2, 6, 1]) {
    await callPage(page, 'setSize', level)
    const layout = await page.evaluate(() => {
      // The indent is measured on the side where the item starts, which is the right one for
      // right-to-left items.
      const indents = [...document.querySelectorAll('li')].map((item) => {
        const [listBox, itemBox] = [item.parentElement!.getBoundingClientRect(), item.getBoundingClientRect()]
        return getComputedStyle(item).direction === 'rtl' ? listBox.right - itemBox.right : itemBox.left - listBox.left
      })
      const cutLines = [...document.querySelectorAll('.abstract_text, .news_details')].flatMap((container) => {
        const { left, right } = container.getBoundingClientRect()
        const range = document.createRange()
        range.selectNodeContents(container)
        // A range returns a rectangle for each line of text, so even a single line that sticks out
        // is found. One pixel is allowed for rounding.
        return [...range.getClientRects()].filter((line) => line.left < left - 1 || line.right > right + 1)
      })
      const sideBySide = ['#row', '#cards'].filter((name) => {
        const columns = document.querySelectorAll(`.news_details ${name} > *`)
        const [first, second] = [...columns].map((column) => column.getBoundingClientRect())
        // Two columns are side by side if the second starts above the bottom of the first. Stacked
        // ones start at or below it.
        return second!.top < first!.bottom
      })
      return { minIndent: Math.min(...indents), cutLineCount: cutLines.length, sideBySide }
    })
    // At level 6 the two long words no longer fit next to each other, so the cards are stacked.
    // The narrow number stays beside its text.
    const sideBySide = level === 6 ? ['#row'] : ['#row', '#cards']
    expect(layout, `level ${level}`).toEqual({ minIndent: 40, cutLineCount: 0, sideBySide })
  }
})

test('drawings and pictures are visible in light and dark mode, and floating pictures are centred', async () => {
  const chart = (colour: string, content = '') =>
    `<svg width="200" height="90"><path d="M0 90L200 0" fill="none" stroke="${colour}"/><line x2="9" stroke="#888"/>${content}</svg>`
  // The path within `defs` isn't drawn itself. The second path has no fill of its own, so it would
  // be black in dark mode if the page didn't give it the text colour.
  const icon = '<svg width="16" height="16"><defs><path d="M0 0h9v9z"/></defs><path d="M0 0h9v9z"/></svg>'
  const mark = '<svg width="16" height="16"><circle r="8" fill="#00a480"/><path d="M0 0h9v9z" fill="#fff"/></svg>'
  const label = (colour: string) => `<text y="20" fill="${colour}">2391.36</text>`
  const picture = (style: string) => `<img src="samples/gold.svg" width="160" height="90" style="${style}">`
  const content = `<p>Gold ${icon} rises ${mark}</p>${chart('currentColor')}${chart('#f80', label('#000'))}${chart('#fff', label('#fff'))}
    <div style="background: #000060">${chart('white')}</div>
    <p>${picture('float: left; margin: 0 20px 10px 0')}text</p><p>${picture('margin-left: 60px')}text</p>
    <figure style="float: right; width: 200px; margin-left: 40px">${picture('')}</figure>`
  const [transparent, white, nearBlack] = ['rgba(0, 0, 0, 0)', 'rgb(255, 255, 255)', 'rgb(17, 18, 20)']
  for (const [dark, textColour] of [
    [0, 'rgb(31, 37, 51)'],
    [1, white],
  ] as const) {
    const page = await openPage('article', { news: { newsId: 1, content }, dark })
    const drawings = page.locator('.news_details svg')
    const backgrounds = await drawings.evaluateAll((elements) =>
      elements.map((element) => getComputedStyle(element).backgroundColor),
    )
    // In order: the icon, the mark, and the line in `currentColor` need no background. Black
    // labels get white behind them and white labels get near-black, in both modes. The last
    // drawing already has a dark box around it and is left alone.
    expect(backgrounds).toEqual([transparent, transparent, transparent, white, nearBlack, transparent])
    // The selector only takes direct children of a drawing, which skips the path in `defs`.
    expect(await page.locator('svg > path >> nth=0').evaluate((path) => getComputedStyle(path).fill)).toBe(textColour)
    await expect.poll(() => page.locator('.img_box.paper').count()).toBe(3)
    const boxes = await Promise.all((await page.locator('.news_details img').all()).map((image) => image.boundingBox()))
    // Half of the 390 pixels of the phone, whatever floats and margins the pictures had.
    expect(boxes.map((box) => box!.x + box!.width / 2)).toEqual([195, 195, 195])
    await page.close()
  }
})

/**
 * The texts must differ, and none may be contained in another, because the test finds cells by
 * searching for their text. The long last heading makes the table wider than the phone.
 */
const priceRows = [
  ['Symbol', 'Bid', 'Ask', 'Change since yesterday'],
  ['Gold', '2391.36', '2391.66', '-0.52%'],
  ['Euro', '1.08421', '1.08423', '+0.10%'],
]
const divs = (cells: readonly string[], style = '') =>
  cells.map((cell) => `<div style="${style}">${cell}</div>`).join('')

// The hidden element in the first grid must not count as a cell, or each price would move one
// column on. The empty paragraphs between the flexbox rows must not break up the table.
test.each([
  [
    'one grid',
    `<div style="display: grid; grid-template-columns: 90px repeat(3, minmax(90px, 1fr))"><i style="display: none">x</i>${divs(priceRows.flat())}</div>`,
  ],
  [
    'a grid with an element for each row',
    `<div style="display: grid; grid-template-columns: repeat(4, 110px)">${priceRows.map((row) => `<div style="display: contents">${divs(row)}</div>`).join('')}</div>`,
  ],
  [
    'a separate grid for each row',
    priceRows
      .map((row) => `<div style="display: grid; grid-template-columns: repeat(4, 110px)">${divs(row)}</div>`)
      .join('\n'),
  ],
  [
    'flexbox rows',
    priceRows.map((row) => `<div style="display: flex">${divs(row, 'flex: 0 0 110px')}</div>`).join('<p></p>'),
  ],
  [
    'elements with the styles of a table',
    `<div style="display: table; width: 700px">${priceRows.map((row) => `<div style="display: table-row">${divs(row, 'display: table-cell')}</div>`).join('')}</div>`,
  ],
  ['preformatted text', `<pre>${priceRows.map((row) => row.map((cell) => cell.padEnd(12)).join('')).join('\n')}</pre>`],
])('a price table made of %s keeps each price in its row and column in small and large fonts', async (_, content) => {
  const page = await openPage('article', { news: { newsId: 1, content } }, { viewport: { width: 320, height: 640 } })
  for (const level of [2, 6, 1]) {
    await callPage(page, 'setSize', level)
    const cellBoxes = await page.evaluate((rows) => {
      const article = document.querySelector('.news_details')!
      // Measures texts instead of elements, because preformatted text has many cells in one text
      // node.
      const textNodes = document.createTreeWalker(article, NodeFilter.SHOW_TEXT)
      const textBoxes: Record<string, DOMRect> = {}
      while (textNodes.nextNode()) {
        for (const cellText of rows.flat()) {
          const start = textNodes.currentNode.textContent!.indexOf(cellText)
          if (start < 0) continue
          const range = document.createRange()
          range.setStart(textNodes.currentNode, start)
          range.setEnd(textNodes.currentNode, start + cellText.length)
          textBoxes[cellText] = range.getBoundingClientRect()
        }
      }
      // Boxes are turned into plain objects so that they can be returned to the test. A cell whose
      // text is nowhere in the article makes this step throw.
      return rows.map((row) => row.map((cellText) => textBoxes[cellText]!.toJSON() as DOMRect))
    }, priceRows)
    const [headerRow, ...rows] = cellBoxes
    for (const row of rows) {
      for (const [i, cell] of row.entries()) {
        // Each cell has to start where its heading starts and end at the same height as the first
        // cell of its row, to within half a pixel.
        expect([cell.left, cell.bottom]).toEqual([
          expect.closeTo(headerRow![i]!.left, 0),
          expect.closeTo(row[0]!.bottom, 0),
        ])
        // Neighbouring prices need a visible gap, or two numbers would read as one.
        if (i > 0) expect(cell.left).toBeGreaterThan(row[i - 1]!.right + 4)
      }
    }
  }
  // The elements around the cell contain its text as well. The last match in document order is the
  // innermost one.
  const lastCell = page.locator('.news_details *', { hasText: priceRows[0]!.at(-1)! }).last()
  const isVisible = await lastCell.evaluate((cell) => {
    const box = cell.closest('.table_box, pre')!
    box.scrollBy(2000, 0)
    const range = document.createRange()
    range.selectNodeContents(cell)
    // Scroll positions are whole pixels, so the text may end up to one pixel too far to the right.
    return range.getBoundingClientRect().right < box.getBoundingClientRect().right + 1
  })
  expect(isVisible).toBe(true)
})

test('the user can send the forms in the frames of an article, but no form can replace the article', async () => {
  // Starts without an article, so that the answers for the frame's address are set up before the
  // frame asks for it.
  const page = await openPage('article', { news: null })
  const targets = ['_top', '_parent', '_self']
  const forms = targets.map((target) => `<form action="answer" target="${target}"><button>${target}</button></form>`)
  await page.route('https://poll.invalid/**', (route) => {
    // The forms send to the relative address `answer`, so one route can serve both the forms and
    // the reply without a network.
    const isAnswer = route.request().url().includes('answer')
    return route.fulfill({ contentType: 'text/html', body: isAnswer ? 'Thank you' : forms.join('') })
  })
  const news = { newsId: 1, title: 'Poll', content: '<iframe src="https://poll.invalid/"></iframe>' }
  await callPage(page, 'setHtmlText', 0, news, ANDROID, 0, 0, 1, '', 2, 0, colors)
  const frame = page.frameLocator('iframe')
  // `_self` has to be the last target, because its answer replaces the buttons in the frame.
  for (const target of targets) await frame.getByText(target).tap()
  await frame.getByText('Thank you').waitFor()
  expect(await page.innerText('.news_title')).toBe('Poll')
})

test('a publication time is shown in the host’s time zone, even if daylight saving time has begun since the publication', async () => {
  const page = await openPage('article', { news: null }, { timezoneId: 'America/New_York' })
  // Months count from zero, so this is the first of July. New York is then 4 hours behind UTC, but
  // 5 hours on the publication date in January. A page that applied today's offset to the old date
  // would be an hour off.
  await page.clock.setFixedTime(Date.UTC(2026, 6, 1))
  const news = { newsId: 1, pubTime: Date.UTC(2026, 0, 15, 12) }
  await callPage(page, 'setHtmlText', 0, news, ANDROID, 0, 0, 1, '', 2, 0, colors)
  expect(await page.innerText('.time_source')).toBe('Jan 15 12:00')
})

test('the stand-in host shows both news pages, updates their prices and handles their messages', async () => {
  const page = await browser.newPage(phoneOptions)
  await page.goto(`${standin.address}/news/?dark=1`)
  // A frame locator looks for the frame again at each use, so it still works after another page
  // has been selected.
  const newsFrame = page.frameLocator('iframe')
  const price = () => newsFrame.locator('.close').first().innerText()
  expect(await newsFrame.locator('.shear_btapp').getAttribute('data-pic')).toMatch(/^http:.*\.png$/)
  const background = () => newsFrame.locator('body').evaluate((body) => getComputedStyle(body).backgroundColor)
  await expect.poll(background).toBe('rgb(17, 18, 20)')
  await page.evaluate('updateData(\'{"dark":0}\')')
  await expect.poll(background).toBe('rgb(255, 255, 255)')
  const firstPrice = await price()
  await expect.poll(price).not.toBe(firstPrice)
  await page.selectOption('#page', 'analystNewsDetail.html')
  // Waits for the chart, so that the shared picture is requested from a page that is ready.
  await newsFrame.locator('#news_quo canvas').waitFor()
  await newsFrame.locator('.shear_btapp').tap()
  await page.locator('dialog img').waitFor()
  expect(await page.innerText('summary')).toMatch(/^shearAnalyst/)
})
