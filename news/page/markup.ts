/**
 * Cleans the HTML of an article: removes scripts and everything that could change the page around it, and adapts the
 * styles to phones.
 */
import DOMPurify, { type Config } from 'dompurify'
import { adaptColours } from './articleColours'
import { convertBoxTables } from './boxTables'
import { div } from './dom'
import { normalizeFontSize } from './fontSizes'
import { completeUrls, parsePixels } from './media'
import { convertRem } from './rem'

const articleRules: Config = {
  // Style sheets of an article would change the whole page, so only its style attributes stay. Forms and dialogs are
  // removed, but their content stays.
  FORBID_TAGS: ['style', 'form', 'dialog'],
  // A popover would cover the page, and a tap on editable text would open the keyboard.
  FORBID_ATTR: ['popover', 'contenteditable'],
  ADD_TAGS: ['iframe'],
  ADD_ATTR: (name) => !/^on/.test(name) && name !== 'srcdoc',
  // Names the forbidden schemes instead of the allowed ones, because links into the host app have schemes of their own.
  ALLOWED_URI_REGEXP: /^(?!(?:java|vb)script:|data:)/i,
}

// Removes the text for browsers that can't show frames. If it contained tags, DOMPurify would remove the whole frame.
DOMPurify.addHook('beforeSanitizeElements', (node) => {
  if (node instanceof HTMLIFrameElement) node.textContent = ''
})

/**
 * CSS selector of the form controls that are removed from an article. Buttons that add an article to
 * the user's collection stay.
 */
const formControls = 'input, textarea, select, datalist, button:not(.btn_collect)'

const tableParts = 'table, colgroup, col, tr, th, td'
const sides = ['left', 'right', 'inline-start', 'inline-end']

/** Removes styles of an element that don't work on a phone, or that the page sets itself. */
function adaptStyles(element: HTMLElement | SVGElement): void {
  const { style } = element
  const removeStyles = (...properties: string[]) => {
    for (const property of properties) style.removeProperty(property)
  }
  // A positioned element could cover the page's buttons. The page's language decides on the fonts.
  removeStyles('position', 'font-family', 'overflow-wrap')
  // A phone has no space for text beside a floating picture.
  const wasFloating = /left|right/.test(style.getPropertyValue('float'))
  removeStyles('float')
  // A text grows with the user's font level, so it may not have a fixed height.
  if ((style.height || style.maxHeight) && element.textContent?.trim()) removeStyles('height', 'max-height')
  // Lines of a fixed height would overlap at larger font levels. Elements with their own font size get a new line
  // height below.
  removeStyles('line-height')
  // The texts in an SVG drawing keep their font size, because it fits the size of the drawing.
  if (element instanceof HTMLElement) {
    normalizeFontSize(element)
    // `transform` may have centred a box together with its CSS `position`. The position has been removed, so
    // `transform` alone would move the box partly out of the page. `-webkit-line-clamp` cuts off a text after some
    // lines, and the user couldn't open the rest.
    removeStyles('transform', '-webkit-line-clamp')
  }
  if (style.fontSize) style.lineHeight = '1.5'
  // Word processors use negative margins to move tables and paragraphs over the edge of the paper.
  for (const side of ['top', 'bottom', ...sides]) {
    if (style.getPropertyValue(`margin-${side}`).startsWith('-')) removeStyles(`margin-${side}`)
  }
  // Removes the side margins of lists and pictures, because the page's own styles indent lists and centre pictures.
  if (element.matches('ul, ol, li, img')) removeStyles(...sides.map((side) => `margin-${side}`))
  if (element.matches('ul, ol')) removeStyles(...sides.map((side) => `padding-${side}`))
  if (element.matches('ul, ol, li')) removeStyles('text-indent')
  if (wasFloating && (element.matches('img, svg') || element.querySelector('img, svg'))) {
    style.marginLeft = style.marginRight = 'auto'
    style.display ||= 'block'
  }
  // A picture that shrinks to the width of the page only keeps its proportions without a fixed height.
  if (element.matches('img, video')) removeStyles('height', 'min-height', 'max-height')
  // A table is as wide as its texts need. If the page is narrower, the table scrolls.
  if (element.matches(tableParts)) {
    removeStyles('width', 'min-width', 'max-width', 'height', 'white-space', 'padding')
    for (const name of ['width', 'height', 'nowrap']) element.removeAttribute(name)
  }
  // Outside tables, an element that can't shrink to the width of the page would be cut off.
  if (element.closest('table')) return
  removeStyles('min-width')
  if (style.maxWidth === 'none' || /\d(?!%)\D+$/.test(style.width)) removeStyles('max-width')
  if (/^(nowrap|pre)$/.test(style.whiteSpace)) removeStyles('white-space')
  const margins = [style.marginLeft, style.marginRight].filter((margin) => Number.parseFloat(margin) > 0)
  if (margins.length > 0 && /^(100%)?$/.test(style.maxWidth)) style.maxWidth = `calc(100% - ${margins.join(' - ')})`
}

/**
 * Puts the numbers or bullets of a list on the side where its texts begin, and makes space for numbers with three or
 * more digits.
 */
function placeListMarkers(list: HTMLElement): void {
  const items = [...list.children].filter((item) => item instanceof HTMLLIElement)
  if (items[0]?.dir) list.dir ||= items[0].dir
  if (!(list instanceof HTMLOListElement)) return
  const highestNumber = Math.max(list.start + items.length - 1, ...items.map(({ value }) => value))
  const digits = String(highestNumber).length
  if (digits > 2) list.style.paddingInlineStart = `${0.7 * digits + 0.5}em`
}

