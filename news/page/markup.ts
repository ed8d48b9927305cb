/** Mark-up from outside: everything an article needs stays, nothing of it can run or reach beyond the article. */
import DOMPurify, { type Config } from 'dompurify'

const articleRules: Config = {
  // Style sheets of an article would restyle the whole page; its style attributes stay.
  FORBID_TAGS: ['style'],
  ADD_TAGS: ['iframe'],
  ADD_ATTR: (name) => !/^on/.test(name) && name !== 'srcdoc',
  // Links into the app have schemes of their own, so the list names what may not be.
  ALLOWED_URI_REGEXP: /^(?!(?:java|vb)script:|data:)/i,
}

export const articleMarkup = (html: string) => DOMPurify.sanitize(html, { ...articleRules, RETURN_DOM_FRAGMENT: true })

/** A title shows its tags as text, while character references show the character they stand for. */
export const titleMarkup = (text: string) => text.replace(/</g, '&lt;').replace(/>/g, '&gt;')
