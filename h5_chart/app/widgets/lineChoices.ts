/**
 * The options for the width, the dash style and the ends of a line, with the codes that the engine uses.
 * `linePicker.vue` shows them as icons.
 */
import type { IconName } from './icons'

const numberedOptions = (...icons: IconName[]) => icons.map((icon, i) => ({ value: i + 1, icon }))

export const lineChoices = {
  width: numberedOptions('line-width-1', 'line-width-2', 'line-width-3', 'line-width-4'),
  style: numberedOptions('line-style-1', 'line-style-2', 'line-style-3', 'line-style-4', 'line-style-5'),
  left: numberedOptions('line-arrow-left-1', 'line-arrow-left-2'),
  right: numberedOptions('line-arrow-right-1', 'line-arrow-right-2'),
} as const