/**
 * Marks a text whose columns were aligned with spaces or tabs. Only a monospaced font and unbroken lines keep them
 * aligned.
 */
function markPlainTextTable(pre: Element): void {
  const rows = (pre.textContent ?? '').split('\n').filter((line) => /\S( {2,}|\t)\S/.test(line))
  if (rows.length > 1) pre.classList.add('typed_table')
}

/**
 * The maximum length of a text that stays on one line in a table cell. A date such as "2025-03-05" is
 * shorter, so it never breaks.
 */
const maxUnbrokenLength = 12
const wideContent = 'table, img, video, iframe'

const signedNumber = /^[-+−][\d\s.,%$€£¥]+$/

/**
 * Wraps the content of a table cell into a box that limits its width: to a readable line, or to the page if the cell
 * contains a picture or a table. Cells with a short text get no box.
 */
function wrapCell(cell: Element): void {
  const content = (cell.textContent ?? '').trim()
  // On an Arabic page, the browser would show the sign behind the number.
  if (signedNumber.test(content)) cell.classList.add('ltr_arlang')
  if (content.length <= maxUnbrokenLength) return
  const box = div(cell.querySelector(wideContent) ? 'cell_text cell_page' : 'cell_text')
  box.append(...cell.childNodes)
  cell.append(box)
}

/** Wraps a table into a box that scrolls if the table is wider than the page. */
function wrapTable(table: Element): void {
  const box = div('table_box')
  table.replaceWith(box)
  box.append(table)
}

/** What foreign web sites in iframes may do. For example, they may not replace the article with a page of their own. */
const framePermissions = 'allow-scripts allow-same-origin allow-forms allow-popups allow-presentation'

/** Removes iframes that show something other than a foreign web site, and restricts what the others may do. */
function restrictFrames(article: ParentNode): void {
  for (const frame of article.querySelectorAll('iframe')) {
    if (/^https?:\/\//i.test(frame.getAttribute('src') ?? '')) frame.setAttribute('sandbox', framePermissions)
    else frame.remove()
  }
}

/** Whether an iframe is invisible, such as one that only counts views. */
const isHiddenFrame = ({ style, width, height }: HTMLIFrameElement) =>
  style.display === 'none' || (/^[01]$/.test(width) && /^[01]$/.test(height))

/**
 * Returns the height of an iframe that has a fixed height, but no fixed width, such as a chart. Returns an empty text
 * for others, such as videos, which get the shape of a screen.
 */
function fixedHeight(frame: HTMLIFrameElement): string {
  const [width, height] = (['width', 'height'] as const).map((side) => parsePixels(frame.style[side] || frame[side]))
  return height && !width ? `${height}px` : ''
}

/**
 * Puts an iframe into a box that sets its size. A video needs no box, because it knows its size. Also removes the
 * heights and paddings of the surrounding elements. Articles use them to reserve space for a player with a CSS
 * `position`, but without this position, the player takes up space itself.
 */
function wrapPlayer(player: Element): void {
  // The text for browsers that can't play videos is never visible, but would count as a text beside the player.
  for (const node of [...player.childNodes]) if (!/^(source|track)$/i.test(node.nodeName)) node.remove()
  for (let ancestor = player.parentElement; ancestor; ancestor = ancestor.parentElement) {
    const { style } = ancestor
    for (const name of ['height', 'min-height', 'max-height']) style.removeProperty(name)
    if (!ancestor.textContent?.trim()) style.removeProperty('padding')
  }
  if (!(player instanceof HTMLIFrameElement)) return
  if (isHiddenFrame(player)) {
    player.style.cssText = 'display: none'
    return
  }
  const box = div('player_box')
  box.style.height = fixedHeight(player)
  player.removeAttribute('style')
  player.replaceWith(box)
  box.append(player)
}

/** Returns the cleaned elements of an article, or null if the HTML has no body, but a frameset. */
export function sanitizeArticle(html: string): DocumentFragment | null {
  const article = DOMPurify.sanitize(html, { ...articleRules, RETURN_DOM_FRAGMENT: true })
  if (!article) return null
  completeUrls(article)
  restrictFrames(article)
  for (const control of article.querySelectorAll(formControls)) control.remove()
  convertRem(article)
  convertBoxTables(article)
  // Iframes keep their styles until `wrapPlayer` has read their height.
  for (const element of article.querySelectorAll(`[style]:not(iframe), font[size], ${tableParts}`)) {
    if (element instanceof HTMLElement || element instanceof SVGElement) adaptStyles(element)
    else element.removeAttribute('style')
  }
  for (const list of article.querySelectorAll<HTMLElement>('ul, ol')) placeListMarkers(list)
  for (const pre of article.querySelectorAll('pre')) markPlainTextTable(pre)
  adaptColours(article)
  for (const player of article.querySelectorAll('iframe, video')) wrapPlayer(player)
  for (const cell of article.querySelectorAll('th, td')) wrapCell(cell)
  for (const table of article.querySelectorAll('table')) wrapTable(table)
  return article
}

/**
 * Escapes the tags in a title, so that they are shown as text. Character references such as "&amp;" keep their meaning.
 */
export const escapeTitle = (text: string) => text.replace(/</g, '&lt;').replace(/>/g, '&gt;')
