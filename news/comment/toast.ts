/** Shows a short message over the page. */
import { el } from '../page/dom'

export function showToast(text: string, milliseconds: number, className: string): void {
  const notice = el('div', `comments-toast ${className}`, { role: 'status' }, text)
  document.body.append(notice)
  setTimeout(() => notice.remove(), milliseconds)
}
