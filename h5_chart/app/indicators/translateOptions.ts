import type { OptionChoice } from '../../webchart/engine'
import { t } from '../locales/translator'

/** The choices of a setting, named in the reader's language. */
export const choicesOf = (options: readonly OptionChoice[] = []) =>
  options.map(({ value, label, labelLangKey = '' }) => ({ value, label: label ?? t(labelLangKey) }))
