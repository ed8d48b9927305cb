/*
 * Renders articles through `setHtmlText` into the markup of the news page and checks the blocks
 * around the text, the cleaned article itself and the messages to the host. The page is opened
 * anew before each test. Many tests then call `render` more than once on the same page, so that
 * anything left over from the previous article would be noticed. Price updates go through
 * `initMessageData` and font levels through `setSize`, both after an article has been rendered.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import pageFile from '../newsdetail.html?raw'
import articleStyle from '../style/article.css?inline'
import baseStyle from '../style/base.css?inline'
import { setHtmlText } from './articlePage'
import { setSize } from './height'
import { initMessageData } from './quotes'
import type { NewsDetail, StockModel } from './record'
import { $, colors, messages, openPage, textOf } from './testing/openPage'

/**
 * Fixes the arguments that these tests don't vary. A record gets the id 7 unless it brings its
 * own, and this 7 reappears in the share link and in the messages.
 */
const render = (news: Partial<NewsDetail>, langId = 0, showRisk = 1, seg1 = '', minHeight?: number) =>
  setHtmlText(375, { newsId: 7, ...news }, 2, langId, 0, showRisk, '', 2, 0, colors, seg1, '', minHeight)

beforeEach(() => openPage(pageFile))

const author = (id: number, authorName: string) => ({ id, authorType: 1, headImage: { url: 'a.png' }, authorName })
/**
 * The name contains markup characters to show that it is inserted as text. The price 3.456 becomes
 * 3.46 with a precision of 2.
 */
const stock: StockModel = {
  stockId: 'FXabc',
  symbol: 'ABC',
  stockName: 'A <b> & "C"',
  mainType: '104',
  precision: 2,
  close: 3.456,
  change: -0.1,
  changeRate: 0,
}

test('the time of publication is shown with the authors, or after the source if there is no author', () => {
  const people = [author(1, 'Ann'), author(2, 'Ben')]
  render({ authorList: people, memberStatus: 1 })
  expect(textOf('.other_infor > .resourcetime')).toBe('--')
  expect(textOf('.other_infor > .author_tow')).toBe('AnnBen')
  expect($('.time_source > .news_viplogo').getAttribute('src')).toBe('image/member_en.svg')
  // With one author left, the time moves into the author's line. It reads "--" because the record
  // has no time.
  render({ authorList: people.slice(1) }, 1)
  expect([...$('.resourcetime').children].map((child) => child.textContent)).toEqual(['Ben', '--'])
  render({ showNewsType: 6, source: 'The Wire' })
  expect(textOf('.time_source')).toBe('The Wire--')
})

test.each([
  [0, 'To stay updated on all economic events of today, please check out our Economic calendar'],
  [5, ''],
  [6, ''],
  [15, ''],
])('the calendar tip in language %i is "%s"', (langId, tip) => {
  render({ hasCalendar: 1 }, langId)
  expect(textOf('.calendar_app')).toBe(tip)
})

