/** What the oldest web views lack of what our code and libraries call. All others have `structuredClone`, and load none of it. */
import 'core-js/es/array/at'
import 'core-js/es/array/find-last'
import 'core-js/es/global-this'
import 'core-js/es/object/from-entries'
import 'core-js/es/object/has-own'
import 'core-js/es/promise/all-settled'
import 'core-js/es/string/at'
import 'core-js/es/string/match-all'
import 'core-js/es/string/replace-all'
import 'core-js/web/queue-microtask'
import 'core-js/web/structured-clone'
import ResizeObserver from 'resize-observer-polyfill'

window.ResizeObserver ??= ResizeObserver
// It only draws the eye to a value that has been set right.
Element.prototype.animate ??= () => {}

// Lists of children, of elements and of fragments.
for (const { prototype } of [Element, DocumentFragment]) {
  prototype.replaceChildren ??= function (...children) {
    this.textContent = ''
    this.append(...children)
  }
}
