import type { OptionChoice } from '../../webchart/engine'
import { t } from '../locales/translator'

/** Returns the options of a setting with their labels in the user's language. */
export const translateOptions = (options: readonly OptionChoice[] = []) =>
  options.map(({ value, label, labelLangKey = '' }) => ({ value, label: label ?? t(labelLangKey) }))