test('the box of a symbol shows its price and the change in percent, also before and after trading hours', () => {
  // Rates are fractions, not percentages: 0.0123 is shown as +1.23%.
  const preMarket = { marketStatusMore: 1, preMarketPrice: 3.5, preMarketChangeRate: 0.0123 }
  const afterMarket = { marketStatusMore: 2, afterMarketPrice: 3, afterMarketChangeRate: -0.005 }
  // A symbol without an id gets no box, so the five records below yield four boxes.
  const withoutId = { ...stock, stockId: null as never }
  // Without a precision the price stays unrounded, and without a rate "--" is shown.
  const incompleteStock = { stockId: 'FXxyz', symbol: 'XYZ', mainType: '104', close: 3.456 }
  render({
    stockModelList: [stock, { ...stock, ...preMarket }, withoutId, { ...stock, ...afterMarket }, incompleteStock],
  })
  const boxes = [...document.querySelectorAll('.stock_box')]
  expect(boxes.map((box) => box.querySelector('.symbol_infor')!.textContent)).toEqual([
    '3.460.00%',
    '3.460.00%3.50+1.23%Pre',
    '3.460.00%3.00-0.50%After',
    '3.456--',
  ])
  // The colour follows `change`, which is -0.1, although the rate is 0.00%.
  expect(boxes[0]!.querySelector('.rate')!.classList).toContain('fallcolor')
  expect(boxes[0]!.querySelector('.symbol_name')!.textContent).toBe('ABC(A <b> & "C")')
  expect(boxes[3]!.querySelector('.symbol_name')!.textContent).toBe('XYZ')
  // The class contains the id in lower case, whereas the price update below uses the original
  // spelling.
  expect(boxes[0]!.classList).toContain('stock_boxfxabc')
  for (const [tickType, label] of [
    [5, 'Pre'],
    [6, 'After'],
  ]) {
    // The fields are separated by commas. Counted from 0, field 5 is the price (3.7), field 11 the
    // rate (0.05, shown as +5.00%) and field 16 the type, here 5 or 6, which decides between "Pre"
    // and "After".
    initMessageData(`FXabc,,,,,3.7,,,,,0.2,0.05,,,,,${tickType}`)
    // The update replaces the extended-hours part and leaves the regular price and rate as they
    // were.
    expect(boxes[1]!.querySelector('.symbol_infor')!.textContent).toBe(`3.460.00%3.70+5.00%${label}`)
  }
})

test('a broken part of an article is left out, and the rest is shown', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const topic = { id: 3, authorName: 'Metals' }
  // The type `unknown` allows values that the model forbids, as a host could send them in JSON.
  const broken: Record<string, unknown> = {
    title: 2026,
    authorList: [null, author(1, 'Ann')],
    topicColumnList: [null, topic],
    stockModelList: [null, { ...stock, stockId: 42 }, { ...stock, precision: 500 }],
    content: '<p>body</p>',
  }
  render(broken)
  expect(textOf('.news_title')).toBe('2026')
  // The null entry is dropped before the authors are counted, so Ann gets the layout for a single
  // author.
  expect(textOf('.author_one')).toBe('Ann')
  expect(textOf('.opinion_boxs')).toBe('MetalsView')
  // The numeric id 42 is accepted and becomes a text. The null entry and the symbol with a
  // precision of 500 get no box.
  expect([...document.querySelectorAll<HTMLElement>('.stock_box')].map(({ dataset }) => dataset.id)).toEqual(['42'])
  // The box with the numeric id must also be found by a price update, where the id is text.
  initMessageData('42,,,,,3.5,,,,,0.1,0.01,,,,,1')
  expect(textOf('.stock_box42 .close')).toBe('3.50')

  // A block that can't be built at all is empty, and doesn't keep the content of the previous article.
  render({ ...broken, topicColumnList: {} as never, stockModelList: 'none' as never })
  expect(textOf('.opinions')).toBe('')
  expect(textOf('.stock_box_app')).toBe('')
  expect(textOf('.news_details')).toBe('body')
  // Both renderings report `pageOver`, so a broken block doesn't keep the host waiting for the
  // message.
  expect(messages.map(({ type }) => type)).toEqual(['pageOver', 'pageOver'])
})

// The space is made with padding above and below, so each side gets half the height. 800 by 400
// has a ratio of 50%, which gives 25% per side, and a height of 120 gives 60px. A width in percent
// reserves nothing. In the last image the inner quotes end the description early, and the tag must
// still be recognised as a whole.
test('space is reserved for an image until it has loaded, also if its description contains ">" or "<"', () => {
  const image = (attributes: string) => `<p>text<img ${attributes} src="x.png"></p>`
  render({
    content:
      image('width="800" height="400"') +
      image('width="300" height="120" alt="a > b"') +
      image('width="50%" height="9" class="img_logo"') +
      image('width="300" height="120" alt="the "buy < 5" signal"') +
      '<p>end</p>',
  })
  const boxes = [...document.querySelectorAll<HTMLElement>('.news_details .img_box')]
  expect(boxes.map((box) => box.style.padding)).toEqual(['25% 0px', '60px 0px', '', '60px 0px'])
  expect(boxes[2]!.className).toBe('img_box img_logo_box img_flow')
  expect(boxes[1]!.querySelector('img')!.alt).toBe('a > b')
  // The paragraph after the images must still be a direct child, which fails if a misread tag
  // swallows the markup behind it.
  expect(textOf('.news_details > div > p:last-child')).toBe('end')
  $('.news_details [data-index="1"]').click()
})

