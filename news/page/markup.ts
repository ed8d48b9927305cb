/** Mark-up from outside: everything an article needs stays, nothing of it can run or reach beyond the article. */
import DOMPurify, { type Config } from 'dompurify'
import { div } from './dom'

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

/** What an article's own styles would spoil on a phone: the page decides on it. */
function leaveToPage(element: HTMLElement | SVGElement): void {
  const { style } = element
  const drop = (...properties: string[]) => {
    for (const property of properties) style.removeProperty(property)
  }
  // A positioned element could lie over the page's own buttons, and the language chooses the fonts.
  drop('position', 'font-family')
  // A picture that shrinks to the page keeps its proportions.
  if (element.matches('img, video')) drop('height', 'min-height', 'max-height')
  // What can't be narrower than the page would be cut off. A table may be wide: it scrolls.
  if (element.closest('table')) return
  drop('min-width')
  if (style.maxWidth === 'none' || style.width.endsWith('px')) drop('max-width')
  if (/^(nowrap|pre)$/.test(style.whiteSpace)) drop('white-space')
}

/** Null when there is nothing to show. */
export function articleMarkup(html: string): DocumentFragment | null {
  const article = DOMPurify.sanitize(html, { ...articleRules, RETURN_DOM_FRAGMENT: true })
  if (!article) return null
  for (const field of article.querySelectorAll(formFields)) field.remove()
  for (const styled of article.querySelectorAll('[style]')) {
    if (styled instanceof HTMLElement || styled instanceof SVGElement) leaveToPage(styled)
    else styled.removeAttribute('style')
  }
  for (const table of article.querySelectorAll('table')) {
    if (table.parentElement?.closest('table')) continue
    const box = div('table_box')
    table.replaceWith(box)
    box.append(table)
  }
  return article
}

/** A title shows its tags as text, while character references show the character they stand for. */
export const titleMarkup = (text: string) => text.replace(/</g, '&lt;').replace(/>/g, '&gt;')
