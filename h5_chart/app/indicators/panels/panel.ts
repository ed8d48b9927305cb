/** The type of the settings panels in this folder. `indicatorPanels.ts` finds a panel by its name. */
import type { IndexOptionEntry } from '../../../webchart/engine'
import type { StyleGroups } from '../../drawing/styleRows'

type SettingsTab = 'option' | 'styleList' | 'horizontals'

/**
 * The functions that return the content of each tab. They are called again whenever a setting that they read has
 * changed. `decimals` is the number of decimals of levels.
 */
export type IndicatorPanel = {
  readonly [tab in SettingsTab]?: (settings: IndexOptionEntry, decimals: number) => StyleGroups
}
