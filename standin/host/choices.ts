/** The settings of the host page, which are kept when the page reloads, and functions that create its controls. */

const defaults = {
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
type SettingName = keyof typeof defaults

export const settings: Readonly<Record<SettingName, string>> = {
  ...defaults,
  ...JSON.parse(localStorage.getItem('host') ?? '{}'),
}

export function changeSetting(name: SettingName, value: string) {
  Object.assign(settings, { [name]: value })
  localStorage.setItem('host', JSON.stringify(settings))
  for (const input of document.querySelectorAll<HTMLInputElement>(`[name=${name}]`)) {
    input.checked = input.value === value
  }
}

export const findElement = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!

/** Creates a radio button for one value of a setting. `content` is its label. */
export function createOption(
  name: SettingName,
  value: string,
  content: string | Node,
  onChange: () => void,
): HTMLLabelElement {
  const label = document.createElement('label')
  const input = document.createElement('input')
  Object.assign(input, { type: 'radio', name, value, checked: settings[name] === value })
  input.addEventListener('change', () => {
    changeSetting(name, value)
    onChange()
  })
  label.append(input, content)
  return label
}

/** Adds a group of radio buttons for a setting. `options` are pairs of a value and its label. */
export function addOptions(
  parentSelector: string,
  name: SettingName,
  options: readonly [string, string][],
  onChange: () => void,
) {
  const fieldset = document.createElement('fieldset')
  fieldset.className = 'choice'
  fieldset.append(...options.map(([value, title]) => createOption(name, value, title, onChange)))
  findElement(parentSelector).append(fieldset)
  return fieldset
}

export function addButton(parentSelector: string, title: string, onClick: () => unknown) {
  const button = document.createElement('button')
  button.type = 'button'
  button.textContent = title
  button.addEventListener('click', onClick)
  findElement(parentSelector).append(button)
}

/** Scrolls to a section of the host page and highlights it, because the user has to choose something there. */
export function highlightSection(selector: string) {
  const section = findElement(selector)
  section.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
  section.classList.remove('asked')
  requestAnimationFrame(() => section.classList.add('asked'))
}
