/** Mark-up from outside: everything an article needs stays, nothing of it can run or reach beyond the article. */
import DOMPurify, { type Config } from 'dompurify'
import { settleColours } from './articleColours'
import { settleBoxTables } from './boxTables'
import { div } from './dom'
import { settleSize } from './fontSizes'
import { plainPixels } from './media'
import { settleRem } from './rem'

const articleRules: Config = {
  // Style sheets of an article would restyle the whole page; its style attributes stay. Of a form only its text stays.
  FORBID_TAGS: ['style', 'form', 'dialog'],
  // What opens as a popover lies over the whole page; what can be edited opens the keyboard under a reader's finger.
  FORBID_ATTR: ['popover', 'contenteditable'],
  ADD_TAGS: ['iframe'],
  ADD_ATTR: (name) => !/^on/.test(name) && name !== 'srcdoc',
  // Links into the app have schemes of their own, so the list names what may not be.
  ALLOWED_URI_REGEXP: /^(?!(?:java|vb)script:|data:)/i,
}

/** What asks a reader for something; a collect button is the one control that an article may bring. */
const formFields = 'input, textarea, select, datalist, button:not(.btn_collect)'

const tableParts = 'table, colgroup, col, tr, th, td'
const sides = ['left', 'right', 'inline-start', 'inline-end']

/** What an article's own styles would spoil on a phone: the page decides on it. */
function leaveToPage(element: HTMLElement | SVGElement): void {
  const { style } = element
  const drop = (...properties: string[]) => {
    for (const property of properties) style.removeProperty(property)
  }
  // A positioned element could lie over the page's own buttons, and the language chooses the fonts.
  drop('position', 'font-family', 'overflow-wrap')
  // Beside a floating picture a phone has room for half a word, and a text grows with the reader's font level.
  const hasFloated = /left|right/.test(style.getPropertyValue('float'))
  drop('float')
  if ((style.height || style.maxHeight) && element.textContent?.trim()) drop('height', 'max-height')
  // Lines of a fixed height run into each other at the reader's larger sizes; letters of their own size need their own.
  drop('line-height')
  // The letters of a drawing belong to its other measures.
  if (element instanceof HTMLElement) {
    settleSize(element)
    // Without its position a box that was centred by a shift would lie half outside. Nobody can open a text that is cut short.
    drop('transform', '-webkit-line-clamp')
  }
  if (style.fontSize) style.lineHeight = '1.5'
  // Word processors pull tables and paragraphs over the edge of their paper.
  for (const side of ['top', 'bottom', ...sides]) {
    if (style.getPropertyValue(`margin-${side}`).startsWith('-')) drop(`margin-${side}`)
  }
  // Lists have the page's room for numbers and bullets. Pictures are centred, whatever they kept free to a text beside them.
  if (element.matches('ul, ol, li, img')) drop(...sides.map((side) => `margin-${side}`))
  if (element.matches('ul, ol')) drop(...sides.map((side) => `padding-${side}`))
  if (element.matches('ul, ol, li')) drop('text-indent')
  if (hasFloated && (element.matches('img, svg') || element.querySelector('img, svg'))) {
    style.marginLeft = style.marginRight = 'auto'
    style.display ||= 'block'
  }
  // A picture that shrinks to the page keeps its proportions.
  if (element.matches('img, video')) drop('height', 'min-height', 'max-height')
  // A table is as wide as its texts want, and scrolls.
  if (element.matches(tableParts)) {
    drop('width', 'min-width', 'max-width', 'height', 'white-space', 'padding')
    for (const name of ['width', 'height', 'nowrap']) element.removeAttribute(name)
  }
  // What can't be narrower than the page would be cut off.
  if (element.closest('table')) return
  drop('min-width')
  if (style.maxWidth === 'none' || /\d(?!%)\D+$/.test(style.width)) drop('max-width')
  if (/^(nowrap|pre)$/.test(style.whiteSpace)) drop('white-space')
  const margins = [style.marginLeft, style.marginRight].filter((margin) => Number.parseFloat(margin) > 0)
  if (margins.length > 0 && /^(100%)?$/.test(style.maxWidth)) style.maxWidth = `calc(100% - ${margins.join(' - ')})`
}