test('URLs of media and links in an article that begin with "//" are completed with https', () => {
  const url = '//media.invalid/1'
  const content = `<img src="${url}"><iframe src="${url}"></iframe><video src="${url}" poster="${url}"></video>
    <video><source src="${url}"></video><a href="${url}">link</a>`
  // A `srcset` holds several URLs in one attribute, so completing just the beginning of the value
  // would miss the second one.
  const imageForScreens = `<img srcset="${url} 1x, ${url} 2x">`
  render({ content: content + imageForScreens, summary: content + imageForScreens })
  for (const place of ['.news_details', '.abstract_text']) {
    // The matches come in document order: six attributes with a single URL (two of them on the
    // first video), then the `srcset`.
    expect($(place).innerHTML.match(/"[^"]*media[^"]*"/g)).toEqual([
      ...Array(6).fill(`"https:${url}"`),
      `"https:${url} 1x, https:${url} 2x"`,
    ])
  }
})

// A search that runs from each opening to the end of the text takes quadratic time if nothing is
// ever closed. With 40,000 tags that would be far beyond the limit of two seconds.
test.each([
  ['image tags', '<img '.repeat(40_000)],
  ['URLs', `<svg><path x="1rem ${'url('.repeat(50_000)}"/></svg>`],
])('thousands of unclosed %s in an article don’t block the page', (_, content) => {
  const start = performance.now()
  render({ content })
  expect(performance.now() - start).toBeLessThan(2000)
})

test('an article can neither run scripts nor change the page around it, and keeps all harmless elements', () => {
  const attack = vi.fn()
  // Inline handlers look up names on `window`, so the function has to be there for a handler that
  // survived to reach it.
  Object.assign(window, { attack })
  // The text is used as summary and as content, since both accept HTML. Among other things it
  // contains a handler hidden in a `title`, a tab entity inside "javascript:", end tags that would
  // close the page's own containers, and a box with the class of the page's risk notice.
  const hostile = `
    <img src="x:" onerror="attack()"><svg onload="attack()"></svg><script>attack()</script>
    <a title="<img><b onclick='attack()' " id="a" href=" java&#9;script:attack()">link</a>
    <iframe srcdoc="<script>parent.attack()</script>"></iframe><iframe src="data:text/html,x"></iframe>
    <iframe src="page.html"></iframe><iframe src="https://evil.invalid" sandbox="allow-top-navigation"></iframe>
    <object data="x"></object><embed src="x"><base href="https://evil.invalid"><meta http-equiv="refresh" content="0">
    <style>.main { display: none }</style></div></div></div>
    <div class="risk_box" style="position: fixed; top: 0">mine</div>
    <form action="https://evil.invalid"><p style="position: absolute !important; font: 9px Papyrus; color: red">Sign in</p>
    <input type="password" name="password"><select><option>1</option></select><textarea>2</textarea>
    <button formaction="https://evil.invalid">Go</button></form>
    <dialog open>over</dialog><div popover="manual" contenteditable>over</div>`
  // The frame above asks for `allow-top-navigation`. Its value must be replaced by this list, in
  // which that permission is absent.
  const sandbox = 'allow-scripts allow-same-origin allow-forms allow-popups allow-presentation'
  const harmless = `<div class="btn_collect" data-id="4" style="color: red"><i class="icon-h5-collection-def"></i></div>
    <button class="btn_collect" data-id="5">keep</button>
    <iframe src="https://video.invalid/1" allowfullscreen="" frameborder="0" sandbox="${sandbox}"></iframe>
    <a href="vornik://symbol/1" target="_blank">app</a>
    <table><tbody><tr><td colspan="2">1</td></tr></tbody></table>`
  // In the title, entities are decoded but tags stay visible as text, unlike in the summary and
  // the content.
  render({ title: '<b>T</b> &amp; "x"', summary: hostile, content: hostile + harmless })

  const body = $('.news_details')
  for (const place of [body, $('.abstract_text')]) {
    expect(place.querySelector('script, object, embed, base, meta, style, [srcdoc], [src^="data:text"]')).toBeNull()
    expect(
      place.querySelector('form, input, select, textarea, [formaction], dialog, [popover], [contenteditable]'),
    ).toBeNull()
    for (const frame of place.querySelectorAll('iframe')) {
      expect(frame.src).toMatch(/^https:/)
      expect(frame.sandbox.value).toBe(sandbox)
    }
    const styled = [...place.querySelectorAll<HTMLElement>('[style]')]
    // Position and font family are joined into one text, which is empty if no element has kept
    // either of them.
    expect(styled.map(({ style }) => style.position + style.fontFamily).join('')).toBe('')
    // Removing those properties must not take the whole `style` along: the colour of the same
    // paragraph stays. The form's text stays too, though the form is gone.
    expect(styled.find(({ style }) => style.color === 'red')?.textContent).toBe('Sign in')
    const attributes = [...place.querySelectorAll('*')].flatMap((element) => [...element.attributes])
    expect(attributes.filter(({ name, value }) => name.startsWith('on') || /^\s*java/.test(value))).toEqual([])
  }
  // Each line of `harmless` is compared literally, so even the order of its attributes matters.
  for (const part of harmless.split(/\n\s*/)) expect(body.innerHTML).toContain(part)
  expect(textOf('.news_title')).toBe('<b>T</b> & "x"')
  // The child selector finds the page's own notice and not the box of the same class inside the
  // article.
  expect(textOf('.nospcnews > .risk_box')).toContain('Vornik Ltd.')
  expect(attack).not.toHaveBeenCalled()
})

