/** What is chosen on the host page, kept over a reload, and the rows and buttons to choose with. */

const preset = {
  view: 'chart',
  device: 'android',
  fullType: '1',
  theme: matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light',
  user: '',
  account: '',
  lang: 'en',
  colours: 'green',
  symbol: '',
  speed: '1',
}
type Name = keyof typeof preset

export const chosen: Readonly<Record<Name, string>> = { ...preset, ...JSON.parse(localStorage.getItem('host') ?? '{}') }

export function choose(name: Name, value: string) {
  Object.assign(chosen, { [name]: value })
  localStorage.setItem('host', JSON.stringify(chosen))
  for (const input of document.querySelectorAll<HTMLInputElement>(`[name=${name}]`)) {
    input.checked = input.value === value
  }
}

export const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!

/** One of several to choose from. */
export function option(name: Name, value: string, content: string | Node, change: () => void): HTMLLabelElement {
  const label = document.createElement('label')
  const input = document.createElement('input')
  Object.assign(input, { type: 'radio', name, value, checked: chosen[name] === value })
  input.addEventListener('change', () => {
    choose(name, value)
    change()
  })
  label.append(input, content)
  return label
}

/** A row of options, given as values and titles. */
export function row(place: string, name: Name, options: readonly [string, string][], change: () => void) {
  const made = document.createElement('fieldset')
  made.className = 'choice'
  made.append(...options.map(([value, title]) => option(name, value, title, change)))
  find(place).append(made)
  return made
}

export function button(place: string, title: string, press: () => unknown) {
  const made = document.createElement('button')
  made.type = 'button'
  made.textContent = title
  made.addEventListener('click', press)
  find(place).append(made)
}

/** Draws the eye to a card that is needed now. */
export function pointAt(selector: string) {
  const card = find(selector)
  card.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
  card.classList.remove('asked')
  requestAnimationFrame(() => card.classList.add('asked'))
}