/** Numbers and bullets stand before the list's texts: on their side, and with room for more than two digits. */
function settleList(list: HTMLElement): void {
  const items = [...list.children].filter((item) => item instanceof HTMLLIElement)
  if (items[0]?.dir) list.dir ||= items[0].dir
  if (!(list instanceof HTMLOListElement)) return
  const highest = Math.max(list.start + items.length - 1, ...items.map(({ value }) => value))
  const digits = String(highest).length
  if (digits > 2) list.style.paddingInlineStart = `${0.7 * digits + 0.5}em`
}

/** Columns that were typed with spaces stand below each other in letters of one width alone, and in lines that don't break. */
function settleTypedTable(text: Element): void {
  const rows = (text.textContent ?? '').split('\n').filter((line) => /\S( {2,}|\t)\S/.test(line))
  if (rows.length > 1) text.classList.add('typed_table')
}

/** Longer texts than this break into comfortable lines, so that a date never does. */
const shortText = 12
const takesItsOwnWidth = 'table, img, video, iframe'

const signedFigure = /^[-+−][\d\s.,%$€£¥]+$/

/** A cell asks for the width that its text wants, up to a comfortable line, or up to the page beside a picture or table. */
function frameCell(cell: Element): void {
  const content = (cell.textContent ?? '').trim()
  // On an Arabic page the browser would set its sign behind it.
  if (signedFigure.test(content)) cell.classList.add('ltr_arlang')
  if (content.length <= shortText) return
  const text = div(cell.querySelector(takesItsOwnWidth) ? 'cell_text cell_page' : 'cell_text')
  text.append(...cell.childNodes)
  cell.append(text)
}

/** Scrolls what is wider than its place. */
function frameTable(table: Element): void {
  const box = div('table_box')
  table.replaceWith(box)
  box.append(table)
}

/** A hidden frame, such as a counter of readers, needs no room. */
const isHidden = ({ style, width, height }: HTMLIFrameElement) =>
  style.display === 'none' || (/^[01]$/.test(width) && /^[01]$/.test(height))

/** What takes any width, such as a chart, was made for its height. A film has none: it keeps the shape of a screen. */
function ownHeight(frame: HTMLIFrameElement): string {
  const [width, height] = (['width', 'height'] as const).map((side) => plainPixels(frame.style[side] || frame[side]))
  return height && !width ? `${height}px` : ''
}

/**
 * Articles keep room for a player with heights and paddings around it, and lay it over them. Here it has a box of its own,
 * and a film that knows its size needs none.
 */
function framePlayer(player: Element): void {
  // The words for browsers without players never show, but would count as text beside the player.
  for (const node of [...player.childNodes]) if (!/^(source|track)$/i.test(node.nodeName)) node.remove()
  for (let around = player.parentElement; around; around = around.parentElement) {
    const { style } = around
    for (const name of ['height', 'min-height', 'max-height']) style.removeProperty(name)
    if (!around.textContent?.trim()) style.removeProperty('padding')
  }
  if (!(player instanceof HTMLIFrameElement)) return
  if (isHidden(player)) {
    player.style.cssText = 'display: none'
    return
  }
  const box = div('player_box')
  box.style.height = ownHeight(player)
  player.removeAttribute('style')
  player.replaceWith(box)
  box.append(player)
}

/** Null when there is nothing to show. */
export function articleMarkup(html: string): DocumentFragment | null {
  const article = DOMPurify.sanitize(html, { ...articleRules, RETURN_DOM_FRAGMENT: true })
  if (!article) return null
  for (const field of article.querySelectorAll(formFields)) field.remove()
  settleRem(article)
  settleBoxTables(article)
  // A frame's style tells its height, and goes later.
  for (const element of article.querySelectorAll(`[style]:not(iframe), font[size], ${tableParts}`)) {
    if (element instanceof HTMLElement || element instanceof SVGElement) leaveToPage(element)
    else element.removeAttribute('style')
  }
  for (const list of article.querySelectorAll<HTMLElement>('ul, ol')) settleList(list)
  for (const text of article.querySelectorAll('pre')) settleTypedTable(text)
  settleColours(article)
  for (const player of article.querySelectorAll('iframe, video')) framePlayer(player)
  for (const cell of article.querySelectorAll('th, td')) frameCell(cell)
  for (const table of article.querySelectorAll('table')) frameTable(table)
  return article
}

/** A title shows its tags as text, while character references show the character they stand for. */
export const titleMarkup = (text: string) => text.replace(/</g, '&lt;').replace(/>/g, '&gt;')
