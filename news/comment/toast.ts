/** A short notice over the page. */
import { el } from '../page/dom'

export function toast(text: string, milliseconds: number, style: string): void {
  const notice = el('div', `comments-toast ${style}`, { role: 'status' }, text)
  document.body.append(notice)
  setTimeout(() => notice.remove(), milliseconds)
}
