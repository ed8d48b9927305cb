/**
 * Building and finding elements. What `el` builds from a record is safe by construction: children that are texts become
 * text, attributes keep their value whatever stands in it. Mark-up of an article goes through `markup.ts`.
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
  add(element, children)
  return element
}

export const div = (className: string, ...children: Child[]) => el('div', className, {}, ...children)
export const span = (className: string, ...children: Child[]) => el('span', className, {}, ...children)

/** Replaces what a block holds. */
export function fill(block: Element, ...children: Child[]): void {
  block.textContent = ''
  add(block, children)
}

function add(element: Element, children: Child[]): void {
  for (const child of children) {
    if (child === null || child === undefined || child === false) continue
    element.append(child instanceof Node ? child : String(child))
  }
}

/** The element that holds the whole page; its classes choose the look. */
export const mainElement = () => document.querySelector<HTMLElement>('body > .main')!

/** A block of the page's fixed frame. An article may hold elements of the same class; those are never meant. */
export const frameBlock = (name: string) =>
  document.querySelector<HTMLElement>(`body > .main > .${name}, body > .main > .nospcnews > .${name}`)

export const show = (element: HTMLElement, shown: boolean) => {
  element.hidden = !shown
}

/** A tap on an element of `root` that matches, now or later. */
export function onTap(root: Element, selector: string, action: (element: HTMLElement, event: Event) => void): void {
  root.addEventListener('click', (event) => {
    const element = event.target instanceof Element && event.target.closest<HTMLElement>(selector)
    if (element && root.contains(element)) action(element, event)
  })
}
