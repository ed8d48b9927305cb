/** Small helpers for the elements of a chart's box. */

/** `markup` is text of our own: never let anything from outside into it. */
export function makeElement<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className = '',
  markup = '',
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag)
  element.className = className
  element.innerHTML = markup
  return element
}

export function makeText(tag: 'div' | 'span', className: string, text: string): HTMLElement {
  const element = makeElement(tag, className)
  element.textContent = text
  return element
}

/**
 * A button over the chart. The chart beneath it hears nothing of the finger. What an icon means, the page says in an element
 * of its own, whose id is the button's class and "-name": so it is always in the page's language.
 */
export function makeButton(className: string, markup: string, onPress: () => void): HTMLButtonElement {
  const button = makeElement('button', className, markup)
  button.type = 'button'
  if (markup) button.setAttribute('aria-labelledby', `${className}-name`)
  for (const type of ['touchstart', 'touchmove', 'touchend'])
    button.addEventListener(type, (event) => event.stopPropagation(), { passive: true })
  button.addEventListener('click', (event) => {
    event.stopPropagation()
    onPress()
  })
  return button
}

export function setShown(element: HTMLElement | undefined, shown: boolean): void {
  if (element) element.style.display = shown ? 'flex' : 'none'
}

export const isShown = (element: HTMLElement | undefined): boolean => !!element && element.style.display !== 'none'
