/** Creates the HTML elements in a chart's box, and shows or hides them. */

/** Creates an element with HTML content. `markup` must be a constant of the code, never a text from outside. */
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

export function makeTextElement(tag: 'div' | 'span' | 'p', className: string, text: string): HTMLElement {
  const element = makeElement(tag, className)
  element.textContent = text
  return element
}

/**
 * Creates a button over the chart. The chart doesn't receive its touches. A button with an icon is labelled by the
 * page's element with the id `<className>-name`, so the label always has the page's language.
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

export function setVisible(element: HTMLElement | undefined, visible: boolean): void {
  if (element) element.style.display = visible ? 'flex' : 'none'
}

export const isVisible = (element: HTMLElement | undefined): boolean => !!element && element.style.display !== 'none'