test('colours from a word processor are replaced by those of the theme, and other colours become readable in both themes', () => {
  // The section is only a wrapper and isn't part of the result. The pairs of text colour and
  // background come in document order.
  const coloursOf = (content: string) => {
    render({ content: `<section>${content}</section>` })
    return [...document.querySelectorAll<HTMLElement>('.news_details section *')].map(({ style }) => [
      style.color,
      style.backgroundColor,
    ])
  }
  // `red` is expected as the word itself, not as `rgb(...)`. Its contrast is about 4.0 on white
  // and 4.7 on the dark background, both above 3.8, so the declaration is left untouched.
  const [plain, theme, marked, red] = [
    ['', ''],
    ['var(--FontColor_1)', ''],
    ['rgb(0, 0, 0)', 'rgb(255, 255, 0)'],
    ['red', ''],
  ]
  const [white, navy] = ['rgb(255, 255, 255)', 'rgb(0, 0, 96)']
  // A colour whose channels differ by less than 26 counts as grey: `rgb(51, 51, 55)` differs by 4
  // and is dropped like black. Yellow has a hue and stays as a background, and the text on it
  // becomes black if the article sets none. White counts as a background only inside another
  // coloured one.
  for (const [content, expected] of [
    ['<p style="color: #000; background: #fff">a</p><p style="color: rgb(51, 51, 55)">b</p>', [plain, plain]],
    ['<p style="color: windowtext; background: linear-gradient(white, #eee)">a</p>', [plain]],
    ['<font color="black">a</font><font color="000000">b</font><i style="color: white">c</i>', [plain, plain, plain]],
    ['<p style="color: red">a <b style="color: black">b</b></p>', [red, theme]],
    ['<b style="color: #000; background: yellow">a</b><b style="background: #ff0">b</b>', [marked, marked]],
    // White text on navy, a white cell with black text inside it, and black text that would be unreadable on navy.
    ['<div style="background: #000060; color: white"><p>a</p></div>', [[white, navy], plain]],
    [
      '<div style="background: #000060"><b style="background: #fff">a</b></div>',
      [
        [white, navy],
        ['rgb(0, 0, 0)', white],
      ],
    ],
    [
      '<div style="background: #000060"><b style="color: #000">a</b></div>',
      [
        [white, navy],
        [white, ''],
      ],
    ],
  ] as const) {
    expect(coloursOf(content), content).toEqual(expected)
  }
  // Neither colour is readable in both themes. The dark blue is mixed with white and the yellow
  // with black, in steps of 5%. Yellow becomes readable on white halfway, at about 128, hence the
  // limit of 160 below.
  const [[lighter], [darker]] = coloursOf('<b style="color: #002060">a</b><b style="color: yellow">b</b>') as [
    string[],
    string[],
  ]
  const channels = (colour: string) => colour.match(/\d+/g)!.map(Number)
  expect(Math.min(...channels(lighter!))).toBeGreaterThan(60)
  expect(Math.max(...channels(darker!))).toBeLessThan(160)
})

