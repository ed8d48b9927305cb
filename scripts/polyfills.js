/**
 * Adds functions that the page and its libraries call, but that the oldest web views lack. Only web views without
 * `structuredClone` load this script.
 */
import 'core-js/es/array/at'
import 'core-js/es/array/find-last'
// Chromium 69 changes the order of equal items in lists with more than ten.
import 'core-js/es/array/sort'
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
// Does nothing, because the page also works without the animation.
Element.prototype.animate ??= () => {}

// Adds `replaceChildren` to elements and to document fragments.
for (const { prototype } of [Element, DocumentFragment]) {
  prototype.replaceChildren ??= function (...children) {
    this.textContent = ''
    this.append(...children)
  }
}
