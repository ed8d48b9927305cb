/** What can be chosen for a line, under the codes that the engine keeps; `linePicker.vue` shows each by its icon. */
import type { IconName } from './icons'

const inOrder = (...icons: IconName[]) => icons.map((icon, i) => ({ value: i + 1, icon }))

export const lineChoices = {
  width: inOrder('line-width-1', 'line-width-2', 'line-width-3', 'line-width-4'),
  style: inOrder('line-style-1', 'line-style-2', 'line-style-3', 'line-style-4', 'line-style-5'),
  left: inOrder('line-arrow-left-1', 'line-arrow-left-2'),
  right: inOrder('line-arrow-right-1', 'line-arrow-right-2'),
} as const