test('a font size in an article keeps its ratio to the page’s text at every font level, and stays readable', () => {
  const style = document.head.appendChild(document.createElement('style'))
  // Computed sizes depend on the style sheets, so this test adds them to the document itself.
  style.textContent = baseStyle + articleStyle
  // The second value is the expected size where the page's text has 16px. 12pt are 16px. Sizes
  // that are too small or too large are limited: 7px becomes 13, and 90pt, which would be 120px,
  // becomes 32. A size of 0 stays 0.
  const cases: [attributes: string, size: number][] = [
    ['style="font-size: 12pt"', 16],
    ['style="font: bold 20px/1 Arial"', 20],
    ['style="font: 1.25rem/1.5 Arial"', 20],
    ['style="font-size: calc(1rem + 2px)"', 18],
    ['style="font-size: x-large"', 24],
    ['style="font-size: 5vw"', 16],
    ['style="font-size: 7px"', 13],
    ['style="font-size: 40%"', 12.8],
    ['style="font-size: 90pt"', 32],
    ['style="font-size: 0"', 0],
    ['size="5"', 24],
    ['size="+1"', 18],
    ['size="-4"', 13],
  ]
  render({
    summary: '<i style="font-size: 14px">a</i>',
    content: cases.map(([attributes]) => `<font ${attributes}>a</font>`).join(''),
  })
  const sizeOf = (element: Element) => Number.parseFloat(getComputedStyle(element).fontSize)
  for (const level of [1, 2, 6]) {
    setSize(level)
    const textSize = sizeOf($('.news_details'))
    // Dividing by the size of the surrounding text and multiplying by 16 removes the effect of the
    // level, so the same expected values hold for the three levels.
    const sizes = [...document.querySelectorAll('.news_details font')].map((font) => (sizeOf(font) / textSize) * 16)
    for (const [i, [attributes, size]] of cases.entries())
      expect(sizes[i], `${attributes} at level ${level}`).toBeCloseTo(size, 1)
    // In the summary, the element's own size of 14px has no effect.
    expect(sizeOf($('.abstract_text i'))).toBeCloseTo(sizeOf($('.abstract_text')))
  }
  style.remove()
})

