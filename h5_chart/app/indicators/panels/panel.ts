/** What a panel of indicator settings is. Those in this folder are one each; `indicatorPanels.ts` finds them by name. */
import type { IndexOptionEntry } from '../../../webchart/engine'
import type { StyleGroup } from '../../drawing/styleRows'

type SettingsTab = 'option' | 'styleList' | 'horizontals'

/** What stands in each tab. Called anew whenever a setting that it reads has changed; `decimals` are those of the price. */
export type IndicatorPanel = {
  readonly [tab in SettingsTab]?: (settings: IndexOptionEntry, decimals: number) => readonly StyleGroup[]
}
