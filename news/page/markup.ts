/** Mark-up from outside: everything an article needs stays, nothing of it can run or reach beyond the article. */
import DOMPurify, { type Config } from 'dompurify'

const articleRules: Config = {
  // Style sheets of an article would restyle the whole page; its style attributes stay. Of a form only its text stays.
  FORBID_TAGS: ['style', 'form', 'dialog'],
  // What opens as a popover lies over the whole page.
  FORBID_ATTR: ['popover'],
  ADD_TAGS: ['iframe'],
  ADD_ATTR: (name) => !/^on/.test(name) && name !== 'srcdoc',
  // Links into the app have schemes of their own, so the list names what may not be.
  ALLOWED_URI_REGEXP: /^(?!(?:java|vb)script:|data:)/i,
}

/** What asks a reader for something; a collect button is the one control that an article may bring. */
const formFields = 'input, textarea, select, datalist, button:not(.btn_collect)'

/** A positioned element could lie over the page's own buttons, and the language chooses the fonts. */
function leaveToPage(style: CSSStyleDeclaration): void {
  for (const property of ['position', 'font-family']) style.removeProperty(property)
}

/** Null when there is nothing to show. */
export function articleMarkup(html: string): DocumentFragment | null {
  const article = DOMPurify.sanitize(html, { ...articleRules, RETURN_DOM_FRAGMENT: true })
  if (!article) return null
  for (const field of article.querySelectorAll(formFields)) field.remove()
  for (const styled of article.querySelectorAll('[style]')) {
    if (styled instanceof HTMLElement || styled instanceof SVGElement) leaveToPage(styled.style)
    else styled.removeAttribute('style')
  }
  return article
}

/** A title shows its tags as text, while character references show the character they stand for. */
export const titleMarkup = (text: string) => text.replace(/</g, '&lt;').replace(/>/g, '&gt;')