test('lengths in rem are converted to pixels, but not inside texts, names and URLs', () => {
  // One rem becomes 16px, so 1.5rem gives 24px and 1e1rem, which is 10rem, gives 160px. In the
  // `calc` case the browser itself reduces 32px * 3 to 96px. Names such as `--gap-1rem`, quoted
  // words and URLs must stay as they are.
  const cases: [markup: string, property: string, value: string][] = [
    ['<p style="padding: 1.5rem .5REM; position: fixed">', 'padding', '24px 8px'],
    ['<p style="/* it\'s */ width: calc(100% - 2rem * 3)">', 'width', 'calc(100% - 96px)'],
    ['<p style="--gap-1rem: 1e1rem; column-gap: var(--gap-1rem)">', '--gap-1rem', '160px'],
    ['<p style="background-image: url(1.5rem.png)">', 'background-image', 'url("1.5rem.png")'],
    ['<p style="--words: \'1.5rem\' url(1rem.png) 1rem">', '--words', "'1.5rem' url(1rem.png) 16px"],
    ['<svg style="stroke-width: .25rem">', 'stroke-width', '4px'],
  ]
  // Both end tags follow each case, whichever one it needs. A surplus tag does no harm, as just
  // the elements with a `style` are collected.
  render({ content: cases.map(([markup]) => `${markup}</p></svg>`).join('') })
  const styles = [...document.querySelectorAll<HTMLElement>('.news_details [style]')].map(({ style }) => style)
  expect(styles.map((style, i) => style.getPropertyValue(cases[i]![1]).trim())).toEqual(
    cases.map(([, , value]) => value),
  )
  expect(styles.map(({ position }) => position).join('')).toBe('')

  const words = 'aria-label="1.5rem"><title>1.5rem</title></text>'
  // Builds both the input and the expected output, so the two differ in nothing but the converted
  // lengths. The minus sign before `half`, the list in `stroke-dasharray` and the reference
  // `#1rem` are the difficult places.
  const drawing = (rem: string, half: string) =>
    `<text x="${rem}" dy="-${half}" stroke-dasharray="${rem}, 2 3%" clip-path="inset(${half})" filter="url(#1rem)" ${words}`
  render({ content: `<svg>${drawing('1rem', '.5rem')}</svg><math><mspace width="1rem"></mspace></math>` })
  expect($('.news_details svg').innerHTML).toBe(drawing('16px', '8px'))
  expect($('.news_details mspace').getAttribute('width')).toBe('16px')
})

test('a summary that isn’t a text is not shown', () => {
  // The cast is needed because the model allows only texts here. The empty text counts as no
  // summary as well.
  for (const summary of [{}, 7, ''] as unknown as string[]) {
    render({ summary })
    expect($('.abstract').hidden).toBe(true)
  }
})

test('the share link contains the language, the id of the article, and a path segment that the host passes', () => {
  // Language 2 appears as "tw" in the path, and the last argument becomes the final segment. The
  // quotes and the "&" must arrive in the data attributes unchanged, neither cut off nor escaped
  // twice.
  render({ title: 'a "b"', imageInfoModel: { url: 'p.png?a=1&b' } }, 2, 1, 'a')
  const { href, title, pic } = $('.shear_btapp').dataset
  expect(href).toBe('/tw/resource/news-detail/7/a')
  expect(title).toBe('a "b"')
  expect(pic).toBe('p.png?a=1&b')
})

test('the page tells the host whether it reaches the minimum height. If it doesn’t, its buttons stay at the bottom of the screen', () => {
  render({ content: 'short' })
  // No article reaches a minimum height of a million, so this rendering must report `isOver:
  // false`. The first one has no minimum and reports true.
  render({ content: 'short' }, 0, 1, '', 1e6)
  expect(messages.map(({ payload }) => payload)).toEqual([
    { isOver: true, newsId: 7 },
    { isOver: false, newsId: 7 },
  ])
  const classes = ['main', 'rise-container', 'en_main_box', 'main_boxs2', 'nosep', 'fixed_bt']
  // Sets ignore the order of the classes, but a missing or an additional class still fails the
  // test.
  expect(new Set($('.main').classList)).toEqual(new Set(classes))
})

test('if the host passes a record that isn’t an article, the page shows nothing, not even the previous article', () => {
  render({ title: 'first' })
  // Empties the shared array in place, so that the check below sees only what the second rendering
  // sends.
  messages.length = 0
  render({ title: 'second', type: 0 })
  expect($('.nospcnews').hidden).toBe(true)
  expect($('.shear_btapp')).toBeNull()
  expect(messages).toEqual([])
  // A type of null still counts as an article, unlike 0. This rendering also shows that the hidden
  // page becomes visible again.
  render({ title: 'third', type: null })
  expect($('.nospcnews').hidden).toBe(false)
})
