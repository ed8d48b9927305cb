/**
 * Builds and finds elements. `el` is safe for texts of any content: it adds them as text, never as HTML. The HTML of an
 * article goes through `markup.ts`.
 */

type Attributes = Record<string, string | number | null | undefined>
type Child = Node | string | number | null | undefined | false

export function el<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className = '',
  attributes: Attributes = {},
  ...children: Child[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag)
  if (className) element.className = className
  for (const name of Object.keys(attributes)) element.setAttribute(name, String(attributes[name] ?? ''))
  appendChildren(element, children)
  return element
}

export const div = (className: string, ...children: Child[]) => el('div', className, {}, ...children)
export const span = (className: string, ...children: Child[]) => el('span', className, {}, ...children)

/** Replaces the content of an element. */
export function setChildren(element: Element, ...children: Child[]): void {
  element.textContent = ''
  appendChildren(element, children)
}

function appendChildren(element: Element, children: Child[]): void {
  for (const child of children) {
    if (child === null || child === undefined || child === false) continue
    element.append(child instanceof Node ? child : String(child))
  }
}

/** Returns the element that contains the whole page. Its classes select the page's styles. */
export const mainElement = () => document.querySelector<HTMLElement>('body > .main')!

/** Finds a block of the page file by its class. Ignores elements of the same class inside the article. */
export const findBlock = (name: string) =>
  document.querySelector<HTMLElement>(`body > .main > .${name}, body > .main > .nospcnews > .${name}`)

export const setVisible = (element: HTMLElement, isVisible: boolean) => {
  element.hidden = !isVisible
}

/**
 * Calls `action` for each tap on an element inside `root` that matches `selector`, also if the element is added later.
 */
export function onTap(root: Element, selector: string, action: (element: HTMLElement, event: Event) => void): void {
  root.addEventListener('click', (event) => {
    const element = event.target instanceof Element && event.target.closest<HTMLElement>(selector)
    if (element && root.contains(element)) action(element, event)
  })
}
